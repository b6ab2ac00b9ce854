/*
 * Translates between table operations and commands through one array, where an operation's numeric
 * value is the index of its command; order and length must match the enumeration.
 */
#include "ui/writing/table/TableCommands.h"

#include <algorithm>

namespace {

/// In the order of the operations.
constexpr Command commands[] = {
    Command::mdTableAddRowAbove,    Command::mdTableAddRowBelow,    Command::mdTableDeleteRow,
    Command::mdTableAddColumnLeft,  Command::mdTableAddColumnRight, Command::mdTableDeleteColumn,
    Command::mdTableAlignLeft,      Command::mdTableAlignCenter,    Command::mdTableAlignRight,
};

} // namespace

Command TableCommands::command(TableOperation operation) { return commands[std::size_t(operation)]; }

std::optional<TableOperation> TableCommands::operation(Command command)
{
    // The fourth entry, at index 3, gives TableOperation(3); a command not listed gives nullopt.
    const auto found = std::ranges::find(commands, command);
    return found == std::end(commands) ? std::nullopt : std::optional(TableOperation(found - commands));
}
