#pragma once

#include "core/markdown/TableOperation.h"
#include "ui/writing/table/CellSelection.h"
#include "ui/writing/table/OpenCell.h"
#include "ui/writing/table/TableWriter.h"
#include "ui/writing/table/TypedTable.h"
#include "ui/text/TextTool.h"

#include <functional>

class MarkdownSurface;

/// What keys, mouse and menus do in the tables of a note, and on their way there and out again.
class TableEditor : public QObject, public TextTool {
public:
    using Cell = MarkdownTable::Cell;
    /// `Left` and `Right` are the sides where the text is seen to begin or end. `AtPointer`: a click is going to say, and nothing may
    /// move below it.
    enum class Caret { Start, End, Left, Right, All, AtPointer };
    enum class Band { None, Row, Column }; ///< The row or the column of the open cell.

    /// `edited`: somebody writes in a cell. The note will have it at the next `commit`.
    TableEditor(EditorHost &host, std::function<void()> edited);

    // For the editor whose tables these are.
    std::unique_ptr<DrawnBlockSource> source();
    /// Puts into the note what the open cell holds.
    void commit() { m_open.commit(); }
    /// The text of the open cell; none, and nobody writes in a table.
    MarkdownSurface *cellText() const;
    /// Opens the cell that holds something, with that selected, but leaves the input where it is. False where there is no cell.
    bool select(TextRange found);

    // From cell to cell, and out.
    bool open(DrawnTable &table, Cell cell, Caret caret, bool takesInput = true);
    std::optional<Cell> cell() const { return m_open.isOpen() ? std::optional(m_open.cell()) : std::nullopt; }
    Cell lastCell() const;
    TextRange tableRange() const { return m_open.tableRange(); }
    void goTo(Cell cell, Caret caret);
    /// To the next cell, or the one below; behind the last one, a row is added.
    void goOn(bool below);
    void goBack(Caret caret);
    /// The caret goes into the note, to an edge of the table.
    void leave(bool after);
    /// To the line below, or to a new one when what is written there would join the text that follows.
    void leaveBelow(bool forNewText = false);
    void goToNextRow();
    /// From an empty last row to the text below; the row goes. False elsewhere.
    bool leaveEmptyRow();
    void selectTable();
    void turnPage(bool up);

    // In the open cell.
    void undo(bool redoes);
    bool canUndo(bool redoes) const;
    CommandState state(TableOperation operation) const;
    void perform(TableOperation operation);
    void markDeleted(Band deleted);
    void cellChanged();
    void cellLeft();
    /// The cell where somebody wrote before the input went to a search, say, if the note wasn't used since.
    void reopen();

    /// Whether the open cell is in a table that was begun as text, and not left since.
    bool isBegunAsText() const { return m_open.isOpen() && m_begun.lock().get() == m_open.table(); }

    // For a table.
    bool isTyped(TextRange table) { return m_typed.claims(table); }
    TableWriter &writer() { return m_writer; }
    CellSelection &selection() { return m_selection; }

    // From the note.
    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;
    bool typed(const QString &text) override;
    std::function<void()> clickAction(const Click &click) override;
    QWidget *widgetFor(const Click &click) override;
    bool allowsChange(TextRange range, const QString &text) const override { return m_writer.allowsBeside(range, text); }
    void textChanged() override { m_open.follow(); }
    void selectionChanged() override;
    void focusChanged() override;
    void laidOut() override;

private:
    struct Spot {
        DrawnTable *table = nullptr;
        QPointF point; ///< In its grid.
    };
    struct Written {
        Cell cell;
        TextRange selection;
    };

    TextSurface &note() const { return m_host.surface(); }
    DrawnTable *tableAt(qsizetype offset) const;
    Spot spotAt(QPointF point) const;
    /// What a click follows instead of opening the cell.
    std::optional<InlineSpan> linkFor(const Click &click) const;
    bool eventFilter(QObject *watched, QEvent *event) override;

    void undoInNote(bool redoes);
    bool finishTyped();
    bool enterVertically(bool down);
    void enterAt(qsizetype start, Cell cell);
    bool selectsBelow();
    void goInto(TextRange selection);

    QRectF band(Band band) const;
    void mark(const DrawnTable::Marks &marks);
    /// For the whole table, where there is one button for all.
    void showMenu(Band target);

    EditorHost &m_host;
    std::function<void()> m_edited;
    TypedTable m_typed;
    std::optional<qsizetype> m_finished; ///< Where a table begins that was typed, and is still to be put in order.
    std::weak_ptr<DrawnTable> m_begun;   ///< Its last rows are still to come.
    TableWriter m_writer;
    OpenCell m_open;
    std::optional<Written> m_left; ///< For something outside the note.
    CellSelection m_selection;
};
