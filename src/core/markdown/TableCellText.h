#pragma once

#include "base/TextRange.h"

#include <QString>

/// Between a cell's Markdown and the text that is shown and edited for it.
namespace TableCellText {

/// The text without the markup around or inside it.
QString display(const QString &source);

/// A part of a cell by itself, and the cell without it. Styles go on around both; of a link, no half is left over.
QString part(QStringView cell, TextRange part);
QString without(QStringView cell, TextRange part);

/// With a backslash before each pipe that has none, so that the text stays in its cell.
QString escape(QStringView text);
/// With a space for each line break.
QString onOneLine(QStringView text);

} // namespace TableCellText
