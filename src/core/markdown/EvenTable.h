#pragma once

#include "core/markdown/MarkdownTable.h"

/// Tables whose lines are all equally long, as other programs write them, maybe with the names of the columns in their middle.
namespace EvenTable {

/// The text `source` of a table after a change of its rows, with only their lines changed. Nothing where its lines aren't even, a
/// cell has no room, or the columns are others now: then the whole table is written anew.
std::optional<QString> changed(const QString &source, const MarkdownTable &table);

} // namespace EvenTable
