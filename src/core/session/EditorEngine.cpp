#include "core/session/EditorEngine.h"

#include "base/Settings.h"

#include <QCoreApplication>

#include <algorithm>

using namespace Qt::StringLiterals;

bool EditorEngine::usesNext()
{
    return !QCoreApplication::arguments().contains("--selftest"_L1)
        && Settings::shared().boolean(u"dev.nextEditor"_s).value_or(true);
}

bool EditorEngine::showsMissingImageLabel()
{
    const QStringList arguments = QCoreApplication::arguments();
    const bool isTest = std::ranges::any_of(arguments, [](const QString &argument) { return argument.startsWith("--selftest"_L1); });
    return !isTest && Settings::shared().boolean(u"dev.missingImageLabel"_s).value_or(true);
}
