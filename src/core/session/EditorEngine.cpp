/*
 * Decides from the command line and the settings, where a test argument outweighs the setting.
 */
#include "core/session/EditorEngine.h"

#include "base/AppSettings.h"

#include <QCoreApplication>

#include <algorithm>

using namespace Qt::StringLiterals;

bool EditorEngine::usesNext()
{
    return !QCoreApplication::arguments().contains("--selftest"_L1)
        && AppSettings::usesNextEditor.value();
}

bool EditorEngine::showsMissingImageLabel()
{
    const QStringList arguments = QCoreApplication::arguments();
    // A prefix is enough here: "--selftest-x" turns the label off, while usesNext heeds only the
    // exact argument.
    const bool isTest = std::ranges::any_of(arguments, [](const QString &argument) { return argument.startsWith("--selftest"_L1); });
    return !isTest && AppSettings::labelsMissingImages.value();
}
