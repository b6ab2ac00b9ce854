#include "core/notes/FoundMoves.h"

#include <QtTest>

using namespace Qt::StringLiterals;

/// Notes that other programs have moved are known by what they say, though somebody has changed that meanwhile.
class FoundMovesTest : public QObject {
    Q_OBJECT

private slots:
    void knowsChangedNotesAgainButNoOthers_data()
    {
        QTest::addColumn<QString>("gone");
        QTest::addColumn<QStringList>("come");
        QTest::addColumn<QStringList>("others");
        QTest::addColumn<bool>("isFound");
        const QString trip = u"# 旅\n朝の船で島へ渡り、港の宿に泊まる。次の日は山の上の灯台まで歩き、昼は浜で食べる。夕方の船で帰る。\n- 切符は母が持っている\n- 帽子と水を忘れない\n"_s;
        const QString fewer = u"# 夏の島\n朝の船で島へ渡り、港の宿に泊まる。次の日は山の上の灯台まで歩き、昼は浜で食べる。夕方の船で帰る。\n- 帽子と水を忘れない\nお土産は干物にする。\n"_s;
        QTest::newRow("a line deleted, another one new") << trip << QStringList{fewer} << QStringList{u"# 本\n読みたい本のこと\n"_s} << true;
        QTest::newRow("mostly deleted") << trip << QStringList{u"# 夏の島\n帽子と水を忘れない。お土産は干物にする。\n"_s} << QStringList() << false;
        QTest::newRow("short") << u"# 旅\n朝の船で島へ渡る\n水\n"_s << QStringList{u"# 夏\n朝の船で島へ渡る\n帽子\n"_s} << QStringList() << false;
        QTest::newRow("two that may be it") << trip << QStringList{fewer, QString(fewer).replace(u"夏"_s, u"南"_s)} << QStringList() << false;
        QTest::newRow("a copy of one that stays") << trip << QStringList{fewer} << QStringList{u"# 写し"_s + trip.sliced(3)} << false;
        const QString second = u"# 旅 2日"_s + trip.sliced(3), third = u"# 旅 3日"_s + trip.sliced(3);
        QTest::newRow("of another day") << second << QStringList{third + u"お土産は干物にする。\n"_s} << QStringList() << false;
        QTest::newRow("with another date") << second << QStringList{third} << QStringList() << true;

        QTest::newRow("short, its letters far apart in a template") << u"# 買い物\n電話する\n"_s << QStringList{u"# 店\n電話する\n"_s} << QStringList{u"_Templates/# 会議\n- [ ] 電話やメールを確認する\n"_s} << true;
        const QString sent = u"\n\n携帯のメモ帳から送信しました（無料版をお使いです）\n"_s, minutes = u"## 出席者と欠席者\n## 前の会議から変わったこと\n## 決めたこと\n## 気になったこと\n## 次までにすること\n## 次の日時と場所\n"_s;
        QTest::newRow("one signature") << u"# 牛乳\n牛乳と卵を買う"_s + sent << QStringList{u"# 歯医者\n木曜の三時に変えてもらう"_s + sent} << QStringList() << false;
        QTest::newRow("the same headings") << u"# 田中さん\n"_s + minutes + u"見積もりを直して、金曜までに先方へもう一度送る。\n"_s << QStringList{u"# 鈴木さん\n"_s + minutes + u"契約書を送る\n"_s} << QStringList() << false;

        const QString day = u"# %1\n## 今日すること\n- [ ] 机の上を片付ける\n- [ ] 受信箱を空にする\n## 今日できたこと\n%2\n## 明日へ持ち越すこと\n"_s;
        const QString monday = day.arg(u"月曜"_s, u"見積もりを先方に送って、返事をもらった。来週また話す。それまでに図面を直して、部品の値段を三つの店に聞いておく。"_s), tuesday = day.arg(u"火曜"_s, u"雨なので家にいて、棚を直した。ねじが足りない。"_s);
        const QString blank = day.arg(u"{{date}}"_s, QString());
        QTest::newRow("daily notes") << monday << QStringList{tuesday} << QStringList{day.arg(u"日曜"_s, u"休み"_s)} << false;
        QTest::newRow("from a template") << monday << QStringList{tuesday} << QStringList{u"_Templates/"_s + blank} << false;
        QTest::newRow("from a template, nothing written") << day.arg(u"月曜"_s, QString()) << QStringList{tuesday} << QStringList{u"_Templates/"_s + blank} << false;
        QTest::newRow("from a template, changed") << monday << QStringList{monday.chopped(12).replace(u"月曜"_s, u"先方"_s)} << QStringList{u"_Templates/"_s + blank} << true;
    }
    void knowsChangedNotesAgainButNoOthers()
    {
        QFETCH(QString, gone);
        QFETCH(QStringList, come);
        QFETCH(QStringList, others);
        QFETCH(bool, isFound);
        const auto notes = [](const QStringList &texts) {
            QList<NoteSummary> notes;
            for (const QString &text : texts) {
                const qsizetype title = text.indexOf(u'#');
                const QString path = u"/r/"_s + text.first(title) + text.section(u'\n', 0, 0).sliced(title + 2) + u".md"_s;
                const FileTime old{1'500'000'000'000'000'000};
                notes.append(NoteSummary::make(path, text.sliced(title), old, old, u"/r"_s));
            }
            return notes;
        };
        const QList<NoteSummary> before = notes({gone}), now = notes(come);
        const QList<FileMover::Moved> moves = FoundMoves::changed(before, now, {before.first()->path}, notes(others));
        QCOMPARE(moves, isFound ? QList<FileMover::Moved>({{before.first()->path, now.first()->path}}) : QList<FileMover::Moved>());
    }
};

QTEST_GUILESS_MAIN(FoundMovesTest)
#include "FoundMovesTest.moc"
