/*
 * Plays keystrokes into small notes and compares the resulting Markdown, caret included, with the
 * expected one. The tables go to SelfTest::keys; a row holds a name, a starting note, steps parted
 * by spaces, the expected note and sometimes a reveal mode. One ‸ is the caret and two enclose a
 * selection, while 「…」 types its content in one step and 変換「…」 is text still being composed.
 * composing() and the entry point use an EditorProbe directly, because line positions, change
 * notices and waiting formats can't be read from the note's text.
 */
#include "diagnostics/EditorProbe.h"
#include "diagnostics/KeyChecks.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "ui/text/TextSurface.h"

using namespace Qt::StringLiterals;

namespace {

using Mode = SyntaxReveal::Mode;

// Enter carries the list marker on, and Enter on an empty item gives it up. After りんご, the steps
// 改行 「みかん」 改行 改行 open a third item and then strip its "- ", leaving a bare line.
void lists()
{
    const QString apple = u"# 題\n- りんご‸"_s;
    // Undo goes by paragraph, not by letter: after 「a」 「b」 改行 「c」 「d」, one undo takes back c, d
    // and the line break, leaving "ab". Selecting to the line's beginning stops behind the marker,
    // so replacing that selection keeps "- " or "## ".
    SelfTest::keys({
        {u"リストの行末で改行すると、次の行も箇条書きになる"_s, apple, u"改行"_s, u"# 題\n- りんご\n- ‸"_s},
        {u"リストの行で Tab を押すと、1段下がる"_s, apple, u"改行 「みかん」 ⇥"_s, u"# 題\n- りんご\n\t- みかん‸"_s},
        {u"⇧Tab で元の段に戻る"_s, apple, u"改行 「みかん」 ⇥ ⇧⇥"_s, u"# 題\n- りんご\n- みかん‸"_s},
        {u"空の項目で改行すると、箇条書きをやめる"_s, apple, u"改行 「みかん」 改行 改行"_s, u"# 題\n- りんご\n- みかん\n‸"_s},
        {u"取り消すと、改行の前に戻る"_s, apple, u"改行 undo"_s, apple},
        {u"やり直すと、改行した状態に戻る"_s, apple, u"改行 undo redo"_s, u"# 題\n- りんご\n- ‸"_s},
        {u"番号付きリストの途中で改行すると、後ろの番号を送る"_s, u"# 題\n1. 一\n‸2. 二"_s, u"改行"_s, u"# 題\n1. 一\n2. \n3. ‸二"_s},
        {u"取り消しは、打った段落ごと"_s, u"# 題\n‸"_s, u"「a」 「b」 改行 「c」 「d」 undo"_s, u"# 題\nab‸"_s},
        {u"行の頭まで選んで打っても、項目のまま"_s, apple, u"moveToBeginningOfLineAndModifySelection 「柿」"_s, u"# 題\n- 柿‸"_s},
        {u"行の頭まで選んで打っても、見出しのまま"_s, u"# 題\n## 節‸"_s, u"moveToBeginningOfLineAndModifySelection 「章」"_s, u"# 題\n## 章‸"_s},
        {u"本文の行の Tab は字になる"_s, u"# 題\n本‸文"_s, u"⇥"_s, u"# 題\n本\t‸文"_s},
    });
}

// With nothing selected, a format command leaves the note alone and waits for the next text.
// mdItalic 「ね」 writes *ね* with the caret before the closing mark, so a following え joins in.
// Repeating the command or moving the caret drops the waiting format, and code displaces waiting
// bold.
void formats()
{
    // ⟦ and ⟧ in an expected note enclose what is folded, starting on the line below the heading.
    // Spaces inside 「 」 are typed too: 「 a 」 in bold italic becomes " ***a*** ", since emphasis
    // marks must touch the letters.
    SelfTest::keys({
        {u"選んで ⌘B → 太字の記号で囲む"_s, u"# 題\nこれは‸本文‸です"_s, u"mdBold"_s, u"# 題\nこれは**‸本文‸**です"_s},
        {u"太字を選んでもう一度 ⌘B → 外す"_s, u"# 題\nこれは**‸本文‸**です"_s, u"mdBold"_s, u"# 題\nこれは‸本文‸です"_s},
        {u"何も選ばずに押したときは、本文に何も入れない"_s, u"# 題\nこれは本文です‸"_s, u"mdItalic"_s, SelfTest::nothing},
        {u"そのあと打った字が斜体になる"_s, u"# 題\nこれは本文です‸"_s, u"mdItalic 「ね」"_s, u"# 題\nこれは本文です*ね‸*"_s},
        {u"続けて打った字も斜体になる"_s, u"# 題\n本文‸"_s, u"mdItalic 「ね」 「え」"_s, u"# 題\n本文*ねえ‸*"_s},
        {u"変換した字も斜体になる"_s, u"# 題\n本文‸"_s, u"mdItalic 変換「ね」 変換「ねこ」 「猫」"_s, u"# 題\n本文*猫‸*"_s},
        {u"太字と斜体を重ねる。前後の空白は外に出す"_s, u"# 題\n本文‸"_s, u"mdBold mdItalic 「 a 」"_s, u"# 題\n本文 ***a*** ‸"_s},
        {u"2回押すと、何も残らない"_s, u"# 題\n本文‸"_s, u"mdBold mdBold 「a」"_s, u"# 題\n本文a‸"_s},
        {u"コードは、ほかの書式と重ならない"_s, u"# 題\n本文‸"_s, u"mdBold mdInlineCode 「a」"_s, u"# 題\n本文`a‸`"_s},
        {u"カーソルを動かすと、待っている書式は消える"_s, u"# 題\n本文‸"_s, u"mdBold ← → 「a」"_s, u"# 題\n本文a‸"_s},
        {u"⌘2 → その行が見出し2になる"_s, u"# 題\nこ‸れは本文です"_s, u"mdHeading2"_s, u"# 題\n## こ‸れは本文です"_s},
        {u"タスクにする → 「- [ ] 」が付く"_s, u"# 題\n## こ‸れは本文です"_s, u"mdBodyText mdTaskList"_s, u"# 題\n- [ ] こ‸れは本文です"_s},
        {u"チェックを切り替える"_s, u"# 題\n- [ ] こ‸れは本文です"_s, u"mdToggleTaskCheck"_s, u"# 題\n- [x] こ‸れは本文です"_s},
        {u"選んで ⌘I → 斜体の記号で囲む"_s, u"# 題\nこれは ‸italic‸ と日本語です"_s, u"mdItalic"_s, u"# 題\nこれは *‸italic‸* と日本語です"_s},
        {u"斜体を選んでもう一度 ⌘I → 外す"_s, u"# 題\nこれは *‸italic‸* と日本語です"_s, u"mdItalic"_s, u"# 題\nこれは ‸italic‸ と日本語です"_s},
        {u"たたんだ見出しの段を変えても、たたんだまま"_s, u"# 題\n## A‸\n中\n## B"_s, u"たたむ(## A) mdHeading3"_s, u"# 題\n### A‸\n⟦中\n⟧## B"_s},
        {u"たたんだ見出しの中へは、行を動かさない"_s, u"# 題\n## A\n中\n## B‸"_s, u"たたむ(## A) mdMoveLineUp"_s, u"# 題\n## A\n⟦中\n⟧## B‸"_s},
        {u"折りたたみ保護: たたんだ見出しで行入れ替えしても中身と分離しない"_s, u"# 題\n前の行\n## ‸節\n中身\n後ろの行\n"_s,
         u"たたむ(## 節) mdMoveLineUp mdMoveLineDown"_s, u"# 題\n前の行\n## ‸節\n⟦中身\n後ろの行\n⟧"_s},
    });
}

void markers()
{
    // 変換「」 cancels a composition. Over selected bold this leaves 本です without stray marks, and one
    // undo brings back the letter, its marks and the selection. The space after ">" comes with the
    // first letter, but one typed by hand is not doubled.
    SelfTest::keys({
        {u"「>」の直後に打つと、間に空白が入る"_s, u"# 題\n>‸"_s, u"「a」"_s, u"# 題\n> a‸"_s},
        {u"「>」の直後に変換した字でも、間に空白が入る"_s, u"# 題\n>‸"_s, u"変換「か」 「可」"_s, u"# 題\n> 可‸"_s},
        {u"太字を選んで変換をやめると、記号も残らない"_s, u"# 題\n本**‸文‸**です"_s, u"変換「か」 変換「」"_s, u"# 題\n本‸です"_s},
        {u"変換をやめて取り消すと、選んでいた字が戻る"_s, u"# 題\n本**‸文‸**です"_s, u"変換「か」 変換「」 undo"_s, u"# 題\n本**‸文‸**です"_s},
        {u"早く打ちすぎた終わりの記号は、⌫ で取り消せる"_s, u"# 題\n本文 ‸"_s, u"「*」 「*」 「a」 「*」 「*」 ⌫ ⌫ 「b」 「*」 「*」 ⌫ 「*」"_s, u"# 題\n本文 **ab**‸"_s},
        {u"「>」の直後の空白は、そのまま"_s, u"# 題\n>‸"_s, u"「 」 「a」"_s, u"# 題\n> a‸"_s},
        {u"コールアウト・引用: 空行「>」の直後に文字を打つと自動で空白が入り分裂しない"_s, u"# 題\n> [!NOTE] 見出し\n>‸\n> 本文\n"_s, u"「あ」"_s,
         u"# 題\n> [!NOTE] 見出し\n> あ‸\n> 本文\n"_s},
        {u"コールアウト・引用: 行末で ⌦ しても次行の「> 」が行中に混入しない"_s, u"# 題\n> [!NOTE] 見出し‸\n> あ\n> 本文\n"_s, u"⌦"_s,
         u"# 題\n> [!NOTE] 見出し‸あ\n> 本文\n"_s},
        {u"題の頭に貼った見出しは、記号を重ねない"_s, u"# ‸題"_s, u"貼る「# 新しい」"_s, u"# 新しい‸題"_s},
    });
}

void halfSelectedMarkup()
{
    // The selection starts inside the bold and ends in plain text, so it takes in the closing
    // marks but not the opening ones.
    const QString intoBold = u"# 題\n**あい‸う** え‸お"_s;
    // Text typed over such a selection takes the style found at its start: x gives **あいx**お. A
    // pasted line break ends the bold before the paste instead. Between two bold stretches the
    // remains merge, as in **あお**.
    SelfTest::keys({
        {u"太字の途中から後ろまで消しても、記号は片方だけ残らない"_s, intoBold, u"⌫"_s, u"# 題\n**あい‸**お"_s},
        {u"その上に打った字は太字になる"_s, intoBold, u"「x」"_s, u"# 題\n**あいx‸**お"_s},
        {u"その上に変換した字も太字になる"_s, intoBold, u"変換「か」 「可」"_s, u"# 題\n**あい可‸**お"_s},
        {u"その上に行を貼ると、太字は手前で終わる"_s, intoBold, u"貼る「x\ny」"_s, u"# 題\n**あい**x\ny‸お"_s},
        {u"残る空白は太字の外に出す"_s, u"# 題\n**ab ‸cd** e‸f"_s, u"⌦"_s, u"# 題\n**ab** ‸f"_s},
        {u"手前から太字の途中まで消しても、残りは太字のまま"_s, u"# 題\nあ‸い **う‸え** お"_s, u"⌫"_s, u"# 題\nあ‸**え** お"_s},
        {u"太字から太字まで消すと、残りは1つの太字になる"_s, u"# 題\n**あ‸い** う **え‸お** か"_s, u"⌫"_s, u"# 題\n**あ‸お** か"_s},
        {u"太字のすぐ後ろを打ち直しても、太字にはならない"_s, u"# 題\n**あい‸** う‸え"_s, u"「x」"_s, u"# 題\n**あい**x‸え"_s},
        {u"行をまたいで消しても同じ"_s, u"# 題\n**あい‸う**\n中\n*え‸お*"_s, u"⌫"_s, u"# 題\n**あい‸***お*"_s},
        {u"単語ごとに消しても、記号は残らない"_s, u"# 題\none *two* ‸"_s, u"deleteWordBackward"_s, u"# 題\none ‸"_s},
    });
}

void blockEdges()
{
    // Markers are typed sign by sign where they must be recognised while incomplete: after "- [x]
    // a" and 改行, the signs of a second "- [x]" must replace the continued marker, not follow it.
    // Leaving a list puts one empty line before the next text, because Markdown would otherwise
    // read that text as part of the item. Backspace at the head of code with content does nothing;
    // in empty code it removes both fences.
    SelfTest::keys({
        {u"打っている行は、線や画像のようになっても字のまま"_s, u"# 題\n‸"_s, u"「*」 「*」 「*」 「a***」"_s, u"# 題\n***a***‸"_s},
        {u"続いた項目に記号を打ち直しても、重ならない"_s, u"# 題\n‸"_s, u"「- [x] a」 改行 「-」 「 」 「[」 「x」 「]」 「 b」 改行 改行 「1. c」 改行 「2.」 「 」 「d」"_s,
         u"# 題\n- [x] a\n- [x] b\n\n1. c\n2. d‸"_s},
        {u"箇条書きや引用をやめて打つ字は、空の行の下に入る"_s, u"# 題\n‸"_s, u"「- a」 改行 改行 「b」 改行 「> c」 改行 改行 変換「か」 「可」 改行 「* d」 改行 改行 貼る「e」"_s,
         u"# 題\n- a\n\nb\n> c\n\n可\n* d\n\ne‸"_s},
        {u"変換をやめて打ち直しても同じ"_s, u"# 題\n- a‸"_s, u"改行 改行 変換「か」 変換「」 「b」"_s, u"# 題\n- a\n\nb‸"_s},
        {u"やめたあとでもう一度改行しても、空の行は1つ"_s, u"# 題\n- a‸"_s, u"改行 改行 改行 「b」"_s, u"# 題\n- a\n\nb‸"_s},
        {u"字下げしてから打ち直しても同じ。空白で下げても"_s, u"# 題\n‸"_s, u"「- a」 改行 ⇥ 「-」 「 」 「b」 改行 ⇧⇥ 「-」 「 」 「c」 改行 「    」 「-」 「 」 「d」"_s,
         u"# 題\n- a\n\t- b\n- c\n    - d‸"_s},
        {u"続いた引用に記号を打ち直しても、深くならない"_s, u"# 題\n‸"_s, u"「> a」 改行 「>」 「 」 「b」 改行 「>」 「 」 「>」 「 」 「c」 改行 「>」 「 」 「>」 「 」 「d」"_s,
         u"# 題\n> a\n> b\n> > c\n> > d‸"_s},
        {u"空白で下げた項目のあと、空白なしで打つ項目は元の段に戻る"_s, u"# 題\n‸"_s,
         u"「- a」 改行 「 」 「 」 「-」 「 」 「b」 改行 「-」 「 」 「c」 改行 「   」 「1.」 「 」 「d」 改行 「2.」 「 」 「e」"_s, u"# 題\n- a\n  - b\n- c\n   1. d\n2. e‸"_s},
        {u"字下げして打つ字は、上の項目の続きで、新しい項目ではない"_s, u"# 題\n‸"_s,
         u"「- a」 改行 「 」 「 」 「b」 改行 「1. c」 改行 「   」 変換「か」 「可」 改行 「- d」 改行 「  」 「2」 「 」 「e」"_s, u"# 題\n- a\n  b\n1. c\n   可\n- d\n  2 e‸"_s},
        {u"引用の中で「>」だけの行を打てば、段落が分かれる"_s, u"# 題\n‸"_s, u"「> a」 改行 「>」 改行 「>」 「 」 「b」"_s, u"# 題\n> a\n>\n> b‸"_s},
        {u"「* * *」は線で、項目ではない"_s, u"# 題\n* * *‸"_s, u"改行 「a」"_s, u"# 題\n* * *\na‸"_s},
        {u"ファイルのリンクに続けて打てる"_s, u"# 題\n[a](b.pdf‸"_s, u"「)」 「 c」"_s, u"# 題\n[a](b.pdf) c‸"_s},
        {u"行を出れば線になり、その後ろの字は次の行に入る"_s, u"# 題\n‸\n"_s, u"「---」 ↓ ↑ → 「a」"_s, u"# 題\n---\na‸\n"_s},
        {u"コードのすぐ上の行末で ⌦（中へ入る）"_s, u"# 題\n本文‸\n```\na\n```"_s, u"⌦"_s, u"# 題\n本文\n```\n‸a\n```"_s},
        {u"貼ったコードに続けて打つ字は、次の行に入る"_s, u"# 題\n‸\n下"_s, u"貼る「```\na\n```」 「b」"_s, u"# 題\n```\na\n```\nb‸\n下"_s},
        {u"続けて箇条書きや見出しにしても、コードは壊れない"_s, u"# 題\n```\na\n```‸"_s, u"mdBulletList 「b」 ↑ moveToEndOfLine mdHeading2 「c」"_s, u"# 題\n```\na\n```\n## c‸\n- b"_s},
        {u"続けて変換しても、貼っても同じ"_s, u"# 題\n```\na\n```‸\n下"_s, u"変換「か」 「可」 ↑ moveToEndOfLine 貼る「```\nb\n```」"_s,
         u"# 題\n```\na\n```\n```\nb\n```‸\n可\n下"_s},
        {u"項目の中のコードのすぐ上にも、引用の中でも、打った字はそのまま上に入る"_s, u"# 題\n- 項\n\n  ‸```\n  a\n  ```\n\n> 文\n> ```\n> a\n> ```"_s, u"「b」 ↓ ↓ ↓ ↓ ↓ moveToEndOfLine → 「c」"_s,
         u"# 題\n- 項\n\n  b\n  ```\n  a\n  ```\n\n> 文\n> c‸\n> ```\n> a\n> ```"_s},
        {u"コードの1行目の頭で ⌫（枠を壊さない）"_s, u"# 題\n```\n‸a\n```"_s, u"⌫"_s, SelfTest::nothing},
        {u"空のコードの中で ⌫（枠ごと消える）"_s, u"# 題\n```\n‸\n```\n次"_s, u"⌫"_s, u"# 題\n‸\n次"_s},
        {u"自分で閉じたコードに、余分な枠が残らない"_s, u"# 題\n‸\n次"_s, u"「```js」 改行 「a」 改行 「`」 「`」 「`」 改行 「b」"_s,
         u"# 題\n```js\na\n```\nb‸\n次"_s},
        {u"字下げしたまま閉じても、余分な枠が残らない"_s, u"# 題\n‸\n次"_s, u"「```js」 改行 「if a {」 改行 「  」 「b」 改行 「`」 「`」 「`」 改行 「c」"_s,
         u"# 題\n```js\nif a {\n  b\n```\nc‸\n次"_s},
        {u"引用の行末で ⌦（次の行の記号も消える）"_s, u"# 題\n> 一‸\n> 二"_s, u"⌦"_s, u"# 題\n> 一‸二"_s},
    });
}

/// A numbered list goes on counting when items come and go.
void numbers()
{
    // The selection covers item 2, its child and the marker of item 3. Cutting it must remove the
    // item whole and turn 3 and 4 into 2 and 3.
    const QString list = u"# 題\n1. 一\n2. ‸二\n\t1. 子\n3. ‸三\n4. 四"_s;
    const QString emptied = u"# 題\n1. 一\n2. ‸\n3. 三\n\n本文"_s;
    // Lists that don't count up by one, such as 3, 7, 12 or all "1.", keep their numbers, and so
    // do numbers in code. When 10 becomes 9 the marker loses a digit, yet the typed x must still
    // land right before 九.
    SelfTest::keys({
        {u"項目を切ると、後ろの番号を詰める"_s, list, u"cut"_s, u"# 題\n1. 一\n2. ‸三\n3. 四"_s},
        {u"1回取り消すと、元のまま"_s, list, u"cut undo"_s, list},
        {u"切った項目を下に貼ると、続きの番号になる"_s, list, u"cut moveToEndOfLine paste"_s, u"# 題\n1. 一\n2. 三\n3. 二\n\t1. 子‸\n4. 四"_s},
        {u"最後に貼っても同じ"_s, list, u"cut ↓ moveToEndOfLine paste"_s, u"# 題\n1. 一\n2. 三\n3. 四\n4. 二\n\t1. 子‸"_s},
        {u"最初の項目を消すと、1 から"_s, u"# 題\n1. ‸一\n2. ‸二\n3. 三"_s, u"⌫"_s, u"# 題\n1. ‸二\n2. 三"_s},
        {u"10 が 9 になっても、カーソルは字の頭"_s, u"# 題\n8. ‸八\n9. ‸九\n10. 十"_s, u"⌫ 「x」"_s, u"# 題\n8. x‸九\n9. 十"_s},
        {u"項目の頭から別の項目の途中まで消しても、行は崩れない"_s, u"# 題\n1. ‸一\n2. 二\n3. **三‸** 四\n4. 五"_s, u"⌫"_s, u"# 題\n1. ‸ 四\n2. 五"_s},
        {u"項目を丸ごと選んだ上に打っても同じ"_s, u"# 題\n1. 一\n2. ‸二\n‸3. 三\n4. 四"_s, u"「x」"_s, u"# 題\n1. 一\n2. x‸三\n3. 四"_s},
        {u"空にした項目を ⌫ で消しても詰める"_s, emptied, u"⌫ ⌫"_s, u"# 題\n1. 一‸\n2. 三\n\n本文"_s},
        {u"項目をまたいで選んだ上に打っても詰める"_s, u"# 題\n1. 一‸\n2. 二‸\n3. 三"_s, u"「x」"_s, u"# 題\n1. 一x‸\n2. 三"_s},
        {u"その上で変換しても詰める"_s, u"# 題\n1. 一‸\n2. 二‸\n3. 三"_s, u"変換「か」 変換「かん」 「可」"_s, u"# 題\n1. 一可‸\n2. 三"_s},
        {u"次の項目の頭まで選んで変換しても、番号は続く"_s, u"# 題\n1. 一\n2. ‸二\n3. ‸三\n4. 四"_s, u"変換「か」 変換「かん」 「可」"_s, u"# 題\n1. 一\n2. 可‸三\n3. 四"_s},
        {u"変換して1回取り消すと、元のまま"_s, list, u"変換「か」 「可」 undo"_s, list},
        {u"続いていない番号は、そのまま"_s, u"# 題\n3. ‸三\n7. ‸七\n12. 十二"_s, u"cut moveToEndOfDocument paste"_s, u"# 題\n7. 七\n12. 十二\n3. 三‸"_s},
        {u"全部「1.」のリストも、そのまま"_s, u"# 題\n1. ‸一\n1. ‸二\n1. 三"_s, u"cut moveToEndOfDocument paste"_s, u"# 題\n1. 二\n1. 三\n1. 一‸"_s},
        {u"コードの中の番号も、そのまま"_s, u"# 題\n```\n‸1. a\n‸2. b\n```"_s, u"⌫"_s, u"# 題\n```\n‸2. b\n```"_s},
    });
}

/// Lines keep their markers when they are cut, deleted, joined and pasted.
void wholeLines()
{
    // The first heading's marker lies outside the selection and the second's inside it. Cut and
    // paste must still deliver "## 甲" and leave "## 乙" behind.
    const QString sections = u"# 題\n## ‸甲\na\n## ‸乙\nb"_s;
    const QString items = u"# 題\n- ‸一\n- ‸二\n本文"_s;
    // Where a selection ends decides which marker survives: from "- 一" into "## 見出し" the heading's
    // stays, giving "## 出し", while deleting through the end of a list item leaves no marker.
    // Pasted blocks get lines of their own even in mid-line, but inside code they go in as plain
    // characters.
    SelfTest::keys({
        {u"見出しの字の頭から次の見出しの字の頭まで切って、下に貼る"_s, sections, u"cut ↓ moveToEndOfLine paste"_s, u"# 題\n## 乙\nb\n## 甲\na‸"_s},
        {u"「カーソルのある所だけ」でも同じ"_s, sections, u"cut ↓ moveToEndOfLine paste"_s, u"# 題\n## 乙\nb\n## 甲\na‸"_s, Mode::Editing},
        {u"たたんだ見出しごと消しても、次の見出しはたたまない"_s, u"# 題\n## ‸甲\na\n## 乙\nb"_s, u"たたむ(## 甲) moveDownAndModifySelection ⌫"_s,
         u"# 題\n## ‸乙\nb"_s},
        {u"項目を切って、次の項目の頭に貼る"_s, items, u"cut ↓ ↑ paste"_s, u"# 題\n- 一\n- ‸二\n本文"_s},
        {u"切って1回取り消すと、元のまま"_s, items, u"cut undo"_s, items},
        {u"項目の頭から次の見出しの途中まで消すと、見出しが残る"_s, u"# 題\n- ‸一\n## 見‸出し"_s, u"⌫"_s, u"# 題\n## ‸出し"_s},
        {u"見出しや本文からリストの終わりまで消すと、記号は残らない"_s, u"# 題\n## ‸甲\n1. 一\n2. 二‸\n3. 三"_s, u"⌫"_s, u"# 題\n‸\n1. 三"_s},
        {u"切って貼れば、元に戻る"_s, u"# 題\n‸出席者\n- 一\n- 二‸"_s, u"cut paste"_s, u"# 題\n出席者\n- 一\n- 二‸"_s},
        {u"その上に打っても同じ"_s, u"# 題\n- ‸一\n## 見‸出し"_s, u"「あ」 「い」"_s, u"# 題\n## あい‸出し"_s},
        {u"その上で変換しても同じ"_s, u"# 題\n- ‸一\n## 見‸出し"_s, u"変換「か」 「可」"_s, u"# 題\n## 可‸出し"_s},
        {u"項目の行末で ⌦（次の項目の記号は出てこない）"_s, u"# 題\n- 一‸\n- 二"_s, u"⌦"_s, u"# 題\n- 一‸二"_s},
        {u"行末で ⌥⌦（次の見出しの記号は出てこない）"_s, u"# 題\n本文‸\n## 節"_s, u"deleteWordForward"_s, u"# 題\n本文‸節"_s},
        {u"空の行で ⌦（次の項目は項目のまま）"_s, u"# 題\n‸\n- 二"_s, u"⌦"_s, u"# 題\n- ‸二"_s},
        {u"新しい項目に項目を貼る（記号を重ねない）"_s, u"# 題\n- ‸"_s, u"貼る「- x\n- y」"_s, u"# 題\n- x\n- y‸"_s},
        {u"引用の中に項目を貼る"_s, u"# 題\n> ‸"_s, u"貼る「- x」"_s, u"# 題\n> - x‸"_s},
        {u"行の途中に項目を貼る（行のまま入る）"_s, u"# 題\n本‸文"_s, u"貼る「- x\n- y\n」"_s, u"# 題\n本\n- x\n- y\n‸文"_s},
        {u"行の途中に表を貼る（表のまま入る）"_s, u"# 題\n本‸文"_s, u"貼る「| a |\n| - |」"_s, u"# 題\n本\n| a |\n| - |\n‸文"_s},
        {u"行の終わりにコードブロックを貼る"_s, u"# 題\n- 本‸\n文"_s, u"貼る「```\nx\n```\n」"_s, u"# 題\n- 本\n```\nx\n```‸\n文"_s},
        {u"コードの中では、貼った字のまま"_s, u"# 題\n```\na‸\n```"_s, u"貼る「- x\n- y」"_s, u"# 題\n```\na- x\n- y‸\n```"_s},
    });
}

// Text being composed shows in the view but must stay out of the saved text, send no change notice
// and move no line. Committing it counts as a single change.
void composing()
{
    EditorProbe probe(u"# 題\n本文"_s, {6, 0});
    // Lays out the whole note before reading the tops, so that lists taken before and during
    // composition are complete and comparable.
    const auto lineTops = [&probe] {
        QList<qreal> tops;
        probe.view().flow().ensureAll();
        probe.view().flow().visitFrames([&tops](TextRange, qreal top, qreal) { tops.append(top); });
        return tops;
    };
    const QList<qreal> before = lineTops();
    int moves = 0;
    for (const QString &step : {u"に"_s, u"にほ"_s, u"にほん"_s, u"にほんご"_s}) {
        probe.view().setMarkedText(step, {step.size(), 0});
        // Adds 1 for a step at which any line top differs, so a shift that later reverts is still
        // counted.
        moves += lineTops() != before;
    }
    using SelfTest::same;
    // This and the next two checks must run before type(), which settles the composition.
    same(u"変換中は、保存する本文に変換中の字を入れない"_s, probe.editor().committedMarkdownText(), u"# 題\n本文"_s);
    same(u"変換中は「変わった」と知らせない（保存を予約しない）"_s, probe.changes(), 0);
    same(u"変換中に行が上下しない"_s, moves, 0);
    probe.type(u"日本語"_s);
    same(u"変換を決めたら、本文に入り、知らせが届く"_s, probe.editor().committedMarkdownText(), u"# 題\n本文日本語"_s);
    same(u"変換の知らせは1回"_s, probe.changes(), 1);

    // Offset 9 is right behind the bare ">" on the third line. Composing there must not split the
    // quote, and cancelling must not leave a space behind.
    EditorProbe quote(u"# 題\n> 一\n>\n> 三\n下"_s, {9, 0});
    const auto tops = [&quote] { return quote.lineTops().values(); };
    const QList<qreal> whole = tops();
    quote.view().setMarkedText(u"か"_s, {1, 0});
    same(u"「>」だけの行で変換しても、引用は割れない"_s, tops(), whole);
    quote.view().setMarkedText({}, {});
    same(u"変換をやめれば、空白も残らない"_s, quote.text(), u"# 題\n> 一\n>\n> 三\n下"_s);
}

} // namespace

void Sections::typingInNotes()
{
    lists();
    formats();
    // The caret stands before 本 with nothing selected, so mdBold leaves the text unchanged and the
    // waiting bold can be seen only in formatState().
    EditorProbe probe(u"# 題\n本文"_s, {4, 0});
    probe.perform(u"mdBold"_s);
    SelfTest::report(u"何も選ばずに太字を押すと、書式バーに「太字」が付いた状態として伝わる"_s, probe.editor().formatState().styles.has(InlineSpan::Kind::Bold), probe.text());
    markers();
    halfSelectedMarkup();
    blockEdges();
    numbers();
    wholeLines();
    composing();
}
