/*
 * Decides whether a note meets one condition of the search field, by its attachments, its open
 * tasks or its tags.
 */
#include "core/notes/SearchToken.h"

#include "core/notes/NoteSummary.h"

using namespace Qt::StringLiterals;

bool SearchToken::matches(const NoteSummary &note) const
{
    switch (kind) {
    case Kind::HasAttachment: return note->attachment || !note->attachmentNames.isEmpty();
    case Kind::HasOpenTasks: return note->openTaskCount > 0;
    case Kind::HasTag: return !note->tags.isEmpty();
    case Kind::Tag: return note.hasTag(key);
    }
    Q_UNREACHABLE();
}
