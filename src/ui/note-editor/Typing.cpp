/*
 * Turns typed keys, composed text and line breaks into edits that keep the Markdown in order, such
 * as blanks that move out of a style or numbers that follow a change. insert(), insertFinished()
 * and insertNewline() first read the caret and the lines as they are, then let the special cases
 * try, and fall back on the surface's plain insertion. What was just typed is remembered in
 * m_marks and the begun line or note, so that a following key can go on from it or take it back;
 * caretMoved() has to be called for these to be forgotten in time.
 */
#include "ui/note-editor/Typing.h"

#include "core/markdown/InlineMarks.h"
#include "core/markdown/InlineStyles.h"
#include "ui/note-editor/BlockEdges.h"
#include "ui/note-editor/FollowingNumbers.h"
#include "ui/note-editor/KeptMarks.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/MarkdownSurface.h"

using namespace Qt::StringLiterals;

namespace {

/// A blank at the beginning of a style goes before its marks. The caret stays in it.
bool writeBeforeStyles(MarkdownSurface &surface, const EditorContext &context, qsizetype caret, const QString &blanks)
{
    const auto place = KeptMarks::beforeStyles(context, caret);
    if (!place)
        return false;
    // The formats are read before the edit and given back after it, so that the next letter is
    // written as it would have been without the blank.
    const FormatState formats = surface.formatState();
    if (surface.changeText({*place, 0}, blanks, TextRange{caret + blanks.size(), 0}))
        surface.goOnWith(formats);
    // True also when the surface refused the change: the blank counts as dealt with and is not
    // tried elsewhere.
    return true;
}

} // namespace

Typing::Typing(MarkdownSurface &surface, const EditorContext &context, WholeEdits &edits)
    : m_surface(surface)
    , m_context(context)
    , m_edits(edits)
    , m_begunLine(context)
    , m_dividedLines(context)
    , m_begunNote(surface, context)
{
}

void Typing::caretMoved()
{
    m_marks = {};
    m_begunNote.caretMoved();
    m_begunLine.caretMoved();
}

bool Typing::needsSpace(qsizetype place, const QString &typed) const
{
    const StructureLine &line = m_context.lines.lineAt(place);
    // A sign that folds it belongs to a callout's marker.
    const auto callout = m_context.reveal.calloutMarker(line);
    // Directly behind "[!note]" a "-" or "+" is joined on, while other text needs the space. If
    // the marker ends in something other than "]", any text needs it.
    if (callout && callout->end() == place)
        return !m_surface.text().first(place).endsWith(u']') || (typed != u"-" && typed != u"+");
    // Composed text is already in the line but does not count: ">ab" with "ab" being composed has
    // 3 - 2 = 1 characters of its own, and so is still a bare quote marker.
    const qsizetype composed = m_surface.markedRange().value_or(TextRange{}).length;
    return line.contentLength - composed == 1 && place == line.start + 1 && m_surface.text()[line.start] == u'>';
}

/// Who writes Markdown begins a title with its marker, which the line has already.
bool Typing::repeatsTitleMarker(qsizetype place) const
{
    const StructureLine &line = m_context.lines.lineAt(place);
    return m_context.lines.isTitle(line) && place == SelectionRules::textStart(m_context, line) + 1 && m_surface.text()[place - 1] == u'#';
}

/// Where the text goes on that is typed; nothing while something is composed or selected.
std::optional<qsizetype> Typing::typingPlace() const
{
    return m_surface.hasMarkedText() || !m_surface.selectedRange().isEmpty() ? std::nullopt : std::optional(m_surface.selectedRange().location);
}

/// Whether there was an edit to be made, and it was.
bool Typing::make(const std::optional<EditResult> &result)
{
    // False can mean that there was no result or that the surface refused it; callers then go on
    // with their next way.
    return result && m_surface.changeText(result->edit->range, result->edit->text, result->selection);
}

/// A blank at the end of a style goes behind its marks, and the next letter goes on in the style.
bool Typing::writeBehindStyles(const QString &blanks)
{
    const auto caret = typingPlace();
    const auto place = caret ? KeptMarks::behindStyles(m_context, *caret) : std::nullopt;
    if (!place)
        return false;
    const FormatState formats = m_surface.formatState();
    if (m_surface.changeText({*place, 0}, blanks, TextRange{*place + blanks.size(), 0}))
        m_surface.goOnWith(formats);
    return true;
}

void Typing::insert(const QString &text, std::optional<TextRange> replaced)
{
    if (!replaced)
        m_begunNote.goOnBehindReference(text);
    // Text that is being composed gives way first, then the range that was asked for, then the
    // selection.
    const qsizetype place = m_surface.markedRange().value_or(replaced.value_or(m_surface.selectedRange())).location;
    // For "#" and a blank at the beginning of a title, the sign is removed and the blank is not
    // written, as the line has both already.
    if (text == u" " && !replaced && m_surface.selectedRange().isEmpty() && repeatsTitleMarker(place)) {
        m_surface.changeText({place - 1, 1}, {}, TextRange{place - 1, 0});
        return;
    }
    const auto caret = typingPlace();
    // The caret is read again for markerIsRetyped(), because the edit has just moved it.
    if (text == u" " && !replaced && caret && make(m_begunLine.withoutRepeatedMarker(*caret)))
        return m_begunLine.markerIsRetyped(m_surface.selectedRange().location);
    if ((text == u" " || text == u"\t" || text == u"\u3000") && !replaced && caret && (writeBeforeStyles(m_surface, m_context, *caret, text) || writeBehindStyles(text)))
        return;
    const auto typing = m_surface.blocks().typing();
    const QChar first = text.isEmpty() ? QChar() : text.front();
    // A selection that reaches into another line gets no space added, since needsSpace() judges
    // only the line where the text begins.
    const bool staysInLine = m_surface.selectedRange().end() <= m_context.lines.lineAt(place).contentEnd();
    const bool isWord = staysInLine && !text.isEmpty() && first != u'\n' && first != u' ' && first != u'\t';
    // Copied before the insertion, because a caretMoved() on the way empties m_marks, and the sign
    // typed now may have to join the old run.
    const TextRange marks = m_marks;
    // Named with its class, so that no override of insertText() is called from here.
    m_surface.MarkdownSurface::insertText(isWord && needsSpace(place, text) ? u' ' + text : text, replaced);
    // Remembered only if the caret stands right behind this one character, so not when a space was
    // added before it. Two signs typed at 10 and 11 give first the run at 10 with length 1, then
    // the same with length 2; a sign elsewhere begins a new run.
    if (text.size() == 1 && (InlineStyles::isSign(first) || u"`])>\\"_s.contains(first)) && m_surface.selectedRange() == TextRange{place + 1, 0})
        m_marks = marks.end() == place ? TextRange{marks.location, marks.length + 1} : TextRange{place, 1};
    if (text.endsWith(u']'))
        m_begunNote.addMissing();
}

/// Whether composed text stands in a link that it might end.
bool Typing::mayEndLink(const QString &composed) const
{
    const auto marked = m_surface.markedRange();
    if (!marked || !InlineMarks::mayEndLink(composed))
        return false;
    // The link is looked for in the text as it was before composing. This copies the whole note,
    // so the cheaper questions come first.
    const QString before = QString(m_surface.text()).remove(marked->location, marked->length);
    return InlineMarks::linkAround(marked->location, before, m_context.lines.hasTitleLine()).has_value();
}

void Typing::insertFinished(const QString &text, std::optional<TextRange> replaced)
{
    if (!replaced && mayEndLink(text))
        m_surface.TextSurface::setMarkedText({}, {}); // and it is written as if by keys
    // While composing goes on, or when a range other than the selection is to be replaced, the
    // text goes in as it is, without the rules below.
    if (m_surface.hasMarkedText() || replaced.value_or(m_surface.selectedRange()) != m_surface.selectedRange())
        return m_surface.TextSurface::insertText(text, replaced);
    if (!text.startsWith(u'\n'))
        beginText(text); // a step by itself: the word that is typed here is another one
    // From here to the end everything is one step to undo. Each way out has to close the group,
    // also the early one.
    m_surface.store().beginUndoGroup();
    if (text == u"\n" && m_edits.breakBeforeItem()) {
        m_surface.store().endUndoGroup();
        return;
    }
    // Worked out while the selection is still there, but written only after the text is in.
    QList<TextReplacement> numbers = FollowingNumbers::without(m_context, m_surface.selectedRange());
    const TextRange place = m_edits.placeForText();
    const bool isText = place.isEmpty() && !text.isEmpty() && !text.startsWith(u'\n');
    if (const auto room = isText ? BlockEdges::roomFor(m_context, place.location) : BlockEdges::Room(); room.isNeeded()) {
        m_surface.TextSurface::insertText(room.before + text + room.behind, room.place);
        // The caret belongs behind the text but before the room that follows it. For a place at
        // 40, one character before and a text of three, that is 40 + 1 + 3 = 44.
        m_surface.setSelectedRange({room.place.location + room.before.size() + text.size(), 0});
    } else if (text.contains(u'\n') && !place.isEmpty()) {
        // The numbers are handed over and the list is left empty, so that the write() below does
        // not apply them a second time.
        m_edits.insertLines(text, std::exchange(numbers, {}));
    } else if (!m_edits.replace(place, text)) {
        m_surface.TextSurface::insertText(text, place);
    }
    FollowingNumbers::write(m_surface, numbers);
    m_surface.store().endUndoGroup();
}

void Typing::insertNewline()
{
    // Comes before the caret is read, so that the place is right even if this changes the text.
    m_begunNote.goOnBehindReference(u"\n"_s);
    const auto caret = typingPlace();
    const auto parted = caret ? m_begunLine.withPartedQuote(*caret) : std::nullopt;
    // The marker is forgotten on both ways, but only after withPartedQuote() has been asked.
    m_begunLine.forgetMarker();
    if (parted)
        return m_surface.apply(*parted);
    // The line, its text and the number of lines are copied now, because after the break the
    // structure describes the divided text.
    const StructureLine before = m_context.lines.lineAt(m_surface.selectedRange().location);
    const QString line = m_surface.store().view(before.contentRange()).toString();
    const qsizetype count = m_context.lines.lines().size();
    m_surface.MarkdownSurface::insertNewline();
    if (caret)
        m_dividedLines.add(line, *caret - before.start, count, m_surface.selectedRange().location);
    // The new line is told whether the one before had a marker, and where the caret ended up after
    // the break.
    m_begunLine.begin(before.kind.marker > 0, before.start, m_surface.selectedRange());
}

bool Typing::partFromItem()
{
    const auto parted = m_begunLine.partedFromItem(m_surface.selectedRange().location);
    return !m_surface.hasMarkedText() && make(parted);
}

bool Typing::goOnWithItem(const QString &typed)
{
    const auto caret = typingPlace();
    return caret && make(m_begunLine.withoutMarker(*caret, typed));
}

void Typing::giveUpText() { m_begunLine.endItemAgain(m_surface.selectedRange().location); }

bool Typing::takeBackMark()
{
    // Works only while the caret stands right behind the run. For a run at 10 with length 2 it
    // must be at 12; the character at 11 goes, and a run of length 1 is left for the next call.
    const TextRange marks = m_marks;
    if (marks.isEmpty() || m_surface.selectedRange() != TextRange{marks.end(), 0} || m_surface.hasMarkedText())
        return false;
    m_surface.TextSurface::insertText({}, TextRange{marks.end() - 1, 1});
    // Set after the deletion, since a caretMoved() caused by it would empty the run.
    m_marks = {marks.location, marks.length - 1};
    return true;
}
