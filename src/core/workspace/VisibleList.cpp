/*
 * Turns a snapshot of notes and settings into the finished rows of the note list. A note has to
 * pass the filter of the place and then the search, which may also change the excerpt of its copy.
 * What is left is sorted, split into pinned notes and others, and laid out as rows, with headers
 * where there are groups. The steps depend on this order: the split keeps the sorting, and rows
 * are numbered from lists that no longer change. Long searches are divided among threads.
 */
#include "core/workspace/VisibleList.h"

#include "base/InterfaceText.h"
#include "base/Threads.h"
#include "core/notes/NoteGroup.h"
#include "core/notes/NotePaths.h"
#include "core/notes/PinStore.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/LibraryContents.h"

#include <QtConcurrent>

#include <numeric>
#include <span>

namespace {

/// Handing work to a thread costs as much as looking through some dozen notes.
constexpr size_t searchedAtOnce = 500;

/// Which notes belong to a place.
class PlaceFilter {
public:
    explicit PlaceFilter(const ListSource &source)
        : m_source(source)
        , m_place(*source.place)
        , m_isRoot(m_place.value == source.root)
        , m_folder(NotePaths::relative(m_place.value, source.root))
    {
    }

    bool accepts(const NoteSummary &note) const
    {
        using Kind = SidebarItem::Kind;
        // Without an open folder, the places made of folders (a folder, unfiled, archive, trash,
        // templates) accept nothing, while all notes, tasks, tags and pins are still judged note
        // by note.
        const bool isInWorkspace = !m_source.root.isEmpty();
        const auto isIn = [&](QLatin1StringView folder) { return isInWorkspace && LibraryContents::isIn(folder, note); };
        switch (m_place.kind) {
        case Kind::AllNotes: return !LibraryContents::hides(note);
        case Kind::Tasks: return note->openTaskCount > 0 && !LibraryContents::hides(note);
        case Kind::Tag: return note.hasTag(m_place.value) && !LibraryContents::hides(note);
        case Kind::Folder: return isInWorkspace && isInFolder(note) && !LibraryContents::hides(note);
        case Kind::Unfiled: return isInWorkspace && note->folder.isEmpty();
        case Kind::Pinned: return PinStore::contain(m_source.pins, note->relativePath()) && !LibraryContents::isLeaving(note);
        case Kind::Archive: return isIn(SystemFolders::archive);
        case Kind::Trash: return isIn(SystemFolders::trash);
        case Kind::Templates: return isIn(SystemFolders::templates);
        case Kind::Files: return false; // it shows attachments
        }
        return false;
    }

private:
    bool isInFolder(const NoteSummary &note) const
    {
        if (m_isRoot)
            return m_source.includesSubfolders || note->folder.isEmpty();
        if (!note->folder.startsWith(m_folder))
            return false;
        // A common beginning isn't enough. With "Work" as m_folder, "Work" itself fits by its
        // length and "Work/Plans" by the slash at index 4, but "Workshop" has an "s" there and
        // stays out. The index exists, as a folder that gets this far is longer than m_folder.
        return note->folder.size() == m_folder.size()
            || (m_source.includesSubfolders && note->folder[m_folder.size()] == u'/');
    }

    // Both references lead into the caller's ListSource, which has to outlive the filter.
    const ListSource &m_source;
    const SidebarItem &m_place;
    const bool m_isRoot;
    const QString m_folder;
};

/// Whether a search leaves the note in the list. Its excerpt then shows why.
bool passesSearch(NoteSummary &note, const ListSource &source)
{
    for (const SearchToken &token : source.tokens) {
        if (!token.matches(note))
            return false;
    }
    if (!source.query.exclude.isEmpty() && note.matchesAny(source.query.exclude))
        return false;
    const QStringList &terms = source.query.include;
    if (terms.isEmpty())
        return true;
    // From here on one hit is enough: in the note itself, then in the names of its attachments,
    // then in the text recognised in them. The first one found also decides what the excerpt
    // shows.
    if (note.matches(terms)) {
        note.showHits(terms);
        return true;
    }
    if (note->attachmentNames.contains(source.fileName)) {
        note.show(note.excerpt(), terms); // its link is written otherwise than the file is called ("%E5%9B%B3.png")
        return true;
    }
    const auto hit = source.recognised.match(note, terms);
    if (hit)
        note.show(interfaceText(hit->isPdf ? u"PDFの中の文字: " : u"画像の中の文字: ") + hit->excerpt, terms);
    return hit.has_value();
}

/// What the place and the search leave of some of the notes.
QList<NoteSummary> find(const ListSource &source, std::span<const NoteSummary> notes)
{
    const PlaceFilter place(source);
    const bool showsTasks = source.place->kind == SidebarItem::Kind::Tasks
        || std::any_of(source.tokens.begin(), source.tokens.end(),
                       [](const SearchToken &token) { return token.kind == SearchToken::Kind::HasOpenTasks; });
    QList<NoteSummary> found;
    for (const NoteSummary &candidate : notes) {
        if (!place.accepts(candidate))
            continue;
        NoteSummary note = candidate;
        // Has to come before the search: one without words to look for leaves the task as the
        // excerpt, and a hit on an attachment's name keeps whatever is set here.
        if (showsTasks && !note->taskSnippet.isEmpty())
            note.show(note->taskSnippet);
        if (passesSearch(note, source))
            found.append(std::move(note));
    }
    return found;
}

/// Several threads look through the texts of many notes.
QList<NoteSummary> find(const ListSource &source)
{
    const std::span<const NoteSummary> notes(source.notes);
    if (!source.isFiltering() || notes.size() <= searchedAtOnce)
        return find(source, notes);
    std::vector<std::span<const NoteSummary>> parts;
    // 1200 notes make parts of 500, 500 and 200; the minimum keeps the last one from reaching
    // beyond the end.
    for (size_t start = 0; start < notes.size(); start += searchedAtOnce)
        parts.push_back(notes.subspan(start, std::min(searchedAtOnce, notes.size() - start)));
    // The parts are views into source.notes and not copies. That works because this call blocks
    // until the last part is done, so the source stays alive meanwhile.
    const auto found = QtConcurrent::blockingMapped<QList<QList<NoteSummary>>>(&Threads::prompt(), parts, [&source](const auto &part) {
        return find(source, part);
    });
    QList<NoteSummary> all;
    for (const QList<NoteSummary> &part : found)
        all += part;
    return all;
}

/// The order of the paths' UTF-8 bytes, which is that of their characters and not that of UTF-16 units.
bool isPathBefore(QStringView left, QStringView right)
{
    const auto [one, other] = std::mismatch(left.begin(), left.end(), right.begin(), right.end());
    // Where one path is the beginning of the other, the shorter one comes first. Equal paths give
    // false, as std::sort demands.
    if (one == left.end() || other == right.end())
        return one == left.end() && other != right.end();
    // Surrogates (D800 to DFFF) stand for characters above U+FFFF, yet are smaller than the units
    // E000 to FFFF. So U+FF21 comes before U+1F600, although the latter begins with the unit D83D;
    // when just one side is a surrogate, that side is the later one.
    return one->isSurrogate() == other->isSurrogate() ? *one < *other : other->isSurrogate();
}

std::strong_ordering compare(const NoteFacts &left, const NoteFacts &right, SortKey key)
{
    switch (key) {
    case SortKey::Title: return left.titleOrder <=> right.titleOrder;
    case SortKey::Modified: return left.modified <=> right.modified;
    case SortKey::Created: return left.created <=> right.created;
    }
    return std::strong_ordering::equal;
}

/// Equal ones stand by path, in both directions, so that the order never changes by itself.
QList<NoteSummary> sorted(const QList<NoteSummary> &notes, ViewOptions order)
{
    // Sorting moves only these numbers about; a summary is copied once, when its final place is
    // known.
    std::vector<qsizetype> positions(size_t(notes.size()));
    std::iota(positions.begin(), positions.end(), 0);
    std::sort(positions.begin(), positions.end(), [&notes, order](qsizetype left, qsizetype right) {
        const NoteFacts &one = notes[left].facts();
        const NoteFacts &other = notes[right].facts();
        const auto difference = compare(one, other, order.key);
        // Equal keys must not reach the next line: descending, it would answer true for both
        // directions, and std::sort needs a strict order.
        if (difference != 0)
            return (difference < 0) == order.ascending;
        return isPathBefore(one.path, other.path);
    });
    QList<NoteSummary> result;
    result.reserve(notes.size());
    for (const qsizetype position : positions)
        result.append(notes[position]);
    return result;
}

/// The rows of a list, in the order in which they are added.
class Rows {
public:
    explicit Rows(VisibleList &list) : m_list(list) { list.items.reserve(list.noteCount()); }

    void addHeader(const NoteListItem &header) { m_list.items.append(header); }
    void addNotes(const QList<NoteSummary> &notes, bool pinned)
    {
        for (const NoteSummary &note : notes) {
            // The size before the append is the index of the new row, so this line has to stay
            // first. Headers count as rows, too: below a single header, the first note has row 1.
            m_list.rows.insert(note->path, m_list.items.size());
            m_list.items.append({.kind = NoteListItem::Kind::Note, .id = note->id, .note = note, .pinned = pinned});
        }
    }

private:
    VisibleList &m_list;
};

void addRows(VisibleList &list, const ListSource &source)
{
    const bool isPinnedPlace = source.place->kind == SidebarItem::Kind::Pinned;
    const QList<NoteGroup> groups = source.groupsByDate && source.order.key != SortKey::Title
        ? NoteGroup::make(list.others, source.order.key, QDateTime::currentDateTime())
        : QList<NoteGroup>();
    Rows rows(list);
    const bool hasPinnedHeader = !list.pinned.isEmpty() && !groups.isEmpty();
    if (hasPinnedHeader) {
        // A search shows all that it finds.
        const bool isExpanded = source.isPinnedExpanded || source.isFiltering();
        rows.addHeader({.kind = NoteListItem::Kind::Header, .id = NoteListItem::pinnedHeader, .title = interfaceText(u"ピン留め"),
                        .isFirst = true, .collapsible = !source.isFiltering(), .isExpanded = isExpanded});
        // Notes below a collapsed header get neither a row nor an entry in list.rows, but
        // list.pinned and noteCount() still include them.
        if (isExpanded)
            rows.addNotes(list.pinned, true);
    } else {
        rows.addNotes(list.pinned, true);
    }
    for (const NoteGroup &group : groups) {
        // The addresses can be compared because `group` refers to the element in the list itself;
        // a copy made by the loop would never be the first.
        rows.addHeader({.kind = NoteListItem::Kind::Header, .id = group.id, .title = group.title,
                        .isFirst = !hasPinnedHeader && &group == &groups.first()});
        rows.addNotes(group.notes, isPinnedPlace);
    }
    if (groups.isEmpty())
        rows.addNotes(list.others, isPinnedPlace);
}

} // namespace

VisibleList VisibleList::make(const ListSource &source)
{
    VisibleList list;
    // The functions below dereference the place without asking again.
    if (!source.place)
        return list;
    list.others = sorted(find(source), source.order);
    if (source.place->kind != SidebarItem::Kind::Pinned) {
        // A stable partition keeps the sorted order within both halves, so neither has to be
        // sorted again.
        const auto firstOther = std::stable_partition(list.others.begin(), list.others.end(), [&source](const NoteSummary &note) {
            return PinStore::contain(source.pins, note->relativePath());
        });
        list.pinned = QList<NoteSummary>(list.others.begin(), firstOther);
        list.others.erase(list.others.begin(), firstOther);
    }
    addRows(list, source);
    return list;
}
