#include "ui/theme/EditorTheme.h"

#include "base/AppIdentity.h"
#include "base/InterfaceText.h"
#include "base/Settings.h"
#include "ui/text/TextMeasure.h"

#include <QMutex>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

using namespace Qt::StringLiterals;
using namespace EditorThemeNames;

namespace {

const QString designKey = u"editor.fontDesign"_s;
const QString fontSizeKey = u"editor.fontSize"_s;
const QString lineHeightKey = u"editor.lineSpacing"_s;
const QString maxWidthKey = u"editor.maxWidth"_s;
const QString spellCheckKey = u"editor.spellCheck"_s;
const QString imageSizeKey = u"editor.imageSize"_s;
const QString symbolsKey = u"editor.markdownSymbols"_s;
/// How an earlier version stored whether symbols show.
const QString showSymbolsKey = u"editor.showInlineMarkdown"_s;

/// The choice that is stored under the key; nothing when it is none of these.
template<typename Choice>
std::optional<Choice> storedChoice(const QString &key, std::initializer_list<Choice> choices)
{
    const std::optional<QString> stored = Settings::shared().text(key);
    const auto found = std::find_if(choices.begin(), choices.end(), [&](Choice choice) { return storedName(choice) == stored; });
    return found == choices.end() ? std::nullopt : std::optional(*found);
}

/// The gap between an outline of the font and the ink, without the hair's breadth that rounding leaves.
qreal gap(qreal distance)
{
    return std::max(0.0, std::ceil(distance - 0.01));
}

} // namespace

EditorTheme EditorTheme::current()
{
    const Settings &settings = Settings::shared();
    const auto number = [&](const QString &key) { return settings.number(key).value_or(0); };
    EditorTheme theme;
    theme.design = storedChoice(designKey, {Design::System, Design::Serif, Design::Mono}).value_or(Design::System);
    if (hasStoredFontSize())
        theme.fontSize = std::max(10.0, number(fontSizeKey));
    theme.lineHeight = std::clamp(number(lineHeightKey), 1.2, 2.4);
    theme.maxWidth = std::max(400.0, number(maxWidthKey));
    theme.spellCheck = settings.boolean(spellCheckKey).value_or(false);
    theme.imageSize = storedChoice(imageSizeKey, {ImageSize::Small, ImageSize::Medium, ImageSize::Large, ImageSize::Full}).value_or(ImageSize::Medium);
    return theme;
}

void EditorTheme::registerDefaults()
{
    const EditorTheme theme;
    Settings::shared().registerDefaults({{designKey, storedName(theme.design)},
                                         {fontSizeKey, theme.fontSize},
                                         {lineHeightKey, theme.lineHeight},
                                         {maxWidthKey, theme.maxWidth},
                                         {spellCheckKey, theme.spellCheck}});
}

qreal EditorTheme::defaultLineHeight()
{
    static const qreal height = scriptGroup(AppIdentity::preferredLanguage()) == ScriptGroup::FullWidth ? 1.7 : 1.6;
    return height;
}

bool EditorTheme::hasStoredFontSize()
{
    return Settings::shared().isStored(fontSizeKey);
}

bool EditorTheme::hasStoredLineHeight()
{
    return Settings::shared().isStored(lineHeightKey);
}

EditorTheme::MarkdownSymbols EditorTheme::currentMarkdownSymbols()
{
    using enum MarkdownSymbols;
    if (const auto stored = storedChoice(symbolsKey, {Hidden, Editing, Always}))
        return *stored;
    return Settings::shared().boolean(showSymbolsKey).value_or(false) ? Always : Hidden;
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
    const auto font = TextMeasure::heights(bodyFont());
    return {gap(line.inkTop - (line.baseline - font.ascent)),
            std::round(fontSize * 0.5) + gap(line.baseline + font.descent - line.inkBottom)};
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
    case EditorTheme::Design::System: break;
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

EditorTheme::ScriptGroup scriptGroup(QStringView language)
{
    const bool fullWidth = language.startsWith(u"ja") || language.startsWith(u"zh") || language.startsWith(u"ko");
    return fullWidth ? EditorTheme::ScriptGroup::FullWidth : EditorTheme::ScriptGroup::Latin;
}
