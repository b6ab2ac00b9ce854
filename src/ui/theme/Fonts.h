#pragma once

#include "base/Choices.h"

#include <QFont>

/// The faces of the program. Sizes are logical pixels, and whole.
///
/// The first face of each that is installed is used: the Noto face for the language of the interface, whose Latin letters
/// and kanji are drawn to match, then the desktop's own.
namespace Fonts {

using Face = FontFace;

/// Made once for each face, size and weight. Safe from every thread.
QFont font(Face face, qreal size, QFont::Weight weight = QFont::Normal);

/// What buttons, lists and menus are written in.
inline QFont interface(qreal size = 13, QFont::Weight weight = QFont::Normal) { return font(Face::System, size, weight); }

/// From the highest ascender to the lowest descender, as the font itself says.
qreal naturalLineHeight(const QFont &font);

/// The box around the ink of a text's characters, drawn one over the other at the origin of the base line (y grows
/// downwards). The font's nominal box for a text without ink.
QRectF inkBox(const QString &text, const QFont &font);

} // namespace Fonts
