#pragma once

#include "base/FileError.h"
#include "base/FileTime.h"
#include "core/notes/NoteEncoding.h"
#include "core/session/FilePlace.h"

#include <QString>

#include <optional>

/// Brings a note's text into its file, unless the file holds a text that nobody here has seen.
///
/// A value on its own, so that it can run in the background while the note is edited on.
struct NoteSave {
    QString file;
    bool hasTitleLine = true;
    QString text;

    QStringList knownTexts; ///< what the file may hold, as far as it was read and written here
    NoteEncoding encoding = {};
    std::optional<mode_t> rights = {}; ///< of the file, when it has to be made anew
    bool overwrite = false; ///< the version that holds `replaced`, and no other; without it, as a new file
    std::optional<QByteArray> replaced = {};
    bool isNew = false; ///< the file is made, under another name if this one is taken
    std::optional<FileTime> modified = {}; ///< what the file shall say instead of now
    std::optional<FileTime> created = {}; ///< when the note was made, should its file not say that

    enum class Outcome {
        Written,
        AlreadyThere, ///< somebody else wrote the same text
        ChangedElsewhere,
        UnknownEncoding, ///< what the file holds may have been read wrongly: nothing was written
        Missing,
        Failed,
    };
    struct Result {
        Outcome outcome = Outcome::Failed;
        std::optional<FileTime> modified = {}; ///< of a file that holds the text now
        NoteEncoding encoding = {}; ///< of that file
        QString file = {}; ///< that holds it
        FilePlace place = {};
        FileError error = {};
        std::optional<QByteArray> theirs = {}; ///< what the file holds when nothing was written for its sake
        QStringList mayHold = {}; ///< what the file had and should get, when writing failed: a drive can fail after it took the text
    };
    Result run() const;
};
