/*
 * Checks full-text search in notes: which spellings count as equal, what excerpt a hit produces,
 * what title a note is listed under, and where hits lie in the text. One meeting note, mixing
 * full-width letters, half-width kana, hiragana and katakana, is built once and passed to the
 * matching and excerpt checks. The title and range checks bring their own texts.
 */
#include "core/markdown/FileNamer.h"
#include "core/notes/NoteSummary.h"
#include "core/notes/SearchHits.h"
#include "core/notes/SearchText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::same;

namespace {

NoteSummary note(const QString &name, const QString &text)
{
    return NoteSummary::make(u"/tmp/"_s + name, text, {}, {}, u"/tmp"_s);
}

QString snippet(const NoteSummary &note, const QString &query)
{
    // No excerpt and an empty one look the same here, so an expected empty string means the search
    // left the usual excerpt alone.
    return note.hitSnippet(SearchText::terms(query)).value_or(QString());
}

void matching(const NoteSummary &meeting)
{
    // Words are joined by and: the last row fails although 商事 is in the note, because the other
    // word is not.
    const struct {
        QString name, query;
        bool found;
    } rows[] = {
        {u"全角の英字に半角で当たる"_s, u"abc商事"_s, true},
        {u"大文字小文字を区別しない"_s, u"Abc"_s, true},
        {u"カタカナにひらがなで当たる"_s, u"かたかな"_s, true},
        {u"ひらがなにカタカナで当たる"_s, u"ヒラガナ"_s, true},
        {u"半角カナに全角で当たる"_s, u"ガイド"_s, true},
        {u"全角の空白でも語を区切る"_s, u"商事　打ち合わせ"_s, true},
        {u"どれかが無ければ当たらない"_s, u"商事 存在しない語"_s, false},
    };
    for (const auto &row : rows)
        same(row.name, meeting.matches(SearchText::terms(row.query)), row.found);
}

void excerpts(const NoteSummary &meeting)
{
    const QString written = snippet(meeting, u"打ち合わせ"_s);
    SelfTest::report(u"当たった所の前後を、書かれたままの文字で抜粋にする"_s,
                     written.contains(u"ＡＢＣ商事"_s) && written.contains(u"ひらがなの打ち合わせ"_s), written);

    // The line is 364 characters long, 60 before the hit and 300 after its four. A leading …
    // proves the front was cut, and a size under 170 proves the tail was.
    const QString deep = snippet(note(u"長い行.md"_s, u"# 長い行\n\n"_s + QString(60, u'あ') + u"目印の語"_s + QString(300, u'い')), u"目印"_s);
    SelfTest::report(u"行の途中に当たったら、少し前から「…」付きで出す"_s,
                     deep.startsWith(u'…') && deep.contains(u"目印の語"_s) && deep.size() < 170, deep);

    same(u"題にしか当たっていなければ、抜粋は変えない"_s, snippet(meeting, u"会議"_s), QString());
    same(u"抜粋は記号を外した読む文にする"_s,
         snippet(note(u"記号.md"_s, u"# 記号\n\nここで **ヌリン** を見た。[ヌリンの記事](https://example.com) も ==読んだ==。"_s), u"ぬりん"_s),
         u"ここで ヌリン を見た。ヌリンの記事 も 読んだ。"_s);
    // The list number 1. is dropped as a mark, but the 7 that opens the sentence is text and
    // stays. The image line leaves nothing behind.
    same(u"抜粋の続きの行も、見出し・箇条書きの記号を外す"_s,
         snippet(note(u"議事.md"_s, u"# 議事\n\n1. 7つのロゴパターン提案\n\n## 決定事項\n- [ ] 色を決める\n\n![](a.png)\n### メモ\n"_s), u"ろご"_s),
         u"7つのロゴパターン提案 決定事項 色を決める メモ"_s);
}

void titles()
{
    same(u"題が空なら、一覧の名前はファイル名"_s, note(u"無題のメモ.md"_s, u"# \n\n本文"_s)->title, u"無題のメモ"_s);
    same(u"題があれば、一覧の名前は題"_s, note(u"MIDORI_ABOUT.md"_s, u"# MIDORI ABOUT\n本文"_s)->title, u"MIDORI ABOUT"_s);
    // displayTitle gets the text and the bare file name, and falls back to that name when the
    // first heading is empty or absent.
    const QStringList names{FileNamer::displayTitle(u"# \n\n本文"_s, u"無題のメモ"_s),
                            FileNamer::displayTitle(u"---\ntags: a\n---\n# **題** です\n本文"_s, u"x"_s),
                            FileNamer::displayTitle(u"本文だけ"_s, u"ファイル名"_s)};
    same(u"ウインドウの名前も同じ決まり"_s, names, QStringList{u"無題のメモ"_s, u"題 です"_s, u"ファイル名"_s});
}

void hitRanges()
{
    QList<qsizetype> locations;
    // The hits come in text order, not word order: ぬりん is found at 0 and 10, with API at 5 between
    // them.
    for (const TextRange range : SearchText::ranges(SearchText::terms(u"ぬりん api"), u"ヌリンと API とぬりん", 0, 500))
        locations.append(range.location);
    same(u"当たった語は全部の場所を前から順に返す"_s, locations, QList<qsizetype>{0, 5, 10});

    // ｶﾞｲﾄﾞ takes five characters here but three as ガイド, so after it a position in converted text
    // would lie two short of the original one.
    const QString halfWidth = u"# 題\n\nｶﾞｲﾄﾞ を読む。ＡＰＩ の ﾇﾘﾝ"_s;
    const struct {
        QString name, text, query, found;
    } rows[] = {
        {u"ひらがなの語で、本文のカタカナを指す"_s, u"# 題\n\nきょうはヌリンを見た。"_s, u"ぬりん"_s, u"ヌリン"_s},
        {u"長さが変わる文字（半角カナの濁点）があっても、元の位置を指す"_s, halfWidth, u"ヌリン"_s, u"ﾇﾘﾝ"_s},
        {u"半角の語で、全角の英字を指す"_s, halfWidth, u"api"_s, u"ＡＰＩ"_s},
        {u"題の行は探さない"_s, halfWidth, u"題"_s, QString()},
    };
    for (const auto &row : rows) {
        // The search starts at 4, the length of the heading line with its line break in these
        // texts. That is why 題 is not found.
        const auto range = SearchText::firstRange(SearchText::terms(row.query), row.text, 4);
        same(row.name, range ? row.text.sliced(range->location, range->length) : QString(), row.found);
    }
}

} // namespace

void Sections::noteSearch()
{
    const NoteSummary meeting = note(u"会議のメモ.md"_s,
                                     u"# 会議のメモ\n\n最初の行です。\nＡＢＣ商事のカタカナとひらがなの打ち合わせ。ｶﾞｲﾄﾞも確認。\n"_s);
    matching(meeting);
    excerpts(meeting);
    titles();
    hitRanges();
}
