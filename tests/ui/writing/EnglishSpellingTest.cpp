/*
 * Checks which words are marked as English mistakes and how a word stops being one. Ignored and
 * learned words go to the shared EnglishSpelling, and learned ones to the settings too, so the
 * second slot uses words that no row of the first contains and resets the setting at its end.
 */
#include "ui/writing/EnglishSpelling.h"

#include "base/AppSettings.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class EnglishSpellingTest : public QObject {
    Q_OBJECT

private slots:
    void marksEnglishWords_data()
    {
        QTest::addColumn<QString>("marked"); // mistakes in brackets
        // Names in capitals, inner capitals, digits, underscores and words with umlauts are left
        // alone, while a Latin word within Japanese is still checked.
        for (const char *text : {"A [worng] word and a right one.", "It's a [mistke], isn’t it?", "今日は[meeeting]です",
                                 "NASA, iPhone, getText, x86, snake_csae", "die Müllernäher ändern", ""})
            QTest::newRow(text) << QString::fromUtf8(text);
    }
    void marksEnglishWords()
    {
        QFETCH(QString, marked);
        const QString text = QString(marked).remove(u'[').remove(u']');
        QString found = text;
        const QList<TextRange> mistakes = EnglishSpelling::mistakes(text);
        // Goes from the last mistake to the first, and puts in the closing bracket before the
        // opening one, since each insertion shifts what comes after it.
        for (auto word = mistakes.rbegin(); word != mistakes.rend(); ++word)
            found.insert(word->end(), u']').insert(word->location, u'[');
        QCOMPARE(found, marked);
    }

    void takesWhatItIsTaught()
    {
        const auto isMistake = [](const QString &word) { return !EnglishSpelling::mistakes(word).isEmpty(); };
        QVERIFY(EnglishSpelling::corrections(u"mistke"_s).contains(u"mistake"_s));
        QVERIFY(isMistake(u"Lindqvist"_s) && isMistake(u"tollwarden"_s));
        QSignalSpy changes(&EnglishSpelling::shared(), &EnglishSpelling::wordsChanged);
        EnglishSpelling::shared().ignore(u"tollwarden"_s);
        // Ignoring covers the capitalised form and the possessive with a curly apostrophe, but not
        // the other unknown name.
        QVERIFY(!isMistake(u"Tollwarden’s"_s) && isMistake(u"Lindqvist"_s));
        // An ignored word isn't stored; learn() below does write to the setting.
        QVERIFY(!AppSettings::learnedWords.value().contains(u"tollwarden"_s));
        EnglishSpelling::shared().learn(u"Lindqvist"_s);
        QVERIFY(!isMistake(u"Lindqvist"_s));
        QCOMPARE(AppSettings::learnedWords.value(), QStringList{u"Lindqvist"_s});
        QCOMPARE(changes.size(), 2);
        AppSettings::learnedWords.reset();
    }
};

QTEST_GUILESS_MAIN(EnglishSpellingTest)
#include "EnglishSpellingTest.moc"
