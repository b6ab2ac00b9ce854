#include "diagnostics/Modes.h"

#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "tools/CommandLineTools.h"

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

const QString rules = u"--selftest"_s;
const QString editor = u"--selftest-next"_s;

/// The last line says how it went. The exit status, too.
int finish(int failures, const QString &passed, const QString &failed)
{
    std::puts((failures == 0 ? passed : failed.arg(failures)).toUtf8().constData());
    return failures == 0 ? 0 : 1;
}

} // namespace

void Diagnostics::enterModes()
{
    CommandLineTools::modes()[rules] = [](const QStringList &) {
        return finish(SelfTest::run(Sections::ofRules), u"ALL PASSED"_s, u"%1 FAILED"_s);
    };
    CommandLineTools::modes()[editor] = [](const QStringList &) {
        return finish(SelfTest::run(Sections::ofEditor), u"新しいエディタの確認: すべて通りました"_s,
                      u"新しいエディタの確認: %1 件が通りませんでした"_s);
    };
}

bool Diagnostics::isRequested(const QStringList &arguments)
{
    return arguments.contains(rules) || arguments.contains(editor);
}
