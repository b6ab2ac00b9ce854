/*
 * Works out which parts of a text are markup that doesn't show, cuts them out, and escapes words
 * so that they survive this. hiddenParts gathers ranges from the inline spans and returns them
 * sorted and merged, which without relies on as it copies the gaps in one pass. written uses both
 * to test its own result.
 */
#include "core/markdown/ShownText.h"

#include "core/markdown/ImageLine.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineStyles.h"

#include <algorithm>

using Kind = InlineSpan::Kind;

bool ShownText::mayBeMark(QChar unit)
{
    switch (unit.unicode()) {
    case u'`': case u'[': case u'<': case u'\\': return true;
    default: return InlineStyles::isSign(unit);
    }
}

QList<TextRange> ShownText::hiddenParts(QStringView text, bool underscoreEmphasis, std::initializer_list<Kind> without)
{
    QList<TextRange> hidden;
    const auto add = [&hidden](TextRange part) {
        if (!part.isEmpty())
            hidden.append(part);
    };
    // Spares plain text the analysis. A # is no mark by itself, but spans that go whole may begin
    // with it, so it counts once `without` names a kind.
    if (std::ranges::none_of(text, mayBeMark) && (without.size() == 0 || !text.contains(u'#')))
        return hidden;
    const TextRange whole{0, text.size()};
    const bool isLine = !text.contains(u'\n');
    for (const InlineSpan &span : isLine ? InlineAnalyzer::spans(text, whole, underscoreEmphasis) : InlineAnalyzer::inParagraph(text, whole, underscoreEmphasis)) {
        if (span.kind == Kind::PlainLink || std::ranges::find(without, span.kind) != without.end()) {
            add(span.range);
        } else if (span.kind == Kind::Image || span.kind == Kind::ImageText) {
            add(TextRange::between(span.range.location, span.label.location));
            add(TextRange::between(span.label.end(), span.range.end()));
        } else if (span.kind != Kind::Footnote) {
            add(span.open);
            add(span.close);
        }
    }
    if (text.contains(u"vantu-width")) {
        ImageLine::widthNote().forEach(text, [&add](const Pattern::Match &note) {
            add(note.range());
            return true;
        });
    }
    // Spans can nest, so an outer closing mark may be added before an inner opening one.
    std::ranges::sort(hidden, {}, &TextRange::location);
    qsizetype kept = 0;
    for (const TextRange part : std::as_const(hidden)) {
        // Touching parts are joined too: location 0 with length 2 and location 2 with length 1
        // become one part of length 3. `kept` doesn't overtake the part being read, so the list is
        // merged in place.
        if (kept > 0 && part.location <= hidden[kept - 1].end())
            hidden[kept - 1] = hidden[kept - 1].united(part);
        else
            hidden[kept++] = part;
    }
    hidden.resize(kept);
    return hidden;
}

QString ShownText::without(QStringView text, const QList<TextRange> &parts)
{
    QString shown;
    shown.reserve(text.size());
    qsizetype from = 0;
    for (const TextRange part : parts) {
        shown += text.sliced(from, part.location - from);
        from = part.end();
    }
    shown += text.sliced(from);
    return shown;
}

QString ShownText::written(const QString &words, bool underscoreEmphasis)
{
    const QList<TextRange> marks = hiddenParts(words, underscoreEmphasis);
    if (marks.isEmpty())
        return words;
    for (const bool all : {false, true}) { // one backslash for each mark is mostly enough
        QString text = words;
        // From the last mark to the first, as an insertion moves all that stands behind it. A mark
        // "**" becomes "\**" in the first try and "\*\*" in the second.
        for (auto mark = marks.crbegin(); mark != marks.crend(); ++mark) {
            for (qsizetype at = all ? mark->end() - 1 : mark->location; at >= mark->location; --at) {
                if (text[at].isPunct() || text[at].isSymbol())
                    text.insert(at, u'\\');
            }
        }
        // A try counts just when hiding its marks gives back the very words; otherwise the next
        // one starts again from the words.
        if (without(text, hiddenParts(text, underscoreEmphasis)) == words)
            return text;
    }
    return words; // no backslash disarms backticks
}
