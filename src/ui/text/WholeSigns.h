#pragma once

#include <QFont>
#include <QList>
#include <QString>
#include <QTextLayout>

/// Signs that people see as one and that are written as several characters: letters whose accents stand behind them, as in names
/// from other computers, and keycaps. The fonts for Japanese lack such accents, and another font's would stand beside the letter.
namespace WholeSigns {

/// The text with each letter and its accents as one character where there is one.
QString composed(QString text);
/// What to lay out in place of a text: as many units, with each letter and its accents as one character where there is one.
QString joined(QString text);
/// For the signs in a joined text that `font` would take from several faces: one that has all of them. They count from `start`.
QList<QTextLayout::FormatRange> fonts(QStringView joined, const QFont &font, qsizetype start = 0);

} // namespace WholeSigns
