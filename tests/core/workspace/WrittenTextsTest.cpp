/*
 * Checks how the text here is joined with a text from another computer that has seen only part of
 * what was saved. The tests hand WrittenTexts each saved version with the one before it, then pass
 * joined the last saved text, the text here and theirs. That history tells a line that is new
 * there from one that was deleted here.
 */
#include "core/workspace/WrittenTexts.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class WrittenTextsTest : public QObject {
    Q_OBJECT

private slots:
    /// Another computer has seen some of what was written here.
    void whatWasDeletedAgainStaysAway_data()
    {
        QTest::addColumn<QStringList>("saved");
        QTest::addColumn<QString>("here");
        QTest::addColumn<QString>("theirs");
        QTest::addColumn<QString>("joined");
        const QString first = u"卵\n"_s, more = u"卵\n牛乳\n"_s;
        // 牛乳 is in the second saved version and gone from the third, so it stays away although
        // they still have it. 海苔 was in no saved version and is kept, beside 茶 and 米 from here.
        QTest::newRow("deleted") << QStringList{first, more, u"卵\n茶\n"_s} << u"卵\n茶\n米\n"_s << u"卵\n牛乳\n海苔\n"_s << u"卵\n海苔\n茶\n米\n"_s;
        QTest::newRow("taken back") << QStringList{first, more, first} << u"卵\n米\n"_s << u"卵\n牛乳\n海苔\n"_s << u"卵\n海苔\n米\n"_s;
        QTest::newRow("worded otherwise") << QStringList{u"長い本を訳す\n"_s} << u"長い本を訳す\n米\n"_s << u"長い本を翻訳する\n"_s << u"長い本を翻訳する\n米\n"_s;
        const QString list = u"卵を買う\n長い本を訳す\n茶を飲む\n"_s, on = list + u"米\n"_s;
        QTest::newRow("words gone there") << QStringList{list, on} << on + u"塩\n"_s << u"卵を買う\n本を訳す\n茶を飲む\n"_s << u"卵を買う\n本を訳す\n茶を飲む\n米\n塩\n"_s;
        QTest::newRow("a line gone there") << QStringList{list} << on << u"卵を買う\n茶を飲む\n"_s << u"卵を買う\n茶を飲む\n米\n"_s;
        // Their text is the saved one broken off in its second line. Reading that as deletions
        // would lose lines, so no joined text is expected.
        QTest::newRow("cut off") << QStringList{list} << on << u"卵を買う\n長い"_s << u""_s;
        QTest::newRow("cut off between lines") << QStringList{list} << on << u"卵を買う\n"_s << u""_s;
        QTest::newRow("nothing left") << QStringList{list} << on << u""_s << u""_s;
        QTest::newRow("not seen") << QStringList{first, more} << u"卵\n牛乳\n米\n"_s << u"卵\n海苔\n"_s << u"卵\n海苔\n牛乳\n米\n"_s;
    }
    void whatWasDeletedAgainStaysAway()
    {
        QFETCH(QStringList, saved);
        QFETCH(QString, here);
        QFETCH(QString, theirs);
        QFETCH(QString, joined);
        WrittenTexts written;
        // Starts at 1 because the first version has no predecessor; it serves only as the text
        // before the second.
        for (qsizetype i = 1; i < saved.size(); ++i)
            written.add(u"a.md"_s, saved[i], saved[i - 1]);
        // A refused join and an empty result look the same here, as both become an empty string.
        QCOMPARE(written.joined(saved.last(), here, theirs).value_or(QString()), joined);
    }

    /// Bought in the morning, and needed again in the evening.
    void whatIsWrittenAnewStays()
    {
        // The value is static and thus shared with the other tests; the guard below restores it
        // even when a comparison fails and returns early.
        const auto arrival = std::exchange(WrittenTexts::arrival, std::chrono::milliseconds(0));
        const auto end = qScopeGuard([arrival] { WrittenTexts::arrival = arrival; });
        const QString first = u"# 買い物\n卵\n牛乳\n"_s, bought = u"# 買い物\n卵\n"_s, more = u"# 買い物\n卵\n茶\n"_s;
        WrittenTexts written;
        written.add(u"a.md"_s, bought, first);
        QCOMPARE(written.joined(bought, bought + u"米\n"_s, first), u"# 買い物\n卵\n牛乳\n米\n"_s);
        written.add(u"a.md"_s, more, bought);
        QCOMPARE(written.joined(more, more + u"米\n"_s, first), u"# 買い物\n卵\n牛乳\n茶\n米\n"_s);
    }

    /// The other computer was away for long, and has seen hardly anything of it.
    void whatBeganHereStaysOneNote()
    {
        WrittenTexts written;
        QString text = u"# \n"_s;
        written.begin(u"a.md"_s, text);
        for (const QString &line : QStringList{u"牛乳\n"_s} + QStringList(300, u"きょうは朝から雨が降っていた\n"_s)) {
            written.add(u"a.md"_s, text + line, text);
            text += line;
        }
        QVERIFY(written.joined(text, text, u"# \n牛乳\n卵と米も買って帰る\n"_s));
        // Only the heading mark is shared now, not 牛乳 as above, and that is too little to count as
        // the same note.
        QVERIFY(!written.joined(text, text, u"# \n会議は三時から\n"_s));
    }
};

QTEST_GUILESS_MAIN(WrittenTextsTest)
#include "WrittenTextsTest.moc"
