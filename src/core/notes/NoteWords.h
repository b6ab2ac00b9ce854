#pragma once

#include "core/notes/NoteSummary.h"

#include <QList>
#include <QString>
#include <QStringList>

/// What a note says, whatever its title is and wherever its links lead: so versions of one note are known again after it has moved,
/// got another title or been written on.
class NoteWords {
public:
    /// With no more, one note is like many others; and a long one has those of many.
    static constexpr qsizetype few = 10;

    explicit NoteWords(const QString &text);
    /// Of one that may be gone already. Without words, it is known by the files that it shows.
    static NoteWords of(const NoteSummary &note);

    /// Beyond ASCII, symbols are no markup, but answers: "○", "×".
    static bool isInWord(QChar unit) { return unit.isLetterOrNumber() || unit.isMark() || unit.isSurrogate() || (unit.isSymbol() && unit.unicode() > 0x7f); }

    qsizetype size() const { return m_words.size(); }
    /// Whether there are none but links.
    bool isEmpty() const;
    /// Whether the other one says all this, too, in the same order, perhaps with more between.
    bool areIn(const NoteWords &other) const;
    /// Whether it stands in the other one in few pieces: then hardly by chance, however long that is.
    bool areTogetherIn(const NoteWords &other) const;
    /// Whether the other one may be this one, in which somebody wrote on.
    bool isWrittenOnIn(const NoteWords &other) const { return areIn(other) && (other.size() <= 2 * size() || areTogetherIn(other)); }
    /// All places of a few words in a row, as numbers: notes that were written apart share hardly any.
    QList<size_t> pieces() const;
    /// Whether the shorter one of both shares most of its words with the other: perhaps somebody has changed some.
    bool resemble(const NoteWords &other) const;
    /// Whether the other one begins with it.
    bool begin(const NoteWords &other) const { return size() <= other.size() && other.m_words.first(size()) == m_words; }

    friend bool operator==(const NoteWords &, const NoteWords &) = default;

private:
    QStringList m_words;
};

/// Whether a note says no more than one that was made at that time from a template among `others`: then another note may say the same.
bool saysOnlyWhatTemplatesSay(const NoteWords &words, const QList<NoteSummary> &others, FileTime created);
