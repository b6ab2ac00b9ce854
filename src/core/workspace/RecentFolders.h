#pragma once

#include <QString>
#include <QStringList>

/// The workspace folders that were opened last, newest first. They are kept in the settings.
namespace RecentFolders {

void remember(const QString &folder);
void clear();
/// Those to offer while `open` is the open one: they exist, and they aren't many.
QStringList offered(const QString &open);

} // namespace RecentFolders
