#include "core/workspace/RecentFolders.h"

#include "base/RunningTool.h"
#include "base/Settings.h"

#include <QFileInfo>
#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace {

constexpr qsizetype keptFolders = 20;
constexpr qsizetype offeredFolders = 10;
const QString key = u"workspace.recentFolders"_s;

QStringList stored()
{
    QStringList folders;
    for (const QJsonValue folder : Settings::shared().value(key).toArray()) {
        if (folder.isString())
            folders.append(folder.toString());
    }
    return folders;
}

} // namespace

void RecentFolders::remember(const QString &folder)
{
    if (isRunningTool())
        return;
    QStringList folders = stored();
    folders.removeAll(folder);
    folders.prepend(folder);
    Settings::shared().set(key, QJsonArray::fromStringList(folders.first(std::min(folders.size(), keptFolders))));
}

void RecentFolders::clear() { Settings::shared().remove(key); }

QStringList RecentFolders::offered(const QString &open)
{
    QStringList folders;
    for (const QString &folder : stored()) {
        if (folders.size() < offeredFolders && folder != open && QFileInfo::exists(folder))
            folders.append(folder);
    }
    return folders;
}
