#pragma once

#include "core/colour/ThemeColors.h"
#include "ui/theme/Appearance.h"

#include <QColor>

/// A colour of the program by its meaning. Ask for its value while painting, and it fits the present look:
/// `painter.setPen(Palette::text())`. Styles keep the colour itself: `ThemedColor marker = Palette::link;`.
class ThemedColor {
public:
    /// Places in the table of values. The lists stand together, in their order.
    enum Entry : quint8 {
        Paper, ListBackground, SidebarBackground, Text, SecondaryText, Link, LinkUnderline, Accent, TextSelection, MainSeed,
        CodeBackground, Rule, Raised, SelectedAccentText, InlineCodeText, QuoteBar, Highlight, TertiaryText, TertiaryLabel,
        CodeKeyword, CodeString, CodeNumber, CodeType, CodeFunction,
        SearchYellow, SearchYellowBorder, SearchYellowCurrentBorder, SearchHit, SearchHitBorder, OnAccent,
        CategoryText, CategoryDot = CategoryText + 6, CategoryTint = CategoryDot + 6,
        SidebarPlace = CategoryTint + 6, SidebarNeutral = SidebarPlace + 6, SidebarFolder,
        TableSize,
        OnSelectedContent = TableSize, OnSelectedContentSub, ///< worked out from the colour of selected rows
    };

    constexpr explicit ThemedColor(Entry entry, float strength = 1) : m_entry(entry), m_strength(strength) {}

    /// The value for the present look.
    QColor operator()() const { return in(Appearance::shared().look()); }
    QColor in(Look look) const;

    /// The same colour, its alpha multiplied.
    constexpr ThemedColor faded(float strength) const { return ThemedColor(m_entry, m_strength * strength); }

    friend constexpr bool operator==(ThemedColor, ThemedColor) = default;

private:
    Entry m_entry;
    float m_strength;
};

/// The colours of views and panels.
namespace Palette {

/// Both sets of roles, derived once.
inline const ThemeColors &colors() { return ThemeColors::shared(); }

inline constexpr ThemedColor paper{ThemedColor::Paper};
inline constexpr ThemedColor listBackground{ThemedColor::ListBackground};
inline constexpr ThemedColor sidebarBackground{ThemedColor::SidebarBackground};
inline constexpr ThemedColor raised{ThemedColor::Raised}; ///< menus, pop-ups, cards
inline constexpr ThemedColor text{ThemedColor::Text};
inline constexpr ThemedColor secondaryText{ThemedColor::SecondaryText};
inline constexpr ThemedColor tertiaryText{ThemedColor::TertiaryText};
inline constexpr ThemedColor tertiaryLabel{ThemedColor::TertiaryLabel}; ///< faint marks over any surface
inline constexpr ThemedColor placeholder = tertiaryText;
inline constexpr ThemedColor link{ThemedColor::Link};
inline constexpr ThemedColor linkUnderline{ThemedColor::LinkUnderline};
inline constexpr ThemedColor accent{ThemedColor::Accent};
inline constexpr ThemedColor onAccent{ThemedColor::OnAccent};
inline constexpr ThemedColor textSelection{ThemedColor::TextSelection};
inline constexpr ThemedColor codeBackground{ThemedColor::CodeBackground};
inline constexpr ThemedColor rule{ThemedColor::Rule};
inline constexpr ThemedColor selectedAccentText{ThemedColor::SelectedAccentText};
inline constexpr ThemedColor inlineCodeText{ThemedColor::InlineCodeText};
inline constexpr ThemedColor quoteBar{ThemedColor::QuoteBar};
inline constexpr ThemedColor highlight{ThemedColor::Highlight};
inline constexpr ThemedColor codeKeyword{ThemedColor::CodeKeyword};
inline constexpr ThemedColor codeString{ThemedColor::CodeString};
inline constexpr ThemedColor codeNumber{ThemedColor::CodeNumber};
inline constexpr ThemedColor codeType{ThemedColor::CodeType};
inline constexpr ThemedColor codeFunction{ThemedColor::CodeFunction};
inline constexpr ThemedColor searchYellow{ThemedColor::SearchYellow};
inline constexpr ThemedColor searchYellowBorder{ThemedColor::SearchYellowBorder};
inline constexpr ThemedColor searchYellowCurrentBorder{ThemedColor::SearchYellowCurrentBorder};
inline constexpr ThemedColor searchHit{ThemedColor::SearchHit};
inline constexpr ThemedColor searchHitBorder{ThemedColor::SearchHitBorder};

/// The background of a selected row in a panel, over its surface; weaker for a hovered one.
constexpr ThemedColor selectedRowOf(float strength) { return ThemedColor(ThemedColor::MainSeed, 0.1f * strength); }
inline constexpr ThemedColor selectedRow = selectedRowOf(1);

/// The background of selected rows in a focused list, and what is written on it.
QColor selectedContent();
inline constexpr ThemedColor onSelectedContent{ThemedColor::OnSelectedContent};
inline constexpr ThemedColor onSelectedContentSub{ThemedColor::OnSelectedContentSub};
/// The readable text colour for any such background.
QColor onSelected(const QColor &background, Look look, bool secondary);

struct Category {
    ThemedColor text, dot, tint;

    friend constexpr bool operator==(const Category &, const Category &) = default;
};
/// One of the six colours that tell things apart; numbers outside 0...5 give the nearest.
Category category(int number);

inline constexpr ThemedColor sidebarNeutralIcon{ThemedColor::SidebarNeutral};
inline constexpr ThemedColor sidebarFolderIcon{ThemedColor::SidebarFolder};
/// 0...5: all notes, unfiled, files, tasks, pinned, templates.
ThemedColor sidebarPlaceIcon(int place);

} // namespace Palette
