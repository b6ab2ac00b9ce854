#pragma once

#include "base/FileTime.h"
#include "core/notes/NoteEncoding.h"

#include <QString>

#include <optional>

/// What a note file held at one moment.
struct NoteFile {
    QString text;
    /// Taken before the text was read: if the file changes meanwhile, its date will be another one.
    FileTime modified;
    NoteEncoding encoding = {};

    enum class End {
        Sure,
        AsTold, ///< Quicker for thousands. What `FileContents::goesOn` would have found has another date at the next look.
    };
    /// Nothing for what can't be read, and errno tells why; 0 means that it is no text.
    static std::optional<NoteFile> read(const QString &path, End end = End::Sure);
};
