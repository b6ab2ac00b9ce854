#pragma once

#include <QHash>
#include <QString>

#include <functional>

class DocumentSession;

/// What can be asked of an open note, whichever window shows it.
namespace NoteCommands {

using Run = std::function<void(DocumentSession &note)>;
const QHash<QString, Run> &all();

} // namespace NoteCommands
