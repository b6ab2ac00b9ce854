#pragma once

#include "ui/text/TextTool.h"
#include "ui/writing/EditorHost.h"
#include "ui/writing/table/TableText.h"

#include <QObject>

class CellSurface;
class TableEditor;

/// Selections that go from one cell of a table to others, or into the text around it, where the editor has these
/// (`EditorHost::cellsAreText`). They are the note's; the cell that they began in is left.
class CellSelection : public QObject {
public:
    CellSelection(EditorHost &host, TableEditor &editor) : m_host(host), m_editor(editor) {}

    /// From now on, the mouse can be dragged out of the cell.
    void watch(CellSurface &cell);
    /// A key that extends the selection in the open cell over its edge. False where it stays inside.
    bool leavesCell(CellSurface &cell, Command command);

    /// While a selection goes on that began in a cell, its ends may lie in cells. Any other one takes tables as a whole.
    bool isFromCell() const { return m_isFromCell; }

    // From the note.
    void selectionChanged();
    bool performCommand(Command command);
    bool typed(const QString &text);
    bool composed(QInputMethodEvent &event);

private:
    /// Of a selection, in the note.
    struct Ends {
        TextRange table;
        qsizetype anchor = 0;
        qsizetype head = 0;
    };

    TextSurface &note() const { return m_host.surface(); }
    bool isThere() const;
    std::optional<PlacedBlock> cutTable(TextRange selection, qsizetype end) const;
    std::optional<Ends> leave(CellSurface &cell);
    qsizetype beside(qsizetype place, bool down) const;
    std::optional<TableText::Place> cellAt(const PlacedBlock &table, qsizetype end, bool isStart) const;
    bool enter(const PlacedBlock &table, const std::optional<TableText::Place> &place, bool takesInput = true);
    TextSurface &cut(bool takesInput = true);
    void empty(const PlacedBlock &placed, TextRange selection);
    void toggleStyle(const QString &marker);
    bool eventFilter(QObject *watched, QEvent *event) override;

    EditorHost &m_host;
    TableEditor &m_editor;
    bool m_isFromCell = false;
    std::optional<qsizetype> m_anchor; ///< While the mouse selects from a cell on.
};
