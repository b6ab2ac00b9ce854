#pragma once

#include "core/markdown/TableOperation.h"
#include "ui/commands/CommandTable.h"

/// The commands that change the table in which somebody writes.
namespace TableCommands {

Command command(TableOperation operation);
std::optional<TableOperation> operation(Command command);

} // namespace TableCommands
