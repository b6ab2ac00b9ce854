#pragma once

#include "core/notes/NoteTexts.h"

#include <functional>
#include <mutex>
#include <vector>

/// The search texts of the notes that came from an index file: read all at once, when the first is asked for.
///
/// A text that the file no longer has, or has damaged, is made from the note again.
class StoredTexts : public NoteTexts::Later {
public:
    struct Note {
        qint64 row;
        QString path;
        QString title;
    };

    /// `notes` by ascending row.
    StoredTexts(const QString &file, std::vector<Note> notes) : m_file(file), m_notes(std::move(notes)) {}

    const NoteTexts::Content &at(qsizetype index) override;
    /// Whether the file had damaged texts.
    bool isDamaged();

    static qint64 checksum(QByteArrayView path, const NoteTexts::Content &content);

private:
    void read();
    std::vector<bool> readFile();

    const QString m_file;
    const std::vector<Note> m_notes;
    std::once_flag m_once;
    std::vector<NoteTexts::Content> m_contents;
    bool m_isDamaged = false;
};
