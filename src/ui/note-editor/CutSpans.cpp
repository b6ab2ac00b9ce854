/*
 * Finds the spans that lose exactly one of their markers to a range, and gives the text of those
 * markers so that they can be kept. Filing them by the marker's place puts them in the order of
 * the text, and a span met at both edges is there just once.
 */
#include "ui/note-editor/CutSpans.h"

#include "core/markdown/InlineMarks.h"
#include "ui/note-editor/HiddenSpans.h"

CutSpans::CutSpans(const EditorContext &context, TextRange range)
    : gone(range)
    , m_context(context)
{
    for (const qsizetype edge : {range.location, range.end()}) {
        for (const InlineSpan &span : HiddenSpans::wholeAt(context, edge)) {
            // The edge may touch either marker from inside, so a span whose whole content goes
            // counts, too.
            const auto isWithin = [&span](qsizetype at) { return span.open.end() <= at && at <= span.close.location; };
            if (span.open.isEmpty() || span.close.isEmpty() || HiddenSpans::isText(context, span, range))
                continue;
            // In "**ab**", a range from 3 to 6 begins behind the "a" and contains the closing
            // marker at 4: the span is filed in `before` under 4.
            if (isWithin(range.location) && range.contains(span.close))
                before[span.close.location] = span;
            else if (isWithin(range.end()) && range.contains(span.open))
                behind[span.open.location] = span;
        }
    }
}

bool CutSpans::areCode() const
{
    return areAll([](const InlineSpan &span) { return span.kind == InlineSpan::Kind::Code; });
}

TextRange CutSpans::marker(const InlineSpan &span, TextRange InlineSpan::*marker) const
{
    const TextRange shown = HiddenSpans::content(m_context, span), mark = span.*marker;
    const TextRange front = TextRange::between(span.open.end(), shown.location), back = TextRange::between(shown.end(), span.close.location);
    // When the range cuts into the blank at the other end, the pair is broken, and the marker
    // comes without its own blank.
    if (gone.intersects(marker == &InlineSpan::open ? back : front))
        return mark;
    return mark.united(marker == &InlineSpan::open ? front : back);
}

quint8 CutSpans::layersAt(qsizetype place, quint8 layers) const
{
    // A letter under one of the spans behind gives up their styles for those of the spans before:
    // with bold before and italics behind, an italic letter becomes bold. Others keep what they
    // have.
    quint8 left = 0, joined = 0;
    for (const InlineSpan &span : behind)
        left |= span.range.contains(place) ? InlineMarks::layer(span.kind) : 0;
    for (const InlineSpan &span : before)
        joined |= InlineMarks::layer(span.kind);
    return left ? (layers & ~left) | joined : layers;
}

QString CutSpans::markers(const QMap<qsizetype, InlineSpan> &spans, TextRange InlineSpan::*which) const
{
    QString result;
    for (const InlineSpan &span : spans)
        result += m_context.store.view(marker(span, which));
    return result;
}
