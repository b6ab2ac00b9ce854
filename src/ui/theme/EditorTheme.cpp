#include "ui/theme/EditorTheme.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "ui/text/TextMeasure.h"

#include <QMutex>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

using namespace Qt::StringLiterals;
using namespace EditorThemeNames;

namespace {

/// The choice that is stored; nothing when it is none of these.
template<typename Choice>
std::optional<Choice> storedChoice(const Setting<QString> &setting, std::initializer_list<Choice> choices)
{
    const QString stored = setting.value();
    const auto found = std::find_if(choices.begin(), choices.end(), [&](Choice choice) { return storedName(choice) == stored; });
    return found == choices.end() ? std::nullopt : std::optional(*found);
}

/// The gap between an outline of the font and the ink, without the hair's breadth that rounding leaves.
qreal gap(qreal distance)
{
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
    theme.design = storedChoice(AppSettings::fontDesign, {Design::System, Design::Serif, Design::Mono}).value_or(theme.design);
    if (AppSettings::fontSize.isStored())
        theme.fontSize = std::max(10.0, AppSettings::fontSize.value());
    theme.lineHeight = std::clamp(AppSettings::lineHeight.value(), 1.2, 2.4);
    theme.maxWidth = std::max(400.0, AppSettings::maxTextWidth.value());
    theme.spellCheck = AppSettings::spellCheck.value();
    theme.imageSize = storedChoice(AppSettings::imageSize, {ImageSize::Small, ImageSize::Medium, ImageSize::Large, ImageSize::Full}).value_or(theme.imageSize);
    return theme;
}

EditorTheme::MarkdownSymbols EditorTheme::currentMarkdownSymbols()
{
    using enum MarkdownSymbols;
    if (const auto stored = storedChoice(AppSettings::markdownSymbols, {Hidden, Editing, Always}))
        return *stored;
    return AppSettings::showsMarkdownSymbols.value() ? Always : Hidden;
}

QFont EditorTheme::headingFont(int level) const
{
    static constexpr std::array sizes{1.75, 1.45, 1.25, 1.1, 1.0, 1.0};
    return font(std::round(sizes[std::clamp(level, 1, 6) - 1] * fontSize), level <= 2 ? QFont::Bold : QFont::DemiBold);
}

qreal EditorTheme::codeFontSize() const
{
    return std::max(std::round(fontSize * 0.88), std::min(fontSize, 12.0));
}

EditorTheme::BodyLineMetrics EditorTheme::bodyLineMetrics() const
{
    static QMutex mutex;
    static std::map<std::tuple<Design, qreal, qreal>, BodyLineMetrics> measured;

    const QMutexLocker lock(&mutex);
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

ParagraphStyle EditorTheme::headingParagraphStyle(int level, bool isFirstLine) const
{
    ParagraphStyle style = bodyParagraphStyle();
    style.font = headingFont(level);
    style.lineHeight = headingLineHeight(level);
    style.spaceBefore = isFirstLine ? 0 : headingSpacingBefore(level);
    style.spaceAfter = headingSpacingAfter();
    return style;
}

ParagraphStyle EditorTheme::codeParagraphStyle() const
{
    ParagraphStyle style = bodyParagraphStyle();
    style.font = codeFont();
    style.lineHeight = std::round(codeFontSize() * 1.5);
    style.firstLineIndent = style.headIndent = 16;
    return style;
}

ParagraphStyle EditorTheme::blockParagraphStyle(qreal height) const
{
    const BodyLineMetrics line = bodyLineMetrics();
    ParagraphStyle style = bodyParagraphStyle();
    style.lineHeight = std::ceil(height);
    style.spaceBefore = gap(line.inkTop);
    style.spaceAfter = std::round(fontSize * 0.5) + gap(line.height - line.inkBottom);
    return style;
}

QString EditorThemeNames::storedName(EditorTheme::Design design)
{
    switch (design) {
    case EditorTheme::Design::Serif: return u"serif"_s;
    case EditorTheme::Design::Mono: return u"mono"_s;
    case EditorTheme::Design::System:
    case EditorTheme::Design::Code: break;
    }
    return u"system"_s;
}

QString EditorThemeNames::storedName(EditorTheme::ImageSize size)
{
    switch (size) {
    case EditorTheme::ImageSize::Small: return u"small"_s;
    case EditorTheme::ImageSize::Large: return u"large"_s;
    case EditorTheme::ImageSize::Full: return u"full"_s;
    case EditorTheme::ImageSize::Medium: break;
    }
    return u"medium"_s;
}

QString EditorThemeNames::storedName(EditorTheme::MarkdownSymbols symbols)
{
    switch (symbols) {
    case EditorTheme::MarkdownSymbols::Editing: return u"editing"_s;
    case EditorTheme::MarkdownSymbols::Always: return u"always"_s;
    case EditorTheme::MarkdownSymbols::Hidden: break;
    }
    return u"hidden"_s;
}

QString EditorThemeNames::label(EditorTheme::ImageSize size)
{
    switch (size) {
    case EditorTheme::ImageSize::Small: return interfaceText(u"小");
    case EditorTheme::ImageSize::Large: return interfaceText(u"大");
    case EditorTheme::ImageSize::Full: return interfaceText(u"本文の幅");
    case EditorTheme::ImageSize::Medium: break;
    }
    return interfaceText(u"中");
}

QString EditorThemeNames::label(EditorTheme::MarkdownSymbols symbols)
{
    switch (symbols) {
    case EditorTheme::MarkdownSymbols::Editing: return interfaceText(u"カーソルのある所だけ");
    case EditorTheme::MarkdownSymbols::Always: return interfaceText(u"常に表示");
    case EditorTheme::MarkdownSymbols::Hidden: break;
    }
    return interfaceText(u"表示しない");
}

std::optional<qreal> displayWidth(EditorTheme::ImageSize size)
{
    switch (size) {
    case EditorTheme::ImageSize::Small: return 160;
    case EditorTheme::ImageSize::Large: return 480;
    case EditorTheme::ImageSize::Full: return {};
    case EditorTheme::ImageSize::Medium: break;
    }
    return 320;
}
