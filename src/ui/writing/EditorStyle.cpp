/*
 * Turns a theme and one look into finished fonts, measures and colours, so that layout and drawing
 * only read fields. The constructor first takes over the theme's values, then measures text with
 * the fonts it has just set, and fills in the colours last. The other methods work from those
 * fields: they add up stored widths, or weigh a measure against a least value.
 */
#include "ui/writing/EditorStyle.h"

#include "ui/theme/WarningColor.h"
#include "ui/text/TextMeasure.h"
#include "ui/theme/EditorColors.h"

#include <cmath>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

// Counts from 1, so no style that was built has the 0 that the field starts with. Copying a style
// doesn't come through here, which is how a copy keeps its number.
int nextEdition()
{
    static int last = 0;
    return ++last;
}

} // namespace

EditorStyle::EditorStyle(const EditorTheme &theme, Look look)
    : edition(nextEdition())
    , bodySize(theme.fontSize)
    , body(theme.bodyFont())
    , boldBody(theme.font(theme.fontSize, QFont::Bold))
    , tableHeader(theme.font(theme.fontSize, QFont::DemiBold))
    , code(theme.codeFont())
    , footnote(theme.font(std::round(theme.fontSize * 0.88)))
    , lineHeight(theme.bodyLineHeight())
    , codeLineHeight(*theme.codeParagraphStyle().lineHeight)
    , indentUnit(std::round(bodySize * 1.5))
    , headingSpaceAfter(theme.headingSpacingAfter())
    , bodySpaceAfter(std::round(bodySize * 0.5))
    , listSpaceAfter(std::round(bodySize * 0.25))
    , listBlockSpaceAfter(bodySpaceAfter)
    , quoteBlockSpace(theme.quoteSpacing())
    , imageWidth(displayWidth(theme.imageSize))
    , maxTextWidth(theme.maxWidth)
    , checksSpelling(theme.spellCheck)
    , mistake(warningColor())
{
    for (int level = 1; level <= 6; ++level) {
        const std::size_t i = headingIndex(level);
        headings[i] = theme.headingFont(level);
        headingLineHeights[i] = theme.headingLineHeight(level);
        headingSpaceBefore[i] = theme.headingSpacingBefore(level);
    }
    // The place of a sign here is its index in `numberWidths`: digits at their own value, "." at
    // 10, ")" at 11. `numberWidth` counts on that.
    const QString signs = u"0123456789.)"_s;
    for (std::size_t i = 0; i < numberWidths.size(); ++i)
        numberWidths[i] = TextMeasure::width(signs.mid(qsizetype(i), 1), body);
    // Measured between two letters, whose own widths cancel out, because a blank at the end of a
    // text may not be counted in its width.
    spaceWidth = TextMeasure::width(u"n n"_s, body) - TextMeasure::width(u"nn"_s, body);
    // Boxes end as far from the ink of the text around them as lines do from each other.
    const auto line = theme.bodyLineMetrics();
    const ParagraphStyle box = theme.blockParagraphStyle(line.height);
    boxSpace = {box.spaceBefore, box.spaceAfter};
    const auto letters = TextMeasure::heights(code);
    codeIndent = codeTailIndent = indentUnit;
    // Above the capitals of the first line there is the line height less descent and cap height;
    // below the last baseline there is already one descent. The padding is the difference. With a
    // line height of 20, a descent of 4 and capitals of 10, that is 6 above and 4 below, so 2 are
    // added. Tight lines would make it negative, hence the 0.
    codeBottomPadding = std::max(0.0, std::round(codeLineHeight - 2 * letters.descent - letters.capHeight));

    // Writes through pointers to the fields. A colour that is added to the struct but not to the
    // list below stays an invalid `QColor`.
    const auto take = [look](std::initializer_list<std::pair<QColor *, ThemedColor>> colors) {
        for (const auto &[color, themed] : colors)
            *color = themed.in(look);
    };
    take({{&text, Palette::text},
          {&secondary, Palette::secondaryText},
          {&accent, Palette::accent},
          {&marker, EditorColors::marker},
          {&placeholder, Palette::placeholder},
          {&link, Palette::link},
          {&linkUnderline, EditorColors::linkUnderline},
          {&tag, EditorColors::tagText},
          {&background, EditorColors::paper},
          {&caret, Palette::accent},
          {&selection, Palette::textSelection},
          {&quoteBar, Palette::quoteBar},
          {&highlight, EditorColors::highlight},
          {&rule, EditorColors::rule},
          {&inlineCodeText, EditorColors::inlineCodeText},
          {&inlineCodeBackground, EditorColors::inlineCodeBackground},
          {&codeBackground, EditorColors::codeBackground}});
    for (const ThemedColor color : {EditorColors::codeComment, EditorColors::codeKeyword, EditorColors::codeString,
                                    EditorColors::codeNumber, EditorColors::codeType, EditorColors::codeFunction})
        codeColors.append(color.in(look));
    for (std::size_t i = 0; i < callouts.size(); ++i) {
        const Palette::Category category = calloutColors(CalloutKind(i));
        callouts[i] = {category.text.in(look), category.dot.in(look)};
    }
}

Palette::Category EditorStyle::calloutColors(CalloutKind kind)
{
    // Indexed by the value of the kind, so the numbers must keep the order of the enum. A further
    // kind needs an entry here and room in `callouts`.
    static constexpr std::array categories{1, 5, 2, 4, 3};
    return Palette::category(categories[std::size_t(kind)]);
}

QString EditorStyle::calloutSymbol(std::optional<CalloutKind> kind)
{
    // There is no default branch, so that a compiler can warn when a kind is added. A callout
    // without a known kind gets the symbol of a note.
    switch (kind.value_or(CalloutKind::Note)) {
    case CalloutKind::Tip: return u"lightbulb"_s;
    case CalloutKind::Important: return u"exclamationmark.bubble"_s;
    case CalloutKind::Warning: return u"exclamationmark.triangle"_s;
    case CalloutKind::Caution: return u"exclamationmark.octagon"_s;
    case CalloutKind::Note: break;
    }
    return u"info.circle"_s;
}

qreal EditorStyle::numberWidth(QStringView number) const
{
    // Adds up stored widths, so nothing is measured for each list line: "10." is the widths of
    // "1", "0" and ".". Any sign without a stored width counts as a space.
    return std::accumulate(number.begin(), number.end(), 0.0, [this](qreal width, QChar unit) {
        const char16_t sign = unit.unicode();
        if (sign >= u'0' && sign <= u'9')
            return width + numberWidths[sign - u'0'];
        return width + (sign == u'.' ? numberWidths[10] : sign == u')' ? numberWidths[11] : spaceWidth);
    });
}

qreal EditorStyle::footnoteIndent(int number) const
{
    // The number and its full stop, with a gap of 0.3 of the font size behind them. At 14 pixels
    // and a width of 20 that is 24.2, rounded up to 25; shorter numbers keep at least
    // `indentUnit`. The font must be sized in pixels, as `pixelSize()` is -1 for one in points.
    const qreal width = TextMeasure::width(QString::number(number) + u'.', footnote);
    return std::max(indentUnit, std::ceil(footnote.pixelSize() * 0.3 + width));
}

QMarginsF EditorStyle::margins(qreal viewWidth, std::optional<qreal> vertical) const
{
    // With a text width of at most 700, a view of 1000 leaves 150 on each side. A view of 760
    // would leave 30, so the inset of 48 holds and the column gets narrower instead.
    const qreal sides = std::max(inset.width(), std::floor((viewWidth - maxTextWidth) / 2));
    const qreal ends = vertical.value_or(inset.height());
    return {sides, ends, sides, ends};
}
