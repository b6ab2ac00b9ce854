#include "ui/navigation/OpenBranches.h"

#include "base/Settings.h"
#include "ui/navigation/SidebarBranch.h"

#include <QJsonArray>

#include <algorithm>

namespace {

const QString allNotesKey = QStringLiteral("sidebar.allNotesExpanded");
const QString foldersKey = QStringLiteral("sidebar.rootExpanded");
const QString tagsKey = QStringLiteral("sidebar.tagsExpanded");
const QString openFoldersKey = QStringLiteral("sidebar.openFolders");
const QString openTagsKey = QStringLiteral("sidebar.openTags");

QSet<QString> read(const QString &key)
{
    QSet<QString> names;
    for (const QJsonValue &name : Settings::shared().value(key).toArray())
        names.insert(name.toString());
    return names;
}

void change(QSet<QString> &names, const QString &name, bool contains, const QString &key)
{
    if (names.contains(name) == contains)
        return;
    if (contains)
        names.insert(name);
    else
        names.remove(name);
    QStringList sorted(names.begin(), names.end());
    sorted.sort();
    Settings::shared().set(key, QJsonArray::fromStringList(sorted));
}

void change(bool &value, bool now, const QString &key)
{
    if (std::exchange(value, now) != now)
        Settings::shared().set(key, now);
}

} // namespace

OpenBranches::OpenBranches()
    : m_allNotes(Settings::shared().boolean(allNotesKey).value_or(true))
    , m_folders(Settings::shared().boolean(foldersKey).value_or(true))
    , m_tags(Settings::shared().boolean(tagsKey).value_or(true))
    , m_openFolders(read(openFoldersKey))
    , m_openTags(read(openTagsKey))
{
}

bool OpenBranches::contains(const SidebarRow &row) const
{
    switch (row.kind) {
    case SidebarRow::Kind::FoldersHeader: return m_folders;
    case SidebarRow::Kind::TagsHeader: return m_tags;
    case SidebarRow::Kind::Place: break;
    }
    switch (row.place.kind) {
    case SidebarItem::Kind::AllNotes: return m_allNotes;
    case SidebarItem::Kind::Folder: return m_openFolders.contains(row.place.value);
    case SidebarItem::Kind::Tag: return m_openTags.contains(row.place.value);
    default: return false;
    }
}

void OpenBranches::set(const SidebarRow &row, bool open)
{
    if (row.kind == SidebarRow::Kind::FoldersHeader)
        change(m_folders, open, foldersKey);
    else if (row.kind == SidebarRow::Kind::TagsHeader)
        change(m_tags, open, tagsKey);
    else if (row.place.kind == SidebarItem::Kind::AllNotes)
        change(m_allNotes, open, allNotesKey);
    else if (row.place.kind == SidebarItem::Kind::Folder)
        change(m_openFolders, row.place.value, open, openFoldersKey);
    else if (row.place.kind == SidebarItem::Kind::Tag)
        change(m_openTags, row.place.value, open, openTagsKey);
}
