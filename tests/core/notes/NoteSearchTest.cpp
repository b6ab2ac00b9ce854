/*
 * Checks search from the folding of letters to the snippet shown for a hit. Text and query are
 * folded to one common form, in which width, case and the kind of kana no longer differ, and
 * Markdown signs are passed over when words are compared. Folding can make a text longer or
 * shorter, so many cases check that a hit still points to the right place in the text as it was
 * written. Where a test hands terms over directly, without parsing a query, they are already in
 * folded form.
 */
#include "core/notes/NoteSummary.h"
#include "core/notes/SearchBytes.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "core/notes/SearchToken.h"
#include "core/notes/Unfolding.h"

#include <QtTest>

using namespace Qt::StringLiterals;

namespace {

NoteSummary note(const QString &name, const QString &text)
{
    return NoteSummary::make(u"/tmp/"_s + name, text, {}, {}, u"/tmp"_s);
}

} // namespace

class NoteSearchTest : public QObject {
    Q_OBJECT

private slots:
    void fold_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("folded");
        // Full-width letters, the wide blank, half-width kana and hiragana each change to one
        // common form, and characters beyond the 16-bit range pass through whole.
        QTest::newRow("plain") << u"Ａb　ｱかゝ😀𠮟\n"_s << u"ab アカヽ😀𠮟\n"_s;
        QTest::newRow("kana of both kinds") << u"今日のカタカナ・ひらがなゝヽーＡ々"_s << u"今日ノカタカナ・ヒラガナヽヽーa々"_s;
        QTest::newRow("voiced marks") << u"ｶﾞ か\u3099 ﾊﾟ"_s << u"ガ ガ パ"_s;
        QTest::newRow("longer") << u"Straße İ"_s << u"strasse i\u0307"_s;
        QTest::newRow("quotes") << u"don’t “x” „y“"_s << u"don't \"x\" \"y\""_s;
        QTest::newRow("hidden breaks") << u"Vanille\u00ADzucker a\u200Bb"_s << u"vanillezucker ab"_s;
        // Each "ß" adds a character and "ｶﾞ" loses one, so the shift between text and folded text
        // runs both ways within a few characters.
        QTest::newRow("longer and shorter in one word") << u"ßßｶﾞ!ガ😀"_s + QString(200, u'ß') << u"ssssガ!ガ😀"_s + QString(400, u's');
        // A voiced mark at the start of a line must not join the line break before it, or the
        // number of lines would change.
        QTest::newRow("lines stay") << u"e\u0301\n\u3099x\n"_s << u"é\n\u3099x\n"_s;
    }
    void fold()
    {
        QFETCH(QString, text);
        QTEST(SearchText::fold(text), "folded");
        QByteArray differences;
        // Long runs that change character for character, placed on both sides of the row's text so
        // that its differences don't begin at zero.
        const QString around = u"Vor „Ab“ "_s + QString(300, u'か') + u'ｶ' + QString(300, u'Ａ') + u' ';
        for (const QString &part : {around, text, around})
            Unfolding::appendDifferences(part, SearchText::fold(part), differences);
        // The parts were folded one by one, but here the whole is folded at once. Both agree only
        // if nothing combines across a seam, which is why the surrounding text begins with a plain
        // letter and ends with a blank.
        QCOMPARE(Unfolding::written(SearchText::fold(around + text + around), differences), around + text + around);
    }

    void parse()
    {
        // A leading "-" excludes a word, and only the first one is taken off: "--x" excludes "-x".
        // A "-" on its own is dropped, and one inside a word belongs to the word.
        QCOMPARE(SearchText::parse(u"締切 -旅館　- --x a-b"_s), (SearchText::Query{{u"締切"_s, u"a-b"_s}, {u"旅館"_s, u"-x"_s}}));
        QVERIFY(SearchText::parse(u" 　"_s).isEmpty());
    }

    void markdownInsideWordsIsNoObstacle()
    {
        const NoteSummary summary = note(u"a.md"_s, u"# 題\nここは重**要**な[リンク](x.md)先\n"_s);
        QVERIFY(summary.matches(SearchText::terms(u"重要な リンク先"_s)));
        QVERIFY(summary.matchesAny({u"無イ"_s, u"重要"_s}));
        QVERIFY(note(u"b.md"_s, u"| 色 |\n|--|\n| rot\\|blau |\n2\\*3 [[先|名]]の後"_s).matches(SearchText::terms(u"rot|blau 2*3 名の後"_s)));
        const NoteSummary table = note(u"b.md"_s, u"|rot|blau|\n|--|--|\n|x|y|\n\nx|z"_s);
        // Borders between cells are no text, so "rot|blau" isn't found across them, but the pipe
        // in "x|z" below the table is.
        QVERIFY(!table.matches({u"rot|blau"_s}) && !table.matchesAny({u"x|y"_s}) && table.matches({u"x|z"_s, u"|"_s}));
        // With no terms, "any" finds nothing and "all" finds everything.
        QVERIFY(!summary.matchesAny({}));
        QVERIFY(summary.matches({}));
        // Puts more than a million characters before the hit, so a search that stopped early would
        // miss it.
        const NoteSummary large = note(u"b.md"_s, QString(1 << 20, u'x') + u"\nここは重**要**な\n"_s);
        QVERIFY(large.matches({u"重要"_s}));
        QVERIFY(!large.matches({u"無イ"_s}));
    }

    void namesAndTagsAreFound()
    {
        const NoteSummary daily = note(u"2025-01-29.md"_s, u"---\ntags: [linux]\n---\n# Todo\n#work/plan\n"_s);
        const auto finds = [&daily](const QString &query) { return daily.matches(SearchText::terms(query)); };
        QVERIFY(finds(u"2025-01-29 todo"_s) && finds(u"#linux #work"_s) && finds(u"＃Lin"_s));
        QVERIFY(!finds(u"2025-01-30"_s) && !finds(u"#todo"_s));
        // Here a tag has to match a whole level: "#work" fits "work/plan" and "#wor" doesn't,
        // although matches() above accepts the beginning "#Lin".
        QVERIFY(daily.matchesAny({u"#work"_s}) && !daily.matchesAny({u"#wor"_s}));
    }

    void eachHitStandsForItself()
    {
        const auto hits = [](const QString &term, const QString &text) { return SearchText::eachIgnoringMarkdown(term, text); };
        // The third range starts at the "A" and ends with the "b", so it covers the two stars
        // between them: 4 characters for a word of 2.
        QCOMPARE(hits(u"ab"_s, u"abab\n**A**b `ab`"_s), (QList<TextRange>{{0, 2}, {2, 2}, {7, 4}, {13, 2}}));
        QCOMPARE(hits(u"rot|blau"_s, u"| rot\\|blau |"_s), (QList<TextRange>{{2, 9}}));
        QCOMPARE(hits(u"|"_s, u"a|b\n\n|c|\n|-|\n|d|"_s), (QList<TextRange>{{1, 1}}));
        // The "ß" in front folds to two letters, yet the first range still begins at 2.
        // Backslashes and the unescaped stars inside a hit count towards its length.
        QCOMPARE(hits(u"2*3*"_s, u"ß 2\\*3\\* 2\\**3*\\*"_s), (QList<TextRange>{{2, 6}, {9, 8}}));
        QCOMPARE(hits(u"xy"_s, u"[x](y) **x**[[a|y]]z"_s), (QList<TextRange>{{9, 8}}));
        // Only the first is a hit: the letters of the second are divided by a line break, which is
        // no marker to be passed over.
        QCOMPARE(hits(u"bad"_s, u"**b**a*d* **ba\n**d"_s), (QList<TextRange>{{2, 6}}));
        // Eight "ß" add 8 characters and eight soft hyphens remove 8, so both texts are 24 long.
        // Equal length therefore doesn't prove equal positions.
        QCOMPARE(hits(u"ab"_s, QString(8, u'ß') + u"\na**b**\n"_s + QString(8, u'\u00AD')), (QList<TextRange>{{9, 4}})); // longer, then shorter
        QCOMPARE(SearchText::eachIgnoringMarkdown(u"|"_s, u"|c|\n|-|\n|d|\n\na|b"_s, 1), (QList<TextRange>{{14, 1}}));
        QVERIFY(hits({}, u"a"_s).isEmpty());
    }

    void hitSnippet_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("query");
        QTest::addColumn<QString>("snippet");
        QTest::newRow("window inside a link") << u"# 題\n[名](https://example.com/a?b=1) と目印"_s << u"目印"_s << u"名 と目印"_s;
        // The snippet may begin in the middle of the table, but its borders must still be known as
        // such and not appear as pipes.
        QTest::newRow("window inside a table") << u"# 題\n| Zeit | Gewicht |\n| --- | --- |\n| 2. Mai | 14:15 | 3150 |\n| 3. Mai | 9:30 | 3200 |"_s
                                               << u"3150"_s << u"2. Mai  14:15  3150 3. Mai  9:30  3200"_s;
        QTest::newRow("window inside a link between notes") << u"# 題\nLe [[Longue description]], et le mot"_s << u"mot"_s << u"…Longue description, et le mot"_s;
        QTest::newRow("text before front matter") << u"---\ntags:\n  - lager\nort: Kiel\n---\n# 題\n最初\nIm Lager\n"_s << u"lager"_s << u"Im Lager"_s;
        // "kiel" stands only in the front matter, so the snippet has to start there. In the row
        // above the body has the word, and the front matter is passed over.
        QTest::newRow("front matter alone says all") << u"---\ntags:\n  - lager\nort: Kiel\n---\n# 題\nIm Lager\n"_s << u"kiel lager"_s << u"lager ort: Kiel 題 Im Lager"_s;
        // The first "Lager" is a link target hidden behind "Halle", so the line where the word can
        // be seen is preferred.
        QTest::newRow("seen before hidden") << u"# 題\n[[Lager Nord|Halle]] und\nein Lager\n"_s << u"lager"_s << u"ein Lager"_s;
        // The emoji is several code points joined into one sign, and the cut must fall before it,
        // not inside.
        QTest::newRow("long line") << QString(30, u'あ') + u"👩‍👧"_s + QString(18, u'い') + u"目印"_s << u"目印"_s
                                   << u"…👩‍👧"_s + QString(18, u'い') + u"目印"_s;
        QTest::newRow("divided by markers") << u"# 題\n最初\n重**要**な話\n"_s << u"重要"_s << u"重要な話"_s;
        QTest::newRow("code") << u"# 題\n```\nif __name__ == a:\n```\n**b**"_s << u"if"_s << u"if __name__ == a: b"_s;
        // "red" also stands in "required" and alone on a line, but the line that holds both words
        // wins.
        QTest::newRow("where the words stand together") << u"# 題\n必要な required\nred\n- progress: **red**\n"_s << u"red prog"_s << u"progress: red"_s;
        // The line of 17 characters folds to 11, so a position taken from the folded text would be
        // 6 too low.
        QTest::newRow("after a line that folds shorter") << u"# 題\nｶﾞｲﾄﾞ ｶﾞｲﾄﾞ ｶﾞｲﾄﾞ\n目印\n"_s << u"目印"_s << u"目印"_s;
    }
    void hitSnippet()
    {
        QFETCH(QString, text);
        QFETCH(QString, query);
        QTEST(note(u"x.md"_s, text).hitSnippet(SearchText::terms(query)).value_or(QString()), "snippet");
    }

    void ranges_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("query");
        QTest::addColumn<int>("from");
        QTest::addColumn<QStringList>("found");
        QTest::newRow("decomposed") << u"あか\u3099い"_s << u"が"_s << 0 << QStringList{u"か\u3099"_s};
        QTest::newRow("hidden breaks") << u"xx Vanille\u00ADzucker"_s << u"illez"_s << 0 << QStringList{u"ille\u00ADz"_s};
        QTest::newRow("no overlap") << u"aaa"_s << u"aa"_s << 0 << QStringList{u"aa"_s};
    }
    void ranges()
    {
        QFETCH(QString, text);
        QFETCH(QString, query);
        QFETCH(int, from);
        QStringList found;
        // The ranges are cut out of the text as written, so the found pieces show whether hidden
        // characters were included.
        for (const TextRange range : SearchText::ranges(SearchText::terms(query), text, from, 500))
            found.append(text.sliced(range.location, range.length));
        QTEST(found, "found");
        QCOMPARE(SearchText::firstRange(SearchText::terms(query), text, from).has_value(), !found.isEmpty());
    }

    void keptTextsComeBackWhole()
    {
        QString all;
        // Takes each code point up to 0x1FFFF except zero, so characters that need two UTF-16
        // units are covered. Surrogates are left out because they are no characters on their own.
        for (char32_t character = 1; character < 0x20000; ++character) {
            if (!QChar::isSurrogate(character))
                all += QChar::fromUcs4(character);
        }
        QCOMPARE(SearchBytes::text(SearchBytes::of(all)), all);
        QCOMPARE(QString(PackedText(all)), all);
    }

    void rangesAcrossMarkersAndSpaces()
    {
        using Ranges = QList<TextRange>;
        QCOMPARE(SearchText::rangesIgnoringMarkdown({u"abcd"_s}, u"x **ab**cd"_s, 0, 9), (Ranges{{4, 6}}));
        QCOMPARE(SearchText::rangesIgnoringMarkdown({u"名ノ後"_s}, u"[[先|名]]の後"_s, 0, 9), (Ranges{{4, 5}}));
        QCOMPARE(SearchText::rangesIgnoringMarkdown({u"絵"_s}, u"![絵](a.png)"_s, 0, 9), (Ranges{{2, 1}}));
        QCOMPARE(SearchText::compactRanges({u"日本語"_s}, u"x 日 本 語 y"_s, 0, 9), (Ranges{{2, 5}}));
        // With the last argument set, words divided by blanks are found too: the second range is 4
        // long for 3 characters.
        QCOMPARE(SearchText::ranges({u"日本語"_s}, u"日本語 日 本語"_s, 0, 9, true), (Ranges{{0, 3}, {4, 4}}));
        // The input is unsorted. {0, 3} and {3, 1} only touch and still become one, {5, 2} and {6,
        // 3} overlap, and the empty range at 9 adds nothing.
        QCOMPARE(SearchText::mergeRanges({{5, 2}, {0, 3}, {3, 1}, {9, 0}, {6, 3}}), (Ranges{{0, 4}, {5, 4}}));
        // Only blanks between two Japanese characters go; those beside the "a" and at both ends
        // stay.
        QCOMPARE(SearchText::compactJapanese(u" 日 本　語 a 語 "_s), u" 日本語 a 語 "_s);
    }

    void tokens()
    {
        const NoteSummary summary = note(u"a.md"_s, u"#Work/2024 と ![](https://example.com/a.png)\n"_s);
        QVERIFY(SearchToken::tag(u"work"_s, u"Work"_s).matches(summary));
        QVERIFY(!SearchToken::tag(u"wor"_s, u"Wor"_s).matches(summary));
        // The one picture is on the web, and that doesn't count as an attachment.
        QVERIFY(!SearchToken{SearchToken::Kind::HasAttachment}.matches(summary));
        QVERIFY(SearchToken{SearchToken::Kind::HasTag}.matches(summary));
    }
};

QTEST_GUILESS_MAIN(NoteSearchTest)
#include "NoteSearchTest.moc"
