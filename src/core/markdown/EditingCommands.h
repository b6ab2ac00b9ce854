#pragma once

#include "core/markdown/EditResult.h"

/// The editing commands by the names under which keys, menus and toolbars give them.
namespace EditingCommands {

/// Whether `run` knows the command. Return, Tab and inline styles aren't among them: editors add rules of their own.
bool contains(const QString &command);
/// No result where the command doesn't apply.
std::optional<EditResult> run(const QString &command, TextRange selection, QStringView text, bool hasTitle);
/// The marker that a command for an inline style puts on both sides ("**"); empty for all others.
QString inlineMarker(const QString &command);

} // namespace EditingCommands
