/*
 * Keeps a list of folders in the settings, newest first and without repeats, and picks from it
 * what to offer. Each call reads the settings afresh, and offering leaves the stored list as it
 * is, even where folders are gone.
 */
#include "core/workspace/RecentFolders.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"
#include "base/FailingDrive.h"
#include "base/FileNames.h"
#include "base/ToolModes.h"

#include <QCoreApplication>

#include <cerrno>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype keptFolders = 20;
constexpr qsizetype offeredFolders = 10;

/// One on a silent or failing drive is offered as if it were.
bool isThere(const QString &folder)
{
    const auto answer = std::make_shared<bool>(true);
    // The callback shares `answer`, so a reply after the return still finds it alive.
    askDrive([folder] { return FileNames::isTaken(folder) || isDriveFailing(errno); }, qApp, [answer](bool isThere) { *answer = isThere; }).isThere();
    return *answer;
}

} // namespace

void RecentFolders::remember(const QString &folder)
{
    if (isRunningTool())
        return;
    QStringList folders = AppSettings::recentFolders.value();
    folders.removeAll(folder);
    folders.prepend(folder);
    AppSettings::recentFolders.set(folders.first(std::min(folders.size(), keptFolders)));
}

void RecentFolders::clear() { AppSettings::recentFolders.reset(); }

QStringList RecentFolders::offered(const QString &open)
{
    QStringList folders;
    for (const QString &folder : AppSettings::recentFolders.value()) {
        // The drive is asked last: not for the open folder, nor once ten are found.
        if (folders.size() < offeredFolders && folder != open && isThere(folder))
            folders.append(folder);
    }
    return folders;
}
