#pragma once

#include "core/markdown/TableOperation.h"
#include "ui/editor/EditorHost.h"
#include "ui/editor/table/DrawnTable.h"
#include "ui/editor/table/TypedTable.h"
#include "ui/text/TextTool.h"

#include <QPointer>

#include <functional>
#include <memory>

class CellSurface;
class MarkdownSurface;
class TableHandles;

/// Writes in the tables of a note. One cell at a time is open: a text of its own over the grid, which goes into the note when it
/// is left, saved, or changed from elsewhere. Until then the note only hears that something was written.
class TableEditor : public QObject, public TextTool {
public:
    using Cell = MarkdownTable::Cell;
    enum class Caret { Start, End, All };

    enum class Band { None, Row, Column }; ///< The row or the column of the open cell.

    /// `edited`: somebody writes in a cell.
    TableEditor(EditorHost &host, std::function<void()> edited);
    ~TableEditor() override;

    /// For the editor whose tables these are.
    std::unique_ptr<DrawnBlockSource> source();

    // The open cell.
    bool open(DrawnTable &block, Cell cell, Caret caret);
    /// Writes it into the note, and the grid shows its text again. The input stays where it is.
    void close();
    std::optional<Cell> cell() const { return m_block ? std::optional(m_cell) : std::nullopt; }
    MarkdownSurface *cellText() const;
    /// Opens the cell that holds something, with that selected, but leaves the input where it is. False where there is no cell.
    bool select(TextRange found);
    /// Puts into the note what the open cell holds. Whether that was news.
    bool commit();
    void undo(bool redoes);
    bool canUndo(bool redoes) const;

    // From there.
    Cell lastCell() const;
    void goTo(Cell cell, Caret caret);
    /// To the next cell, or the one below; behind the last one, a row is added.
    void goOn(bool below);
    void goBack(Caret caret);
    /// The caret goes into the note, to an edge of the table.
    void leave(bool after);
    void leaveBelow();
    void selectTable();

    // Its row and its column.
    CommandState state(TableOperation operation) const;
    void perform(TableOperation operation);
    void markDeleted(Band deleted);

    // For a table.
    bool isWriting() const { return m_isWriting; }
    bool keepsShape(const DrawnTable &block, TextRange range, const QString &text) const;
    bool isTyped(TextRange table) { return m_typed.claims(table); }
    struct Place {
        Cell cell;
        TextRange text; ///< As people read it there.
    };
    /// The cell that holds a part of the table's text.
    std::optional<Place> placeOf(const DrawnTable &block, TextRange part) const;
    /// What was searched for, by cell. Nothing while nothing is.
    TableGrid::Highlights highlights(const DrawnTable &block) const;

    // From the note.
    bool performCommand(const QString &command) override;
    std::optional<CommandState> commandState(const QString &command) const override;
    QWidget *widgetFor(const Click &click) override;
    bool allowsChange(TextRange range, const QString &text) const override;
    void textChanged() override;
    void selectionChanged() override;
    void focusChanged() override;
    void laidOut() override;

    /// From the cell.
    void cellChanged();

private:
    TextSurface &note() const { return m_host.surface(); }
    TextRange range(const DrawnTable &block) const;

    bool show(DrawnTable &block, Cell cell);
    void load();
    void settle();
    void follow();
    void place();
    void scrollToCell();

    bool write(const DrawnTable &block, const MarkdownTable &table);
    bool replace(const TextReplacement &replacement, std::optional<TextRange> selection = {});
    std::optional<TextRange> writtenRange();

    bool enterVertically(bool down);
    bool selectsBelow();
    void enterAt(qsizetype start, Cell cell);
    void insertTable();
    void finishTyped(qsizetype start);

    QRectF band(Band band) const;
    void mark(const DrawnTable::Marks &marks);
    void showMenu(Band target);

    EditorHost &m_host;
    std::function<void()> m_edited;
    TypedTable m_typed;
    QPointer<CellSurface> m_surface; ///< A child of the note's surface, made for the first cell.
    std::unique_ptr<TableHandles> m_handles;
    std::shared_ptr<DrawnTable> m_block;    ///< That of the open cell.
    std::shared_ptr<DrawnTable> m_settling; ///< Its columns are still as wide as when somebody wrote there.
    Cell m_cell;
    QString m_source; ///< What the note has for the open cell.
    bool m_isWriting = false;
};
