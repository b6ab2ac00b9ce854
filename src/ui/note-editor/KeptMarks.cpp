/*
 * Works out replacements that leave hidden markup whole, and finds places beside styles where
 * blanks can go. replacing and pasting first make sure that the marks at both ends of the range
 * are hidden, then let LetterEdits compute the edit, and answer only if it differs from plainly
 * putting the text there. The other functions look at the links and styles around one place.
 * Nothing here changes the store: an answer is a proposal that holds for the text as it is at the
 * call.
 */
#include "ui/note-editor/KeptMarks.h"

#include "core/markdown/InlineMarks.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/ShownText.h"
#include "core/markdown/StylesOverLines.h"
#include "ui/note-editor/HiddenSpans.h"

using Kind = InlineSpan::Kind;

namespace KeptMarks {
namespace {

/// Whether somebody who changes a range means a sign of a mark that shows.
bool takesSeenMark(const EditorContext &context, qsizetype place, TextRange range)
{
    // A span's signs count only if they are text for the range, so a range that reaches beyond the
    // span doesn't mean them, except where markup is always shown.
    return std::ranges::any_of(context.reveal.syntax(context.lines.lineAt(place)).spans, [&](const InlineSpan &span) {
        return HiddenSpans::isText(context, span, range) && (span.open.intersects(range) || span.close.intersects(range));
    });
}

/// Whether the marks of a part of the text are hidden, and none of them is meant that shows.
bool isHidden(const EditorContext &context, TextRange range)
{
    // A range may start on one line and end on another, so the line at each end is asked.
    return context.reveal.mode() != SyntaxReveal::Mode::Always && !takesSeenMark(context, range.location, range) && !takesSeenMark(context, range.end(), range);
}

std::optional<Replace> replaced(const EditorContext &context, TextRange range, const QString &text, LetterEdits::Put put)
{
    const StructureLine first = context.lines.lineAt(range.location), last = context.lines.lineAt(range.end());
    // Most lines have no marks.
    const QStringView lines = context.store.view(TextRange::between(first.start, last.contentEnd()));
    if (put == LetterEdits::Put::Letters && std::ranges::none_of(lines, ShownText::mayBeMark))
        return {};
    // True when lines are removed from the start of one to the start of another, so that `last`
    // moves up unharmed; it must be plain for the marks to be worked out.
    const bool isWholeLines = text.isEmpty() && range == TextRange::between(first.start, last.start);
    if (first.codeBlock || (isWholeLines && !StylesOverLines::isPlain(last)))
        return {};
    const EditResult result = LetterEdits::replaced({context.store.text(), context.lines.structure(), context.lines.titleLine()}, range, text, put);
    const TextReplacement edit = result.edit->withoutCommonEnds(context.store.text());
    // Both edits lose their common ends first, so that the same change written with a wider range
    // still counts as equal. The caret has to agree as well: an equal text with the caret
    // elsewhere is still worth an answer.
    if (edit == TextReplacement{range, text}.withoutCommonEnds(context.store.text()) && result.selection.location == range.location + text.size())
        return {};
    return Replace{edit.range, edit.text, result.selection.location};
}

} // namespace

std::optional<Replace> replacing(const EditorContext &context, TextRange range, const QString &text, bool hasMarks)
{
    if (text.contains(u'\n')) // divides marks whether these show or not, as Return does
        return range.isEmpty() || isHidden(context, range) ? replaced(context, range, text, LetterEdits::Put::Lines) : std::nullopt;
    // Typing at a caret replaces an empty range and cuts no marks in two, so it matters only if
    // the text could end a link around it. This is a lambda because the search for the link is
    // needed just for empty ranges.
    const auto mayEndLink = [&] { return InlineMarks::mayEndLink(text) && InlineMarks::linkAround(range.location, context.store.text(), context.lines.hasTitleLine()); };
    if (range.end() > context.store.length() || (range.isEmpty() && !mayEndLink()) || !isHidden(context, range))
        return {};
    // An empty text brings no markup, whatever `hasMarks` says, and is handled as letters.
    return replaced(context, range, text, hasMarks && !text.isEmpty() ? LetterEdits::Put::Markdown : LetterEdits::Put::Letters);
}

std::optional<Replace> pasting(const EditorContext &context, TextRange range, const QString &words)
{
    // With Words, the shortcut for lines without marks in replaced isn't taken, as the pasted
    // words may hold signs themselves.
    return isHidden(context, range) ? replaced(context, range, words, LetterEdits::Put::Words) : std::nullopt;
}

std::optional<QString> withinLink(const EditorContext &context, TextRange range, const QString &text)
{
    const bool isFree = context.reveal.mode() == SyntaxReveal::Mode::Always || context.lines.lineAt(range.location).codeBlock || !InlineMarks::mayEndLink(text);
    const auto link = isFree ? std::nullopt : InlineMarks::linkAround(range.location, context.store.text(), context.lines.hasTitleLine());
    // The range is made relative to the link: with a link at 40, a range at 45 becomes one at 5.
    // Without a link to mind, the text comes back unchanged.
    return link ? LetterEdits::writtenInLink(context.store.view(link->range), range.shifted(-link->range.location), text) : std::optional(text);
}

std::optional<qsizetype> behindStyles(const EditorContext &context, qsizetype caret)
{
    if (context.reveal.mode() != SyntaxReveal::Mode::Hidden)
        return {};
    const QList<InlineSpan> around = InlineMarks::around(caret, context.store.text(), context.lines.hasTitleLine());
    if (!std::ranges::all_of(around, [](const InlineSpan &span) { return LetterRules::isStyle(span.kind); }))
        return {}; // a link's text ends with the link
    qsizetype place = caret;
    const auto endsThere = [&place](const InlineSpan &span) { return !span.close.isEmpty() && span.close.location == place; };
    // Steps out of nested styles whose closing signs touch. With italic closed by one sign at 4
    // and bold by two at 5, a caret at 4 moves to 5 and then to 7. Empty closing signs are
    // skipped, so each round moves forward and the loop ends.
    for (auto span = std::ranges::find_if(around, endsThere); span != around.end(); span = std::ranges::find_if(around, endsThere))
        place = span->close.end();
    return place == caret ? std::nullopt : std::optional(place);
}

std::optional<qsizetype> beforeStyles(const EditorContext &context, qsizetype caret)
{
    if (context.reveal.mode() != SyntaxReveal::Mode::Hidden)
        return {};
    const QList<InlineSpan> around = InlineMarks::around(caret, context.store.text(), context.lines.hasTitleLine());
    qsizetype place = caret;
    // Unlike in behindStyles, a link around doesn't rule out an answer: the way outwards merely
    // stops at the first opening sign that isn't a style's.
    const auto beginsThere = [&place](const InlineSpan &span) { return LetterRules::isStyle(span.kind) && !span.open.isEmpty() && span.open.end() == place; };
    for (auto span = std::ranges::find_if(around, beginsThere); span != around.end(); span = std::ranges::find_if(around, beginsThere))
        place = span->open.location;
    return place == caret ? std::nullopt : std::optional(place);
}

bool isBesideStyle(const EditorContext &context, qsizetype place)
{
    const StructureLine line = context.lines.lineAt(place);
    const auto isBlank = [&context](qsizetype at) { return LetterRules::isBlank(context.store.text()[at].unicode()); };
    // Grows the place over the blanks on both sides within the line; the bounds are tested before
    // the character is read. With bold text at 0 to 5, a blank at 5 and the place at 6, the blanks
    // are 5 to 6 and the style ends where they start.
    qsizetype start = place, end = place;
    while (start > line.start && isBlank(start - 1))
        --start;
    while (end < line.contentEnd() && isBlank(end))
        ++end;
    // At least one blank is required: a place that directly touches a style doesn't count.
    return start < end && std::ranges::any_of(context.reveal.syntax(line).spans, [start, end](const InlineSpan &span) {
        return (span.kind == Kind::Bold || span.kind == Kind::Italic) && (span.range.end() == start || span.range.location == end);
    });
}

} // namespace KeptMarks
