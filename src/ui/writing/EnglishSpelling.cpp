/*
 * Cuts a text into runs of English letters and looks them up in a Hunspell dictionary, keeping
 * each answer in a hash. Accepting a word adds it to the loaded dictionary and empties the hash,
 * and only then does `wordsChanged` go out. Learning a word also saves it in the settings, from
 * where it is added again when the dictionary is next loaded. Where no dictionary is installed, no
 * word is a mistake and there are no corrections.
 */
#include "ui/writing/EnglishSpelling.h"

#include "base/AppSettings.h"

#include <QFile>
#include <QHash>
#include <QString>

#include <hunspell/hunspell.hxx>

#include <algorithm>
#include <memory>

namespace {

constexpr qsizetype shortestWord = 2;

bool isLetter(QChar unit) { return (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z'); }
bool isApostrophe(QChar unit) { return unit == u'\'' || unit == u'’'; }

/// The dictionary, and what it said.
struct Dictionary {
    Dictionary()
    {
        const QString words = QStringLiteral("/usr/share/hunspell/en_US");
        if (!QFile::exists(words + QStringLiteral(".dic")))
            return;
        hunspell = std::make_unique<Hunspell>(qPrintable(words + QStringLiteral(".aff")), qPrintable(words + QStringLiteral(".dic")));
        // What is added to Hunspell lives only in memory, so the learned words have to be put in
        // again each time.
        for (const QString &word : AppSettings::learnedWords.value())
            hunspell->add(word.toStdString());
    }

    static Dictionary &shared()
    {
        static Dictionary dictionary;
        return dictionary;
    }

    // Keeps yes and no alike, so a word is looked up once until the hash is emptied. Only to be
    // called when `hunspell` isn't null, which `isKnown` checks first.
    bool has(const QString &word)
    {
        const auto found = known.constFind(word);
        return found != known.cend() ? *found : *known.insert(word, hunspell->spell(word.toStdString()));
    }

    std::unique_ptr<Hunspell> hunspell; ///< null where none is installed
    QHash<QString, bool> known;
};

QString withPlainApostrophe(QStringView word) { return word.toString().replace(u'’', u'\''); }

bool isKnown(QStringView word)
{
    Dictionary &dictionary = Dictionary::shared();
    const QString text = withPlainApostrophe(word);
    // A possessive is right when the word before it is: "dog's" passes through "dog". The
    // typographic apostrophe has been replaced by now, so one ending covers both.
    return !dictionary.hunspell || dictionary.has(text) || (text.endsWith(u"'s") && dictionary.has(text.chopped(2)));
}

void accept(const QString &word)
{
    Dictionary &dictionary = Dictionary::shared();
    if (dictionary.hunspell)
        dictionary.hunspell->add(withPlainApostrophe(word).toStdString());
    // Everything goes, not just this word: adding "foo" can make "Foo" right too, and that may be
    // kept as a mistake.
    dictionary.known.clear();
}

/// "NASA", "iPhone", "getText": names.
bool isName(QStringView word)
{
    // Starts behind the first letter, so "Paris" is still looked up. The word must not be empty.
    return std::any_of(word.begin() + 1, word.end(), [](QChar unit) { return unit.isUpper(); });
}

} // namespace

QList<TextRange> EnglishSpelling::mistakes(QStringView text)
{
    QList<TextRange> mistakes;
    for (qsizetype start = 0; start < text.size();) {
        if (!isLetter(text[start])) {
            ++start;
            continue;
        }
        qsizetype end = start + 1;
        // An apostrophe belongs to the word only with a letter behind it: "don't" is one word,
        // while "dogs'" ends at the "s".
        while (end < text.size() && (isLetter(text[end]) || (isApostrophe(text[end]) && end + 1 < text.size() && isLetter(text[end + 1]))))
            ++end;
        // Tells whether a neighbour makes the run a mere part of something longer, such as "file"
        // in "file2" or "na" in "naïve". Letters of other scripts don't count.
        const auto joins = [&](qsizetype place) {
            return place >= 0 && place < text.size()
                && (text[place].isDigit() || text[place] == u'_' || (text[place].isLetter() && text[place].script() == QChar::Script_Latin));
        };
        const QStringView word = text.sliced(start, end - start);
        if (word.size() >= shortestWord && !joins(start - 1) && !joins(end) && !isName(word) && !isKnown(word))
            mistakes.append({start, end - start});
        start = end;
        // In "naïve" this goes from "ï" to the end, so "ve" isn't taken for a word of its own.
        while (joins(start)) // the rest of a word in another language
            ++start;
    }
    return mistakes;
}

QStringList EnglishSpelling::corrections(const QString &word)
{
    constexpr qsizetype most = 5;
    QStringList corrections;
    const Dictionary &dictionary = Dictionary::shared();
    if (dictionary.hunspell) {
        for (const std::string &correction : dictionary.hunspell->suggest(withPlainApostrophe(word).toStdString()))
            corrections += QString::fromStdString(correction);
    }
    // `first` must not be asked for more than there is.
    return corrections.first(std::min(most, corrections.size()));
}

EnglishSpelling &EnglishSpelling::shared()
{
    static EnglishSpelling spelling;
    return spelling;
}

void EnglishSpelling::ignore(const QString &word)
{
    // Comes before the signal, so that whoever checks again because of it gets the new answer.
    accept(word);
    emit wordsChanged();
}

void EnglishSpelling::learn(const QString &word)
{
    AppSettings::learnedWords.set(AppSettings::learnedWords.value() << withPlainApostrophe(word));
    ignore(word);
}
