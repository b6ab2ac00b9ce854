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
    if ((range.isEmpty() && !hasMarks) || range.end() > context.store.length() || context.reveal.mode() == SyntaxReveal::Mode::Always || context.lines.lineAt(range.location).codeBlock
        || takesSeenMark(context, range.location, range) || takesSeenMark(context, range.end(), range))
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

std::optional<EditResult> lettersForCode(const EditorContext &context, TextRange selection)
{
    const StructureLine line = context.lines.lineAt(selection.location);
    const LineSyntax syntax = context.reveal.syntax(line, {});
    const auto isCode = [selection](const InlineSpan &span) { return span.kind == Kind::Code && span.range.intersects(selection); };
    if (context.reveal.mode() == SyntaxReveal::Mode::Always || !line.contentRange().contains(selection) || std::ranges::any_of(syntax.spans, isCode))
        return {};
    // An address is no mark: it would be lost.
    const auto hasAddress = [&context](const InlineSpan &span) {
        return std::ranges::any_of(QList{span.open, span.close}, [&context](TextRange marker) {
            return std::ranges::any_of(context.store.view(marker), [](QChar unit) { return unit.isLetterOrNumber(); });
        });
    };
    QList<TextRange> marks = syntax.hiddenMarkers;
    for (const InlineSpan &span : syntax.spans) {
        if (!selection.contains(content(context, span)) || !hasAddress(span))
            continue;
        selection = selection.united(span.range);
        marks.removeIf([&span](TextRange marker) { return marker == span.open || marker == span.close; });
    }
    QString letters;
    for (qsizetype at = selection.location; at < selection.end(); ++at) {
        if (std::ranges::none_of(marks, [at](TextRange marker) { return marker.contains(at); }))
            letters += context.store.text()[at];
    }
    if (letters.size() == selection.length)
        return {};
    const Replace kept = replacing(context, selection, letters, true).value_or(Replace{selection, letters, selection.location + letters.size()});
    return EditResult{TextReplacement{kept.range, kept.text}, {kept.caret - letters.size(), letters.size()}};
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
