#pragma once

#include "base/FileTime.h"
#include "core/notes/NoteEncoding.h"

#include <QByteArray>
#include <QString>

#include <optional>

/// What a note's file says now. Waits for the disk.
struct NoteOnDisk {
    QByteArray bytes;
    FileTime modified;
    DecodedNote note;

    /// Nothing for one whose letters can only be guessed.
    static std::optional<NoteOnDisk> read(const QString &file);
    /// Whether two paths may lead to one file: a drive may ignore case, and a link may lead from an old place to the new one.
    static bool isOne(const QString &file, const QString &other);
};
