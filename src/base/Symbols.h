#pragma once

#include <QString>
#include <QStringView>

/// The program's symbols, as glyphs of an icon font.
namespace Symbols {

/// The glyph for a name like "chevron.right", to be drawn with `fontFamily`; empty for a name without one.
QString glyph(QStringView name);

inline constexpr QStringView fontFamily = u"Material Design Icons";
/// The font's file, for where fontconfig doesn't know the family.
inline constexpr QStringView fontFile
    = u"/usr/share/fonts/truetype/materialdesignicons-webfont/materialdesignicons-webfont.ttf";

} // namespace Symbols
