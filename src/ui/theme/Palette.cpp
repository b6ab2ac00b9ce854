/*
 * Gives each colour entry its value for a look. Entries below TableSize are read from one of four
 * tables, which are filled together at the first request; the two from TableSize on are worked out
 * at each call from the application's present highlight colour. ThemedColor::in() chooses between
 * these ways and applies the strength last, to the alpha. The numbered colours are found by
 * counting on from the first of their group, so the groups of six in the enum must stay whole.
 */
#include "ui/theme/Palette.h"

#include <QGuiApplication>
#include <QPalette>

#include <algorithm>
#include <array>

namespace {

using Table = std::array<QColor, ThemedColor::TableSize>;

QColor colour(SRGB value, double alpha = 1)
{
    QColor result = QColor::fromRgb(value.hex());
    result.setAlphaF(alpha);
    return result;
}

Table tableFor(Look look)
{
    using C = ThemedColor;
    const ThemeColors &colors = ThemeColors::shared();
    const ThemeColors::Roles &roles = look.dark ? colors.dark : colors.light;
    // Chooses between two roles, not two sets: both arguments already come from the set for this
    // look.
    const auto byLook = [&](SRGB light, SRGB dark) { return colour(look.dark ? dark : light); };
    const auto yellow = [](quint32 hex, double alpha = 1) { return colour(SRGB::fromHex(hex), alpha); };

    Table table;
    table[C::Paper] = colour(roles.paper);
    table[C::ListBackground] = colour(roles.listBackground);
    table[C::SidebarBackground] = colour(roles.sidebarBackground);
    table[C::Text] = colour(roles.text);
    table[C::SecondaryText] = colour(look.moreContrast ? roles.text : roles.secondaryText);
    table[C::Link] = colour(roles.link);
    table[C::LinkUnderline] = colour(roles.link, look.moreContrast ? 1 : 0.35);
    table[C::Accent] = colour(roles.accent);
    table[C::OnAccent] = colour(roles.onAccent);
    table[C::TextSelection] = colour(roles.textSelection);
    table[C::MainSeed] = colour(SRGB::fromHex(colors.seeds.main));
    table[C::CodeBackground] = colour(roles.codeBackground);
    table[C::Rule] = look.moreContrast ? byLook(roles.secondaryText, roles.mainScale[6]) : colour(roles.rule);
    table[C::Raised] = colour(roles.raised);
    table[C::SelectedAccentText] = byLook(roles.link, roles.text);
    table[C::InlineCodeText] = colour(roles.inlineCodeText);
    table[C::QuoteBar] = colour(roles.secondaryText, 0.5);
    table[C::Highlight] = colour(roles.highlight);
    table[C::TertiaryText] = colour(roles.tertiaryText);
    table[C::TertiaryLabel] = look.moreContrast ? colour(roles.secondaryText) : colour(roles.text, look.dark ? 0.35 : 0.4);
    table[C::CodeKeyword] = colour(roles.codeKeyword);
    table[C::CodeString] = colour(roles.codeString);
    table[C::CodeNumber] = colour(roles.codeNumber);
    table[C::CodeType] = colour(roles.codeType);
    table[C::CodeFunction] = colour(roles.codeFunction);
    table[C::SearchYellow] = yellow(0xFFD60A);
    table[C::SearchYellowBorder] = yellow(0xE5B800);
    table[C::SearchYellowCurrentBorder] = yellow(0xE59A00);
    table[C::SearchHit] = look.dark ? yellow(0x7A5A00, 0.9) : yellow(0xFFD60A, 0.55);
    table[C::SearchHitBorder] = look.dark ? yellow(0xD4A017, 0.95) : yellow(0xE5B800, 0.95);
    // Each group has room for exactly six. A seventh would land in the next one, as CategoryText +
    // 6 is CategoryDot.
    for (int i = 0; i < 6; ++i) {
        table[C::CategoryText + i] = colour(roles.categories[i].text);
        table[C::CategoryDot + i] = colour(roles.categories[i].dot);
        table[C::CategoryTint + i] = colour(roles.categories[i].tint);
        table[C::SidebarPlace + i] = colour(roles.sidebarIcons.places[i]);
    }
    table[C::SidebarNeutral] = colour(roles.sidebarIcons.neutral);
    table[C::SidebarFolder] = colour(roles.sidebarIcons.folder);
    return table;
}

const Table &table(Look look)
{
    // The order must fit the index below, where dark counts 1 and more contrast 2: a dark look
    // with more contrast reads number 3.
    static const std::array<Table, 4> tables{tableFor({false, false}), tableFor({true, false}), tableFor({false, true}), tableFor({true, true})};
    return tables[look.dark + 2 * look.moreContrast];
}

/// The candidate for text on the surface, darkened until it is readable if that can help.
SRGB darkenedFor(SRGB surface, SRGB candidate)
{
    // If even black stays below 4.5 on this surface, no darker shade can be readable, and the
    // candidate comes back unchanged.
    if (contrast(candidate, surface) >= 4.5 || contrast(SRGB(0, 0, 0), surface) < 4.5)
        return candidate;
    const SRGB::Lch lch = candidate.oklch();
    double low = 0, high = lch.l;
    // Looks for the greatest lightness that is still readable, halving the span 18 times, down to
    // 1/262144 of the first. low moves only to values that reached 4.6, a little above the 4.5
    // asked for, so low is returned and not the last mid.
    for (int round = 0; round < 18; ++round) {
        const double mid = (low + high) / 2;
        (contrast(SRGB::oklch(mid, lch.c, lch.h), surface) >= 4.6 ? low : high) = mid;
    }
    return SRGB::oklch(low, lch.c, lch.h);
}

} // namespace

QColor ThemedColor::in(Look look) const
{
    QColor value;
    if (m_entry < TableSize)
        value = table(look)[m_entry];
    else
        value = Palette::onSelected(Palette::selectedContent(), look, m_entry == OnSelectedContentSub);
    // Multiplied, not set, so that a colour that is translucent in the table stays so: 0.5 faded
    // by 0.5 gives 0.25.
    if (m_strength != 1)
        value.setAlphaF(value.alphaF() * m_strength);
    return value;
}

QColor Palette::selectedContent()
{
    // Named as Active, so that the answer doesn't depend on whether a window has the focus.
    return QGuiApplication::palette().color(QPalette::Active, QPalette::Highlight);
}

QColor Palette::onSelected(const QColor &background, Look look, bool secondary)
{
    const SRGB surface(background.redF(), background.greenF(), background.blueF());
    const SRGB white(1, 1, 1);
    const SRGB candidate = darkenedFor(surface, (look.dark ? colors().dark : colors().light).onAccent);
    // White takes over where the darkened candidate contrasts no better, as on dark surfaces.
    const SRGB ink = contrast(candidate, surface) > contrast(white, surface) ? candidate : white;
    // Secondary text is fainter only where it stays readable; otherwise it equals the primary one.
    // The 0.85 tested here and the alpha below belong together and must change together.
    const bool fades = secondary && contrast(surface.mixed(ink, 0.85), surface) >= 4.5;
    return colour(ink, fades ? 0.85 : 1);
}

Palette::Category Palette::category(int number)
{
    // -1 gives 0 and 9 gives 5. Without the limit, a greater number would reach into the entries
    // of another group.
    const int n = std::clamp(number, 0, 5);
    const auto entry = [n](ThemedColor::Entry first) { return ThemedColor(ThemedColor::Entry(first + n)); };
    return {entry(ThemedColor::CategoryText), entry(ThemedColor::CategoryDot), entry(ThemedColor::CategoryTint)};
}

ThemedColor Palette::sidebarPlaceIcon(int place)
{
    return ThemedColor(ThemedColor::Entry(ThemedColor::SidebarPlace + std::clamp(place, 0, 5)));
}
