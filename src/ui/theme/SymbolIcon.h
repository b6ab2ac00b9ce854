#pragma once

#include "ui/theme/Palette.h"

#include <QIcon>
#include <QString>

class QPainter;

/// The program's symbols, sharp at every size and tinted like text.
namespace SymbolIcon {

/// Whether there is such a symbol; a name without one paints nothing.
bool exists(const QString &name);

/// As large as fits, centred. The symbol leaves a little room to the edges of its square.
void paint(QPainter &painter, const QRectF &rect, const QString &name, const QColor &colour);

/// For buttons and menus: paler while disabled, and it follows the appearance.
QIcon icon(const QString &name, ThemedColor colour = Palette::secondaryText);

} // namespace SymbolIcon
