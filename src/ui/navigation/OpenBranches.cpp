/*
 * Keeps which branches of the sidebar are open: a flag each for all notes and the two headers, and
 * a set of names each for folders and tags. They are read from the settings once, on construction,
 * and contains() answers from memory alone. Changes go to memory and settings together, but just
 * when something really differs.
 */
#include "ui/navigation/OpenBranches.h"

#include "base/AppSettings.h"
#include "core/notes/NotePaths.h"
#include "ui/navigation/SidebarBranch.h"

#include <algorithm>

namespace {

QSet<QString> read(const Setting<QStringList> &setting)
{
    const QStringList names = setting.value();
    return {names.begin(), names.end()};
}

void write(const QSet<QString> &names, const Setting<QStringList> &setting)
{
    QStringList sorted(names.begin(), names.end());
    // A QSet has no fixed order; sorting makes equal sets give equal lists in the settings.
    sorted.sort();
    setting.set(sorted);
}

void change(QSet<QString> &names, const QString &name, bool contains, const Setting<QStringList> &setting)
{
    if (names.contains(name) == contains)
        return;
    if (contains)
        names.insert(name);
    else
        names.remove(name);
    write(names, setting);
}

void change(bool &value, bool now, const Setting<bool> &setting)
{
    // std::exchange stores the new value and returns the old one, so the setting is written on a
    // real flip only.
    if (std::exchange(value, now) != now)
        setting.set(now);
}

} // namespace

OpenBranches::OpenBranches()
    : m_allNotes(AppSettings::allNotesExpanded.value())
    , m_folders(AppSettings::foldersExpanded.value())
    , m_tags(AppSettings::tagsExpanded.value())
    , m_openFolders(read(AppSettings::openFolders))
    , m_openTags(read(AppSettings::openTags))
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
    // Other places never count as open, and set() ignores them likewise.
    default: return false;
    }
}

void OpenBranches::set(const SidebarRow &row, bool open)
{
    if (row.kind == SidebarRow::Kind::FoldersHeader)
        change(m_folders, open, AppSettings::foldersExpanded);
    else if (row.kind == SidebarRow::Kind::TagsHeader)
        change(m_tags, open, AppSettings::tagsExpanded);
    else if (row.place.kind == SidebarItem::Kind::AllNotes)
        change(m_allNotes, open, AppSettings::allNotesExpanded);
    else if (row.place.kind == SidebarItem::Kind::Folder)
        change(m_openFolders, row.place.value, open, AppSettings::openFolders);
    else if (row.place.kind == SidebarItem::Kind::Tag)
        change(m_openTags, row.place.value, open, AppSettings::openTags);
}

void OpenBranches::moved(const QList<FileMover::Moved> &items)
{
    QSet<QString> folders;
    // Each name is a copy that passes through the moves in order, so a later move applies to the
    // result of an earlier one. The names are gathered in a new set, as the old one can't be
    // altered during the loop; two that end up equal become one.
    for (QString folder : std::as_const(m_openFolders)) {
        for (const auto &[from, to] : items)
            folder = NotePaths::moved(folder, from, to);
        folders.insert(folder);
    }
    if (std::exchange(m_openFolders, folders) != folders)
        write(folders, AppSettings::openFolders);
}
