#pragma once

#include "ui/text/TextTool.h"

class CellSurface;
class TableEditor;

/// Who began a table as text goes on so in its cells: bars lead from one to the next, and Return from a row to the next one. What
/// he types so leaves the table that he meant.
class TypedRows : public TextTool {
public:
    TypedRows(TableEditor &editor, CellSurface &cell);

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command) const override { return {}; }
    bool typed(const QString &text) override;

private:
    /// What was typed of the row's bars.
    enum class Row { Untouched, Opened, Closed };

    Row &row();
    bool typedBar();
    bool typedBehindBars(const QString &text);

    TableEditor &m_editor;
    CellSurface &m_cell;
    qsizetype m_index = -1; ///< Of the row that `m_row` is about.
    Row m_row = Row::Untouched;
};
