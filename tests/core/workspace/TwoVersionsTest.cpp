/*
 * Checks how two versions of a text become one, mostly on plain strings. With a known source, the
 * changes of both sides against it are joined; without one, the two texts are all there is to go
 * by. Either way the answer may be nothing, which means that somebody has to choose. The rows come
 * in two groups, those that join and those that must not, and many of the latter are alike enough
 * to tempt a joining letter by letter. The last test works on real files and checks that a version
 * outlives a note that is deleted meanwhile.
 */
#include "core/workspace/TwoVersions.h"

#include "core/workspace/SecondVersion.h"

#include <QtTest>

#include <ctime>

using namespace Qt::StringLiterals;

class TwoVersionsTest : public QObject {
    Q_OBJECT

private slots:
    void twoPeopleWriteInOneText_data()
    {
        QTest::addColumn<QString>("source");
        QTest::addColumn<QString>("one");
        QTest::addColumn<QString>("other");
        QTest::addColumn<QString>("merged"); // nothing when somebody has to choose
        // A row without the fourth text expects no answer. The checks turn no answer into an empty
        // string, so a row can't tell it from a join that is empty.
        const auto add = [](const char *name, const QString &source, const QString &one, const QString &other, const QString &merged = {}) { QTest::newRow(name) << source << one << other << merged; };
        add("in different lines", u"a\nb\nc"_s, u"a x\nb\nc"_s, u"a\nb\nc y"_s, u"a x\nb\nc y"_s);
        add("one writes on, one adds a line", u"雨\n"_s, u"雨が降った\n"_s, u"雨\n- 会議\n"_s, u"雨が降った\n- 会議\n"_s);
        // Both new lines belong at the same place. Their order has to come from the texts and not
        // from the arguments, since the test also asks with the two exchanged.
        add("new lines at one place", u"# b\n"_s, u"# b\n海へ\n"_s, u"# b\n山へ"_s, u"# b\n山へ\n海へ"_s);
        add("paragraphs", u"a\n\nb"_s, u"a\n\nb\n\n海へ行った。"_s, u"a\n\nb\n\n本"_s, u"a\n\nb\n\n本\n\n海へ行った。"_s);
        add("on in one line", u"母に電話"_s, u"母に電話、薬も"_s, u"母に電話してから帰る"_s, u"母に電話してから帰る、薬も"_s);
        add("at both ends of a line", u"- [ ] 掃除"_s, u"- [x] 掃除"_s, u"- [ ] 掃除 台所"_s, u"- [x] 掃除 台所"_s);
        add("a table grew", u"| 楓 | |\n\n"_s, u"| 楓     |      |\n\n"_s, u"| 楓 | |\n\n鈴木様"_s, u"| 楓     |      |\n\n鈴木様"_s);
        // Both change the dashes, and a different cell each. The cells are joined as 蕎麦 迎え and
        // 竹の間, while the row of dashes is taken whole from one side.
        add("both grew one table", u"| a | b |\n| - | - |\n| 松 | 蕎麦 |\n| 竹 | 布団 |"_s, u"| a | b |\n| --- | --- |\n| 松 | 蕎麦 迎え |\n| 竹 | 布団 |"_s, u"| a | b |\n| ---- | - |\n| 松 | 蕎麦 |\n| 竹の間 | 布団 |"_s,
            u"| a | b |\n| --- | --- |\n| 松 | 蕎麦 迎え |\n| 竹の間 | 布団 |"_s);
        add("one deletes, one writes below", u"a\nb\nc"_s, u"a\nc"_s, u"a\nb\nx\nc"_s, u"a\nx\nc"_s);
        // Writing wins over deleting: 海へ行く stays although the other side has dropped 海へ.
        add("one deletes what the other writes on", u"海へ\n山へ"_s, u"山へ"_s, u"海へ行く\n山へ"_s, u"海へ行く\n山へ"_s);
        // Both sides already have the words behind 7, which the source lacks. They must come in
        // once, not twice, with the tick of the one side.
        add("the source of a line is older", u"- [ ] 部屋 7\n"_s, u"- [ ] 部屋 7 pipa next week sera\n"_s, u"- [x] 部屋 7 pipa next week sera\n"_s, u"- [x] 部屋 7 pipa next week sera\n"_s);
        add("the source is older", u"a\n"_s, u"a\n海へ行く\n本\n"_s, u"a\n海へ行く\n米\n"_s, u"a\n海へ行く\n本\n米\n"_s);
        add("the source is older, and one ticks what the other has left", u"- [ ] Sofa"_s, u"- [x] Mia: Sofa heute"_s, u"- [ ] Mia: Sofa"_s, u"- [x] Mia: Sofa heute"_s);
        add("the source is older, and both write on", u"文書と"_s, u"重い文書と電池と"_s, u"文書と電池と切手と"_s, u"重い文書と電池と切手と"_s);
        add("both write something in brackets", u"- a {1}"_s, u"- a {1}{2}"_s, u"- a {1}{3}"_s, u"- a {1}{2}{3}"_s);
        add("both put something in brackets into a line", u"- Brot und Eier"_s, u"- Brot (zwei) und Eier"_s, u"- Brot (dunkel) und Eier"_s, u"- Brot (dunkel) (zwei) und Eier"_s);
        add("both write words that end alike", u"母に電話"_s, u"母に電話、薬も"_s, u"母に電話、犬も"_s, u"母に電話、犬も、薬も"_s);
        add("both write phrases that end alike", u"母に電話"_s, u"母に電話、手紙を送る"_s, u"母に電話、荷物を送る"_s, u"母に電話、手紙を送る、荷物を送る"_s);
        add("one deletes a phrase, one writes before it", u"人が洗う。、桜草の空を待つ。"_s, u"人が洗う。、。"_s, u"人が洗う。、箱、桜草の空を待つ。"_s, u"人が洗う。、箱、。"_s);
        add("one deletes a phrase, one writes behind it", u"パンと卵、肉と米、水"_s, u"パンと卵、水"_s, u"パンと卵、肉と米、花、水"_s, u"パンと卵、花、水"_s);
        add("one deletes a word, one writes before it", u"Buy bread and old butter today"_s, u"Buy bread and butter today"_s, u"Buy bread and two old butter today"_s, u"Buy bread and two butter today"_s);
        add("in two sentences", u"朝は雨。昼は晴れ。"_s, u"朝は雪。昼は晴れ。"_s, u"朝は雨。昼は曇り。"_s, u"朝は雪。昼は曇り。"_s);
        // Linux stands within Install Linux, so the remaining line could pass for a changed one.
        // Both deletions count, and x alone is left.
        add("each deletes a line that is much like the other", u"Linux\nInstall Linux\nx"_s, u"Install Linux\nx"_s, u"Linux\nx"_s, u"x"_s);
        add("merged already, with something deleted", u"- 海へ行って山へ行く"_s, u"- 海へ行く\n- 山の本"_s, u"- 海へ行って山へ行く\n- 山の本"_s, u"- 海へ行く\n- 山の本"_s);
        add("merged already", u"a\n"_s, u"a\n海へ\n山へ\n"_s, u"a\n海へ\n"_s, u"a\n海へ\n山へ\n"_s);

        // 5 is a part of 15, but a longer number is no continued one, so nothing may be joined.
        add("another answer", u"何時に"_s, u"何時に5"_s, u"何時に15"_s);
        add("another word", u"会議は10時に駅前で"_s, u"会議は11時に駅前で"_s, u"会議は12時に駅前で"_s);
        // Joined piece by piece this would be 11:30, a time that nobody wrote.
        add("another time", u"会議 10:00"_s, u"会議 11:00"_s, u"会議 10:30"_s);
        add("both write phrases that begin alike", u"Call"_s, u"Call, send the letter"_s, u"Call, send the parcel before noon"_s);
        add("both replace a part of a word", u"[a, b]"_s, u"[a, bagipa]"_s, u"[a, rothota]"_s);
        add("one rewords in brackets what the other writes behind", u"朝は牛乳を忘れない、本"_s, u"朝は牛乳を忘れない（二本です）、本"_s, u"朝は（財布を忘れない）、本"_s);
        // The line is in a new place on one side and has new words on the other, so a join by
        // place could leave it there twice.
        add("one moves what the other changes", u"- 海へ行く\n- b\n- c"_s, u"- b\n- 海へ行く\n- c"_s, u"- 海へ泳ぎに行く\n- b\n- c"_s);
        add("one moves up what the other changes", u"Kaffee\nBrot und Butter\nx"_s, u"Kaffee\nviel Brot und Butter\nx\ny"_s, u"Brot und Butter\nKaffee\nx"_s);
        add("one moves a line that the source lacks", u"x"_s, u"Brot und Butter\nx"_s, u"x\nBrot und Butter"_s);
        add("one copies a line for another number, one writes on in it", u"- bread 2kg at"_s, u"- bread 2kg at\n- bread 7kg at"_s, u"- buy bread\n- bread 2kg at at noon"_s);
        add("one adds a column, one a row", u"| a | b |\n| - | - |\n| 松 | 竹 |"_s, u"| a | x | b |\n| - | - | - |\n| 松 | | 竹 |"_s, u"| a | b |\n| - | - |\n| 松 | 竹 |\n| 梅 | 桜 |"_s);
        add("one deletes the last row, one writes in it", u"| a |\n| - |\n| 松 |\n| 竹 |\n\nx"_s, u"| a |\n| - |\n| 松 |\n\n本\n\nx"_s, u"| a |\n| - |\n| 松 |\n| 竹の間 |\n\nx"_s);
        add("the source is older, and one has indented the line", u"- go to the sea"_s, u"- go to the wide sea"_s, u"  - go to the wide sea"_s, u"  - go to the wide sea"_s);
        add("a moved line", u"海へ行く\na\nb\nc"_s, u"a\n海へ行く\nb\nc"_s, u"a\nb\nc\n海へ行く"_s);
    }
    void twoPeopleWriteInOneText()
    {
        QFETCH(QString, source);
        QFETCH(QString, one);
        QFETCH(QString, other);
        QFETCH(QString, merged);
        QCOMPARE(TwoVersions::merged(source, one, other).value_or(QString()), merged);
        QCOMPARE(TwoVersions::merged(source, other, one).value_or(QString()), merged); // on the other computer
    }

    void twoPeopleWriteInOneLongParagraph()
    {
        QString text;
        // 31 and 997 share no divisor, so the characters repeat after 997 places and each occurs
        // eight or nine times in the 8000. A character alone therefore doesn't tell where it
        // stands.
        for (int i = 0; i < 8000; ++i)
            text += QChar(u'一' + i * 31 % 997);
        const QString middle = QString(text).insert(4000, u"、海へ、"_s);
        QCOMPARE(TwoVersions::merged(text, u"朝、"_s + text + u"、夜"_s, middle), u"朝、"_s + middle + u"、夜"_s);
    }

    /// The program waits for it while somebody types.
    void hundredsOfLongLinesAreSoonCompared()
    {
        QString text;
        for (int i = 0; i < 400 * 400; ++i)
            text += i % 400 == 399 ? QChar(u'\n') : QChar(u'一' + (i / 400 * 31 + i % 400 * (i % 400) * 17) % 2997);
        // Changes the end of all 400 lines, so none can be skipped as equal.
        const QString other = QString(text).replace(u"\n"_s, u"。\n"_s);
        const std::clock_t start = std::clock(); // whatever else the machine does
        QCOMPARE(TwoVersions::merged(text, text + u"朝"_s, other), other + u"朝"_s);
        QCOMPARE_LT(std::clock() - start, CLOCKS_PER_SEC / 2);
    }

    void nobodyKnowsWhatTheyWereMadeFrom_data()
    {
        QTest::addColumn<QString>("one");
        QTest::addColumn<QString>("other");
        QTest::addColumn<QString>("united"); // nothing when somebody has to choose
        const auto add = [](const char *name, const QString &one, const QString &other, const QString &united = {}) { QTest::newRow(name) << one << other << united; };
        add("both go on in neighbouring lines", u"題\n朝は雨が降った\n昼に会議"_s, u"題\n朝は雨\n昼に会議、資料を忘れない"_s, u"題\n朝は雨が降った\n昼に会議、資料を忘れない"_s);
        // But is the beginning of Butter, so the longer form is taken as written on, even within a
        // word.
        add("in the middle of a word", u"- Bread\n- Butter"_s, u"- Bread\n- But\n- 10 eggs"_s, u"- Bread\n- Butter\n- 10 eggs"_s);
        add("paragraphs", u"a\n\n海へ行った。\n\nまた来る。"_s, u"a\n\nFenster putzen"_s, u"a\n\nFenster putzen\n\n海へ行った。\n\nまた来る。"_s);

        add("one table with wider columns", u"| 部屋 | 希望 |\n| ---- | ---- |\n| 松   | 蕎麦 |"_s, u"| 部屋   | 希望 |\n| ------ | ---- |\n| 松の間 | 蕎麦 |"_s,
            u"| 部屋   | 希望 |\n| ------ | ---- |\n| 松の間 | 蕎麦 |"_s);
        add("and with another column", u"| 部屋 |\n| ---- |\n| 松 |"_s, u"| 部屋 | 希望 |\n| ---- | ---- |\n| 松 | 蕎麦 |"_s, u"| 部屋 | 希望 |\n| ---- | ---- |\n| 松 | 蕎麦 |"_s);
        add("another answer", u"出席 ○"_s, u"出席 ×"_s);
        add("another number", u"5人で行く"_s, u"15人で行く"_s);
        add("another sign", u"鍵 abcd#1234"_s, u"鍵 abcd!1234"_s);
        add("a moved line", u"海へ行く支度をする\na\nb\nc"_s, u"a\nb\nc\n海へ行く支度をする\n本"_s);
        // The one letter does stand in the longer text, twice even, but that is too little to take
        // it for an earlier state of it.
        add("a letter that stands everywhere", u"海辺の町のこと"_s, u"の"_s);
    }
    void nobodyKnowsWhatTheyWereMadeFrom()
    {
        QFETCH(QString, one);
        QFETCH(QString, other);
        QFETCH(QString, united);
        QCOMPARE(TwoVersions::united(one, other).value_or(QString()), united);
    }

    void aVersionStaysWhenTheNoteGoesMeanwhile()
    {
        const QTemporaryDir folder;
        const QString note = folder.filePath(u"a.md"_s), version = folder.filePath(u"a.sync-conflict-20270103-110000-ABCDEFG.md"_s);
        for (const auto &[file, text] : {std::pair(note, "# a\nb\n"), std::pair(version, "# a\nb\nc\n")}) {
            QFile written(file);
            QVERIFY(written.open(QFile::WriteOnly) && written.write(text) > 0);
        }
        // Handed to unite() to adapt the text; it returns it unchanged but deletes the note, so
        // the note disappears in the middle of the work.
        const auto followed = [&note](const QString &text) {
            QFile::remove(note);
            return text;
        };
        // With the note gone, the version is the last file that holds the line c, so it must not
        // be removed as joined.
        QVERIFY(!SecondVersion({version, note}).unite(followed).isOne);
        QVERIFY(QFile::exists(version));
    }
};

QTEST_GUILESS_MAIN(TwoVersionsTest)
#include "TwoVersionsTest.moc"
