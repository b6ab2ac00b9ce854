/*
 * Reads the user's settings into a theme and derives from it the fonts, heights and spaces of the
 * text. Only the two static functions read what is stored; the other methods calculate from the
 * fields, so equal themes give equal results. Sizes are mostly rounded to whole pixels. The
 * measured body line is the base for quotes and block rows, whose spaces are reckoned from the ink
 * of its characters.
 */
#include "ui/theme/EditorTheme.h"

#include "base/AppSettings.h"
#include "ui/text/TextMeasure.h"

#include <QMutex>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

using namespace Qt::StringLiterals;

namespace {

/// The gap between an outline of the font and the ink, without the hair's breadth that rounding leaves.
qreal gap(qreal distance)
{
    // 3.004 gives 3, not 4, while 3.2 gives 4. A negative distance, where the ink reaches past the
    // outline, gives 0.
    return std::max(0.0, std::ceil(distance - 0.01));
}

} // namespace

EditorTheme::EditorTheme()
    : fontSize(AppSettings::fontSize.standard)
    , lineHeight(AppSettings::lineHeight.standard)
    , maxWidth(AppSettings::maxTextWidth.standard)
    , spellCheck(AppSettings::spellCheck.standard)
{
}

EditorTheme EditorTheme::current()
{
    EditorTheme theme;
    theme.design = AppSettings::fontDesign.value();
    // Without a stored size the standard from the constructor stays, and the limits don't touch
    // it.
    if (AppSettings::fontSize.isStored())
        theme.fontSize = std::clamp(AppSettings::fontSize.value(), 10.0, 64.0);
    theme.lineHeight = std::clamp(AppSettings::lineHeight.value(), 1.2, 2.4);
    theme.maxWidth = std::max(400.0, AppSettings::maxTextWidth.value());
    theme.spellCheck = AppSettings::spellCheck.value();
    theme.imageSize = AppSettings::imageSize.value();
    return theme;
}

EditorTheme::MarkdownSymbols EditorTheme::currentMarkdownSymbols()
{
    const MarkdownSymbols before = AppSettings::showsMarkdownSymbols.value() ? MarkdownSymbols::Always : MarkdownSymbols::Hidden;
    // A choice in markdownSymbols wins; without one, the on/off setting decides between Always and
    // Hidden.
    return AppSettings::markdownSymbols.value().value_or(before);
}

QFont EditorTheme::headingFont(int level) const
{
    static constexpr std::array sizes{1.75, 1.45, 1.25, 1.1, 1.0, 1.0};
    // At font size 16, level 1 gets 28 pixels and level 3 gets 20. Levels 5 and 6 are as large as
    // the body and differ by weight alone.
    return font(std::round(sizes[std::clamp(level, 1, 6) - 1] * fontSize), level <= 2 ? QFont::Bold : QFont::DemiBold);
}

qreal EditorTheme::codeFontSize() const
{
    // Somewhat smaller than the body, but not below 12 unless the body itself is: 16 gives 14, 13
    // gives 12 instead of 11, and 10 stays 10.
    return std::max(std::round(fontSize * 0.88), std::min(fontSize, 12.0));
}

EditorTheme::BodyLineMetrics EditorTheme::bodyLineMetrics() const
{
    static QMutex mutex;
    static std::map<std::tuple<Design, qreal, qreal>, BodyLineMetrics> measured;

    const QMutexLocker lock(&mutex);
    // A new entry starts with zeros, so height 0 means not yet measured. The key must hold every
    // field that the metrics depend on; one left out would hand a theme the numbers of another.
    BodyLineMetrics &metrics = measured[{design, fontSize, lineHeight}];
    if (metrics.height == 0) {
        const QFont font = bodyFont();
        const QRectF ink = Fonts::inkBox(u"国永"_s, font);
        metrics.height = bodyLineHeight();
        metrics.baseline = metrics.height - TextMeasure::heights(font).descent;
        metrics.inkTop = metrics.baseline + ink.top();
        metrics.inkBottom = metrics.baseline + ink.bottom();
    }
    return metrics;
}

qreal EditorTheme::bodyLineHeight() const
{
    return std::round(fontSize * lineHeight);
}

qreal EditorTheme::headingLineHeight(int level) const
{
    return std::round(headingFont(level).pixelSize() * 1.4);
}

qreal EditorTheme::headingSpacingBefore(int level) const
{
    return std::round(fontSize * (level < 3 ? 1.0 : 0.75));
}

qreal EditorTheme::headingSpacingAfter() const
{
    return std::round(fontSize * 0.25);
}

EditorTheme::Spacing EditorTheme::quoteSpacing() const
{
    const BodyLineMetrics line = bodyLineMetrics();
    const TextMeasure::LetterBox bar = TextMeasure::letterBox(bodyFont());
    // First how far the bar rises above the ink, then half a font size plus how far it hangs
    // below.
    return {gap(line.inkTop - (line.baseline - bar.above)), std::round(fontSize * 0.5) + gap(line.baseline + bar.below - line.inkBottom)};
}

ParagraphStyle EditorTheme::bodyParagraphStyle() const
{
    ParagraphStyle style;
    style.font = bodyFont();
    style.lineHeight = bodyLineHeight();
    style.tabInterval = std::round(fontSize * 1.5);
    return style;
}

ParagraphStyle EditorTheme::codeParagraphStyle() const
{
    ParagraphStyle style = bodyParagraphStyle();
    style.font = codeFont();
    style.lineHeight = std::round(codeFontSize() * 1.5);
    // Equal indents keep wrapped lines flush with the first.
    style.firstLineIndent = style.headIndent = 16;
    return style;
}

ParagraphStyle EditorTheme::blockParagraphStyle(qreal height) const
{
    const BodyLineMetrics line = bodyLineMetrics();
    ParagraphStyle style = bodyParagraphStyle();
    style.lineHeight = std::ceil(height);
    // The row has no blank strip of its own above and below, as a text line has around its ink, so
    // both are added here as spaces.
    style.spaceBefore = gap(line.inkTop);
    style.spaceAfter = std::round(fontSize * 0.5) + gap(line.height - line.inkBottom);
    return style;
}

std::optional<qreal> displayWidth(EditorTheme::ImageSize size)
{
    switch (size) {
    case EditorTheme::ImageSize::Small: return 160;
    case EditorTheme::ImageSize::Large: return 480;
    case EditorTheme::ImageSize::Full: return {};
    // Medium shares the return below, so a size added to the enum without a case would also get
    // 320.
    case EditorTheme::ImageSize::Medium: break;
    }
    return 320;
}
