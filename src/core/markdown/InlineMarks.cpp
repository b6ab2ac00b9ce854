/*
 * Finds the inline spans that enclose a place in a line. around() has the line's spans analysed
 * and keeps those with the place strictly inside; linkAround() picks the first link among them.
 */
#include "core/markdown/InlineMarks.h"

#include "core/markdown/EditedText.h"
#include "core/markdown/InlineAnalyzer.h"

#include <algorithm>

QList<InlineSpan> InlineMarks::around(qsizetype place, QStringView text, bool hasTitle)
{
    const EditedText::Line line = EditedText::line(place, text);
    const qsizetype start = line.range.location + EditedText::leadLength(line.text);
    // At either end of the contents no span can lie on both sides of the place.
    if (place <= start || place >= line.contentsEnd)
        return {};
    const auto title = EditedText::titleLine(text, hasTitle);
    const bool isTitle = title && title->location == line.range.location;
    QList<InlineSpan> spans = InlineAnalyzer::spans(text, TextRange::between(start, line.contentsEnd), !isTitle);
    // Both comparisons exclude the edges, so a caret right before or behind a span isn't in it.
    spans.removeIf([place](const InlineSpan &span) { return span.range.location >= place || place >= span.range.end(); });
    return spans;
}

std::optional<InlineSpan> InlineMarks::linkAround(qsizetype place, QStringView text, bool hasTitle)
{
    const QList<InlineSpan> spans = around(place, text, hasTitle);
    const auto link = std::ranges::find(spans, InlineSpan::Kind::Link, &InlineSpan::kind);
    return link == spans.end() ? std::nullopt : std::optional(*link);
}

bool InlineMarks::mayEndLink(QStringView words) { return words.contains(u'[') || words.contains(u']'); }
