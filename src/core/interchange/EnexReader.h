#pragma once

#include "core/interchange/ImportedNote.h"

#include <QIODevice>

#include <functional>

/// Reads the ENEX files that note programs exchange: one note at a time, so that a damaged one harms no other.
class EnexReader {
public:
    /// The file stays open as long as the reader lives.
    explicit EnexReader(QIODevice &file);

    int total() const { return int(m_starts.size()); }
    /// Calls `take` with each note as soon as it is read, until it answers false. Of a damaged one it gets what has a text.
    /// Answers the titles of what is missing, empty where it has none.
    QStringList read(const std::function<bool(const ImportedNote &)> &take);

    /// "20240102T030405Z"
    static std::optional<FileTime> date(const QString &text);

private:
    QIODevice &m_file;
    QList<qint64> m_starts; ///< where the notes begin
};
