#include "core/workspace/RecentFolders.h"

#include "base/AppSettings.h"
#include "base/ToolModes.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype keptFolders = 20;
constexpr qsizetype offeredFolders = 10;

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
        if (folders.size() < offeredFolders && folder != open && QFileInfo::exists(folder))
            folders.append(folder);
    }
    return folders;
}
