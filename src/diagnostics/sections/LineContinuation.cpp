/*
 * Checks what Enter, Tab and Shift+Tab do to lists, quotes and code fences, and how bold and
 * strikethrough spread over several lines. Each row holds a marked text, the commands or typed
 * text in order, and the outcome. A start with no mark acts at the end of the text: "- 項目" and
 * Enter open a new item below.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::Step;

void Sections::lineContinuation()
{
    // Shared by two rows, one pressing ⌘B once and the other twice, so the second removes what the
    // first put on. The first item ends in a space, which has to stay outside the new pair of
    // marks.
    const QString partlyBold = u"# 題\n\n- ‸**一つ目**：**続き** \n\t- 途中だけ **太字** の行\n- **三つ目**‸\n\nおわり\n"_s;
    // An opening fence gets its partner at the depth of the item's text: after a tab and "- " that
    // is a tab and two spaces. A fence that already has a partner gets no second one. Where the
    // fence has four backticks, the inner line of three is content, so beta is still code and 本文
    // alone turns bold.
    SelfTest::edits({
        {u"箇条書きの継続"_s, u"- 項目"_s, {u"insertNewline"}, u"- 項目\n- ‸"_s},
        {u"空の項目でリスト終了"_s, u"- 項目\n- "_s, {u"insertNewline"}, u"- 項目\n‸"_s},
        {u"番号の継続"_s, u"1. a"_s, {u"insertNewline"}, u"1. a\n2. ‸"_s},
        {u"タスクの継続"_s, u"- [x] 完了"_s, {u"insertNewline"}, u"- [x] 完了\n- [ ] ‸"_s},
        {u"入れ子の空項目は1段戻す"_s, u"\t- "_s, {u"insertNewline"}, u"- ‸"_s},
        {u"引用の継続"_s, u"> 引用"_s, {u"insertNewline"}, u"> 引用\n> ‸"_s},
        {u"コードブロック自動で閉じる"_s, u"```"_s, {u"insertNewline"}, u"```\n‸\n```"_s},
        {u"箇条書きの中のコードは、項目の深さで閉じる"_s, u"- 項目\n\t- ```js‸\n- 次"_s, {u"insertNewline", Step::typing(u"a"_s), u"insertNewline"},
         u"- 項目\n\t- ```js\n\t  a\n\t  ‸\n\t  ```\n- 次"_s},
        {u"閉じたコードの囲みの行で改行しても、項目の中に留まる"_s, u"- 項目\n    ```‸\n    a\n    ```"_s, {u"insertNewline"}, u"- 項目\n    ```\n    ‸\n    a\n    ```"_s},
        {u"引用の中のコードも自動で閉じる"_s, u"> ```"_s, {u"insertNewline"}, u"> ```\n> ‸\n> ```"_s},
        {u"Tabで字下げ"_s, u"- 項目"_s, {u"insertTab"}, u"\t- 項目‸"_s},
        {u"Shift+Tabで戻す"_s, u"\t- 項目"_s, {u"insertBacktab"}, u"- 項目‸"_s},
        {u"太字"_s, u"‸abc‸"_s, {u"mdBold"}, u"**‸abc‸**"_s},
        {u"太字を解除"_s, u"**‸abc‸**"_s, {u"mdBold"}, u"‸abc‸"_s},
        {u"複数行の太字は行ごとに囲む（空いた行は飛ばす）"_s, u"‸住所\n〒330\n\n大宮 ‸"_s, {u"mdBold"}, u"**住所**\n**〒330**\n\n**大宮** "_s},
        {u"複数行の取り消し線は箇条書きの記号の後ろから囲む"_s, u"‸- 一\n- [ ] 二\n‸"_s, {u"mdStrikethrough"}, u"- ~~一~~\n- [ ] ~~二~~\n"_s},
        {u"複数行の太字を行ごとに外す"_s, u"‸**一**\n\n**二**‸"_s, {u"mdBold"}, u"一\n\n二"_s},
        {u"複数行の太字は題の行に当てない"_s, u"‸# 題\n本文‸"_s, {u"mdBold"}, u"# 題\n**本文**"_s},
        {u"一部が太字の3行を選んで ⌘B: 全部を太字にする"_s, partlyBold, {u"mdBold"}, u"# 題\n\n- **一つ目：続き** \n\t- **途中だけ 太字 の行**\n- **三つ目**\n\nおわり\n"_s},
        {u"もう一度 ⌘B: 行末に空白があっても、太字を全部外す"_s, partlyBold, {u"mdBold", u"mdBold"}, u"# 題\n\n- 一つ目：続き \n\t- 途中だけ 太字 の行\n- 三つ目\n\nおわり\n"_s},
        {u"コードの途中から本文までの太字は本文だけを飾る"_s, u"# 題\n\n````swift\n‸alpha\n```\nbeta\n````\n本文‸"_s, {u"mdBold"},
         u"# 題\n\n````swift\nalpha\n```\nbeta\n````\n**本文**"_s},
        {u"コード1行だけの取り消し線はそのまま"_s, u"# 題\n\n````swift\n‸alpha‸\n```\nbeta\n````\n本文"_s, {u"mdStrikethrough"},
         SelfTest::nothing},
        {u"閉じていないコードの末尾で太字を押しても文字はそのまま"_s, u"~~~\n例\n"_s, {u"mdBold", Step::typing(u"字"_s)}, u"~~~\n例\n字"_s},
    });
}
