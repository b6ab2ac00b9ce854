/*
 * Drives the editor's in-place tables with key sequences and compares the note, the caret and the
 * open cell with what is expected. The groups cover moving between cells, writing cells back to
 * the note, changing rows and columns, typing a table as Markdown, and acting at a table's edges.
 * Most rows share one sample note, built from the constants below, so an unchanged table can be
 * told from a rewritten one. The buttons beside the table are checked on a live probe at two
 * widths, and selecting across cells is tried in the classic editor alone.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/TestedEditor.h"
#include "diagnostics/sections/Sections.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

// The delimiter row has three hyphens under headings four columns wide. A table that has been
// written back gets four, so comparing with note also proves that the table's source was not
// touched.
const QString table = u"| 項目 | 説明 |\n| --- | --- |\n| A | B |\n| C | D |"_s;
const QString above = u"# 見本\n\n上の本文\n\n"_s, below = u"\n\n下の本文\n"_s;
const QString note = above + table + below;

/// The note with other body rows in its table, which is even then; and what the open cell holds.
QString written(const QStringList &rows, const QString &cell = {})
{
    // The headings are four columns wide, so body rows must be given already padded to that; a
    // test with wider cells has to replace these two lines. The cell part follows the note's last
    // line as （row,column） and the cell's text, with the caret marked in it.
    return above + u"| 項目 | 説明 |\n| ---- | ---- |\n"_s + rows.join(u'\n') + below + cell;
}

void walking()
{
    // The two edges of the table are caret places of their own: directly before its first
    // character and directly after its last, both outside the cells.
    const QString before = above + u'‸' + table + below, behind = above + table + u'‸' + below;
    // 押す(r,c) clicks a cell, counting rows from the heading as 0, and leaves the caret after its
    // text. For example, → from B at (1,1) enters (2,0) before C, ← returns to the end of B, and →
    // enters (2,0) again. Arrow keys place a caret, while ⇥ and ⇧⇥ select the cell's whole text.
    // Most results use note unchanged, since walking through cells must not rewrite them.
    SelfTest::keys({
        {u"表のすぐ前で → で最初のセルへ入る"_s, before, u"→"_s, note + u"（0,0）‸項目"_s},
        {u"表の右端で ← で最後のセルへ入る"_s, behind, u"←"_s, note + u"（2,1）D‸"_s},
        {u"下の行の頭で ← は表の右端に止まる"_s, above + table + u"\n‸\n下の本文\n"_s, u"←"_s, behind},
        {u"上の行から ↓ で見出しのセルへ入る"_s, u"# 見本\n\n上の本文\n‸\n"_s + table + below, u"↓"_s, note + u"（0,0）項目‸"_s},
        {u"下の行から ↑ で最後の行へ入る"_s, above + table + u"\n‸\n下の本文\n"_s, u"↑"_s, note + u"（2,0）C‸"_s},
        {u"Tab は次のセルの文字を選ぶ"_s, before, u"→ ⇥"_s, note + u"（0,1）‸説明‸"_s},
        {u"⇧Tab は前のセルの文字を選ぶ"_s, before, u"→ ⇥ ⇥ ⇧⇥"_s, note + u"（0,1）‸説明‸"_s},
        {u"Return は下のセル、⇧Return は上のセルへ移る"_s, before, u"→ ⇥ 改行 改行 insertLineBreak"_s, note + u"（1,1）B‸"_s},
        {u"→ と ← はセルの端を越える"_s, before, u"押す(1,1) → ← →"_s, note + u"（2,0）‸C"_s},
        {u"ヘブライ語のセルも、見えているとおりに通り抜ける"_s, u"‸| a | אב | b |\n| --- | --- | --- |"_s, u"→ → → → → →"_s, u"| a | אב | b |\n| --- | --- | --- |（0,2）‸b"_s},
        {u"最初のセルの頭で ← と、見出しの行で ↑ は表の前へ出る"_s, before, u"→ ←"_s, before},
        {u"見出しの行で ↑ は表の前へ出る"_s, before, u"押す(0,1) ↑"_s, before},
        {u"最後のセルの終わりで → は表の後ろへ出る"_s, before, u"押す(2,1) →"_s, behind},
        {u"最後の行で ↓ は下の行へ出る"_s, before, u"押す(2,0) ↓"_s, above + table + u"\n‸\n下の本文\n"_s},
        {u"文末の表の最後の行で ↓ は行を足して出る"_s, u"# 題\n\n‸| a |\n|---|\n| 1 |"_s, u"押す(1,0) ↓"_s, u"# 題\n\n| a |\n|---|\n| 1 |\n‸"_s},
        {u"Esc は表の後ろへ出る"_s, before, u"→ cancelOperation"_s, behind},
        {u"⌘A はセル、次に表を選ぶ"_s, before, u"押す(1,0) ⌘A ⌘A"_s, above + u'‸' + table + u'‸' + below},
    });
}

void writing()
{
    const QString start = above + u'‸' + table + below;
    // A cell's text reaches the note when the cell is left or the note is saved. With 「bc 」 typed
    // after A, saving writes Abc padded to the column, yet the open cell keeps its trailing space.
    // Pasting a pipe and a line break after D stores D\|x y, six columns wide, which is why that
    // row replaces the heading lines. Entering and leaving without typing keeps even an uneven
    // table as it was, including a row that lacks a cell. Undo works cell by cell: after い, ⇥ and
    // ろ, the first undo removes ろ, the second い, and redo brings い back.
    SelfTest::keys({
        {u"開いて、セルに入って出て、保存するだけでは、表の書き方を変えない"_s, u"# 題\n\n‸|a|b  |\n|-|:-:|\n|1|"_s, u"保存 → ⇥ ⇥ 保存 ⇥ Esc 保存"_s.replace(u"Esc"_s, u"cancelOperation"_s), u"# 題\n\n|a|b  |\n|-|:-:|\n|1|‸"_s},
        {u"セルを出ると本文へ書き戻す"_s, start, u"押す(1,0) 「い」 ⇥"_s, written({u"| Aい  | B    |"_s, u"| C    | D    |"_s}, u"（1,1）‸B‸"_s)},
        {u"セルに書いている途中で保存しても、入力はそのセルに残り、打った空白も残る"_s, start, u"押す(1,0) 「bc 」 保存"_s, written({u"| Abc  | B    |"_s, u"| C    | D    |"_s}, u"（1,0）Abc ‸"_s)},
        {u"その入力は、取り消し1回で戻る"_s, start, u"押す(1,0) 「bc 」 保存 undo"_s, note + u"（1,0）A‸"_s},
        {u"変換中の字は保存せず、変換が続く"_s, start, u"押す(1,0) 変換「かんじ」 保存"_s, note + u"（1,0）Aかんじ‸"_s},
        {u"変換中は Return とカーソルキーを奪わない"_s, start, u"押す(1,0) 変換「かんじ」 改行 →"_s, note + u"（1,0）Aかんじ‸"_s},
        {u"「|」と改行は表を壊さずに書き戻す"_s, start, u"押す(2,1) 貼る「|x\ny」 ↑"_s, written({u"| A    | B      |"_s, u"| C    | D\\|x y |"_s}, u"（1,1）B‸"_s).replace(u"| 説明 |\n| ---- | ---- |"_s, u"| 説明   |\n| ---- | ------ |"_s)},
        {u"ハイフンだけの行は、区切りの行にならない"_s, u"‸| a |\n| --- |\n| 1 |\n| 2 |"_s, u"押す(1,0) ⌘A 「---」 改行 ↑"_s, u"| a    |\n| ---- |\n| \\--- |\n| 2    |（1,0）---‸"_s},
        {u"絵文字を置き換える"_s, u"‸| 😀 |\n|---|\n| 1 |"_s, u"→ ⌘A 「😁」 改行 ⌘Z"_s.replace(u"⌘Z"_s, u"undo"_s), u"| 😀 |\n|---|\n| 1 |（1,0）1‸"_s},
        {u"書きかけのセルの取り消しは、その分だけを戻して中に残る"_s, start, u"押す(1,0) 「い」 ⇥ 「ろ」 undo"_s, written({u"| Aい  | B    |"_s, u"| C    | D    |"_s}, u"（1,1）B‸"_s)},
        {u"取り消し2回目は前のセルも戻し、やり直しで戻ってくる"_s, start, u"押す(1,0) 「い」 ⇥ 「ろ」 undo undo redo"_s, written({u"| Aい  | B    |"_s, u"| C    | D    |"_s}, u"（1,1）B‸"_s)},
        {u"取り消しは表の書き方も元に戻す"_s, start, u"押す(1,0) 「い」 ⇥ undo"_s, note + u"（1,1）‸B‸"_s},
        {u"表を出たあとの取り消しは、最後のセルの分だけ戻す"_s, start, u"押す(1,0) 「い」 ⇥ 「ろ」 cancelOperation undo"_s, (above + u'‸' + written({u"| Aい  | B    |"_s, u"| C    | D    |"_s}).sliced(above.size()))},
        {u"太字はセルの中だけ、行の命令は効かない"_s, start, u"押す(1,0) ⌘A mdBold mdHeading2 mdQuote mdMoveLineUp mdInsertTable"_s, note + u"（1,0）**‸A‸**"_s},
        {u"すぐ上の行とは、書き戻すときに1行あける"_s, u"上\n‸| a |\n| --- |\n下"_s, u"→ 「x」 cancelOperation"_s, u"上\n\n| xa  |\n| --- |‸\n\n下"_s},
        {u"見出しをたたむと、書きかけは本文へ入る"_s, u"# 題\n## 節\n\n‸| a |\n| --- |"_s, u"→ 「x」 たたむ(##)"_s, u"# 題\n## 節‸\n⟦\n| xa  |\n| --- |⟧"_s},
    });
}

void shaping()
{
    const QString start = above + u'‸' + table + below;
    // Adding to the right of column 0 and to the left of column 1 must give this same table, with
    // the caret in the new column 1. An empty column is three wide.
    const QString wide = above + u"| 項目 |     | 説明 |\n| ---- | --- | ---- |\n| A    |     | B    |\n| C    |     | D    |"_s + below;
    // The open cell follows the change. Deleting the last row from (2,1) moves to (1,1), and
    // deleting column 0 leaves (1,0) open, now holding B. In the two-column table the first row
    // deletion leaves just the heading and the second does nothing; the same then holds for its
    // columns, so a alone remains. Undoing a deletion returns to the row that was deleted.
    SelfTest::keys({
        {u"最後のセルで Tab は行を足す"_s, start, u"押す(2,1) ⇥"_s, written({u"| A    | B    |"_s, u"| C    | D    |"_s, u"|      |      |"_s}, u"（3,0）‸"_s)},
        {u"足した行は取り消せる"_s, start, u"押す(2,1) ⇥ undo"_s, note + u"（2,0）C‸"_s},
        {u"行を下に足す"_s, start, u"押す(1,0) mdTableAddRowBelow"_s, written({u"| A    | B    |"_s, u"|      |      |"_s, u"| C    | D    |"_s}, u"（2,0）‸"_s)},
        {u"行を上に足す"_s, start, u"押す(1,0) mdTableAddRowAbove"_s, written({u"|      |      |"_s, u"| A    | B    |"_s, u"| C    | D    |"_s}, u"（1,0）‸"_s)},
        {u"行を消す"_s, start, u"押す(2,1) mdTableDeleteRow"_s, written({u"| A    | B    |"_s}, u"（1,1）B‸"_s)},
        {u"消した行は取り消しで戻り、入力もその行に戻る"_s, start, u"押す(1,1) mdTableDeleteRow undo"_s, note + u"（1,1）B‸"_s},
        {u"最後の行でも同じ"_s, start, u"押す(2,0) mdTableDeleteRow undo"_s, note + u"（2,0）C‸"_s},
        {u"列を右に足す"_s, start, u"押す(1,0) mdTableAddColumnRight"_s, wide + u"（1,1）‸"_s},
        {u"列を左に足す"_s, start, u"押す(1,1) mdTableAddColumnLeft"_s, wide + u"（1,1）‸"_s},
        {u"列を消して中央に揃える"_s, start, u"押す(1,0) mdTableDeleteColumn mdTableAlignCenter"_s, above + u"| 説明 |\n| :--: |\n| B    |\n| D    |"_s + below + u"（1,0）B‸"_s},
        {u"見出しと1列は消えない"_s, u"‸| a | b |\n| - | - |\n| 1 | 2 |"_s, u"押す(1,1) mdTableDeleteRow mdTableDeleteRow mdTableDeleteColumn mdTableDeleteColumn"_s, u"| a   |\n| --- |（0,0）a‸"_s},
        {u"見出しの行の上には足せず、見出しは消せない"_s, start, u"押す(0,0) mdTableAddRowAbove mdTableDeleteRow"_s, note + u"（0,0）項目‸"_s},
        {u"表を挿入して、最初のセルに書く"_s, u"# 題\n本文‸"_s, u"mdInsertTable 「x」 ⇥"_s, u"# 題\n本文\n\n| x   |     |\n| --- | --- |\n|     |     |\n|     |     |\n（0,1）‸"_s},
        {u"題の行には表を挿入しない"_s, u"# 題‸\n本文"_s, u"mdInsertTable"_s, SelfTest::nothing},
    });
}

void typing()
{
    // While a table is being typed as Markdown, a pipe moves on to the next cell instead of being
    // entered, and blanks around the text are dropped on writing back. A backslash before the pipe
    // keeps it as text, so a\|b stays one cell. Typing beyond the last column adds one, and Return
    // in an empty last row removes that row and leaves the table. In a table that was already in
    // the note, a pipe is an ordinary character and is stored escaped.
    SelfTest::keys({
        {u"記法で打っている間は文字のまま"_s, u"# 題\n| A | B |\n‸"_s, u"「|」 「-」 「|」 「-」 「|」 ←"_s, u"# 題\n| A | B |\n|-|-‸|"_s},
        {u"区切りの行の終わりで改行すると、最初の行に書ける"_s, u"# 題\n| A | B |\n‸"_s, u"「|-|-|」 改行 待つ 「x」 保存"_s, u"# 題\n\n| A   | B   |\n| --- | --- |\n| x   |     |（1,0）x‸"_s},
        {u"終わりまで記法で打った表は、打ったとおりの表になる"_s, u"# 題\n‸"_s,
         u"「| A | B |」 改行 「|-|-|」 改行 「|」 「 1 」 「|」 「 2 」 「|」 改行 「|」 「|」 「 a\\」 「|」 「b 」 「|」 「 」 改行 改行 「下」"_s,
         u"# 題\n\n| A   | B    |\n| --- | ---- |\n| 1   | 2    |\n|     | a\\|b |\n\n下‸"_s},
        {u"列より多く打ったセルも、表に残る"_s, u"# 題\n‸"_s, u"「| A |」 改行 「|-|」 改行 「|」 「 1 」 「|」 「 2 」 「|」 保存"_s,
         u"# 題\n\n| A   |     |\n| --- | --- |\n| 1   | 2   |（1,1） 2 ‸"_s},
        {u"行が無くても表になる"_s, u"# 題\n‸"_s, u"「| A |」 改行 「|-|」 改行 改行 「下」"_s, u"# 題\n\n| A   |\n| --- |\n\n下‸"_s},
        {u"ほかの表では、「|」は字のまま"_s, u"# 題\n\n| a |\n| - |\n| b |"_s, u"押す(1,0) 「|」 保存"_s, u"# 題\n\n| a   |\n| --- |\n| b\\| |（1,0）b|‸"_s},
        {u"打った表から出ると、幅をそろえる"_s, u"# 題\n‸"_s, u"「| A | B |」 改行 「|-|-|」 ↑ ↑ 待つ"_s, u"# 題‸\n| A   | B   |\n| --- | --- |\n|     |     |"_s},
    });
}

/// From one cell to others, which only the classic editor has.
void selecting()
{
    const QString start = above + u'‸' + table + below;
    // part must occur exactly once in the table, because replace changes every match and would
    // leave extra selection marks.
    const auto selected = [](const QString &part, const QString &marked) { return above + QString(table).replace(part, marked) + below; };
    // A selection across cells runs from the caret's first place to its last. From the end of B,
    // ⇧← three times goes before B, to the end of A and before A; ⇧→ then takes back one step and
    // leaves A out. Deleting empties the cells touched but keeps the separators, unless the whole
    // table is selected. Going down from A to C also covers B, so typing x gives Ax, empties B and
    // C, and keeps D. Bold gets its own pair of signs in each cell.
    SelfTest::keys({
        {u"⇧→ はセルの端を越えて、次のセルの文字を選ぶ"_s, start, u"押す(1,0) ⇧→ ⇧→"_s, selected(u"A | B"_s, u"A‸ | B‸"_s)},
        {u"⇧← も同じで、戻れる"_s, start, u"押す(1,1) ⇧← ⇧← ⇧← ⇧→"_s, selected(u"A | B"_s, u"A‸ | B‸"_s)},
        {u"⇧↓ は下の行のセルまで選ぶ"_s, start, u"押す(1,0) moveDownAndModifySelection"_s, selected(u"A | B |\n| C"_s, u"A‸ | B |\n| C‸"_s)},
        {u"セルをまたいで消すと、セルの中身だけ消える（表の形は残る）"_s, start, u"押す(1,1) ⇧← ⇧← ⇧← ⌫"_s, written({u"|      |      |"_s, u"| C    | D    |"_s}, u"（1,0）‸"_s)},
        {u"選んだセルの代わりに打つ字は、最初のセルに入る"_s, start, u"押す(1,0) moveDownAndModifySelection 「x」 ⇥"_s, written({u"| Ax   |      |"_s, u"|      | D    |"_s}, u"（1,1）‸"_s)},
        {u"セルの区切りだけは消えない"_s, start, u"押す(1,0) ⇧→ ⌫"_s, note + u"（1,0）A‸"_s},
        {u"全部のセルを選んで消すと、表が消える"_s, start, u"押す(0,0) ⇧← ⇧← moveLeft moveDownAndModifySelection moveDownAndModifySelection ⇧→ ⇧→ ⌫"_s, above + u'‸' + below},
        {u"表から下の本文まで選んで消す"_s, start, u"押す(2,0) ⇧→ ⇧→ ⇧→ ⇧→ ⇧→ ⇧→ ⌫"_s, above + u"| 項目 | 説明 |\n| ---- | ---- |\n| A    | B    |\n| C    |      |\n\nの本文\n（2,0）C‸"_s},
        {u"選んだセルの太字"_s, start, u"押す(1,1) ⇧← ⇧← ⇧← mdBold"_s, written({u"| **‸A** | **B‸** |"_s, u"| C     | D     |"_s}).replace(u"| 項目 | 説明 |\n| ---- | ---- |"_s, u"| 項目  | 説明  |\n| ----- | ----- |"_s)},
        {u"もう一度で、選んだ所だけ元に戻る"_s, start, u"押す(1,0) 「xy」 ← ⇧→ ⇧→ ⇧→ mdBold mdBold"_s, written({u"| Ax‸y  | B‸    |"_s, u"| C    | D    |"_s})},
        {u"消したセルは、取り消し1回で戻る"_s, start, u"押す(1,0) moveDownAndModifySelection ⌫ undo"_s, note + u"（1,0）A‸"_s},
        {u"リンクの命令は、セルの中にも書く"_s, start, u"押す(1,0) ⌘A mdLink 「x」 ⇥"_s,
         above + u"| 項目   | 説明 |\n| ------ | ---- |\n| [A](x) | B    |\n| C      | D    |"_s + below + u"（1,1）‸B‸"_s},
        {u"→ は選んだ終わりのセルに入る"_s, start, u"押す(1,0) ⇧→ ⇧→ →"_s, note + u"（1,1）B‸"_s},
    });
}

/// Whatever is pressed beside a table leaves it whole, or removes all of it.
void edges()
{
    const auto left = [](const QString &name, const QString &keys, const QString &expected) {
        return SelfTest::KeyRow{u"表の左端: "_s + name, above + u'‸' + table + below, keys, expected};
    };
    const auto right = [](const QString &name, const QString &keys, const QString &expected) {
        return SelfTest::KeyRow{u"表の右端: "_s + name, above + table + u'‸' + below, keys, expected};
    };
    // Removing the table also takes one of the line breaks around it, so that no extra blank line
    // stays. The other two results keep the table and lose a single break, below or above it.
    const QString gone = above + u"‸\n下の本文\n"_s, goneBelow = above + table + u"‸\n下の本文\n"_s, goneAbove = u"# 見本\n\n上の本文\n‸"_s + table + below;
    // A table needs a blank line between itself and body text, or the text could be read as one of
    // its rows. Text typed at the right edge therefore starts after two line breaks, and text
    // pasted at the left edge is followed by two. Deletions that would join a table to its
    // neighbours either move the caret, keep the break or do nothing. SelfTest::nothing marks keys
    // that must leave the note as it was.
    SelfTest::keys({
        right(u"⌫"_s, u"⌫"_s, gone), right(u"⌘⌫"_s, u"⌘⌫"_s, gone), right(u"⌥⌫"_s, u"⌥⌫"_s, gone),
        right(u"⌦ は下の空の行だけ消す"_s, u"⌦"_s, goneBelow), right(u"⌃K"_s, u"deleteToEndOfLine"_s, goneBelow), right(u"⌥⌦"_s, u"deleteWordForward"_s, goneBelow),
        right(u"Return"_s, u"改行"_s, above + table + u"\n‸"_s + below),
        right(u"字を打つと後ろの新しい行に入る"_s, u"「追」"_s, above + table + u"\n\n追‸"_s + below),
        right(u"貼り付け（2行）"_s, u"貼る「X\nY」"_s, above + table + u"\n\nX\nY‸"_s + below),
        right(u"前後の字を入れ替えない"_s, u"transpose"_s, SelfTest::nothing),
        right(u"見出し・箇条書き・引用・行の移動は何もしない"_s, u"mdHeading2 mdBulletList mdQuote mdMoveLineUp mdMoveLineDown mdCodeBlock"_s, SelfTest::nothing),
        right(u"⇧← は表を丸ごと選ぶ"_s, u"⇧←"_s, above + u'‸' + table + u'‸' + below),
        right(u"⇧→ は下の行の頭から選ぶ"_s, u"⇧→"_s, above + table + u"\n‸\n‸下の本文\n"_s),
        left(u"⌃K"_s, u"deleteToEndOfLine"_s, gone), left(u"⌥⌦"_s, u"deleteWordForward"_s, gone),
        left(u"⌫ は上の空の行だけ消す"_s, u"⌫"_s, goneAbove), left(u"⌘⌫"_s, u"⌘⌫"_s, goneAbove),
        left(u"Return は前に行を作る"_s, u"改行"_s, above + u"\n‸"_s + table + below),
        left(u"貼り付け（2行）は前の行に入る"_s, u"貼る「X\nY」"_s, above + u"X\nY‸\n\n"_s + table + below),
        left(u"見出し・箇条書き・行の移動は何もしない"_s, u"mdHeading2 mdBulletList mdMoveLineUp mdMoveLineDown"_s, SelfTest::nothing),
        {u"表の手前までを選んで消しても、表の前の改行は残る"_s, u"# 見本\n\n上の‸本文\n\n‸"_s + table + below, u"⌫"_s, u"# 見本\n\n上の‸\n"_s + table + below},
        {u"同じ選択で字を打つと、表の前の行に入る"_s, u"# 見本\n\n上の‸本文\n\n‸"_s + table + below, u"「Z」"_s, u"# 見本\n\n上のZ‸\n"_s + table + below},
        {u"字のある行のすぐ下の表とはつながらない"_s, u"# 題\n上‸\n"_s + table + u"\n下"_s, u"⌦"_s, u"# 題\n上\n‸"_s + table + u"\n下"_s},
        {u"表のすぐ下の行の頭で ⌫ は表の右端へ移る"_s, u"# 題\n上\n"_s + table + u"\n‸下"_s, u"⌫"_s, u"# 題\n上\n"_s + table + u"‸\n下"_s},
        {u"メモの最後の表の右端で ⇧→ はどこへも行かない"_s, u"# 題\n\n"_s + table + u'‸', u"⇧→ moveDownAndModifySelection"_s, SelfTest::nothing},
        {u"表の下の空の行は、下の字が表の行にならないように残る"_s, u"# 題\n\n| a |\n|---|\n| 1 |\n‸\n下"_s, u"⌦"_s, SelfTest::nothing},
        {u"字に挟まれた表を消しても、上下の字はつながらない"_s, u"# 題\n上\n"_s + table + u"‸\n下"_s, u"⌫"_s, u"# 題\n上\n‸\n下"_s},
        {u"表のすぐ下の空の行に打つ字は、表から離れる"_s, u"# 題\n"_s + table + u"\n‸"_s, u"「下」"_s, u"# 題\n"_s + table + u"\n\n下‸"_s},
        {u"すぐ上の空の行でも同じ"_s, u"# 題\n‸\n"_s + table, u"変換「上」"_s, u"# 題\n上‸\n\n"_s + table},
        {u"消した表は取り消しで戻る"_s, above + table + u'‸' + below, u"⌫ undo"_s, above + table + u'‸' + below},
    });
}

/// Each button beside the table that is seen, where it stands from the open cell.
QString buttons(EditorProbe &probe)
{
    QStringList seen;
    const QRect cell = probe.input().geometry();
    // Looking at direct children leaves out buttons nested in other widgets. The order of the
    // children is also the order of the names in the result, so it counts in the comparison.
    for (const QAbstractButton *button : probe.view().findChildren<QAbstractButton *>(Qt::FindDirectChildrenOnly)) {
        const QRect place = button->geometry();
        // A button that is even partly outside the view counts as unseen, so a narrow window that
        // cuts one off makes the check fail.
        if (button->isHidden() || !probe.view().rect().contains(place))
            continue;
        // Sides are tested in the order left, above, right, so a button both left of the cell and
        // above it is reported as left. One that overlaps the cell's rows and columns, or lies
        // below it, falls through to 中, which no check expects.
        const QString side = place.right() < cell.left() ? u"左"_s : place.bottom() < cell.top() ? u"上"_s : place.left() > cell.right() ? u"右"_s : u"中"_s;
        seen.append(side + u':' + button->accessibleName());
    }
    return seen.join(u' ');
}

/// What the mouse's pointer looks like over each button, and then over the text below the table.
QList<Qt::CursorShape> pointers(EditorProbe &probe)
{
    QList<Qt::CursorShape> shapes;
    for (const QAbstractButton *button : probe.view().findChildren<QAbstractButton *>(Qt::FindDirectChildrenOnly)) {
        // The widget found at the button's centre is asked for its cursor, not the button itself,
        // so something lying on top of the button would show up here.
        if (!button->isHidden())
            shapes.append(SelfTest::found(probe.view().childAt(button->geometry().center()), button->accessibleName()).cursor().shape());
    }
    return shapes << probe.pointerOver(probe.text().indexOf(u"下の本文"_s));
}

void handles()
{
    EditorProbe probe(note, {});
    const bool isNext = TestedEditor::isNext();
    // The same checks run in a wide and a narrow view, since the buttons must fit beside the table
    // in both. One probe serves both rounds, so each has to end with the cell closed.
    for (const int width : {760, 272}) {
        probe.editor().editorScrollView()->resize(width, 520);
        // The resize must be laid out before the click, as the cell's position depends on the
        // width.
        QCoreApplication::processEvents();
        // The two editors place their buttons differently: one shows a row button on the left and
        // a column button above, the other a single button on the right. The cell clicked and the
        // expected names follow from that.
        probe.clickCell(isNext ? u"0,0"_s : u"1,1"_s);
        SelfTest::same(u"セルに入ると、行と列を操作するボタンが表の外に出る: 幅 %1"_s.arg(width), buttons(probe),
                       isNext ? u"左:行の操作 上:列の操作"_s : u"右:表の行と列の操作"_s);
        SelfTest::same(u"操作のボタンの上では、ポインタが矢印になる（本文の上では文字用のまま）: 幅 %1"_s.arg(width), [&probe] { return pointers(probe); },
                       isNext ? QList{Qt::ArrowCursor, Qt::ArrowCursor, Qt::IBeamCursor} : QList{Qt::ArrowCursor, Qt::IBeamCursor});
        probe.perform(u"cancelOperation"_s);
        // Pending events are handled first, so buttons whose hiding is delayed are gone before
        // they are looked for.
        QCoreApplication::processEvents();
        SelfTest::same(u"表から出ると、操作のボタンは消える: 幅 %1"_s.arg(width), buttons(probe), QString());
    }
}

} // namespace

void Sections::tablesInPlace()
{
    handles();
    walking();
    writing();
    shaping();
    typing();
    edges();
    if (!TestedEditor::isNext())
        selecting();
}
