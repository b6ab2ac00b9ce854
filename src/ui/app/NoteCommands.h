#pragma once

#include "ui/commands/CommandTable.h"

#include <QHash>

#include <functional>

class DocumentSession;

/// What can be asked of an open note, whichever window shows it.
namespace NoteCommands {

using Run = std::function<void(DocumentSession &note)>;
const QHash<Command, Run> &all();

} // namespace NoteCommands
