/*
 * Turns the source of a table's cell into what is shown, and places in the shown text back into
 * places in the source. Someone who edits sees the plain paragraph; atRest builds on the same one
 * and adds styles, so font, alignment and direction agree between the two.
 */
#include "ui/writing/table/CellLook.h"

#include "base/ReadingDirection.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineStyles.h"
#include "ui/writing/InlineStyling.h"
#include "ui/text/TextMeasure.h"

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

qreal letterHeight(const EditorStyle &style) { return std::ceil(TextMeasure::heights(style.body).lineHeight()) + 1; }

/// Most cells are plain words: looking for spans takes longer than laying them out.
bool mayHaveMarkup(QStringView text)
{
    // A sign missing from this test would leave its markup unstyled, since atRest goes no further
    // without one.
    return std::ranges::any_of(text, [](QChar unit) { return InlineStyles::isSign(unit) || u"`[<\\#:"_s.contains(unit); });
}

/// A backslash keeps it from being read as the rule below a header.
bool isDisarmed(QStringView source) { return source.startsWith(u'\\') && MarkdownTable::isRule(source.sliced(1)); }

} // namespace

QString CellLook::written(const QString &source)
{
    // A disarmed rule loses only its first backslash. Elsewhere a\|b reads as a|b.
    return isDisarmed(source) ? source.sliced(1) : QString(source).replace(u"\\|"_s, u"|"_s);
}

qsizetype CellLook::placeInSource(QStringView source, qsizetype offset)
{
    // Starts at 1 behind a disarming backslash, else at 0. In a\|b, offset 2 gives place 3: one
    // step for the a, two for the escaped bar. An offset past the end stops at the end of the
    // source.
    qsizetype place = isDisarmed(source);
    for (; offset > 0 && place < source.size(); --offset)
        place += source.sliced(place).startsWith(u"\\|") ? 2 : 1;
    return place;
}

std::optional<InlineSpan> CellLook::linkAt(const QString &text, qsizetype offset)
{
    using Kind = InlineSpan::Kind;
    constexpr Kind links[] = {Kind::Link, Kind::PlainLink, Kind::AngleLink, Kind::Autolink, Kind::WikiLink, Kind::Tag, Kind::ImageText, Kind::Footnote};
    for (const InlineSpan &span : InlineAnalyzer::spans(text, {0, text.size()}, true)) {
        // Spans of other kinds at the same place are passed over, so a link inside styled words is
        // still found.
        if (span.range.contains(offset) && std::ranges::find(links, span.kind) != std::end(links))
            return span;
    }
    return {};
}

qreal CellLook::lineHeight() const { return std::max(letterHeight(*style), style->lineHeight); }

// With letters 20 high and lines of 26, the top gets 8 - 6 = 2 and the bottom stays 8. Where the
// letters are the higher ones, both are 8.
QMarginsF CellLook::padding() const { return {12, 8 - (lineHeight() - letterHeight(*style)), 12, 8}; }

StyledParagraph CellLook::plain(const QString &text) const
{
    const QFont &font = isHeader ? style->tableHeader : style->body;
    StyledParagraph paragraph(text, {.font = font, .color = style->text});
    paragraph.style.font = font;
    paragraph.style.lineHeight = lineHeight();
    paragraph.style.alignment = align == MarkdownTable::Align::Center ? 0.5 : align == MarkdownTable::Align::Right ? 1 : 0;
    if (isBelowArabic)
        paragraph.style.direction = ParagraphStyle::Direction::TextOrRightToLeft;
    return paragraph;
}

StyledParagraph CellLook::atRest(const QString &text) const
{
    StyledParagraph paragraph = plain(text);
    if (!mayHaveMarkup(text))
        return paragraph;
    const bool isInRightToLeft = readingDirection(text) == Qt::RightToLeft;
    for (const InlineSpan &span : InlineAnalyzer::spans(text, {0, text.size()}, true)) {
        // 0 stands for a footnote that the note does not have; its markup then stays visible.
        const int footnote = span.kind == InlineSpan::Kind::Footnote ? footnotes.value(span.target.value_or(QString())) : 0;
        if ((span.kind == InlineSpan::Kind::Footnote && footnote == 0) || span.kind == InlineSpan::Kind::Html)
            continue; // as written
        styleInline(*style, paragraph, 0, span, paragraph.style.font, {.footnote = footnote > 0 ? QString::number(footnote) : QString(), .isInRightToLeft = isInRightToLeft});
    }
    spaceBoxes(paragraph);
    return paragraph;
}
