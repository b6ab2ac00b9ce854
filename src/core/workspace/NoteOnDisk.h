#pragma once

#include "base/FileTime.h"
#include "core/notes/NoteEncoding.h"
#include "core/notes/NoteSummary.h"

#include <QByteArray>
#include <QList>
#include <QString>

#include <optional>

class NoteWords;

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

/// Whether a note says no more than one that was made from a template at that time: then another note may say the same.
bool saysOnlyWhatTemplatesSay(const NoteWords &words, const QList<NoteSummary> &templates, FileTime created);
