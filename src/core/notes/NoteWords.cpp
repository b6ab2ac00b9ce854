/*
 * Cuts a note's text into words, leaving out its title and where its links lead, and compares such
 * lists to tell versions of one note from different notes. The constructor fixes the list and the
 * comparisons only read it: areIn() allows gaps, areTogetherIn() wants long runs, resemble()
 * ignores the order. saysOnlyWhatTemplatesSay() uses them to sort out texts that a filled-in
 * template explains.
 */
#include "core/notes/NoteWords.h"

#include "core/markdown/FileNamer.h"
#include "core/markdown/Mentions.h"
#include "core/markdown/TemplateText.h"
#include "core/notes/SearchText.h"
#include "core/notes/SystemFolders.h"

#include <QHash>

#include <algorithm>
#include <tuple>

namespace {

/// For any of them.
constexpr QChar anyLink = QChar::ObjectReplacementCharacter;

void blank(QString &text, const TextRange &range) { std::fill_n(text.begin() + range.location, range.length, u' '); }

} // namespace

NoteWords::NoteWords(const QString &note)
{
    // The copy keeps its length throughout, because the ranges of links and title are counted in
    // the untouched note.
    QString text = note;
    for (const auto &[form, range, address] : Mentions::all(note)) {
        blank(text, address);
        text[address.location] = anyLink; // they follow what is renamed
    }
    if (const auto title = FileNamer::shownTitle(note))
        blank(text, title->range);
    qsizetype start = 0;
    // Goes one past the last unit, so that a word at the very end is closed, too. A Japanese unit
    // closes the word before it and is a word itself: "abかc" gives "ab", "か", "c".
    for (qsizetype end = 0; end <= text.size(); ++end) {
        const bool isAlone = end < text.size() && SearchText::isJapanese(text[end].unicode()); // nobody writes blanks between such words
        if (end < text.size() && !isAlone && isInWord(text[end]))
            continue;
        if (end > start)
            m_words.append(text.sliced(start, end - start));
        if (isAlone)
            m_words.append(text.sliced(end, 1));
        start = end + 1;
    }
}

NoteWords NoteWords::of(const NoteSummary &note)
{
    const NoteWords words(note->texts.content().note());
    return words.isEmpty() ? NoteWords(note->attachmentNames.join(u' ')) : words;
}

bool NoteWords::isEmpty() const
{
    return std::ranges::all_of(m_words, [](const QString &word) { return word == anyLink; });
}

bool NoteWords::areIn(const NoteWords &other) const
{
    if (m_words.size() > other.m_words.size())
        return false;
    auto next = other.m_words.cbegin();
    // The earliest place for each word leaves the most for the rest. Stepping past it makes a
    // repeated word need a second place: "a a" isn't in "a b".
    return std::ranges::all_of(m_words, [&](const QString &word) {
        next = std::find(next, other.m_words.cend(), word);
        return next != other.m_words.cend() && (++next, true);
    });
}

bool NoteWords::areTogetherIn(const NoteWords &other) const
{
    constexpr qsizetype together = 5; // words, on average
    constexpr qsizetype most = 20'000; // with the square of these, it takes longer
    if (other.size() > most)
        return false;
    auto next = other.m_words.cbegin();
    qsizetype pieces = 0;
    for (auto word = m_words.cbegin(); word != m_words.cend();) {
        auto pieceEnd = word, otherEnd = next; // of the longest one that begins here
        for (auto start = std::find(next, other.m_words.cend(), *word); start != other.m_words.cend(); start = std::find(start + 1, other.m_words.cend(), *word)) {
            const auto [end, there] = std::mismatch(word, m_words.cend(), start, other.m_words.cend());
            if (end > pieceEnd)
                std::tie(pieceEnd, otherEnd) = std::pair(end, there);
        }
        // 12 words may stand in two pieces (10 is within 12), but not in three (15). One to four
        // words never pass, as the first piece already counts for 5.
        if (pieceEnd == word || ++pieces * together > m_words.size())
            return false;
        word = pieceEnd;
        next = otherEnd;
    }
    return true;
}

QList<size_t> NoteWords::pieces() const
{
    constexpr qsizetype many = 5;
    QList<size_t> words, pieces;
    words.reserve(size());
    pieces.reserve(size());
    for (const QString &word : m_words)
        words.append(qHash(word));
    // Seven words give three overlapping pieces, fewer than five give none.
    for (auto word = words.cbegin(); words.cend() - word >= many; ++word)
        pieces.append(qHashRange(word, word + many));
    return pieces;
}

bool NoteWords::resemble(const NoteWords &other) const
{
    QHash<QString, qsizetype> counts;
    for (const QString &word : m_words)
        ++counts[word];
    // Each occurrence is used up once. Of 10 and 14 words, 8 have to be shared (32 >= 30); 7 are
    // too few (28).
    const qsizetype shared = std::ranges::count_if(other.m_words, [&counts](const QString &word) { return counts.value(word) > 0 && counts[word]-- > 0; });
    return shared > 0 && 4 * shared >= 3 * std::min(size(), other.size());
}

bool saysOnlyWhatTemplatesSay(const NoteWords &words, const QList<NoteSummary> &others, FileTime created)
{
    return std::ranges::any_of(others, [&](const NoteSummary &note) {
        if (!SystemFolders::contains(SystemFolders::templates, note->relativePath()))
            return false;
        const NoteWords blank(TemplateText::fill(note->texts.content().note(), created.dateTime()));
        // The equality is what lets notes of one to four words match.
        return words == blank || words.areTogetherIn(blank); // a long one has the few letters of a short note somewhere
    });
}
