/*
 * Tells which inline spans stand around a place and how much of one counts as text. Spans come
 * line by line from the reveal state; wholeAt joins a style's part on one line with its parts on
 * the lines beside it, so that range and markers describe the whole. isText and content each judge
 * a single span that the caller already holds.
 */
#include "ui/note-editor/HiddenSpans.h"

#include "core/markdown/InlineStyles.h"

using Kind = InlineSpan::Kind;

namespace {

/// The whole of a style that runs over line ends, of which each line has a part.
InlineSpan acrossLines(const EditorContext &context, InlineSpan part)
{
    // With `atEnd`, the part that runs unclosed up to the line's end; otherwise the one that
    // starts right behind the line marker without an opening sign.
    const auto partIn = [&](const StructureLine &line, bool atEnd) {
        for (const InlineSpan &span : context.reveal.inlineSpans(line)) {
            if (span.kind == part.kind && (atEnd ? span.close.isEmpty() && span.range.end() == line.contentEnd() : span.open.isEmpty() && span.range.location == line.start + line.kind.marker))
                return std::optional(span);
        }
        return std::optional<InlineSpan>();
    };
    // A middle part, with neither sign, is returned unjoined, just as a complete span is.
    if (!InlineStyles::of(part.kind) || part.open.isEmpty() == part.close.isEmpty())
        return part;
    const bool isBegun = part.close.isEmpty();
    const StructureLines &lines = context.lines.lines();
    const qsizetype first = context.lines.lineIndex(part.range.location), step = isBegun ? 1 : -1;
    // For bold over three lines, seen from the first: the second adds its range but no closing
    // sign, so the search goes on; the third brings the sign and ends it.
    for (qsizetype index = first + step; index >= 0 && index < lines.size() && part.open.isEmpty() != part.close.isEmpty(); index += step) {
        const auto next = partIn(lines[index], !isBegun);
        if (!next)
            break;
        part.range = part.range.united(next->range);
        (isBegun ? part.close : part.open) = isBegun ? next->close : next->open;
    }
    return part;
}

} // namespace

bool HiddenSpans::isText(const EditorContext &context, const InlineSpan &span, TextRange range)
{
    return context.reveal.isRevealed(span) && (context.reveal.mode() == SyntaxReveal::Mode::Always || span.range.contains(range));
}

QList<InlineSpan> HiddenSpans::wholeAt(const EditorContext &context, qsizetype place)
{
    QList<InlineSpan> spans = context.reveal.syntax(context.lines.lineAt(place)).spans;
    std::ranges::transform(spans, spans.begin(), [&context](const InlineSpan &part) { return acrossLines(context, part); });
    return spans;
}

TextRange HiddenSpans::content(const EditorContext &context, const InlineSpan &span)
{
    // The maximum gives an empty range, not a reversed one, where an absent closing marker is
    // placed before the opening one's end.
    const TextRange inside = TextRange::between(span.open.end(), std::max(span.open.end(), span.close.location));
    const QStringView text = context.store.view(inside);
    const bool isRoomy = span.kind == Kind::Code && text.size() > 2 && text.startsWith(u' ') && text.endsWith(u' ') && text.contains(u'`');
    return isRoomy ? TextRange{inside.location + 1, inside.length - 2} : inside;
}
