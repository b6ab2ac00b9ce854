#pragma once

#include "core/notes/SearchableText.h"

#include <functional>
#include <mutex>
#include <vector>

/// The search texts of the notes that came from an index file: read all at once, when the first is asked for.
///
/// A text that the file no longer has, or has damaged, is made from the note again.
class SearchableTextReader : public SearchableText::Later {
public:
    struct Note {
        qint64 row;
        QString path;
        QString title;
    };

    /// `notes` by ascending row.
    SearchableTextReader(const QString &file, std::vector<Note> notes) : m_file(file), m_notes(std::move(notes)) {}

    const SearchableText::Content &at(qsizetype index) override;
    /// Whether the file had damaged texts.
    bool isDamaged();

    static qint64 checksum(QByteArrayView path, const SearchableText::Content &content);

private:
    void read();
    std::vector<bool> readFile();

    const QString m_file;
    std::vector<Note> m_notes; ///< until their texts are there
    std::once_flag m_once;
    std::vector<SearchableText::Content> m_contents;
    bool m_isDamaged = false;
};
