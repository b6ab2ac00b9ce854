#pragma once

#include "ui/text/TextTool.h"
#include "ui/writing/FilePaste.h"

class CellSurface;
class TableEditor;

/// What keys and menus do in a cell otherwise than in any text: they go from cell to cell, change the table, and never reach the
/// lines of the note.
class CellCommands : public TextTool {
public:
    CellCommands(TableEditor &editor, CellSurface &cell);

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;
    bool canPaste(const QMimeData &data) const override { return FilePaste::bringsFiles(data); }
    std::optional<QString> pasted(const QMimeData &data, bool asPlainText) override;
    void textChanged() override;
    void focusChanged() override;

private:
    bool goes(Command command);
    bool goesOver(Command command);
    bool selectsMore();

    TableEditor &m_editor;
    CellSurface &m_cell;
};
