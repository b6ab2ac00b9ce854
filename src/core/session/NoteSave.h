#pragma once

#include "base/FileError.h"
#include "base/FileTime.h"
#include "core/session/PreservedCopy.h"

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
    bool overwrite = false; ///< the version that holds `replaced`, whatever that is; without it, a new file
    std::optional<QByteArray> replaced = {};

    /// Keeps the text when the file can't take it, and goes once it can.
    PreservedCopy copy = {};
    /// The file is known to be gone: nobody looks for it any more.
    bool isKnownMissing = false;
    /// The last save failed, too.
    bool hasFailed = false;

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
        FileError error = {};
        PreservedCopy copy = {};
    };
    Result run() const;
};
