#pragma once

#include "ui/note-editor/EditorContext.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/text/StyledParagraph.h"

/// The widths of the texts in the columns of a table that shows as its lines. All of its rows ask for them, one after another.
class TableColumns {
public:
    const QList<qreal> &of(int table, const EditorContext &context);

private:
    std::optional<int> m_table;
    int m_generation = 0, m_edition = 0; ///< Of the text and the style that they were measured with.
    QList<qreal> m_widths;
};

/// A table that shows as its lines, with its columns below each other.
namespace TableLines {

/// What such a line is to look like; `Grid` for every other one.
TableMode mode(const EditorContext &context, const StructureLine &line);
/// Styles a line whose text is still as it is written, and gives it its part of the grid.
void style(const EditorContext &context, qsizetype line, qreal width, StyledParagraph &paragraph);
/// What stands between the texts of the cells in a line.
QList<TextRange> gaps(QStringView line);
/// The tables at both ends of a range that show as their lines, now or a moment ago: all of their rows go by the widest.
QList<TextRange> around(const EditorContext &context, TextRange range);

} // namespace TableLines
