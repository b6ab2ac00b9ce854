/*
 * Gives colours of the general palette a second name by their role in the editors, so that
 * painting code there needn't know the palette's own names. Each entry is a compile-time copy, so
 * a change in Palette reaches it with the next build. Several roles share one source: links and
 * tags, both code backgrounds, and secondary text and code comments.
 */
#pragma once

#include "ui/theme/Palette.h"

/// What both editors paint with.
namespace EditorColors {

inline constexpr ThemedColor text = Palette::text;
inline constexpr ThemedColor secondaryText = Palette::secondaryText;
inline constexpr ThemedColor marker = Palette::tertiaryLabel;
inline constexpr ThemedColor accent = Palette::accent;
inline constexpr ThemedColor link = Palette::link;
inline constexpr ThemedColor linkUnderline = Palette::linkUnderline;
// To give tags a colour of their own, change this line; a change to Palette::link would recolour
// links as well.
inline constexpr ThemedColor tagText = Palette::link;
inline constexpr ThemedColor paper = Palette::paper;
inline constexpr ThemedColor codeBackground = Palette::codeBackground;
inline constexpr ThemedColor inlineCodeBackground = Palette::codeBackground;
inline constexpr ThemedColor inlineCodeText = Palette::inlineCodeText;
inline constexpr ThemedColor codeComment = Palette::secondaryText;
inline constexpr ThemedColor codeKeyword = Palette::codeKeyword;
inline constexpr ThemedColor codeString = Palette::codeString;
inline constexpr ThemedColor codeNumber = Palette::codeNumber;
inline constexpr ThemedColor codeType = Palette::codeType;
inline constexpr ThemedColor codeFunction = Palette::codeFunction;
inline constexpr ThemedColor highlight = Palette::highlight;
inline constexpr ThemedColor searchHit = Palette::searchHit;
inline constexpr ThemedColor searchHitBorder = Palette::searchHitBorder;
inline constexpr ThemedColor quoteBar = Palette::quoteBar;
inline constexpr ThemedColor rule = Palette::rule;

} // namespace EditorColors
