/*
 * While a table that was begun as text is filled in, typed bars and Return are turned into moves
 * between its cells. `typed` and `performCommand` return true for input that is used up here, and
 * false for what goes on into the cell. What they do depends on the state that `row()` keeps for
 * the caret's row.
 */
#include "ui/writing/table/TypedRows.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "ui/writing/table/CellSurface.h"
#include "ui/writing/table/TableEditor.h"

using Caret = TableEditor::Caret;

TypedRows::TypedRows(TableEditor &editor, CellSurface &cell)
    : m_editor(editor)
    , m_cell(cell)
{
}

// The state starts afresh once the caret is in another row. A cell has to be open, as it is read
// unchecked.
TypedRows::Row &TypedRows::row()
{
    const qsizetype index = m_editor.cell()->row;
    if (std::exchange(m_index, index) != index)
        m_row = Row::Untouched;
    return m_row;
}

bool TypedRows::typed(const QString &text)
{
    if (!m_editor.isBegunAsText() || m_cell.hasMarkedText() || !m_cell.selectedRange().isEmpty())
        return false;
    return text == u"|" ? typedBar() : row() == Row::Closed && typedBehindBars(text);
}

bool TypedRows::typedBar()
{
    const QStringView before = QStringView(m_cell.text()).first(m_cell.selectedRange().location);
    const MarkdownTable::Cell cell = *m_editor.cell();
    if (CharacterClasses::isEscaped(before, before.size()))
        return false;
    // With two columns, "|a|b|" opens the row, moves to the second cell and closes the row.
    if (row() == Row::Untouched && cell.column == 0 && Trim::blanks(before).isEmpty()) {
        m_row = Row::Opened;
    } else if (cell.column < m_editor.lastCell().column) {
        m_row = Row::Opened;
        m_editor.goTo({cell.row, cell.column + 1}, Caret::End);
    } else {
        m_row = Row::Closed;
    }
    return true;
}

/// A cell more than there are columns gets one of its own.
bool TypedRows::typedBehindBars(const QString &text)
{
    if (Trim::blanks(text).isEmpty())
        return true;
    // The new column comes first; then false lets the text itself be typed.
    m_editor.perform(TableOperation::ColumnRight);
    m_row = Row::Opened;
    return false;
}

bool TypedRows::performCommand(Command command)
{
    if (command != Command::insertNewline || !m_editor.isBegunAsText() || m_cell.hasMarkedText())
        return false;
    // Read before `leaveEmptyRow`, which may change the cell that `row()` asks for.
    const bool hasBars = row() != Row::Untouched;
    if (m_editor.leaveEmptyRow())
        return true;
    if (hasBars)
        m_editor.goToNextRow();
    return hasBars;
}
