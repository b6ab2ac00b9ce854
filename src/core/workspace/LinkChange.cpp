/*
 * Decides in of(), with all notes at hand, whether links by name can change, lets concerns() sort
 * out notes by their link keys, and has apply() rewrite Markdown paths first and names in that
 * result.
 */
#include "core/workspace/LinkChange.h"

#include "core/notes/NotePaths.h"

#include <algorithm>

LinkChange LinkChange::of(const WikiLinks::Move &move, const QList<NoteSummary> &notes)
{
    LinkChange change{move, WikiLinks::key(NotePaths::baseName(move.from)), {}};
    const QString newName = NotePaths::baseName(move.to);
    // Links with the old name may mean another note that has it too.
    const auto hasOldName = [&](const NoteSummary &note) {
        return note->path != move.from && note->path != move.to && WikiLinks::key(NotePaths::baseName(note->path)) == change.oldKey;
    };
    if (!move.isFolder && newName != NotePaths::baseName(move.from) && std::ranges::none_of(notes, hasOldName))
        change.newName = newName;
    return change;
}

bool LinkChange::concerns(const QStringList &linkKeys) const
{
    return move.isFolder ? !linkKeys.isEmpty() : linkKeys.contains(oldKey);
}

std::optional<QString> LinkChange::apply(const QString &text, const QString &note) const
{
    const auto byPath = WikiLinks::movingMarkdownLinks(text, note, move);
    if (!newName || note == move.to)
        return byPath;
    // Names are replaced in the text with paths already changed; if no name matches, the result by
    // path still counts, which may be nothing.
    const auto byName = WikiLinks::rewrite(byPath.value_or(text), oldKey, *newName);
    return byName ? byName : byPath;
}
