/*
 * Checks what keys and commands do next to code blocks, tables, rules and list items, where a
 * careless edit would turn one block into another. Each row holds a name, the text before, the
 * keys and the text after. One ‸ is the caret, and a pair encloses the selection. The three tables
 * are independent of each other.
 */
#include "diagnostics/KeyChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

namespace {

// It has no line break at either end, so each row decides what touches the fences.
const QString code = u"```sh\nls\n```"_s;

/// What is begun at a block's edge stands on a line of its own.
void atEdges()
{
    // The caret touches the fence in both: right behind the closing one, or right before the
    // opening one. Text put there without a line break would spoil the fence.
    const QString below = u"# 題\n"_s + code + u"‸\n次"_s, above = u"# 題\n‸"_s + code + u"\n次"_s;
    // Rows that select an empty line include its line break, which ends right at the next block.
    // Typing x must keep that break: otherwise the text would read x```sh, and the code would lose
    // its opening. The rows with cut and paste end where they began, although the cut alone takes
    // away part of a fence. Where a cut would leave half an opening fence behind, it changes
    // nothing.
    SelfTest::keys({
        {u"コードの下で引用"_s, below, u"mdQuote"_s, u"# 題\n"_s + code + u"\n> ‸\n次"_s},
        {u"コードの下でコールアウト"_s, below, u"mdCalloutNote"_s, u"# 題\n"_s + code + u"\n> [!NOTE]\n> ‸\n次"_s},
        {u"コードの下でメモへのリンク"_s, below, u"mdWikiLink"_s, u"# 題\n"_s + code + u"\n[[‸]]\n次"_s},
        {u"コードの下で脚注"_s, below, u"mdInsertFootnote"_s, u"# 題\n"_s + code + u"\n[^1]\n次\n\n[^1]: ‸"_s},
        {u"コードの上で見出し"_s, above, u"mdHeading2"_s, u"# 題\n## ‸\n"_s + code + u"\n次"_s},
        {u"コードの上で箇条書き"_s, above, u"mdBulletList"_s, u"# 題\n- ‸\n"_s + code + u"\n次"_s},
        {u"コードの上で引用"_s, above, u"mdQuote"_s, u"# 題\n> ‸\n"_s + code + u"\n次"_s},
        {u"区切り線の上の空の行を選んで打つ"_s, u"# 題\n‸\n‸---\n次"_s, u"「x」"_s, u"# 題\nx‸\n---\n次"_s},
        {u"コードの上の空の行を選んで打つ"_s, u"# 題\n‸\n‸"_s + code, u"「x」"_s, u"# 題\nx‸\n"_s + code},
        {u"コードの上の空の行を選んで変換する"_s, u"# 題\n‸\n‸"_s + code, u"変換「かな」"_s, u"# 題\nかな‸\n"_s + code},
        {u"コードの上の空の行を選んで貼る"_s, u"# 題\n‸\n‸"_s + code, u"貼る「x」"_s, u"# 題\nx‸\n"_s + code},
        {u"貼ったコードに終わりがなくても、下の字は字のまま"_s, u"# 題\n‸\n次"_s, u"貼る「```\na」"_s, u"# 題\n```\na\n```‸\n次"_s},
        {u"開き囲みの途中まで切って貼ると元に戻る"_s, u"# 題\na:\n‸\n```go-html-‸template\nx\n```"_s, u"cut paste"_s, u"# 題\na:\n\n```go-html-‸template\nx\n```"_s},
        {u"コードの途中から次のコードの途中まで切って貼ると元に戻る"_s, u"# 題\n- a\n\n  ```c\n  (‸1\n  ```\n\n- b\n\n  ```c\n  (2‸) 3\n  ```\n"_s, u"cut paste"_s, u"# 題\n- a\n\n  ```c\n  (1\n  ```\n\n- b\n\n  ```c\n  (2‸) 3\n  ```\n"_s},
        {u"開き囲みの途中まで切る"_s, u"# 題\na:\n‸\n```go-html-‸template\nx\n```"_s, u"cut"_s, SelfTest::nothing},
        {u"コードの途中から下の引用の頭までを消しても、引用のまま"_s, u"# 題\n```\na\n‸b\n```\n> ‸c"_s, u"⌫"_s, u"# 題\n```\na\n‸\n```\n> c"_s},
        {u"コードの上の項目を行ごと消す"_s, u"# 題\n- a\n‸- b\n‸"_s + code, u"⌫"_s, u"# 題\n- a\n‸"_s + code},
    });
}

/// Lines get other markers, and blocks among them stay what they are.
void amongLines()
{
    // List markers skip code lines, since a marker in front of a fence or inside the code would
    // change what it is; a quote takes in a wholly selected block, fences included. In a list item
    // the indent belongs to the structure: x typed before the two spaces of "  ls" lands behind
    // them, as "  xls". Text below a table keeps an empty line above it, because directly below it
    // would be read as another row.
    SelfTest::keys({
        {u"選んだ行を箇条書きにしても、間のコードはそのまま"_s, u"# 題\n‸a\n"_s + code + u"\nb‸"_s, u"mdBulletList"_s, u"# 題\n‸- a\n"_s + code + u"\n- b‸"_s},
        {u"選んだ行を箇条書きにしても、半分だけ選んだコードはそのまま"_s, u"# 題\n‸a\n```\nx\ny‸\n```"_s, u"mdBulletList"_s, u"# 題\n‸- a\n```\nx\ny‸\n```"_s},
        {u"引用は、選んだコードを丸ごと入れる"_s, u"# 題\n‸a\n"_s + code + u"‸\nb"_s, u"mdQuote"_s, u"# 題\n‸> a\n> ```sh\n> ls\n> ```‸\nb"_s},
        {u"コードの中で見出しにはならない"_s, u"# 題\n```\nl‸s\n```"_s, u"mdHeading2"_s, SelfTest::nothing},
        {u"項目のコードの行の頭で打っても、コードのまま"_s, u"# 題\n- a\n  ```\n‸  ls\n  ```"_s, u"「x」"_s, u"# 題\n- a\n  ```\n  x‸ls\n  ```"_s},
        {u"項目のコードの字の頭で ⌫ は、字下げを残す"_s, u"# 題\n- a\n  ```\n  ‸ls\n  ```"_s, u"⌫"_s, SelfTest::nothing},
        {u"文の行は、コードの中へ動かない"_s, u"# 題\n"_s + code + u"\nb‸"_s, u"mdMoveLineUp"_s, SelfTest::nothing},
        {u"表の下の字は、表のすぐ下へ動かない"_s, u"# 題\n| a |\n| --- |\n| b |\n\n下‸"_s, u"mdMoveLineUp"_s, SelfTest::nothing},
        {u"表の下の字の頭で ⌫ は、空の行を残して表へ移る"_s, u"# 題\n| a |\n| --- |\n| b |\n\n‸下"_s, u"⌫"_s, u"# 題\n| a |\n| --- |\n| b |‸\n\n下"_s},
        {u"表の下の空の行でも同じ"_s, u"# 題\n| a |\n| --- |\n| b |\n‸\n下"_s, u"⌫"_s, u"# 題\n| a |\n| --- |\n| b |‸\n\n下"_s},
        {u"表の右端で脚注"_s, u"# 題\n| a |\n| --- |\n| b |‸\n\n下"_s, u"mdInsertFootnote"_s, u"# 題\n| a |\n| --- |\n| b |\n\n[^1]\n\n下\n\n[^1]: ‸"_s},
        {u"⇥ のあと ⇧⇥ で元に戻る（下の項目はそのまま）"_s, u"# 題\n- p\n    - a‸\n      - b"_s, u"⇥ ⇧⇥"_s, u"# 題\n- p\n    - a‸\n      - b"_s},
        {u"行を上げてから下げると元に戻る"_s, u"# 題\na\n\nb‸"_s, u"mdMoveLineUp mdMoveLineDown"_s, u"# 題\na\n\nb‸"_s},
    });
}

void aboutTitles()
{
    // The last row types into cell (0,0) and leaves it with ⇥. The table is then padded to the
    // three characters of its --- row, and （1,0） names the cell whose content is now selected. A
    // body row with a lone - has to stay a row and not be taken for a second delimiter.
    SelfTest::keys({
        {u"項目で段落の頭まで選んでも、記号は選ばない"_s, u"# 題\n- りんご‸"_s, u"moveParagraphBackwardAndModifySelection"_s, u"# 題\n- ‸りんご‸"_s},
        {u"新しいメモの題で語を消す"_s, u"# hello world‸"_s, u"⌥⌫"_s, u"# hello ‸"_s},
        {u"項目の頭で ⇧Return のあと ⌫"_s, u"# 題\n- a\n- ‸b"_s, u"insertLineBreak ⌫"_s, u"# 題\n- a\n- ‸b"_s},
        {u"「-」だけの行も表の行"_s, u"# 題\n\n| a |\n| --- |\n| - |\n| b |\n‸"_s, u"押す(0,0) 「x」 ⇥"_s, u"# 題\n\n| ax  |\n| --- |\n| -   |\n| b   |\n（1,0）‸-‸"_s},
    });
}

} // namespace

void Sections::besideBlocks()
{
    atEdges();
    amongLines();
    aboutTitles();
}
