/*
 * Checks the texts a note list shows and the searching behind it: dates and their group headings,
 * saved sort orders, titles with excerpts, open-task counts, search words and chips, and highlight
 * ranges. Notes are built in memory from a text and a name, so nothing is written to disk. The
 * groups of checks share no state and can run in any order.
 */
#include "base/DateText.h"
#include "core/notes/NoteSummary.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "core/notes/SearchToken.h"
#include "core/notes/ViewOptions.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <QJsonObject>

using namespace Qt::StringLiterals;
using SelfTest::report;
using SelfTest::same;

namespace {

NoteSummary listed(const QString &text, const QString &name)
{
    return NoteSummary::make(u"/tmp/"_s + name + u".md"_s, text, {}, {}, u"/tmp"_s);
}

void dates()
{
    // A fixed Friday keeps the expected texts independent of the real clock. From 15:00, 125
    // minutes back is 12:55; 3 days back is Tuesday 17 November, and 400 days back is 16 October
    // 2025.
    const QDateTime now(QDate(2026, 11, 20), QTime(15, 0));
    const struct {
        QString name;
        int days, minutes;
        QString text;
    } rows[] = {
        {u"1分以内は「たった今」"_s, 0, 0, u"たった今"_s},
        {u"今日は時刻"_s, 0, 125, u"12:55"_s},
        {u"昨日は「昨日」"_s, 1, 0, u"昨日"_s},
        {u"2〜6日前は曜日"_s, 3, 0, u"火曜日"_s},
        {u"今年は月日"_s, 20, 0, u"10月31日"_s},
        {u"去年以前は年月日"_s, 400, 0, u"2025年10月16日"_s},
    };
    for (const auto &row : rows)
        same(row.name, DateText::list(now.addDays(-row.days).addSecs(-60 * row.minutes), now), row.text);

    const DateText::Grouper grouper(now);
    QStringList groups;
    // 20 days back still falls in the 30-day group. 60 days back is 21 September, so it gets a
    // month heading, and 400 days back gets just its year.
    for (const int days : {0, 1, 5, 20, 60, 400})
        groups += grouper.title(grouper.key(FileTime::from(now.addDays(-days))));
    same(u"見出し: 今日/昨日/過去7日間/過去30日間/月/年"_s, groups,
         QStringList{u"今日"_s, u"昨日"_s, u"過去7日間"_s, u"過去30日間"_s, u"9月"_s, u"2025年"_s});
}

void orders()
{
    // The older form has no direction, so reading it must fill the second member with true.
    const auto former = ViewOptions::fromJson(QJsonObject{{u"sort"_s, u"title"_s}});
    report(u"以前の並び順（タイトル順）を読める"_s, former == ViewOptions{SortKey::Title, true}, {});
    const ViewOptions created{SortKey::Created, true};
    report(u"並べ替えの保存と読み込み"_s, ViewOptions::fromJson(created.toJson()) == created, {});
}

void excerpts()
{
    // The column shown holds title and excerpt joined by a slash, so a line that became the title
    // must not turn up again after it. Two rows open with --- and differ in what follows: key:
    // value lines are front matter and vanish, while 住所 〒339 has no colon and stays as text
    // between two rules.
    const struct {
        QString name, text, file, shown;
    } rows[] = {
        {u"一覧の抜粋は見出し記号と [[ ]] を外す"_s, u"# A\n\n## 概要\n[[企画|こちら]] と [[定例]]\n"_s, u"a"_s, u"A / 概要 こちら と 定例"_s},
        {u"見出し2で始まるメモの一覧の題はファイル名（エディタの題と同じ）"_s, u"## 小見出し\n本文"_s, u"ファイルの名前"_s, u"ファイルの名前 / 小見出し 本文"_s},
        {u"一覧の抜粋は、字としての記号を残す"_s, u"# A\n2\\*3 は *6*、`\\*` も"_s, u"a"_s, u"A / 2*3 は 6、\\* も"_s},
        {u"前書きは一覧の抜粋に入れない"_s, u"---\n出典: https://example.com\n著者: 誰か\n---\n本文です"_s, u"クリップ"_s, u"クリップ / 本文です"_s},
        {u"表は一覧の抜粋で、ますの中の文だけ"_s, u"# A\n| 日 | 場所 |\n|---|:--|\n| 1 | 京都 |"_s, u"a"_s, u"A / 日  場所 1  京都"_s},
        {u"水平線は一覧の抜粋に入れない"_s, u"---\n住所 〒339\n---\n続き"_s, u"住所のメモ"_s, u"住所のメモ / 住所 〒339 続き"_s},
        {u"ファイル名と同じ1行目（題になる行）は抜粋に入れない"_s, u"名前と同じ\n\n本文"_s, u"名前と同じ"_s, u"名前と同じ / 本文"_s},
    };
    for (const auto &row : rows) {
        const NoteSummary note = listed(row.text, row.file);
        same(row.name, QString(note->title + u" / "_s + note->snippet), row.shown);
    }
}

void tasksAndChips()
{
    // Four lines look like tasks; one is ticked and one sits in a code block, which leaves two.
    const NoteSummary plan = listed(u"# 計画\n\n- [x] 終わったこと\n- [ ] 牛乳を買う\n```\n- [ ] コードの中のダミー\n```\n- [ ] **重要**な確認\n"_s, u"a"_s);
    same(u"未完了タスク件数は完了済み・コードブロック内を除いて数える"_s, plan->openTaskCount, 2);
    same(u"タスク一覧の抜粋に未完了件数とタスク内容が入る"_s, QString(plan->taskSnippet), u"未完了 2件・牛乳を買う ・ 重要な確認"_s);
    const NoteSummary done = listed(u"# 完了済み\n\n- [x] 全部終わり\n"_s, u"b"_s);
    // Joining count and excerpt checks both at once: the result is a bare 0 only if the excerpt is
    // empty too.
    same(u"すべて完了済みのメモは未完了タスク 0 件"_s, QString(QString::number(done->openTaskCount) + done->taskSnippet), u"0"_s);

    const SearchText::Query query = SearchText::parse(u"企画 -ボツ - 打ち合わせ");
    report(u"検索クエリは通常語と -除外語を分け、単独の - は無視する"_s,
           query == SearchText::Query{SearchText::terms(u"企画 打ち合わせ"), SearchText::terms(u"ボツ")},
           query.include.join(u' ') + u" / "_s + query.exclude.join(u' '));

    const NoteSummary draft = listed(u"# 企画案\n\n#仕事/設計\n\n- [ ] レビュー\n\n![](_Attachments/a.png)\n"_s, u"c"_s);
    using Kind = SearchToken::Kind;
    // The parent tag 仕事 has to match a note tagged 仕事/設計.
    bool isRight = SearchToken::tag(u"仕事"_s, u"仕事"_s).matches(draft);
    // The finished note is the counterexample: it has no attachment, open task or tag, so a chip
    // that matched everything would fail here.
    for (const Kind kind : {Kind::HasAttachment, Kind::HasOpenTasks, Kind::HasTag})
        isRight = isRight && SearchToken{kind, {}, {}}.matches(draft) && !SearchToken{kind, {}, {}}.matches(done);
    report(u"検索チップ: 添付あり・未完了あり・タグ付き・タグが正しく一致する"_s, isRight, {});
    report(u"除外検索: matchesAny で除外語を含むメモを弾ける"_s,
           draft.matchesAny(SearchText::terms(u"れびゅー")) && !draft.matchesAny(SearchText::terms(u"ボツ")), {});
}

void hitsAcrossMarkup()
{
    const QString text = u"# 題\n\nこれは **重要**なことです。[参考](https://example.com)資料"_s;
    const auto found = [&text](QStringView query) {
        QStringList hits;
        // Ranges refer to the original text, so slicing it shows the marks a hit spans. 重要なこと
        // gives 重要**なこと: the closing marks lie inside the hit, the opening ones before it.
        for (const TextRange range : SearchText::rangesIgnoringMarkdown(SearchText::terms(query), text, 0, 500))
            hits += text.sliced(range.location, range.length);
        return hits;
    };
    same(u"本文の装飾記号をまたぐ語もハイライト範囲を返す"_s, found(u"重要なこと"), QStringList{u"重要**なこと"_s});
    same(u"本文のリンク表示名をまたぐ語もハイライト範囲を返す"_s, found(u"参考資料"), QStringList{u"参考](https://example.com)資料"_s});
}

} // namespace

void Sections::noteListTexts()
{
    dates();
    orders();
    excerpts();
    tasksAndChips();
    hitsAcrossMarkup();
}
