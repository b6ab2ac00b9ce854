/*
 * Walks through a text, picks out runs of plain English letters and reports those that the
 * Hunspell dictionary doesn't know. Cheap checks sort out names and parts of other words first.
 * The dictionary and the answers it gave are kept in static variables for the whole run.
 */
#include "ui/writing/Spelling.h"

#include <QFile>
#include <QHash>
#include <QString>

#include <hunspell/hunspell.hxx>

#include <algorithm>
#include <memory>

namespace {

constexpr qsizetype shortestWord = 2;

// Only unaccented letters make up a word; "é" ends it and counts as a neighbour instead.
bool isLetter(QChar unit) { return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z'); }
bool isApostrophe(QChar unit) { return unit == u'\'' || unit == u'’'; }

bool isKnown(QStringView word)
{
    static const QString words = QStringLiteral("/usr/share/hunspell/en_US");
    static const std::unique_ptr<Hunspell> dictionary = QFile::exists(words + QStringLiteral(".dic"))
        ? std::make_unique<Hunspell>(qPrintable(words + QStringLiteral(".aff")), qPrintable(words + QStringLiteral(".dic")))
        : nullptr;
    // Without a dictionary every word passes, so nothing is marked.
    if (!dictionary)
        return true;
    static QHash<QString, bool> known;
    // Both apostrophes lead to one spelling, and so to one remembered answer.
    const QString text = word.toString().replace(u'’', u'\'');
    const auto found = known.constFind(text);
    return found != known.cend() ? *found : *known.insert(text, dictionary->spell(text.toStdString()));
}

/// "NASA", "iPhone", "getText": names.
bool isName(QStringView word)
{
    // The first letter may be a capital: "Paris" is still looked up. The word mustn't be empty.
    return std::any_of(word.begin() + 1, word.end(), [](QChar unit) { return unit.isUpper(); });
}

} // namespace

QList<TextRange> Spelling::mistakes(QStringView text)
{
    QList<TextRange> mistakes;
    for (qsizetype start = 0; start < text.size();) {
        if (!isLetter(text[start])) {
            ++start;
            continue;
        }
        qsizetype end = start + 1;
        // An apostrophe belongs to the word only between letters: "don't" is one word, but "dogs'"
        // ends at the "s".
        while (end < text.size() && (isLetter(text[end]) || (isApostrophe(text[end]) && end + 1 < text.size() && isLetter(text[end + 1]))))
            ++end;
        const auto joins = [&](qsizetype place) {
            return place >= 0 && place < text.size()
                && (text[place].isDigit() || text[place] == u'_' || (text[place].isLetter() && text[place].script() == QChar::Script_Latin));
        };
        const QStringView word = text.sliced(start, end - start);
        // In "café" the run "caf" touches an "é", so it isn't looked up.
        if (word.size() >= shortestWord && !joins(start - 1) && !joins(end) && !isName(word) && !isKnown(word))
            mistakes.append({start, end - start});
        start = end;
        // In "naïve" this skips "ïve" after "na", or else "ve" would be taken for a word.
        while (joins(start)) // the rest of a word in another language
            ++start;
    }
    return mistakes;
}
