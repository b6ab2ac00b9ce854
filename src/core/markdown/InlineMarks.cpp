#include "core/markdown/InlineMarks.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/InlineAnalyzer.h"

#include <QStringBuilder>

#include <algorithm>

using Kind = InlineSpan::Kind;

namespace {

bool holds(const InlineSpan &span, qsizetype place) { return span.range.location < place && place < span.range.end(); }

/// Whether the editor shows a line's styles as the commands read them, which see none in the text of a link.
bool isShownAsRead(QStringView text, bool allowUnderscore)
{
    const QList<InlineSpan> spans = InlineAnalyzer::spans(text, {0, text.size()}, allowUnderscore);
    return std::ranges::all_of(InlineLine::emphasis(text, allowUnderscore).units, [&spans](const InlineLine::Unit &unit) {
        quint8 shown = 0;
        for (const InlineSpan &span : spans) {
            if (span.range.contains(unit.offset) && !InlineMarks::isStyle(span.kind))
                return true;
            shown |= span.range.contains(unit.offset) ? InlineMarks::layer(span.kind) : 0;
        }
        return InlineLine::isWhite(unit.character) || shown == unit.layers;
    });
}

qsizetype blanksBefore(qsizetype place, QStringView text)
{
    qsizetype start = place;
    while (start > 0 && InlineLine::isWhite(text[start - 1].unicode()))
        --start;
    return place - start;
}

qsizetype blanksBehind(qsizetype place, QStringView text)
{
    qsizetype end = place;
    while (end < text.size() && InlineLine::isWhite(text[end].unicode()))
        ++end;
    return end - place;
}

} // namespace

bool InlineMarks::isStyle(Kind kind)
{
    return kind == Kind::Bold || kind == Kind::Italic || kind == Kind::Code || kind == Kind::Strike || kind == Kind::Highlight;
}

quint8 InlineMarks::layer(Kind kind)
{
    switch (kind) {
    case Kind::Bold: return InlineLine::Bold;
    case Kind::Italic: return InlineLine::Italic;
    case Kind::Strike: return InlineLine::Strike;
    case Kind::Highlight: return InlineLine::Highlight;
    default: return 0;
    }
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
        division.cutsText = division.cutsText || layer(span.kind) == 0;
        division.opening += text.sliced(span.open.location, span.open.length);
        division.closing.prepend(text.sliced(span.close.location, span.close.length));
    }
    return division;
}

std::optional<InlineLine::Written> InlineMarks::corrected(const InlineLine &wanted, QStringView text, std::initializer_list<QStringView> before)
{
    const auto isShown = [&wanted](QStringView line) { return isShownAsRead(line, wanted.allowUnderscore); };
    const bool isSaid = wanted.isSaidBy(text) && (isShown(text) || !std::ranges::all_of(before, isShown));
    return isSaid ? std::nullopt : wanted.written();
}

QString InlineMarks::signsOfText(QStringView text, TextRange part, const QList<InlineSpan> &spans)
{
    QString signs(part.length, u' ');
    for (qsizetype at = part.location; at < part.end(); ++at) {
        const auto isMark = [at](const InlineSpan &span) { return span.open.contains(at) || span.close.contains(at); };
        if (QStringView(u"*_~=[<\\").contains(text[at]) && std::ranges::none_of(spans, isMark))
            signs[at - part.location] = text[at];
    }
    return signs;
}

QString InlineMarks::withSignsAsText(QString text, QString signs, bool allowUnderscore)
{
    const auto markIn = [&](TextRange line) -> std::optional<qsizetype> {
        for (const InlineSpan &span : InlineAnalyzer::spans(text, line, allowUnderscore)) {
            for (const TextRange mark : {span.open, span.close}) {
                for (qsizetype at = mark.location; at < mark.end(); ++at) {
                    if (signs[at] != u' ' && span.kind != Kind::Footnote) // the classic editor knows none
                        return at;
                }
            }
        }
        return {};
    };
    const auto takenSign = [&] {
        const qsizetype firstEnd = text.indexOf(u'\n');
        const auto sign = markIn({0, firstEnd < 0 ? text.size() : firstEnd});
        return sign || firstEnd < 0 ? sign : markIn(TextRange::between(text.lastIndexOf(u'\n') + 1, text.size()));
    };
    for (auto sign = takenSign(); sign; sign = takenSign()) {
        text.insert(*sign, u'\\');
        signs.replace(*sign, 1, QStringLiteral("  "));
    }
    return text;
}

QString InlineMarks::apart(const QString &words, TextRange replaced, QStringView text, bool hasTitle)
{
    const EditedText::Line first = EditedText::line(replaced.location, text), last = EditedText::line(replaced.end(), text);
    const qsizetype start = std::min(replaced.location, first.range.location + EditedText::leadLength(first.text));
    const QStringView before = text.sliced(start, replaced.location - start), behind = text.sliced(replaced.end(), std::max(replaced.end(), last.contentsEnd) - replaced.end());
    const auto title = EditedText::titleLine(text, hasTitle);
    const bool allowUnderscore = !title || title->location != first.range.location;
    const TextRange whole{0, words.size()};
    const QString signs = QString(before.size(), u' ') % signsOfText(words, whole, InlineAnalyzer::spans(words, whole, allowUnderscore)) % QString(behind.size(), u' ');
    return withSignsAsText(before % words % behind, signs, allowUnderscore).sliced(before.size()).chopped(behind.size());
}

EditResult InlineMarks::divided(const EditResult &edit, const Division &division, QStringView text, bool hasTitle)
{
    if (division.closing.isEmpty())
        return edit;
    const EditedText::Line line = EditedText::line(division.place, text);
    const qsizetype start = line.range.location + EditedText::leadLength(line.text);
    const QStringView content = text.sliced(start, line.contentsEnd - start);
    // Marks hold only beside text: blanks stay between them.
    const qsizetype before = blanksBefore(division.place, text), behind = blanksBehind(division.place, text);
    const TextRange range = TextRange::between(start, std::max(edit.edit->range.end(), line.contentsEnd));
    // A backslash at the end would take the first mark for its own.
    const bool isDisarmed = !division.closing.startsWith(u'`') && CharacterClasses::isEscaped(text, division.place - before);
    QString first = text.sliced(start, division.place - before - start) % (isDisarmed ? QStringLiteral("\\") : QString()) % division.closing % text.sliced(division.place - before, before);
    QString put = edit.edit->text % text.sliced(edit.edit->range.end(), range.end() - edit.edit->range.end());
    qsizetype caret = edit.selection.location - division.place;
    const qsizetype end = put.indexOf(u'\n', caret);
    QString second = put.sliced(caret, (end < 0 ? put.size() : end) - caret);
    put.remove(caret, second.size());
    second.insert(behind, division.opening);

    const auto title = EditedText::titleLine(text, hasTitle);
    const InlineLine whole = InlineLine::emphasis(content, !title || title->location != line.range.location);
    const qsizetype place = division.place - start;
    if (const auto written = !division.cutsText ? corrected(whole.unitsIn({0, place}), first, {content}) : std::nullopt)
        first = written->text;
    qsizetype step = behind == 0 ? division.opening.size() : 0;
    if (const auto written = !division.cutsText ? corrected(whole.unitsIn(TextRange::between(place, content.size())), second, {content}) : std::nullopt) {
        second = written->text;
        step = written->startOf.empty() ? 0 : written->startOf.front();
    }
    return {TextReplacement{range, QString(first % put.first(caret) % second % put.sliced(caret))}, {start + first.size() + caret + step, 0}};
}
