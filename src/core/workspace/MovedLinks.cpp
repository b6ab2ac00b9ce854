#include "core/workspace/MovedLinks.h"

#include "base/FileNames.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/AttachmentLinks.h"
#include "core/notes/NotePaths.h"
#include "core/workspace/NoteRewrite.h"

#include <QFileInfo>
#include <QMultiHash>

#include <algorithm>

using FileNames::folderOf;

namespace {

/// Applies one change after the other to a text, and remembers whether any did something.
class Edited {
public:
    explicit Edited(const QString &text) : m_text(text) {}

    const QString &text() const { return m_text; }
    void take(const std::optional<QString> &changed)
    {
        if (!changed)
            return;
        m_text = *changed;
        m_isChanged = true;
    }
    std::optional<QString> result() const { return m_isChanged ? std::optional(m_text) : std::nullopt; }

private:
    QString m_text;
    bool m_isChanged = false;
};

} // namespace

MovedLinks::MovedLinks(const QList<FileMover::Moved> &moves, Scope scope, const QString &title)
    : m_scope(scope)
    , m_title(title)
{
    for (const FileMover::Moved &move : moves) {
        const bool isFolder = QFileInfo(move.to).isDir();
        m_items.append({{move.from, move.to, isFolder}, !isFolder && !NotePaths::isNote(move.to), WikiLinks::key(NotePaths::baseName(move.from)), {}});
    }
}

void MovedLinks::setNotes(const QList<NoteSummary> &notes)
{
    QMultiHash<QString, Item *> renamed;
    for (Item &item : m_items) {
        const QString newName = NotePaths::baseName(item.move.to);
        if (m_scope == Scope::MovedNotes || item.move.isFolder || newName == NotePaths::baseName(item.move.from))
            continue;
        item.newName = newName;
        renamed.insert(item.oldKey, &item);
    }
    if (renamed.isEmpty())
        return;
    // Links with the old name may mean another note that has it too.
    for (const NoteSummary &note : notes) {
        for (Item *const item : renamed.values(WikiLinks::key(NotePaths::baseName(note->path)))) {
            if (note->path != item->move.from && note->path != item->move.to)
                item->newName.reset();
        }
    }
}

/// The moved item that the note is, or lies in.
const MovedLinks::Item *MovedLinks::itemWith(const QString &note) const
{
    const auto item = std::ranges::find_if(m_items, [&note](const Item &item) { return NotePaths::isWithin(note, item.move.to); });
    return item == m_items.end() ? nullptr : &*item;
}

bool MovedLinks::concern(const QString &note, const QStringList &linkKeys) const
{
    // Summaries only know of links to notes.
    const auto mayBeLinked = [&linkKeys](const Item &item) { return item.isAttachment || item.move.isFolder || linkKeys.contains(item.oldKey); };
    return itemWith(note) || (m_scope == Scope::AllNotes && std::ranges::any_of(m_items, mayBeLinked));
}

std::optional<QString> MovedLinks::followed(const QString &text, const QString &note, Follow follow) const
{
    // First the links follow their targets as if the note still lay where it was, then they follow the note.
    const Item *const own = itemWith(note);
    const QString former = own ? NotePaths::moved(note, own->move.to, own->move.from) : note;
    Edited edited(text);
    if (m_scope == Scope::AllNotes) {
        const QSet<QString> linkKeys = WikiLinks::linkKeys(text);
        for (const Item &item : m_items) {
            const auto &[from, to, isFolder] = item.move;
            if (!isFolder && !item.isAttachment && !linkKeys.contains(item.oldKey))
                continue;
            const bool movedAlong = &item == own && isFolder;
            const QString place = movedAlong ? note : former;
            if (item.isAttachment)
                edited.take(AttachmentLinks::renaming(edited.text(), folderOf(place), from, to));
            else
                edited.take(WikiLinks::movingMarkdownLinks(edited.text(), place, item.move));
            if (isFolder)
                edited.take(AttachmentLinks::followingFolder(edited.text(), folderOf(former), folderOf(place), from, to));
        }
    }
    if (own && folderOf(former) != folderOf(note))
        edited.take(AttachmentLinks::moving(edited.text(), folderOf(former), folderOf(note), own->move.from));
    if (follow == Follow::DeadLinks)
        edited.take(AttachmentLinks::keepingLive(edited.text(), text, folderOf(note)));
    edited.take(renamed(edited.text(), note));
    if (own && !m_title.isEmpty())
        edited.take(NoteRewrite::withTitle(edited.text(), m_title));
    return edited.text() == text ? std::nullopt : edited.result();
}

std::optional<QString> MovedLinks::renamed(const QString &text, const QString &note) const
{
    Edited edited(text);
    for (const Item &item : m_items) {
        if (!item.newName || note == item.move.to)
            continue;
        if (WikiLinks::canMean(*item.newName))
            edited.take(WikiLinks::rewrite(edited.text(), item.oldKey, *item.newName));
        else
            edited.take(WikiLinks::madeMarkdown(edited.text(), item.oldKey, LinkPath::relative(folderOf(note), item.move.to)));
    }
    return edited.result();
}
