/*
 * Prepares the place where an input method composes its text, and restores the note when nothing
 * comes of it. `begin()` may add a line or a blank, and puts a letter in place of a selection
 * where marks or numbers change with it; two flags tell `giveUp()` afterwards what to take back.
 */
#include "ui/note-editor/Composing.h"

#include "ui/note-editor/BlockEdges.h"
#include "ui/note-editor/FollowingNumbers.h"
#include "ui/note-editor/KeptMarks.h"
#include "ui/writing/MarkdownSurface.h"

using namespace Qt::StringLiterals;

TextRange Composing::begin(const QString &text)
{
    m_typing.goOnBehindReference(text);
    m_surface.store().beginUndoGroup();
    // Has to be read from the selection before anything changes the text. It is written further
    // down, once the place is held.
    const QList<TextReplacement> numbers = FollowingNumbers::without(m_context, m_surface.selectedRange());
    const bool isParted = m_typing.beginText(text);
    TextRange place = m_edits.placeForText();
    const BlockEdges::Room room = place.isEmpty() ? BlockEdges::roomFor(m_context, place.location) : BlockEdges::Room();
    if (room.isNeeded())
        m_madeRoom = m_surface.changeText(room.place, room.before + room.behind, TextRange{room.place.location + room.before.size(), 0});
    else
        m_madeRoom = place.isEmpty() && m_typing.needsSpace(place.location, text) && m_surface.changeText(place, u" "_s, TextRange{place.location + 1, 0});
    m_madeRoom = m_madeRoom || isParted;
    m_isOverSelection = !place.isEmpty();
    // A letter holds the place among marks and numbers that go or are written anew.
    const bool isHeld = m_isOverSelection
        && (m_edits.replace(place, u"x"_s) || (!numbers.isEmpty() && m_surface.changeText(place, u"x"_s, TextRange{place.location + 1, 0})));
    FollowingNumbers::write(m_surface, numbers);
    // The caret is behind the single letter now, so the place to compose in is that letter itself.
    if (isHeld)
        place = {m_surface.selectedRange().location - 1, 1};
    else if (m_madeRoom)
        place = m_surface.selectedRange();
    if (m_surface.store().endUndoGroup())
        m_surface.store().continueStep();
    return place;
}

void Composing::giveUp()
{
    // There must be marked text, as the range is read unchecked.
    const TextRange marked = *m_surface.markedRange();
    // What was selected is deleted now, as by a key.
    const auto left = m_isOverSelection ? KeptMarks::replacing(m_context, marked, {}) : std::nullopt;
    // What is left is worked out while the marked text is still there, over a range that covers
    // both.
    const TextRange whole = left ? left->range.united(marked) : marked;
    const QString rest = left ? TextReplacement{left->range.shifted(-whole.location), left->text}.appliedTo(m_surface.store().view(whole)) : QString();
    m_surface.store().beginUndoGroup();
    m_surface.TextSurface::setMarkedText({}, {});
    // The marked text is gone by now, so the range is shorter by its length: with 7 characters in
    // all and 3 of them marked, 4 are replaced.
    if (left)
        m_surface.changeText({whole.location, whole.length - marked.length}, rest, TextRange{left->caret, 0});
    m_surface.store().endUndoGroup();
    // The flag is cleared along the way, so the room isn't undone a second time.
    if (std::exchange(m_madeRoom, false)) {
        m_surface.undo();
        m_typing.giveUpText();
    }
}
