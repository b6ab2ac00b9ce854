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
