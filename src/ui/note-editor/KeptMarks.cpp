#include "ui/note-editor/KeptMarks.h"

#include "core/markdown/InlineLine.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/LetterEdits.h"
#include "ui/note-editor/HiddenSpans.h"

using Kind = InlineSpan::Kind;
using HiddenSpans::content;

namespace KeptMarks {
namespace {

/// Whether somebody who changes a range means a sign of a mark that shows.
bool takesSeenMark(const EditorContext &context, qsizetype place, TextRange range)
{
    return std::ranges::any_of(context.reveal.syntax(context.lines.lineAt(place)).spans, [&](const InlineSpan &span) {
        return HiddenSpans::isText(context, span, range) && (span.open.intersects(range) || span.close.intersects(range));
    });
}

} // namespace

std::optional<Replace> replacing(const EditorContext &context, TextRange range, const QString &text, bool hasMarks)
{
    const bool isBreak = range.isEmpty() && text.contains(u'\n'); // divides marks whether these show or not, as Return does
    if ((range.isEmpty() && !hasMarks && !isBreak) || range.end() > context.store.length() || context.lines.lineAt(range.location).codeBlock)
        return {};
    if (!isBreak && (context.reveal.mode() == SyntaxReveal::Mode::Always || takesSeenMark(context, range.location, range) || takesSeenMark(context, range.end(), range)))
        return {};
    const StructureLine first = context.lines.lineAt(range.location), last = context.lines.lineAt(range.end());
    if (text.isEmpty() && range == TextRange::between(first.start, last.start)) // whole lines
        return {};
    const LetterEdits::Put put = text.contains(u'\n') ? LetterEdits::Put::Lines : hasMarks && !text.isEmpty() ? LetterEdits::Put::Markdown : LetterEdits::Put::Letters;
    const EditResult result = LetterEdits::replaced({context.store.text(), context.lines.structure(), context.lines.titleLine()}, range, text, put);
    const TextReplacement edit = result.edit->withoutCommonEnds(context.store.text());
    if (edit == TextReplacement{range, text}.withoutCommonEnds(context.store.text()) && result.selection.location == range.location + text.size())
        return {};
    return Replace{edit.range, edit.text, result.selection.location};
}

std::optional<qsizetype> behindStyles(const EditorContext &context, qsizetype caret)
{
    if (context.reveal.mode() != SyntaxReveal::Mode::Hidden)
        return {};
    const QList<InlineSpan> around = InlineMarks::around(caret, context.store.text(), context.lines.hasTitleLine());
    if (!std::ranges::all_of(around, [](const InlineSpan &span) { return InlineMarks::layer(span.kind) != 0; }))
        return {}; // a link's text ends with the link
    qsizetype place = caret;
    const auto endsThere = [&place](const InlineSpan &span) { return !span.close.isEmpty() && span.close.location == place; };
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
    const auto beginsThere = [&place](const InlineSpan &span) { return InlineMarks::layer(span.kind) != 0 && !span.open.isEmpty() && span.open.end() == place; };
    for (auto span = std::ranges::find_if(around, beginsThere); span != around.end(); span = std::ranges::find_if(around, beginsThere))
        place = span->open.location;
    return place == caret ? std::nullopt : std::optional(place);
}

bool isBesideStyle(const EditorContext &context, qsizetype place)
{
    const StructureLine line = context.lines.lineAt(place);
    const auto isBlank = [&context](qsizetype at) { return InlineLine::isWhite(context.store.text()[at].unicode()); };
    qsizetype start = place, end = place;
    while (start > line.start && isBlank(start - 1))
        --start;
    while (end < line.contentEnd() && isBlank(end))
        ++end;
    return start < end && std::ranges::any_of(context.reveal.syntax(line).spans, [start, end](const InlineSpan &span) {
        return (span.kind == Kind::Bold || span.kind == Kind::Italic) && (span.range.end() == start || span.range.location == end);
    });
}

} // namespace KeptMarks
