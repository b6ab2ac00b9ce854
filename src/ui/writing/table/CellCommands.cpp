/*
 * Decides what commands, pastes and a lost focus mean while a table's cell is written in. A
 * command passes through a fixed order of tests: table operations, commands for whole lines, the
 * input method, undo, and at last the ways out of the cell. True means that the command is used
 * up, even if nothing happened; false leaves it to the cell's own text. The moves themselves are
 * carried out by the table editor, which knows the open cell.
 */
#include "ui/writing/table/CellCommands.h"

#include "base/InterfaceText.h"
#include "ui/writing/EditingCommands.h"
#include "ui/writing/table/CellSurface.h"
#include "ui/writing/table/TableCommands.h"
#include "ui/writing/table/TableEditor.h"

using namespace Qt::StringLiterals;
using Caret = TableEditor::Caret;

namespace {

/// Those that mean whole lines have no place in a cell.
bool isForLines(const CellSurface &cell, Command command)
{
    // Taken out first, so that the test by name below cannot count links among the commands for
    // lines.
    if (cell.cellsAreText() && (command == Command::mdLink || command == Command::mdWikiLink))
        return false;
    return CommandTable::name(command).startsWith(u"md") && EditingCommands::inlineMarker(command).isEmpty();
}

} // namespace

CellCommands::CellCommands(TableEditor &editor, CellSurface &cell)
    : m_editor(editor)
    , m_cell(cell)
{
}

bool CellCommands::performCommand(Command command)
{
    if (const auto operation = TableCommands::operation(command)) {
        m_editor.perform(*operation);
        return true;
    }
    // Used up without effect, so that it goes no further and cannot change the note's lines.
    if (isForLines(m_cell, command))
        return true;
    if (!m_editor.cell())
        return false;
    // Return, Tab and arrows are claimed here without doing anything, so that they do not leave
    // the cell while text is being composed. Other commands get false.
    if (m_cell.hasMarkedText()) { // the keys are the input method's
        const QString name = CommandTable::name(command);
        return name.startsWith(u"insert") || name.startsWith(u"move") || command == Command::undo || command == Command::redo;
    }
    if (command == Command::undo || command == Command::redo) {
        m_editor.undo(command == Command::redo);
        return true;
    }
    // The order counts, and the first that answers true ends the row: after a move another cell
    // may be open, and the later tests must not act on that one.
    return goes(command) || m_editor.selection().leavesCell(m_cell, command) || goesOver(command) || (command == Command::selectAll && selectsMore());
}

// Follows the order of performCommand, so that a menu shows as enabled what would be done. No
// value leaves the answer to the text.
std::optional<CommandState> CellCommands::commandState(Command command) const
{
    if (const auto operation = TableCommands::operation(command))
        return m_editor.state(*operation);
    if (isForLines(m_cell, command))
        return CommandState{.enabled = false};
    if (command == Command::undo || command == Command::redo)
        return CommandState{.enabled = m_editor.canUndo(command == Command::redo)};
    if (command == Command::cancelOperation)
        return CommandState{};
    return {};
}

/// Keys that always lead to another place.
bool CellCommands::goes(Command command)
{
    // Needs an open cell, which performCommand has tested. A line break goes up a row, from row 2
    // to row 1 in the same column; in row 0 it stays put but is used up all the same.
    const MarkdownTable::Cell cell = *m_editor.cell();
    if (command == Command::insertTab)
        m_editor.goOn(false);
    else if (command == Command::insertBacktab)
        m_editor.goBack(Caret::All);
    else if (command == Command::insertNewline)
        m_editor.goOn(true);
    else if (command == Command::insertLineBreak || command == Command::insertNewlineIgnoringFieldEditor)
        cell.row > 0 ? m_editor.goTo({cell.row - 1, cell.column}, Caret::End) : void();
    else if (command == Command::cancelOperation)
        m_editor.leave(true);
    else if (command == Command::pageDown || command == Command::pageUp)
        m_editor.turnPage(command == Command::pageUp);
    else
        return false;
    return true;
}

/// Those have lines of their own.
std::optional<QString> CellCommands::pasted(const QMimeData &data, bool)
{
    // No value lets the text paste as usual. With files, the notice is given if the host has a way
    // to tell, and the empty answer leaves nothing to insert.
    if (!FilePaste::bringsFiles(data))
        return {};
    if (const auto &tell = m_cell.surroundings().requests->tell)
        tell(interfaceText(u"表のセルには、画像やファイルを入れられません"));
    return QString();
}

/// Arrows go over the edge of the cell.
bool CellCommands::goesOver(Command command)
{
    const MarkdownTable::Cell cell = *m_editor.cell(), last = m_editor.lastCell();
    const TextRange selection = m_cell.selectedRange();
    // Only a bare caret goes over the edge; with something selected, the arrow is left to the
    // text.
    const auto isAt = [selection](qsizetype place) { return selection == TextRange{place, 0}; };
    const qsizetype end = m_cell.text().size();
    const auto line = m_cell.flow().lineFor(0);
    const bool isTurned = line && line->layout->isRightToLeft(); // Arabic and Hebrew end on the left
    // Left and right go by what is seen, backward and forward by the order of the text. In a text
    // of 3 letters, left leaves at 0, but at 3 if the line runs from right to left.
    const bool goesLeft = command == Command::moveLeft && isAt(isTurned ? end : 0);
    const bool goesRight = command == Command::moveRight && isAt(isTurned ? 0 : end);
    // Past the end of a row the way leads to the next one: with {2, 3} as the last cell, {0, 3}
    // goes on to {1, 0}, and {2, 3} leaves the table.
    if (goesLeft || (command == Command::moveBackward && isAt(0)))
        cell == MarkdownTable::Cell{} ? m_editor.leave(false) : m_editor.goBack(goesLeft ? Caret::Right : Caret::End);
    else if (goesRight || (command == Command::moveForward && isAt(end)))
        cell == last ? m_editor.leave(true)
                     : m_editor.goTo(cell.column < last.column ? MarkdownTable::Cell{cell.row, cell.column + 1} : MarkdownTable::Cell{cell.row + 1, 0},
                                     goesRight ? Caret::Left : Caret::Start);
    else if (command == Command::moveUp && m_cell.isOnEdgeLine(true))
        cell.row == 0 ? m_editor.leave(false) : m_editor.goTo({cell.row - 1, cell.column}, Caret::End);
    else if (command == Command::moveDown && m_cell.isOnEdgeLine(false))
        cell.row == last.row ? m_editor.leaveBelow() : m_editor.goTo({cell.row + 1, cell.column}, Caret::End);
    else
        return false;
    return true;
}

/// First the cell, then the table.
bool CellCommands::selectsMore()
{
    // False lets the text select the whole cell first. An empty cell has nothing to select, so the
    // table is taken at once.
    if (m_cell.selectedRange().length < m_cell.text().size())
        return false;
    m_editor.selectTable();
    return true;
}

void CellCommands::textChanged() { m_editor.cellChanged(); }

void CellCommands::focusChanged()
{
    // The editor hears only of input that is gone, not of input that comes.
    if (!m_cell.hasInput())
        m_editor.cellLeft();
}
