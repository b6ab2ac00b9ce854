#pragma once

#include "base/FileError.h"
#include "base/FileReference.h"
#include "base/FileTime.h"

#include <QString>

#include <optional>

/// Brings a note's text into its file, unless the file holds a text that nobody here has seen.
///
/// A value on its own, so that it can run in the background while the note is edited on.
struct NoteSave {
    QString file;
    bool hasTitleLine = true;
    QString text;

    QString knownText;      ///< what the file held when it was last read or written
    bool overwrite = false; ///< the version that holds `replaced`, and no other; without it, as a new file
    std::optional<QByteArray> replaced = {};

    enum class Outcome {
        Written,
        AlreadyThere, ///< somebody else wrote the same text
        ChangedElsewhere,
        Missing,
        Failed,
    };
    struct Result {
        Outcome outcome = Outcome::Failed;
        std::optional<FileTime> modified = {}; ///< of a file that holds the text now
        std::optional<FileReference> reference = {}; ///< to that file
        FileError error = {};
        std::optional<QByteArray> theirs = {}; ///< what the file holds when it was changed elsewhere
    };
    Result run() const;
};
