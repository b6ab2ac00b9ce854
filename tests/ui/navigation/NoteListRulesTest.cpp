/*
 * Checks, without a window, the list difference from RowChanges::between() and the search tokens
 * from SearchSuggestions::make(). Both tests are driven by tables: each _data slot fills the rows,
 * and QtTest then runs the slot of the same name once for each row. Lists of ids are written as
 * strings with one letter per row, and suggestions as labels joined by spaces, so that the tables
 * and the failures can be read.
 */
#include "base/RowChanges.h"
#include "ui/navigation/SearchSuggestions.h"

#include <QtTest>

using namespace Qt::StringLiterals;

class NoteListRulesTest : public QObject {
    Q_OBJECT

private slots:
    void findsFewChanges_data()
    {
        QTest::addColumn<QString>("old");
        QTest::addColumn<QString>("now");
        QTest::addColumn<int>("steps"); // -1: too many
        QTest::newRow("same") << u"abcdef"_s << u"abcdef"_s << 0;
        QTest::newRow("one goes") << u"abcdef"_s << u"abdef"_s << 1;
        QTest::newRow("one comes at the end") << u"abc"_s << u"abcd"_s << 1;
        // A move is one removal and one insertion: "e" leaves row 4 and comes in at row 0, which
        // makes 2.
        QTest::newRow("one moves up") << u"abcdef"_s << u"eabcdf"_s << 2;
        QTest::newRow("one moves down") << u"abcdef"_s << u"acdefb"_s << 2;
        // Here a, d and f go and x and y come, so 3 + 2 = 5 while b, c, e, g and h stay.
        QTest::newRow("several") << u"abcdefgh"_s << u"xbcegyh"_s << 5;
        // Six steps are exactly the limit given below and still get an answer; the seven of the
        // next row don't.
        QTest::newRow("three replace three") << u"abc"_s << u"xyz"_s << 6;
        QTest::newRow("seven come") << u"abc"_s << u"abcdefghij"_s << -1;
        QTest::newRow("turned round") << u"abcdefghij"_s << u"jihgfedcba"_s << -1;
    }
    void findsFewChanges()
    {
        QFETCH(QString, old);
        QFETCH(QString, now);
        QFETCH(int, steps);
        const auto ids = [](const QString &text) {
            QList<qint64> ids;
            for (const QChar character : text)
                ids.append(character.unicode());
            return ids;
        };
        const std::optional<RowChanges> changes = RowChanges::between(ids(old), ids(now), 6);
        QCOMPARE(changes ? int(changes->removed.size() + changes->inserted.size()) : -1, steps);
        if (!changes)
            return;
        QString built = old;
        // Removed rows are counted in the old list, so they are taken out from the back, where no
        // removal shifts a row still to come. Inserted rows are counted in the new list and go in
        // from the front: "abcdef" without row 4 is "abcdf", and "e" at row 0 makes "eabcdf".
        for (auto row = changes->removed.rbegin(); row != changes->removed.rend(); ++row)
            built.remove(*row, 1);
        for (const int row : changes->inserted)
            built.insert(row, now[row]);
        QCOMPARE(built, now);
        for (int row = 0; row < now.size(); ++row) {
            // A negative old row is allowed for inserted rows only. In "one goes", new row 3 must
            // lead back to old row 4, as both are "e".
            const int before = changes->oldRow(row);
            QVERIFY(before < 0 ? changes->inserted.contains(row) : old[before] == now[row]);
        }
    }

    void suggests_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QList<SearchToken>>("chosen");
        QTest::addColumn<std::optional<SidebarItem>>("place");
        QTest::addColumn<QString>("suggestions");
        using Tokens = QList<SearchToken>;
        using Place = std::optional<SidebarItem>;
        const Place all = SidebarItem{}, tasks = SidebarItem{SidebarItem::Kind::Tasks, {}}, files = SidebarItem{SidebarItem::Kind::Files, {}};
        const SearchToken attachment{SearchToken::Kind::HasAttachment, {}, {}};
        const SearchToken work = SearchToken::tag(u"work"_s, u"Work"_s);
        QTest::newRow("nothing typed") << u" "_s << Tokens{} << all << u"添付あり 未完了あり タグ付き"_s;
        QTest::newRow("one chosen") << QString() << Tokens{attachment} << all << u"未完了あり タグ付き"_s;
        QTest::newRow("a tag chosen") << QString() << Tokens{work} << all << u"添付あり 未完了あり"_s;
        QTest::newRow("open tasks") << QString() << Tokens{} << tasks << u"添付あり タグ付き"_s;
        QTest::newRow("attachments") << u"#"_s << Tokens{} << files << QString();
        QTest::newRow("a name begins") << u"た"_s << Tokens{} << all << u"タグ付き"_s;
        QTest::newRow("no name begins") << u"x"_s << Tokens{} << all << QString();
        QTest::newRow("all tags") << u"＃"_s << Tokens{} << all << u"Homework Work ワークショップ"_s;
        // Neither width nor case matters, and a tag that begins with the text comes before one
        // that merely contains it, whatever the order of the tags.
        QTest::newRow("beginnings first") << u"#ｗORK"_s << Tokens{} << all << u"Work Homework"_s;
        // Hiragana finds katakana.
        QTest::newRow("kana") << u"#わーく"_s << Tokens{} << all << u"ワークショップ"_s;
        QTest::newRow("a chosen tag") << u"#"_s << Tokens{work} << all << u"Homework ワークショップ"_s;
        QTest::newRow("the place's tag") << u"#"_s << Tokens{} << Place(SidebarItem::tag(u"work"_s)) << u"Homework ワークショップ"_s;
    }
    void suggests()
    {
        QFETCH(QString, text);
        QFETCH(QList<SearchToken>, chosen);
        QFETCH(std::optional<SidebarItem>, place);
        QStringList labels;
        const auto tags = [] { return QStringList{u"Homework"_s, u"Work"_s, u"ワークショップ"_s}; };
        for (const SearchToken &token : SearchSuggestions::make(text, chosen, place, tags))
            labels.append(SearchSuggestions::label(token));
        QTEST(labels.join(u' '), "suggestions");
    }
};

QTEST_GUILESS_MAIN(NoteListRulesTest)
#include "NoteListRulesTest.moc"
