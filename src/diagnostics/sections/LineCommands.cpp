/*
 * Checks the commands that change or move whole lines: headings, lists, tasks, quotes and moves up
 * or down. Each row gives a name, a marked text, the commands carried out in order and the
 * outcome, with SelfTest::nothing where the text must be left alone. A good part of the rows guard
 * the title line and front matter against being rewritten.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::lineCommands()
{
    // Numbers in an unbroken run belong to places, not to lines: moving 2. B below 3. C gives 2. C
    // and 3. B. The years 1945, 1948 and 1953 aren't consecutive, so there the numbers travel with
    // their lines. Commands in one row act on the same text in turn, so a move up and then down
    // must end where it began. The last row starts on the empty line after the final line break,
    // and its four moves must neither add nor lose one.
    SelfTest::edits({
        {u"見出し2"_s, u"タイトル"_s, {u"mdHeading2"}, u"## タイトル‸"_s},
        {u"本文を見出し1にできる"_s, u"# 題\n\n本文の区切り"_s, {u"mdHeading1"}, u"# 題\n\n# 本文の区切り"_s},
        {u"見出しを解除"_s, u"## タイトル"_s, {u"mdHeading2"}, u"タイトル‸"_s},
        {u"タスク化"_s, u"買う"_s, {u"mdTaskList"}, u"- [ ] 買う‸"_s},
        {u"タスクのチェックを完了にする（⇧⌘U）"_s, u"- [ ] 買う"_s, {u"mdToggleTaskCheck"}, u"- [x] 買う"_s},
        {u"タスクのチェックを未完了に戻す（⇧⌘U）"_s, u"- [x] 買う"_s, {u"mdToggleTaskCheck"}, u"- [ ] 買う"_s},
        {u"複数タスクが混在していたらすべて完了にする"_s, u"‸- [x] a\n- [ ] b‸"_s, {u"mdToggleTaskCheck"}, u"- [x] a\n- [x] b"_s},
        {u"複数タスクがすべて完了ならすべて未完了に戻す"_s, u"‸- [x] a\n- [x] b‸"_s, {u"mdToggleTaskCheck"}, u"- [ ] a\n- [ ] b"_s},
        {u"タスク以外の行ではチェック切り替えは何もしない"_s, u"普通の行"_s, {u"mdToggleTaskCheck"}, SelfTest::nothing},
        {u"行を上へ移動（⌃⌘↑）"_s, u"# 題\n\nA\n‸B\nC"_s, {u"mdMoveLineUp"}, u"# 題\n\n‸B\nA\nC"_s},
        {u"行を下へ移動（⌃⌘↓）"_s, u"# 題\n\n‸A\nB\nC"_s, {u"mdMoveLineDown"}, u"# 題\n\nB\n‸A\nC"_s},
        {u"題の行は下へ動かさず、題より上にも上げない"_s, u"# 題\n‸A"_s, {u"mdMoveLineUp"}, SelfTest::nothing},
        {u"番号付きリストを行移動すると番号も振り直す"_s, u"# 題\n\n1. A\n2‸. B\n3. C"_s, {u"mdMoveLineUp"}, u"# 題\n\n1‸. B\n2. A\n3. C"_s},
        {u"題の行を本文にしない"_s, u"# 題‸\n本文"_s, {u"mdBodyText"}, SelfTest::nothing},
        {u"題の行を見出し2にしない"_s, u"# 題‸\n本文"_s, {u"mdHeading2"}, SelfTest::nothing},
        {u"題の行を箇条書きにしない"_s, u"# 題‸\n本文"_s, {u"mdBulletList"}, SelfTest::nothing},
        {u"題の行を引用にしない"_s, u"# 題‸\n本文"_s, {u"mdQuote"}, SelfTest::nothing},
        {u"題から下まで選んで箇条書き → 題の次の行から"_s, u"# ‸題\n一\n二‸"_s, {u"mdBulletList"}, u"# 題\n‸- 一\n- 二‸"_s},
        {u"本文の行は今までどおり見出し2になる"_s, u"# 題\n本‸文"_s, {u"mdHeading2"}, u"# 題\n## 本‸文"_s},
        {u"前書きの中では、行を作り変える書式は何もしない（題とタグを失わない）"_s, u"---\ntags: [旅]\n---‸\n# 題"_s,
         {u"mdHeading2", u"mdBulletList", u"mdQuote", u"mdCodeBlock", u"mdHorizontalRule", u"mdCallout", u"mdInsertFootnote"},
         SelfTest::nothing},
        {u"番号付きリストのあとの行を下へ動かしても、文字を失わない"_s, u"# 題\n\n2. A\n‸段落\n1. B"_s, {u"mdMoveLineDown"}, u"# 題\n\n2. A\n1. B\n‸段落"_s},
        {u"番号付きの行を動かすと、番号は並びのまま"_s, u"# 題\n\n1. A\n‸2. B\n3. C"_s, {u"mdMoveLineDown"}, u"# 題\n\n1. A\n2. C\n‸3. B"_s},
        {u"年で始まる行を動かしても、年は変わらない"_s, u"# 題\n\n1945. A\n‸1948. B\n1953. C"_s, {u"mdMoveLineDown"}, u"# 題\n\n1945. A\n1953. C\n‸1948. B"_s},
        {u"一続きの番号から出した行は番号を保ち、戻すと元どおり"_s, u"段落\n‸1. A\n2. B\n3. C"_s, {u"mdMoveLineUp", u"mdMoveLineDown"}, u"段落\n‸1. A\n2. B\n3. C"_s},
        {u"最後の行に改行が無くても、行の数は変わらない"_s, u"# 題\n\nA\n\n‸"_s, {u"mdMoveLineUp", u"mdMoveLineUp", u"mdMoveLineDown", u"mdMoveLineDown"}, u"# 題\n\nA\n‸\n"_s},
    });
}
