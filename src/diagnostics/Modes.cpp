#include "diagnostics/Modes.h"

#include "diagnostics/SelfTest.h"
#include "tools/CommandLineTools.h"

using namespace Qt::StringLiterals;

void Diagnostics::enterModes()
{
    CommandLineTools::modes()[u"--selftest"_s] = [](const QStringList &) { return SelfTest::run() ? 0 : 1; };
}

bool Diagnostics::isRequested(const QStringList &arguments)
{
    return arguments.contains(u"--selftest"_s);
}
