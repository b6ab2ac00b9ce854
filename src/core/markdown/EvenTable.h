#pragma once

#include "core/markdown/MarkdownTable.h"

/// Tables whose lines are all equally long and name their columns in the middle, as other programs write them.
namespace EvenTable {

/// The text `source` of a table after a change of its rows, with only their lines changed. Nothing for other tables, where a cell has
/// no room, or where the columns are others now: then the whole table is written anew.
std::optional<QString> changed(const QString &source, const MarkdownTable &table);

} // namespace EvenTable
