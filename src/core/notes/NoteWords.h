#pragma once

#include "core/notes/NoteSummary.h"

#include <QString>
#include <QStringList>

/// What a note says, whatever its title is and wherever its links lead: so versions of one note are known again after it has moved,
/// got another title or been written on.
class NoteWords {
public:
    explicit NoteWords(const QString &text);
    /// Of one that may be gone already. Without words, it is known by the files that it shows.
    static NoteWords of(const NoteSummary &note);

    qsizetype size() const { return m_words.size(); }
    bool isEmpty() const { return m_words.isEmpty(); }
    /// Whether the other one says all this, too, in the same order, perhaps with more between.
    bool areIn(const NoteWords &other) const;
    /// Whether the other one begins with it.
    bool begin(const NoteWords &other) const { return size() <= other.size() && other.m_words.first(size()) == m_words; }

    friend bool operator==(const NoteWords &, const NoteWords &) = default;

private:
    QStringList m_words;
};
