/*
 * Checks which notes quick open finds and in what order. A fixed set of five notes is filtered by
 * a query, and the titles that come back are compared in sequence, so ranking is tested along with
 * matching.
 */
#include "core/workspace/QuickOpen.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

namespace {

NoteSummary note(const QString &name, const QString &text, int secondsAgo)
{
    const FileTime date = FileTime::from(QDateTime::currentDateTime().addSecs(-secondsAgo));
    return NoteSummary::make(u"/tmp/quickopen-test/"_s + name, text, date, {}, u"/tmp/quickopen-test"_s);
}

const QList<NoteSummary> &notes()
{
    // The archived and the deleted note are the newest, so they would lead the list for an empty
    // query if they were not left out.
    static const QList<NoteSummary> notes{
        note(u"a.md"_s, u"# ヌリン観察日記\n#自然/動物\n本文"_s, 300),
        note(u"b.md"_s, u"# 今日のヌリン\n#日記\nボツ案あり"_s, 100),
        note(u"仕事/c.md"_s, u"# 定例議事録\n#仕事/会議\nヌリンの話をした"_s, 10),
        note(u"_Archive/d.md"_s, u"# ヌリン控え\n古いメモ"_s, 1),
        note(u".trash/e.md"_s, u"# ヌリン削除\nゴミ"_s, 1),
    };
    return notes;
}

// The default limit exceeds the number of notes in the fixed set, so it cuts nothing there.
QStringList titles(const QString &query, qsizetype limit = 20, const QList<NoteSummary> &all = notes())
{
    QStringList titles;
    for (const NoteSummary &note : QuickOpen::Candidates(all).filter(QuickOpen::parseQuery(query), limit, QuickOpen::Candidates::Depth::Texts))
        titles.append(note->title);
    return titles;
}

} // namespace

void Sections::quickOpen()
{
    const QString diary = u"ヌリン観察日記"_s, today = u"今日のヌリン"_s, meeting = u"定例議事録"_s;
    // For ぬりん the expected order is the exact reverse of the dates, which shows that the kind of
    // match outweighs age. The query -#仕 removes nothing, as a tag matches by whole parts and 仕事
    // is longer.
    const struct {
        QString name, query;
        QStringList found;
    } rows[] = {
        {u"クイックオープン: 空欄時は更新日順・アーカイブ/ゴミ箱除外"_s, {}, {meeting, today, diary}},
        {u"クイックオープン: かな/カナ吸収＋タイトル前方一致→タイトル含む→本文一致の順"_s, u"ぬりん"_s, {diary, today, meeting}},
        {u"クイックオープン: フォルダ名とタイトルの組み合わせで絞れる"_s, u"仕事 議事録"_s, {meeting}},
        {u"クイックオープン: #タグ（親タグ指定で子タグも含む）で絞れる"_s, u"#自然"_s, {diary}},
        {u"クイックオープン: -言葉 と -#タグ で除外できる"_s, u"ぬりん -ボツ -#仕事"_s, {diary}},
        {u"クイックオープン: 親タグの途中までは除外しない"_s, u"-#仕"_s, {meeting, today, diary}},
        {u"クイックオープン: 言葉が全部題にある方が、本文にあるより先"_s, u"日記 ヌリン"_s, {diary, today}},
    };
    for (const auto &row : rows)
        SelfTest::same(row.name, titles(row.query), row.found);
    SelfTest::same(u"クイックオープン: 数を限っても、良い順は変わらない"_s, titles(u"ぬりん"_s, 2), QStringList{diary, today});
    // The best match is also the oldest. 途中 is newer but has red only inside required, and 遠い
    // spreads the words over two lines, so it drops out at a limit of 2.
    const QList<NoteSummary> scattered{note(u"f.md"_s, u"# 近い\nRed: no progress\n"_s, 30), note(u"g.md"_s, u"# 遠い\nred\n\nprogress\n"_s, 20),
                                       note(u"h.md"_s, u"# 途中\nrequired progress\n"_s, 10)};
    SelfTest::same(u"クイックオープン: 言葉が一行にそろう本文が、ばらばらの本文より先"_s, titles(u"progress red"_s, 2, scattered), QStringList{u"近い"_s, u"途中"_s});
}
