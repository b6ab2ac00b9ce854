/*
 * Checks how VisibleList::make turns note summaries and a ListSource into the rows of the list.
 * The summaries are built in memory under the root /w, so no file has to exist. The cases begin
 * with source(), change the fields they are about, and compare the text that rows() makes of the
 * result, so one string holds order, pins and headers at once. SearchHit::first, which finds the
 * place of a word within an open note, is tried on its own.
 */
#include "core/workspace/SearchHit.h"
#include "core/workspace/VisibleList.h"

#include <QtTest>

using namespace Qt::StringLiterals;

namespace {

// The path is relative to /w, and the date is the one that SortKey::Modified goes by. The second
// date stays empty.
NoteSummary note(const QString &path, const QString &text, const QString &modified)
{
    return NoteSummary::make(u"/w/"_s + path, text, FileTime::from(QDateTime::fromString(modified, Qt::ISODate)), {}, u"/w"_s);
}

// The first five are a day apart and stand newest first, which is also the default order, so their
// expected rows read like this list. Some are near misses on purpose: the folder 仕事2 and the tag
// #仕事中 begin like 仕事 without belonging to it.
const QList<NoteSummary> notes{
    note(u"買い物.md"_s, u"# 買い物\n牛乳\n#家\n- [ ] パン\n"_s, u"2020-01-05"_s),
    note(u"仕事/計画 10.md"_s, u"# 計画 10\n牛乳の予算\n#仕事/予算\n"_s, u"2020-01-04"_s),
    note(u"仕事/計画 2.md"_s, u"# 計画 2\n![](%E5%9B%B3.png)\n"_s, u"2020-01-03"_s),
    note(u"仕事/会議/議事.md"_s, u"# 議事\n#仕事\n"_s, u"2020-01-02"_s),
    note(u"仕事2/別.md"_s, u"# 別\n#仕事中\n"_s, u"2020-01-01"_s),
    note(u"_Archive/古い.md"_s, u"# 古い\n#家\n"_s, u"2019-01-01"_s),
    note(u".trash/捨てた.md"_s, u"# 捨てた\n- [ ] 残り\n"_s, u"2019-01-02"_s),
    note(u"_Templates/型.md"_s, u"# 型\n"_s, u"2019-01-03"_s),
};

/// Rows as text: headers in brackets ("-" when closed), pinned notes with a star.
QString rows(const VisibleList &list)
{
    QStringList rows;
    for (const NoteListItem &item : list.items) {
        // A header carries its own title; item.note is followed for the other rows alone.
        if (item.kind == NoteListItem::Kind::Header)
            rows.append(u'[' + item.title + (item.isExpanded ? u"]"_s : u"-]"_s));
        else
            rows.append(item.note->title + (item.pinned ? u"*"_s : QString()));
    }
    return rows.join(u", "_s);
}

ListSource source(const SidebarItem &place)
{
    // Without date groups there are no headers, and places() relies on that when it follows
    // item.note in each row.
    return {.notes = notes, .root = u"/w"_s, .place = place, .groupsByDate = false};
}

} // namespace

class VisibleListTest : public QObject {
    Q_OBJECT

private slots:
    void places_data()
    {
        using Kind = SidebarItem::Kind;
        QTest::addColumn<SidebarItem>("place");
        QTest::addColumn<QString>("expected");
        const auto row = [](const char *name, const SidebarItem &place, const QString &expected) { QTest::newRow(name) << place << expected; };
        row("all but the hidden ones", {Kind::AllNotes}, u"買い物, 計画 10, 計画 2, 議事, 別"_s);
        row("in no folder", {Kind::Unfiled}, u"買い物"_s);
        // 捨てた has an open task too, but it lies in the trash.
        row("to do", {Kind::Tasks}, u"買い物"_s);
        // The third pin, ない.md, belongs to no note and adds no row.
        row("pinned ones, archived too", {Kind::Pinned}, u"計画 2*, 古い*"_s);
        row("files are no notes", {Kind::Files}, QString());
        row("archive", {Kind::Archive}, u"古い*"_s);
        row("trash", {Kind::Trash}, u"捨てた"_s);
        row("templates", {Kind::Templates}, u"型"_s);
        // 計画 2 is older than 計画 10 and comes first because it is pinned. 別 stays out: a mere
        // comparison of the beginnings of paths would let 仕事2 in.
        row("a folder and what is below, not its namesake", SidebarItem::folder(u"/w/仕事"_s), u"計画 2*, 計画 10, 議事"_s);
        row("the workspace's own folder", SidebarItem::folder(u"/w"_s), u"計画 2*, 買い物, 計画 10, 議事, 別"_s);
        row("a folder in the trash", SidebarItem::folder(u"/w/.trash"_s), QString());
        // The tag 仕事/予算 of 計画 10 counts as 仕事, while #仕事中 is another tag.
        row("a tag and those nested in it", SidebarItem::tag(u"仕事"_s), u"計画 10, 議事"_s);
    }
    void places()
    {
        QFETCH(SidebarItem, place);
        ListSource asked = source(place);
        // Pins are paths relative to the root. All notes are asked for without any, to see the
        // plain order.
        if (place.kind != SidebarItem::Kind::AllNotes)
            asked.pins = {u"仕事/計画 2.md"_s, u"_Archive/古い.md"_s, u"ない.md"_s};
        const VisibleList list = VisibleList::make(asked);
        QTEST(rows(list), "expected");
        // The index from path to row must agree with the items, position by position.
        for (qsizetype row = 0; row < list.items.size(); ++row)
            QCOMPARE(list.rows.value(list.items[row].note->path), row);
    }

    void withoutFolderOrPlace()
    {
        ListSource asked = source({SidebarItem::Kind::Unfiled});
        asked.root.clear();
        QCOMPARE(rows(VisibleList::make(asked)), QString());
        asked.place.reset();
        QCOMPARE(rows(VisibleList::make(asked)), QString());

        asked = source(SidebarItem::folder(u"/w/仕事"_s));
        // 議事 lies one folder deeper, in 仕事/会議, and drops out.
        asked.includesSubfolders = false;
        QCOMPARE(rows(VisibleList::make(asked)), u"計画 10, 計画 2"_s);
    }

    void orders_data()
    {
        QTest::addColumn<SortKey>("key");
        QTest::addColumn<bool>("ascending");
        QTest::addColumn<QString>("expected");
        // As plain text "10" would come before "2"; by value 2 comes first.
        QTest::newRow("titles, numbers by value") << SortKey::Title << true << u"計画 2, 計画 10"_s;
        QTest::newRow("titles downwards") << SortKey::Title << false << u"計画 10, 計画 2"_s;
        QTest::newRow("oldest first") << SortKey::Modified << true << u"計画 2, 計画 10"_s;
    }
    void orders()
    {
        QFETCH(SortKey, key);
        QFETCH(bool, ascending);
        ListSource asked = source(SidebarItem::folder(u"/w/仕事"_s));
        asked.includesSubfolders = false;
        asked.order = {key, ascending};
        QTEST(rows(VisibleList::make(asked)), "expected");
    }

    /// Equal ones keep their order in both directions, by the bytes of their paths: "𠮷" comes after "豈".
    void equalOnesStandByPath()
    {
        for (const bool ascending : {true, false}) {
            ListSource asked = source({SidebarItem::Kind::AllNotes});
            // They are given in the reverse of the expected order, so a sort that merely leaves
            // equal ones alone fails. In UTF-8 "豈" begins with EF and "𠮷" with F0; in UTF-16 the
            // latter begins with the surrogate D842, below F900, so comparing the strings by their
            // units would swap them.
            asked.notes = {note(u"𠮷.md"_s, {}, u"2020-01-01"_s), note(u"\uF900.md"_s, {}, u"2020-01-01"_s), note(u"a.md"_s, {}, u"2020-01-01"_s)};
            asked.order = {SortKey::Modified, ascending};
            QCOMPARE(rows(VisibleList::make(asked)), u"a, \uF900, 𠮷"_s);
        }
    }

    void search_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QList<SearchToken>>("tokens");
        QTest::addColumn<QString>("expected");
        using Kind = SearchToken::Kind;
        using Tokens = QList<SearchToken>;
        QTest::newRow("a word") << u"牛乳"_s << Tokens() << u"買い物, 計画 10"_s;
        QTest::newRow("without a word") << u"-牛乳"_s << Tokens() << u"計画 2, 議事, 別"_s;
        // 計画 finds two notes, and -予算 takes away 計画 10, whose text has 牛乳の予算.
        QTest::newRow("both") << u"計画 -予算"_s << Tokens() << u"計画 2"_s;
        QTest::newRow("with an attachment") << QString() << Tokens{{Kind::HasAttachment}} << u"計画 2"_s;
        // Both must hold: 買い物 has the word without the tag, 議事 the tag without the word.
        QTest::newRow("a tag and a word") << u"牛乳"_s << Tokens{SearchToken::tag(u"仕事"_s, u"仕事"_s)} << u"計画 10"_s;
        QTest::newRow("a file whose link is encoded") << u"図.png"_s << Tokens() << u"計画 2"_s;
        QTest::newRow("only in a picture") << u"領収書"_s << Tokens() << u"計画 2"_s;
    }
    void search()
    {
        QFETCH(QString, text);
        QFETCH(QList<SearchToken>, tokens);
        ListSource asked = source({SidebarItem::Kind::AllNotes});
        asked.query = SearchText::parse(text);
        // The raw text goes along beside the parsed query, to be looked for in the names of linked
        // files.
        asked.fileName = text;
        asked.tokens = tokens;
        // The words of the picture are in no note's text; 計画 2 is found through its link to the
        // picture.
        asked.recognised.insert(u"/w/図.png"_s, RecognisedTexts::Text(u"領収書 100円"_s));
        const VisibleList list = VisibleList::make(asked);
        QTEST(rows(list), "expected");
        if (text == u"領収書"_s) {
            QCOMPARE(list.others[0].excerpt(), u"画像の中の文字: 領収書 100円"_s);
            QCOMPARE(list.others[0].hitTerms(), QStringList{u"領収書"_s});
        }
    }

    void firstHitInAnOpenNote()
    {
        const QString text = u"---\nkey: 牛乳\n---\n# 牛乳\n**牛**乳と卵\n"_s;
        // The front matter and the heading are passed over. The hit spans the markup inside the
        // word: 牛, two asterisks and 乳 make 4.
        QCOMPARE(SearchHit::first({u"牛乳"_s}, text), (TextRange{text.indexOf(u"牛**"_s), 4}));
        QVERIFY(!SearchHit::first({u"牛乳"_s}, u"# 牛乳\n卵\n"_s));
    }

    void pinnedNotesComeFirst()
    {
        ListSource asked = source({SidebarItem::Kind::AllNotes});
        asked.pins = {u"仕事2/別.md"_s};
        QCOMPARE(rows(VisibleList::make(asked)), u"別*, 買い物, 計画 10, 計画 2, 議事"_s);

        // 2020 is long enough ago for all the unpinned notes to share one header for the year.
        asked.groupsByDate = true;
        QCOMPARE(rows(VisibleList::make(asked)), u"[ピン留め], 別*, [2020年], 買い物, 計画 10, 計画 2, 議事"_s);
        asked.isPinnedExpanded = false;
        QCOMPARE(rows(VisibleList::make(asked)), u"[ピン留め-], [2020年], 買い物, 計画 10, 計画 2, 議事"_s);
        // While a filter is on, the pinned group is open although isPinnedExpanded is still false,
        // and it can't be closed; otherwise hits would stay hidden. 計画 2 has no tag and goes.
        asked.tokens = {{SearchToken::Kind::HasTag}};
        QCOMPARE(rows(VisibleList::make(asked)), u"[ピン留め], 別*, [2020年], 買い物, 計画 10, 議事"_s);
        QVERIFY(!VisibleList::make(asked).items[0].collapsible);
        // Sorted by title there are no groups: the text would begin with "[" if there were a
        // header.
        asked.order = {SortKey::Title, true};
        QCOMPARE(rows(VisibleList::make(asked)).left(3), u"別*,"_s);
    }
};

QTEST_GUILESS_MAIN(VisibleListTest)
#include "VisibleListTest.moc"
