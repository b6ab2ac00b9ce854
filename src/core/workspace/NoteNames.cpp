/*
 * Finds the note that a link means and collects the names to offer while writing. target()
 * compares names first and lets distance() decide between notes that share one; the other
 * functions build lists without repeats or sorted by use. The notes are only read, and the pointer
 * that target() returns leads into the caller's list.
 */
#include "core/workspace/NoteNames.h"

#include "base/Characters.h"
#include "base/FileNames.h"
#include "base/Trim.h"
#include "core/markdown/MarkdownText.h"
#include "core/markdown/WikiLinks.h"
#include "core/notes/NotePaths.h"
#include "core/notes/SystemFolders.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool isInTrash(const NoteSummary &note) { return SystemFolders::contains(SystemFolders::trash, note->relativePath()); }

struct Tag {
    QString name; ///< with those around it
    int count;
    NameOrder::Key order;
};

void addTags(const QList<TagNode> &nodes, const QString &parent, const QHash<QString, int> &counts, QList<Tag> &tags)
{
    for (const TagNode &node : nodes) {
        const QString name = parent + node.name;
        // A node "b" below "a" is listed as "a/b", but counted by its id; without an entry the
        // count is 0.
        tags.append({name, counts.value(node.id), NameOrder::Key(name)});
        addTags(node.children, name + u'/', counts, tags);
    }
}

} // namespace

NoteNames::Distance NoteNames::distance(QStringView link, const QString &relativePath, bool isBeside)
{
    const QString path = link.contains(u'/') ? u'/' + FileNames::key(Trim::spacesAndTabs(link)) : QString();
    const QString place = path.isEmpty() ? QString() : u'/' + FileNames::key(relativePath);
    // The slash in front makes whole folder names match: "work/plan" means "old/work/plan.md", but
    // not "homework/plan.md". The flags are negated because false sorts first.
    const bool isMeant = !path.isEmpty() && (place.endsWith(path) || place.endsWith(path + u".md"_s));
    return {!isMeant, !isBeside, Characters::count(relativePath), relativePath};
}

const NoteSummary *NoteNames::target(const QString &link, const QList<NoteSummary> &notes, const QString &linkingNote)
{
    const QString key = WikiLinks::key(link);
    if (key.isEmpty())
        return nullptr;
    // With its slash at the end; empty without a linking note, and then no note counts as beside
    // it.
    const QString folder = linkingNote.first(linkingNote.lastIndexOf(u'/') + 1);
    const auto distanceTo = [&](const NoteSummary &note) {
        return distance(link, note->relativePath().toString(), !folder.isEmpty() && note->path.first(note->path.lastIndexOf(u'/') + 1) == folder);
    };
    const NoteSummary *nearest = nullptr;
    for (const NoteSummary &note : notes) {
        // The distance is worked out only when a second note has the same name.
        if (FileNames::key(NotePaths::baseName(note->path)) == key && !isInTrash(note) && (!nearest || distanceTo(note) < distanceTo(*nearest)))
            nearest = &note;
    }
    return nearest;
}

QStringList NoteNames::forLinks(const QList<NoteSummary> &notes)
{
    QList<const NoteFacts *> latest;
    for (const NoteSummary &note : notes) {
        if (!isInTrash(note))
            latest.append(&note.facts());
    }
    std::ranges::stable_sort(latest, [](const NoteFacts *left, const NoteFacts *right) { return left->modified > right->modified; });
    QStringList names;
    QSet<QString> seen;
    for (const NoteFacts *note : latest) {
        const QString name = NotePaths::baseName(note->path);
        if (std::ranges::any_of(name, [](QChar unit) { return u"[]|#\n"_s.contains(unit); }))
            continue; // a link would end there
        // The set grows only for a new name: of "Plan" and an older "plan", just "Plan" is
        // offered.
        const qsizetype before = seen.size();
        seen.insert(name.toLower());
        if (seen.size() > before)
            names.append(name);
    }
    return names;
}

QList<EditorSources::Heading> NoteNames::headings(const QString &text)
{
    QList<OutlineItem> items = MarkdownText::outline(text);
    // Only a first heading of level 1 is the title; later ones of that level stay. Of equal titles
    // the first one keeps its level.
    if (!items.isEmpty() && items.first().level == 1)
        items.removeFirst();
    QList<EditorSources::Heading> headings;
    for (const OutlineItem &item : items) {
        if (std::ranges::none_of(headings, [&item](const auto &heading) { return heading.title == item.title; }))
            headings.append({item.title, item.level});
    }
    return headings;
}

QStringList NoteNames::tags(const LibraryContents &library)
{
    QList<Tag> tags;
    addTags(library.tags, {}, library.tagCounts, tags);
    std::ranges::stable_sort(tags, [](const Tag &left, const Tag &right) {
        // Equally used tags follow by name, with keys made once per tag instead of at each
        // comparison.
        return left.count != right.count ? left.count > right.count : left.order < right.order;
    });
    QStringList names;
    for (const Tag &tag : tags)
        names.append(tag.name);
    return names;
}
