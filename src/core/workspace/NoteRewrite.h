#pragma once

#include "base/FileError.h"
#include "base/FileTime.h"

#include <QString>

#include <functional>
#include <optional>

class DocumentSession;

/// For what the program itself changes in notes when something else was renamed or moved. They keep their dates, but for
/// two seconds: no index, no backup and no other computer may take the new text for the old one.
namespace NoteRewrite {

/// The new text; nothing when it stays as it is. `isRepeated`: somebody else wrote the note meanwhile, perhaps alike.
using Change = std::function<std::optional<QString>(const QString &text, bool isRepeated)>;

struct Written {
    QString text;
    QString replaced;
    FileTime modified;
};
/// Nothing when the note stays as it is. Waits for the disk.
/// `created`: when the note was made, should its file not say that.
FileResult<std::optional<Written>> closedNote(const QString &file, const Change &change, std::optional<FileTime> created = {});

/// For a note that was opened before its file was rewritten. What was typed since then changes alike, and can be saved over the
/// new text. False when it isn't so, or somebody else has written the file again.
bool takeIn(DocumentSession &session, const Written &written, const std::function<std::optional<QString>(const QString &text)> &change);

/// The same in a note's editor; the session saves it. Waits until nothing is being composed. `then` is called after the save.
/// `again`: for whatever undo brings back.
void openNote(DocumentSession &session, const std::function<std::optional<QString>(const QString &text)> &change,
              const std::function<std::optional<QString>(const QString &text)> &again, const std::function<void()> &then);

} // namespace NoteRewrite
