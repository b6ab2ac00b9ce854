/*
 * Checks the text helpers with Japanese text and unusual line ends: matching by Pattern, line and
 * paragraph bounds by Lines, and trimming by Trim. A TextRange is a start and a length in UTF-16
 * units, and bounds include the terminator.
 */
#include "base/Lines.h"
#include "base/Pattern.h"
#include "base/Trim.h"

#include <QTest>

using namespace Qt::StringLiterals;

class PatternTest : public QObject {
    Q_OBJECT

private slots:
    void matchesJapaneseAndAbsentGroups()
    {
        const Pattern pattern(uR"((^|[\s])#(\w+)(x)?)"_s);
        const QString text = u"メモ\u3000#仕事 と #か\u3099"_s;
        const auto matches = pattern.matches(text);
        QCOMPARE(matches.size(), 2);
        QCOMPARE(matches[0].text(2), u"仕事"_s);
        // The combining voiced mark must count as part of the word, or the match would end after
        // the first character.
        QCOMPARE(matches[1].text(2), u"か\u3099"_s);
        QVERIFY(!matches[0].group(3));
        // Group 1 is the blank before the #, put back so that only the tag is replaced.
        QCOMPARE(pattern.replace(text, [](const auto &match) { return match.text(1).toString() + u"@"_s; }), u"メモ\u3000@ と @"_s);
        QVERIFY(!pattern.occursIn(u""_s));
    }

    void aRegionHasEdgesOfItsOwn()
    {
        const Pattern pattern(u"^b$"_s);
        // ^ and $ hold at the edges of the region, here the single "b", yet the result is counted
        // from the start of the whole text.
        QCOMPARE(pattern.firstMatch(u"abc"_s, TextRange{1, 1})->range(), (TextRange{1, 1}));
        QVERIFY(!pattern.firstMatch(u"abc"_s));
    }

    void lineBounds_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<TextRange>("range");
        QTest::addColumn<TextRange>("line");
        QTest::addColumn<TextRange>("paragraph");
        QTest::newRow("middle") << u"ab\ncd\nef"_s << TextRange{4, 0} << TextRange{3, 3} << TextRange{3, 3};
        QTest::newRow("range up to a terminator") << u"ab\ncd\n"_s << TextRange{0, 3} << TextRange{0, 3} << TextRange{0, 3};
        QTest::newRow("after the last terminator") << u"ab\n"_s << TextRange{3, 0} << TextRange{3, 0} << TextRange{3, 0};
        QTest::newRow("inside CR LF") << u"a\r\nb"_s << TextRange{2, 0} << TextRange{0, 3} << TextRange{0, 3};
        // U+2028 and U+0085 end a line but not a paragraph: from "b" the line is {2, 2}, the
        // paragraph all five characters.
        QTest::newRow("soft separators") << u"a\u2028b\u0085c"_s << TextRange{2, 0} << TextRange{2, 2} << TextRange{0, 5};
        QTest::newRow("empty") << u""_s << TextRange{0, 0} << TextRange{0, 0} << TextRange{0, 0};
    }

    void lineBounds()
    {
        QFETCH(QString, text);
        QFETCH(TextRange, range);
        QFETCH(TextRange, line);
        QFETCH(TextRange, paragraph);
        QCOMPARE(Lines::lineRange(text, range), line);
        QCOMPARE(Lines::paragraphRange(text, range), paragraph);
    }

    void trims()
    {
        // The ideographic space stays, and the newline shields nothing but itself: the tab after
        // it goes.
        QCOMPARE(Trim::spacesAndTabs(u" \u3000a\n\t"), u"\u3000a\n");
        QCOMPARE(Trim::blanks(u" \u3000a\n\t"), u"a\n");
        QCOMPARE(Trim::blanksAndNewlines(u" \u3000a\n\t"), u"a");
    }
};

QTEST_GUILESS_MAIN(PatternTest)
#include "PatternTest.moc"
