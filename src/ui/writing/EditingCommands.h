#pragma once

#include "core/markdown/EditResult.h"
#include "ui/commands/CommandTable.h"

/// What each command does to the text of a note.
namespace EditingCommands {

/// Whether `run` knows the command. Return, Tab and inline styles aren't among them: editors add rules of their own.
bool contains(Command command);
/// No result where the command doesn't apply.
std::optional<EditResult> run(Command command, TextRange selection, QStringView text, bool hasTitle);
/// The marker that a command for an inline style puts on both sides ("**"); empty for all others.
QString inlineMarker(Command command);

} // namespace EditingCommands
