/*
 * Checks which words Spelling marks as English mistakes, by putting brackets around each range it
 * returns and comparing the result with the marked text.
 */
#include "ui/writing/Spelling.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class SpellingTest : public QObject {
    Q_OBJECT

private slots:
    void marksEnglishWords_data()
    {
        QTest::addColumn<QString>("marked"); // mistakes in brackets
        // The text also serves as the row's name; the last row checks that empty text gives no
        // mistakes.
        for (const char *text : {"A [worng] word and a right one.", "It's a [mistke], isn’t it?", "今日は[meeeting]です",
                                 "NASA, iPhone, getText, x86, snake_csae", "die Müllernäher ändern", ""})
            QTest::newRow(text) << QString::fromUtf8(text);
    }
    void marksEnglishWords()
    {
        QFETCH(QString, marked);
        const QString text = QString(marked).remove(u'[').remove(u']');
        QString found = text;
        const QList<TextRange> mistakes = Spelling::mistakes(text);
        // Works backwards, so that the brackets put in don't move the ranges still to come.
        for (auto word = mistakes.rbegin(); word != mistakes.rend(); ++word)
            found.insert(word->end(), u']').insert(word->location, u'[');
        QCOMPARE(found, marked);
    }
};

QTEST_GUILESS_MAIN(SpellingTest)
#include "SpellingTest.moc"
