#include "core/markdown/InlineMarks.h"

#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/InlineAnalyzer.h"

#include <QStringBuilder>

#include <algorithm>

using Kind = InlineSpan::Kind;

namespace {

bool holds(const InlineSpan &span, qsizetype place) { return span.range.location < place && place < span.range.end(); }

qsizetype blanksBefore(qsizetype place, QStringView text)
{
    qsizetype start = place;
    while (start > 0 && Trim::isSpaceOrTab(text[start - 1].unicode()))
        --start;
    return place - start;
}

qsizetype blanksBehind(qsizetype place, QStringView text)
{
    qsizetype end = place;
    while (end < text.size() && Trim::isSpaceOrTab(text[end].unicode()))
        ++end;
    return end - place;
}

} // namespace

bool InlineMarks::isStyle(Kind kind)
{
    return kind == Kind::Bold || kind == Kind::Italic || kind == Kind::Code || kind == Kind::Strike || kind == Kind::Highlight;
}

bool InlineMarks::canBeDivided(const InlineSpan &span)
{
    return isStyle(span.kind) || span.kind == Kind::Link || (span.kind == Kind::WikiLink && span.open.length > 2);
}

QList<InlineSpan> InlineMarks::around(qsizetype place, QStringView text, bool hasTitle)
{
    const EditedText::Line line = EditedText::line(place, text);
    const qsizetype start = line.range.location + EditedText::leadLength(line.text);
    if (place <= start || place >= line.contentsEnd)
        return {};
    const auto title = EditedText::titleLine(text, hasTitle);
    const bool isTitle = title && title->location == line.range.location;
    QList<InlineSpan> spans = InlineAnalyzer::spans(text, TextRange::between(start, line.contentsEnd), !isTitle);
    spans.removeIf([place](const InlineSpan &span) { return !holds(span, place); });
    return spans;
}

InlineMarks::Division InlineMarks::division(qsizetype caret, QStringView text, bool hasTitle)
{
    QList<InlineSpan> spans = around(caret, text, hasTitle);
    Division division{caret, {}, {}};
    for (bool again = true; std::exchange(again, false);) {
        for (const InlineSpan &span : std::as_const(spans)) {
            const qsizetype place = division.place;
            const bool isHalf = !canBeDivided(span);
            if (!holds(span, place))
                continue;
            if (isHalf ? place - span.range.location < span.range.end() - place : place <= span.open.end())
                division.place = span.range.location;
            else if (isHalf || place >= span.close.location)
                division.place = span.range.end();
            again = again || place != division.place;
        }
    }
    spans.removeIf([&division](const InlineSpan &span) { return !holds(span, division.place) || span.open.isEmpty(); });
    std::ranges::sort(spans, {}, [](const InlineSpan &span) { return span.range.location; });
    for (const InlineSpan &span : std::as_const(spans)) {
        division.opening += text.sliced(span.open.location, span.open.length);
        division.closing.prepend(text.sliced(span.close.location, span.close.length));
    }
    return division;
}

EditResult InlineMarks::divided(const EditResult &edit, const Division &division, QStringView text)
{
    if (division.closing.isEmpty())
        return edit;
    // Marks hold only beside text: blanks stay between them.
    const qsizetype before = blanksBefore(division.place, text), behind = blanksBehind(division.place, text);
    const TextRange range = TextRange::between(division.place - before, std::max(edit.edit->range.end(), division.place + behind));
    QString put = edit.edit->text % text.sliced(edit.edit->range.end(), range.end() - edit.edit->range.end());
    const qsizetype caret = edit.selection.location - division.place;
    put.insert(caret + behind, division.opening);
    const QString first = division.closing % text.sliced(range.location, before);
    const qsizetype step = behind == 0 ? division.opening.size() : 0;
    return {TextReplacement{range, QString(first % put)}, {range.location + first.size() + caret + step, 0}};
}
