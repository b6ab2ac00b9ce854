#pragma once

#include "core/markdown/EditResult.h"
#include "core/markdown/TableOperation.h"

#include <QList>

#include <functional>

/// What keys and menus do in the tables of a `TableDocument`. Nothing as an answer leaves a key to the editor.
namespace TableEditing {

struct Action {
    TableOperation operation;
    bool enabled = true;
    bool destructive = false;
    bool checked = false;
    std::function<EditResult()> result; ///< for the text that the action was made from
};
/// The actions for the cell at a location; none outside of tables.
QList<Action> actions(qsizetype location, QStringView text);

std::optional<EditResult> newline(TextRange selection, QStringView text);
std::optional<EditResult> tab(bool forward, TextRange selection, QStringView text, bool selectContents);
std::optional<EditResult> previousRow(TextRange selection, QStringView text);
/// The arrow up or down. `moved`: where the caret would go in a text without tables.
std::optional<EditResult> vertical(bool up, TextRange selection, qsizetype moved, QStringView text);
/// Whether a delete key would take away a cell's border.
bool blocksDelete(bool forward, TextRange selection, QStringView text);
/// What Select All selects next: the cell, then the table; nothing stands for the whole note.
std::optional<TextRange> selectWithinTable(TextRange selection, QStringView text);

std::optional<EditResult> insertTable(qsizetype location, QStringView text, bool hasTitle);
/// Turns the last table that was typed as Markdown into a block, once the caret has left it.
std::optional<EditResult> convertTypedTable(TextRange selection, QStringView text);

} // namespace TableEditing
