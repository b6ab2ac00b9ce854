/*
 * Checks that Markdown marks stay paired and meaningful when the visible text around them is
 * deleted, split, copied, dragged or restyled. The groups hand tables to SelfTest::keys, which go
 * from a starting note through space-separated steps to an expected note. One ‸ stands for the
 * caret and two for the ends of a selection. Rows that name Mode::Editing or Mode::Always cover
 * the cases where marks are shown and can be edited as characters; several of them expect a
 * different result from the same keys with hidden marks.
 */
#include "diagnostics/KeyChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

namespace {

using Mode = SyntaxReveal::Mode;

// Deleting by words counts the words a reader sees, not the signs of the markup. A link loses a
// word of its text but keeps its destination, and a link with nothing left in it goes as a whole.
void words()
{
    // In the first row ⌥⌫ takes "site" and the space behind the link; the space before "site" then
    // moves out of the brackets, giving "[our](…) today". With Mode::Editing the marks at the
    // caret are visible, so ⌫ behind the first star of "*b*" removes just that star and leaves
    // "b*" as text. A deletion that reaches the end of its line stops there, so the fence below 見た
    // stays on its own line.
    SelfTest::keys({
        {u"単語ごとに消しても、リンクの行き先は残る"_s, u"# 題\nVisit [our site](https://example.org/a-page) ‸today."_s, u"⌥⌫"_s,
         u"# 題\nVisit [our](https://example.org/a-page) ‸today."_s},
        {u"次の単語のリンクは、丸ごと消える"_s, u"# 題\nThey use‸ [[Remote Monitoring|RMM]]"_s, u"deleteWordForward"_s, u"# 題\nThey use‸"_s},
        {u"見出しの最初の語を打ち直しても、空白は残る"_s, u"# 題\n## ‸Structure Types"_s, u"deleteWordForward 「K」 「ind」"_s, u"# 題\n## Kind‸ Types"_s},
        {u"見出しの記号の中から消しても、見出しのまま"_s, u"# 題\n##‸ Tools"_s, u"deleteWordForward 「K」"_s, u"# 題\n## K‸"_s, Mode::Editing},
        {u"切って貼っても、空白は残る"_s, u"# 題\n- ‸One‸ two"_s, u"cut paste"_s, u"# 題\n- One‸ two"_s},
        {u"「カーソルのある所だけ」: 太字の終わりから ⇧→ で、次の字を選ぶ"_s, u"# 題\n**太字‸**です"_s, u"⇧→ ⌫"_s, u"# 題\n**太字**‸す"_s, Mode::Editing},
        {u"「カーソルのある所だけ」: 見えている記号は、1字ずつ消せる"_s, u"# 題\na *‸b* c"_s, u"⌫"_s, u"# 題\na ‸b* c"_s, Mode::Editing},
        {u"行に残った記号だけを消して、次の行には及ばない"_s, u"# 題\n見た‸。\n```\na\n```"_s, u"deleteWordForward"_s, u"# 題\n見た‸\n```\na\n```"_s},
    });
}

// A break inside a style closes the marks on the upper line and opens them again on the lower one,
// because each half must be valid by itself. Backspace right after the break has to undo all of
// that, including spaces moved out of the marks and list numbers that were changed.
void lineBreaks()
{
    // "**one ‸two**" becomes "**one** " and "**two**", with the space outside since a closing mark
    // can't follow a space. A labelled link is split into two links to the same place. [[Debian]]
    // has no label to split, so the break goes to the nearer end: two letters lie before the caret
    // and four behind, and the link moves down whole. Where a selection was replaced by the break,
    // ⌫ joins the lines but does not bring the selected text back. A backslash before a new
    // closing mark is doubled, or it would escape that mark.
    SelfTest::keys({
        {u"太字の終わりで改行すると、次の行は普通の字"_s, u"# 題\n- item ‸"_s, u"mdBold 「word」 改行 「next」"_s, u"# 題\n- item **word**\n- next‸"_s},
        {u"リンクの終わりで改行しても、リンクは割れない"_s, u"# 題\n[[Debian‸]] x"_s, u"改行"_s, u"# 題\n[[Debian]]\n‸ x"_s},
        {u"太字の頭で改行すると、太字ごと下がる"_s, u"# 題\n- a **‸b**"_s, u"改行"_s, u"# 題\n- a \n- ‸**b**"_s},
        {u"太字の途中で改行しても、⌫ で元どおり"_s, u"# 題\nx **a‸b**"_s, u"改行 ⌫"_s, u"# 題\nx **a‸b**"_s},
        {u"空白で改行しても、⌫ で1つの太字に戻る"_s, u"# 題\nx **a ‸b** c"_s, u"改行 ⌫"_s, u"# 題\nx **a ‸b** c"_s},
        {u"「---」の前で改行して線になっても、⌫ で戻る"_s, u"# 題\na‸---"_s, u"改行 ⌫"_s, u"# 題\na‸---"_s},
        {u"リンクでも同じ"_s, u"# 題\n[our ‸site](a.md)"_s, u"改行 ⌫"_s, u"# 題\n[our ‸site](a.md)"_s},
        {u"2度改行しても、2度の ⌫ で元どおり"_s, u"# 題\n**a ‸b** c"_s, u"改行 改行 ⌫ ⌫"_s, u"# 題\n**a ‸b** c"_s},
        {u"空の項目を終えた改行の後の ⌫ は、上の項目を消さない"_s, u"# 題\n- a\n- ‸"_s, u"改行 ⌫"_s, u"# 題\n- a‸"_s},
        {u"選んだ字を改行に替えた後の ⌫ は、その字を戻さない"_s, u"# 題\na ‸b‸ c"_s, u"改行 ⌫"_s, u"# 題\na ‸ c"_s},
        {u"斜体から太字まで選んで改行すると、前は斜体、後ろは太字のまま"_s, u"# 題\nx *a ‸b* c **d‸e f** g"_s, u"改行"_s, u"# 題\nx *a* \n‸**e f** g"_s},
        {u"コードから次のコードまで選んで改行しても、どちらもコード"_s, u"# 題\nx `a‸b` c `d‸e` g"_s, u"改行"_s, u"# 題\nx `a`\n`‸e` g"_s},
        {u"選んで改行した所の前後の字としての記号は、字のまま"_s, u"# 題\na `b‸ x\n\ny ‸c` d"_s, u"改行"_s, u"# 題\na `b\n‸c` d"_s},
        {u"入れ子の項目の頭の語を改行に替えても、項目は同じ深さ"_s, u"# 題\n- a\n  - ‸b‸ c"_s, u"改行"_s, u"# 題\n- a\n\n  - ‸ c"_s},
        {u"見出しを下げた後、同じ字の段落を上につないでも、見出しにはならない"_s, u"# 題\n## ‸Notes\n\nNotes"_s,
         u"改行 moveToEndOfDocument moveToBeginningOfLine ⌫"_s, u"# 題\n\n## Notes\n‸Notes"_s},
        {u"空白の前で2度改行しても、どれも項目のまま"_s, u"# 題\n1. one‸ two\n2. three"_s, u"改行 改行 「x」"_s, u"# 題\n1. one\n2. \n3. x‸ two\n4. three"_s},
        {u"下にコードのある項目でも、⌫ で元どおり"_s, u"# 題\n1. a‸b\n\n    ```text\n    x\n    ```\n\n1. c"_s, u"改行 ⌫"_s, u"# 題\n1. a‸b\n\n    ```text\n    x\n    ```\n\n1. c"_s},
        {u"分けた題も、⌫ で元どおり"_s, u"# Plan‸ning\ntext"_s, u"改行 ⌫"_s, u"# Plan‸ning\ntext"_s},
        {u"項目の頭で改行しても、⌫ で番号ごと元に戻る"_s, u"# 題\n1. ‸a\n2. b"_s, u"改行 ⌫ ⌫"_s, u"# 題\n1. ‸a\n2. b"_s},
        {u"項目を分けて、上の行末の ⌦ でつなぐと、番号も元に戻る"_s, u"# 題\n1. `a ‸b`\n2. c"_s, u"改行 ↑ moveToEndOfLine ⌦"_s, u"# 題\n1. `a ‸b`\n2. c"_s},
        {u"「カーソルのある所だけ」でも同じ"_s, u"# 題\nx **a‸b**"_s, u"改行 ⌫"_s, u"# 題\nx **a‸b**"_s, Mode::Editing},
        {u"コードで改行した後の ⌫ は、字下げを1字減らすだけ"_s, u"# 題\n```\n  a‸\n```"_s, u"改行 ⌫ 「b」"_s, u"# 題\n```\n  a\n b‸\n```"_s},
        {u"「\\」の後で改行しても、どちらも太字"_s, u"# 題\n**a\\‸b**"_s, u"改行"_s, u"# 題\n**a\\\\**\n**‸b**"_s},
        {u"太字の途中で改行すると、どちらも太字"_s, u"# 題\n- **one ‸two**"_s, u"改行"_s, u"# 題\n- **one** \n- **‸two**"_s},
        {u"名前のあるリンクの途中で改行すると、どちらもリンク"_s, u"# 題\n[our ‸site](a.md)"_s, u"改行"_s, u"# 題\n[our](a.md) \n[‸site](a.md)"_s},
        {u"名前の無いリンクは、近い方の端で分ける"_s, u"# 題\na [[De‸bian]] b"_s, u"改行"_s, u"# 題\na \n‸[[Debian]] b"_s},
        {u"重なった書式の途中で改行しても、どちらも書式のまま"_s, u"# 題\n**a*b* ‸c**"_s, u"改行"_s, u"# 題\n**a*b*** \n**‸c**"_s},
        {u"リンクの途中の ⇧改行も、どちらもリンク"_s, u"# 題\n- [our ‸site](a.md)"_s, u"⇧改行"_s, u"# 題\n- [our](a.md) \n[‸site](a.md)"_s},
        {u"太字とコードの途中の ⇧改行も、改行と同じ。⌫ で元どおり"_s, u"# 題\n**a `b‸c`** d"_s, u"⇧改行 ⌫"_s, u"# 題\n**a `b‸c`** d"_s},
        {u"行をまたぐハイライトの1行目の終わりまで選んで改行しても、2行目は残る"_s, u"# 題\na ‸b ==c‸\nd== e"_s, u"改行"_s, u"# 題\na \n‸\n==d== e"_s},
        {u"上の行から選んでも同じ"_s, u"# 題\na ‸b **c\nd** ==e‸\nf== g"_s, u"改行"_s, u"# 題\na \n‸\n==f== g"_s},
        {u"斜体の項目の行末で ⌦ を押すと、次の斜体の項目と1つの斜体になる"_s, u"# 題\n- *a‸*\n- *b*"_s, u"⌦"_s, u"# 題\n- *a‸b*"_s},
        {u"太字で終わる項目の行末で ⌦（次の項目の記号は出てこない）"_s, u"# 題\n- one **two‸**\n- next"_s, u"⌦"_s, u"# 題\n- one **two**‸next"_s},
    });
}

// A copied piece must mean the same on its own as it did in its place. Marks lying outside the
// selection are added to the copy, and signs that were plain text are escaped where they would
// become markup at the destination.
void copies()
{
    // Begins with a space because it is appended to other steps. Most notes used with it end in an
    // empty line, so the paste lands in a paragraph of its own.
    const QString below = u" moveToEndOfDocument paste"_s;
    // Copying 字 out of "**太い字**" pastes "**字**", and part of a fenced block gets both fences.
    // Going into bold or code, the copy drops marks that would double or show as text. "3*4"
    // pasted behind "1*2 " becomes "3\*4", otherwise its star would pair with the earlier one. In
    // the Mode::Always row the two stars are copied as characters: three ← pass both pasted stars
    // and b, so the second paste completes "**b**".
    SelfTest::keys({
        {u"コピーした所にそのまま貼っても、何も変わらない"_s, u"# 題\n*a‸b* c\n- **d‸e**"_s, u"copy paste"_s, u"# 題\n*ab* c\n- **d‸e**"_s},
        {u"リンクの一部は、字だけをコピーする"_s, u"# 題\n[[Deb‸ian]]\n\n"_s, u"moveToEndOfLineAndModifySelection copy"_s + below, u"# 題\n[[Debian]]\n\nian‸"_s},
        {u"太字の一部は、太字のまま"_s, u"# 題\n**太い‸字‸**\n\n"_s, u"copy"_s + below, u"# 題\n**太い字**\n\n**字**‸"_s},
        {u"太字から外まで"_s, u"# 題\n**太い‸字** とリ‸ンク\n\n"_s, u"copy"_s + below, u"# 題\n**太い字** とリンク\n\n**字** とリ‸"_s},
        {u"重なった書式の一部も、そのまま"_s, u"# 題\n**a‸*b* c‸**\n\n"_s, u"copy"_s + below, u"# 題\n**a*b* c**\n\n***b* c**‸"_s},
        {u"行をまたぐ太字の行末から次の行の途中までも、太字のまま"_s, u"# 題\n**太い‸\n字‸です**\n\n"_s, u"copy"_s + below, u"# 題\n**太い\n字です**\n\n\n**字**‸"_s},
        {u"「\\」で終わる太字の一部も、太字のまま"_s, u"# 題\n**‸C:\\a\\‸b**\n\n"_s, u"copy"_s + below, u"# 題\n**C:\\a\\b**\n\n**C:\\a\\\\**‸"_s},
        {u"語の中の「_」は、語の端に来ても字のまま"_s, u"# 題\na‸_b c_‸d\n\n"_s, u"copy"_s + below, u"# 題\na_b c_d\n\n\\_b c_‸"_s},
        {u"コードの行は、書いてあるとおり"_s, u"# 題\n```\n‸f(*a, b*)‸\n```\n"_s, u"copy → 改行 paste"_s, u"# 題\n```\nf(*a, b*)\nf(*a, b*)‸\n```\n"_s},
        {u"線のように始まるコードも、書いてあるとおり"_s, u"# 題\n```\n‸~~~ *a‸\n```\n"_s, u"copy → 改行 paste"_s, u"# 題\n```\n~~~ *a\n~~~ *a‸\n```\n"_s},
        {u"コードのすぐ後ろに貼ったコードは、1つのコードになる"_s, u"# 題\n‸`a`‸ x\n\n`b`"_s, u"copy"_s + below, u"# 題\n`a` x\n\n`ba‸`"_s},
        {u"文の中のコードに貼っても同じ"_s, u"# 題\n```\n‸f(*a, b*)‸\n```\n`x`"_s, u"copy moveToEndOfDocument ← paste"_s, u"# 題\n```\nf(*a, b*)\n```\n`f(*a, b*)‸x`"_s},
        {u"脚注の途中まででも、脚注のまま"_s, u"# 題\nx‸y\n\n[^1]: b‸c\n\n"_s, u"copy"_s + below, u"# 題\nxy\n\n[^1]: bc\n\ny\n\n[^1]: b‸"_s},
        {u"字としての「*」は、貼った所の「*」と組にならない"_s, u"# 題\n‸3*4‸ x\n\n1*2 "_s, u"copy"_s + below, u"# 題\n3*4 x\n\n1*2 3\\*4‸"_s},
        {u"太字のリンクの字の一部でも同じ"_s, u"# 題\n**[a‸_b_‸c](d)**\n\n"_s, u"copy"_s + below, u"# 題\n**[a_b_c](d)**\n\n**\\_b_**‸"_s},
        {u"記号を見せていれば、コピーした記号で太字にできる"_s, u"# 題\n‸**‸a** b"_s, u"copy moveToEndOfDocument paste ← ← ← paste"_s, u"# 題\n**a** **‸b**"_s, Mode::Always},
        {u"太字の中に貼れば、記号を重ねない"_s, u"# 題\n**太い‸字‸**"_s, u"copy ← paste"_s, u"# 題\n**太い字‸字**"_s},
        {u"コードの中に貼れば、字だけ"_s, u"# 題\n‸**a** [b](c)‸ `ls`"_s, u"copy moveToEndOfLine ← paste"_s, u"# 題\n**a** [b](c) `la b‸s`"_s},
        {u"一部だけ太字の文でも同じ"_s, u"# 題\n**太い‸字**"_s, u"貼る「**a** と *b*」"_s, u"# 題\n**太いa と *b*‸字**"_s},
        {u"メモの名前にはない「|」を貼っても、字は隠れない"_s, u"# 題\n[[Ma‸il]] x"_s, u"貼る「⟨a|b⟩」"_s, u"# 題\nMa⟨a|b⟩‸il x"_s},
        {u"プレーンテキストとしてなら、字だけ"_s, u"# 題\n`ls ‸-l‸`\n\n"_s, u"copy moveToEndOfDocument pasteAsPlainText"_s, u"# 題\n`ls -l`\n\n-l‸"_s},
        {u"「`」で終わるコードの一部も、コードのまま"_s, u"# 題\n前‸の ``a`‸b``\n\n"_s, u"copy"_s + below, u"# 題\n前の ``a`b``\n\nの `` a` ``‸"_s},
        {u"「`」を離す空白だけのコードは、コピーに入らない"_s, u"# 題\n前‸の `` ‸` `` 後\n\n"_s, u"copy"_s + below, u"# 題\n前の `` ` `` 後\n\nの ‸"_s},
        {u"上の行からコードの途中まで"_s, u"# 題\n上の‸行\n```c\na\nb‸\nc\n```\n\n"_s, u"copy"_s + below,
         u"# 題\n上の行\n```c\na\nb\nc\n```\n\n行\n```c\na\nb\n```‸"_s},
        {u"コードの行の頭まで選んでも、空の行は増えない"_s, u"# 題\n上の‸行\n```c\na\n‸b\n```\n\n"_s, u"copy"_s + below,
         u"# 題\n上の行\n```c\na\nb\n```\n\n行\n```c\na\n```‸"_s},
    });
}

/// What is cut comes back as it was where it is pasted right there.
void cuts()
{
    // Cutting from "on" to the head of the next item takes the line break and that item's marker
    // along. Pasting must restore both, and even after an x was typed in between, the next item
    // must still be "- [x] two". Items pasted into the middle of an item take its depth, and the
    // rest of the split line becomes an item again. Numbers go on from the place of the paste: "1.
    // x" and "2. y" put over items 2 and 3 arrive as 2 and 3.
    SelfTest::keys({
        {u"行末から次の項目の頭まで"_s, u"# 題\n- on‸e\n- ‸two"_s, u"cut paste"_s, u"# 題\n- one\n- ‸two"_s},
        {u"次の項目の頭まで切って、何か書いてから貼っても、次の項目は項目のまま"_s, u"# 題\n- on‸e\n- [x] ‸two"_s, u"cut 「x」 paste"_s, u"# 題\n- onxe\n- [x] ‸two"_s},
        {u"次の項目の頭まで選んで改行しても、次の項目は項目のまま"_s, u"# 題\n- on‸e\n- [x] ‸two"_s, u"改行"_s, u"# 題\n- on\n- [x] ‸two"_s},
        {u"コールアウトのタイトルに貼った行は、その中に入る"_s, u"# 題\n> [!NOTE] ab‸cd\n> a"_s, u"貼る「x\ny」"_s, u"# 題\n> [!NOTE] abx\n> y‸cd\n> a"_s},
        {u"行の終わりだけを切っても同じ"_s, u"# 題\n- one‸\n- [x] two"_s, u"⇧→ cut 「x」 paste"_s, u"# 題\n- onex\n- [x] ‸two"_s},
        {u"項目の途中に項目を貼っても、後ろは項目のまま"_s, u"# 題\n- a\n  - on‸two\n- c"_s, u"貼る「- x\n- y\n」"_s, u"# 題\n- a\n  - on\n  - x\n  - y\n  - ‸two\n- c"_s},
        {u"項目のコードの行頭から"_s, u"# 題\n- a\n  ```\n‸    b‸ c\n  ```"_s, u"cut paste"_s, u"# 題\n- a\n  ```\n    b‸ c\n  ```"_s},
        {u"表の頭から、同じ見出しの表の頭まで"_s, u"# 題\n‸| a |\n| - |\n| b |\n\n‸| a |\n| - |\n| d |\n"_s, u"cut paste"_s, u"# 題\n| a |\n| - |\n| b |\n\n‸| a |\n| - |\n| d |\n"_s},
        {u"名前のあるリンクの最後の語"_s, u"# 題\n[[Plan|alter ‸Plan‸]]。"_s, u"cut"_s, u"# 題\n[[Plan|alter]] ‸。"_s},
        {u"脚注のあるメモの全部"_s, u"# 題\na[^1]\n\n[^1]: 一\n\nb‸"_s, u"⌘A cut paste"_s, u"# 題\na[^1]\n\n[^1]: 一\n\nb‸"_s},
        {u"番号のある項目に貼った項目は、数え続ける"_s, u"# 題\n1. a\n2. ‸b\n3. c‸\n4. d"_s, u"貼る「1. x\n2. y」"_s, u"# 題\n1. a\n2. x\n3. y‸\n4. d"_s},
        {u"2つの項目にまたがって言葉を貼ると、下の番号は詰まる"_s, u"# 題\n1. a‸\n2. ‸b\n3. c"_s, u"貼る「x」"_s, u"# 題\n1. ax‸b\n2. c"_s},
        {u"空のメモに貼った全文の脚注は、元の所に残る"_s, u"# 題\n‸"_s, u"貼る「a[^1]\n\n[^1]: 一\n\nb」"_s, u"# 題\na[^1]\n\n[^1]: 一\n\nb‸"_s},
        {u"番号のある行ごと選んで貼っても、数え続ける"_s, u"# 題\n1. a\n2. ‸b\n3. ‸c"_s, u"貼る「2. x\n3. y\n」"_s, u"# 題\n1. a\n2. x\n3. y\n4. ‸c"_s},
    });
}

// A drag removes text in one place and inserts it in another, so both the source and the target
// have to be repaired in one go.
void drags()
{
    // The argument of 引く names the text before which the selection is dropped. Dragging 字 out of
    // "**太い字**" leaves "**太い**" and sets down "**字**". The empty line below a table stays behind
    // when dragged, because without it 文 would be read as another table row.
    SelfTest::keys({
        {u"太字の一部を引いても、どちらも太字"_s, u"# 題\n**太い‸字‸** です"_s, u"引く(す)"_s, u"# 題\n**太い** で**字**‸す"_s},
        {u"項目の字を太字の中へ引いても、記号は残らない"_s, u"# 題\n**太字** で\n- ‸*斜め* の‸項目"_s, u"引く(字)"_s, u"# 題\n**太*斜め* の‸字** で\n- 項目"_s},
        {u"コードから引いた行は、残りのコードを壊さない"_s, u"# 題\n上\n```\na\n‸b‸\n```\n下"_s, u"引く(下)"_s, u"# 題\n上\n```\na\n\n```\nb‸下"_s},
        {u"表の下の空いた行は、引いても残る"_s, u"# 題\n| a |\n| --- |\n| b |\n‸\n‸文\n下"_s, u"引く(下)"_s, u"# 題\n| a |\n| --- |\n| b |\n\n文\n\n‸下"_s},
    });
}

// Formatting commands and typing at the edge of a style have to produce marks that Markdown
// accepts. That can mean moving spaces outside, merging neighbouring stretches of one style or
// escaping signs elsewhere in the same line.
void styles()
{
    // Marking "sechs" in "2*3 ist sechs" as italic also escapes the first star, since it could
    // otherwise pair with a new one. A space typed at the end of bold stands outside at first and
    // is drawn in when y follows: "***太 y***". Removing bold from one word of a stretch that spans
    // lines leaves the other lines with marks of their own. In the table row, （1,0） is followed by
    // the text of the edited cell, and the saved column widens to nine characters to fit "_b_
    // **c**".
    SelfTest::keys({
        {u"太字の中のリンクは、書式を押しても割れない"_s, u"# 題\n**[[Pl‸an]]** ende"_s, u"mdBold 「x」"_s, u"# 題\n**[[Plx‸an]]** ende"_s},
        {u"「\\」の隣の字も太字になる"_s, u"# 題\nC:\\Users\\‸name‸"_s, u"mdBold"_s, u"# 題\nC:\\Users\\\\**‸name‸**"_s},
        {u"字のままの記号は、その「\\」と一緒に太字になる"_s, u"# 題\n2\\‸*3‸"_s, u"mdBold"_s, u"# 題\n2**‸\\*3‸**"_s},
        {u"コードの中の「*」は、隣の斜体の邪魔をしない"_s, u"# 題\n`*.txt` の ‸字‸ と *斜め*"_s, u"mdItalic"_s, u"# 題\n`*.txt` の *‸字‸* と *斜め*"_s},
        {u"引用の中の引用や項目を選んで太字にしても、形は変わらない"_s, u"# 題\n‸> > a\n> - b‸"_s, u"mdBold"_s, u"# 題\n> > **‸a**\n> - **b‸**"_s},
        {u"字の「*」の間から始めても、取り消し線になる"_s, u"# 題\n*‸* a‸b"_s, u"mdStrikethrough"_s, u"# 題\n\\*~~‸* a‸~~b"_s},
        {u"リンクの字の中でも、残った斜体は斜体のまま"_s, u"# 題\n[‸_a‸rray_](g)"_s, u"「y」"_s, u"# 題\n[_y‸rray_](g)"_s},
        {u"太字の終わりに打つ空白は外に入り、次の字は太字のまま"_s, u"# 題\n***太‸*** x"_s, u"「 」 「y」 「 」"_s, u"# 題\n***太 y*** ‸ x"_s},
        {u"ハイライトの終わりに打つ空白も外に入り、続けて打てば間もハイライト"_s, u"# 題\n==a‸==z"_s, u"「 」 「b」 mdHighlight 「 」"_s, u"# 題\n==a b== ‸z"_s},
        {u"太字の終わりに打つタブも外に入る"_s, u"# 題\n**太‸** z"_s, u"⇥"_s, u"# 題\n**太**\t‸ z"_s},
        {u"太字の終わりの斜体の後ろで斜体にしても、太字は太字のまま"_s, u"# 題\n**a *b*‸** c"_s, u"mdItalic 「x」"_s, u"# 題\n**a *bx‸*** c"_s},
        {u"太字の頭に打つ空白も外に入り、次の字は太字のまま"_s, u"# 題\nx==**‸太**== z"_s, u"「 」 「y」"_s, u"# 題\nx ==**y‸太**== z"_s},
        {u"太字の前から ⇧→ で選んで打ち直しても、太字のまま"_s, u"# 題\na ‸**bc** d"_s, u"⇧→ ⇧→ 「x」"_s, u"# 題\na **x‸** d"_s},
        {u"太字から外まで選んで変換しても、記号は残らない"_s, u"# 題\n**‸a** b‸ c"_s, u"変換「い」 「胃」"_s, u"# 題\n**胃‸** c"_s},
        {u"太字の最後の語を打ち直しても、太字のまま"_s, u"# 題\na **b cc‸** d"_s, u"⌥⌫ 「x」"_s, u"# 題\na **b x‸** d"_s},
        {u"コードの最後の語を打ち直しても、コードのまま"_s, u"# 題\na `b cc‸` d"_s, u"⌥⌫ 「x」"_s, u"# 題\na `b x‸` d"_s},
        {u"太字の後ろから1字ずつ消しても、記号は出てこない"_s, u"# 題\na **b c**‸ d"_s, u"⌫"_s, u"# 題\na **b** ‸ d"_s},
        {u"空白を消して打っても、太字のまま"_s, u"# 題\n**太‸** x"_s, u"「 」 ⌫ 「y」"_s, u"# 題\n**太y‸** x"_s},
        {u"使わずにやめた書式は、何も残さない"_s, u"# 題\n**太‸字**"_s, u"mdBold ← →"_s, u"# 題\n**太‸字**"_s},
        {u"太字を外して打った字を消すと、1つの太字に戻る"_s, u"# 題\n**太‸字**"_s, u"mdBold 「x」 ⌫"_s, u"# 題\n**太‸字**"_s},
        {u"ほかの語の記号は、そのまま"_s, u"# 題\n_a_ と ‸b‸"_s, u"mdBold"_s, u"# 題\n_a_ と **‸b‸**"_s},
        {u"字としての「*」があっても、斜体にできる"_s, u"# 題\n2*3 ist ‸sechs‸"_s, u"mdItalic"_s, u"# 題\n2\\*3 ist *‸sechs‸*"_s},
        {u"「==」があっても、ハイライトできる"_s, u"# 題\nif x==1 then ‸stop‸"_s, u"mdHighlight"_s, u"# 題\nif x\\==1 then ==‸stop‸=="_s},
        {u"アドレスの一部のコードは、また外せる"_s, u"# 題\nhttps://a.b/`‸x‸`/y"_s, u"mdInlineCode"_s, u"# 題\nhttps://a.b/‸x‸/y"_s},
        {u"セルの中でも、選んだ所だけが太字になる"_s, u"# 題\n\n| a   |\n| --- |\n| _b_ c |"_s, u"押す(1,0) ⇧← mdBold 保存"_s,
         u"# 題\n\n| a         |\n| --------- |\n| _b_ **c** |（1,0）_b_ **‸c‸**"_s},
        {u"太字の文の1語を外して付け直すと、1つの太字に戻る"_s, u"# 題\n_a_ **one ‸two‸ three**"_s, u"mdBold mdBold"_s, u"# 題\n_a_ **one ‸two‸ three**"_s},
        {u"リンクの字に「*」があっても、斜体にできる"_s, u"# 題\n[get*](a.md) ‸met‸"_s, u"mdItalic"_s, u"# 題\n[get*](a.md) *‸met‸*"_s},
        {u"行をまたぐ太字の1語を外しても、ほかは太字のまま"_s, u"# 題\nwith **‸Run‸ as\nadmin** x"_s, u"mdBold"_s, u"# 題\nwith ‸Run‸ **as**\n**admin** x"_s},
        {u"全体を斜体にしても、コードと項目の中の「**」は、そのまま"_s, u"# 題\n‸a\n\n```\nf(**b,\n  **c)\n```\n- **d\n- e** f‸"_s, u"mdItalic"_s,
         u"# 題\n*‸a*\n\n```\nf(**b,\n  **c)\n```\n- *\\*\\*d*\n- *e** f‸*"_s},
        {u"隣り合う太字は、それぞれの太字のまま"_s, u"# 題\n**a****b** c **d****e** ‸f‸"_s, u"mdItalic"_s, u"# 題\n**a****b** c **d****e** *‸f‸*"_s},
        {u"参照先の「#」はタグではない"_s, u"# 題\n[05]: #the‸-error‸-page"_s, u"mdBold"_s, u"# 題\n[05]: #the**‸-error‸**-page"_s},
        {u"太字の記号だけを選んで斜体にしても、記号は減らない"_s, u"# 題\n‸**‸a** b"_s, u"mdItalic"_s, u"# 題\n‸**‸a** b"_s, Mode::Always},
        {u"リンクのある文をコードにしても、アドレスは失われない"_s, u"# 題\n‸a **b** [c](d.md)‸"_s, u"mdInlineCode"_s, u"# 題\n`‸a b [c](d.md)‸`"_s},
        {u"太字の途中から後ろまでをコードにしても、記号は割れない"_s, u"# 題\na **b ‸c** d‸"_s, u"mdInlineCode"_s, u"# 題\na **b** `‸c d‸`"_s},
        {u"リンクの字が太字なら、リンクを選んで太字を外せる"_s, u"# 題\n‸[**a**](b.md)‸ c"_s, u"mdBold"_s, u"# 題\n[‸a‸](b.md) c"_s},
        {u"リンクの字の一部だけをコードにしても、リンクのまま"_s, u"# 題\n[a ‸bcd‸ e](f.md)"_s, u"mdInlineCode"_s, u"# 題\n[a `‸bcd‸` e](f.md)"_s},
        {u"外したコードの字は、そのまま見える"_s, u"# 題\n‸`C:\\*.txt`‸ `a`"_s, u"mdInlineCode"_s, u"# 題\n‸C:\\\\*.txt‸ `a`"_s},
        {u"外して付け直したコードは、元どおり"_s, u"# 題\n`‸__init__‸` *a*"_s, u"mdInlineCode mdInlineCode"_s, u"# 題\n`‸__init__‸` *a*"_s},
        {u"「\\」の後ろの字の太字も、付けて外せる"_s, u"# 題\n\\‸name‸ x"_s, u"mdBold mdBold"_s, u"# 題\n\\\\‸name‸ x"_s},
        {u"「*」で終わる語を太字にする"_s, u"# 題\n‸Preis*‸"_s, u"mdBold"_s, u"# 題\n**‸Preis\\*‸**"_s},
    });
}

/// What is put into a link, code or styled text, or takes their place.
void insertions()
{
    // Text put into a link must not end it early, so a lone "]" is stored as "\]", and one ⌫
    // removes both signs. A bracket pair such as [注] is balanced and needs no escape, but deleting
    // one half of a pair makes the other need it. With Mode::Always the sign goes in as typed.
    // What can't live inside a link, such as a footnote or a rule, is placed behind it, whereas a
    // rule in bold splits the bold. An address pasted over selected link text replaces the
    // destination and keeps the text.
    SelfTest::keys({
        {u"リンクの中に入れた脚注は、その後ろ"_s, u"# 題\n[a‸b](c.md) d"_s, u"mdInsertFootnote"_s, u"# 題\n[ab](c.md)[^1] d\n\n[^1]: ‸"_s},
        {u"コードの中に入れたメモへのリンクは、その後ろ"_s, u"# 題\n`a‸b` c"_s, u"mdWikiLink"_s, u"# 題\n`ab`[[‸]] c"_s},
        {u"太字の中に入れた線は、改行のように太字を分ける"_s, u"# 題\n**a‸b** c"_s, u"mdHorizontalRule"_s, u"# 題\n**a**\n\n---\n**‸b** c"_s},
        {u"リンクの中に入れた線は、その後ろ"_s, u"# 題\n[a‸b](c.md) d"_s, u"mdHorizontalRule"_s, u"# 題\n[ab](c.md)\n\n---\n‸ d"_s},
        {u"リンクの字に貼ったアドレスは、その行き先になる"_s, u"# 題\nx [‸wort‸](https://a.b) y"_s, u"貼る「https://c.d」"_s, u"# 題\nx [wort](https://c.d)‸ y"_s},
        {u"コードに貼ったアドレスは、コードのリンクになる"_s, u"# 題\nx `‸コード‸` y"_s, u"貼る「https://c.d」"_s, u"# 題\nx [`コード`](https://c.d)‸ y"_s},
        {u"メモへのリンクに貼ったアドレスは、その代わりになる"_s, u"# 題\nx [[‸Plan‸]] y"_s, u"貼る「https://c.d」"_s, u"# 題\nx [Plan](https://c.d)‸ y"_s},
        {u"リンクの字に打った「]」は、リンクを終わらせない"_s, u"# 題\nx [リ‸ンク](a.md) y"_s, u"「]」 「字」"_s, u"# 題\nx [リ\\]字‸ンク](a.md) y"_s},
        {u"選んだ字の代わりでも同じ。⌫ で「\\」も消える"_s, u"# 題\nx [リ‸ン‸ク](a.md) y"_s, u"「]」 「]」 ⌫"_s, u"# 題\nx [リ\\]‸ク](a.md) y"_s},
        {u"対になった角括弧は、そのまま"_s, u"# 題\nx [リ‸ンク](a.md) y"_s, u"「[」 「注」 「]」"_s, u"# 題\nx [リ[注]‸ンク](a.md) y"_s},
        {u"ほかの角括弧の前に打った「[」も、リンクを終わらせない"_s, u"# 題\nx [‸リ[1]](a.md) y"_s, u"「[」"_s, u"# 題\nx [\\[‸リ[1]](a.md) y"_s},
        {u"対の片方だけを消しても、リンクのまま。ほかのリンクは変わらない"_s, u"# 題\n[a[b](c) x [リ[‸1]](a.md) y"_s, u"⌫"_s, u"# 題\n[a[b](c) x [リ‸1\\]](a.md) y"_s},
        {u"貼った「]」でも同じ"_s, u"# 題\nx [リ‸ンク](a.md) y"_s, u"貼る「a]b」"_s, u"# 題\nx [リa\\]b‸ンク](a.md) y"_s},
        {u"変換して入れた「]」でも同じ。一度で元に戻る"_s, u"# 題\nx [リ‸ンク](a.md) y"_s, u"変換「か」 「]」 undo redo"_s, u"# 題\nx [リ\\]‸ンク](a.md) y"_s},
        {u"「いつも表示」では、打ったとおり"_s, u"# 題\nx [リ‸ンク](a.md) y"_s, u"「]」"_s, u"# 題\nx [リ]‸ンク](a.md) y"_s, Mode::Always},
        {u"リンクの字を空白に替えると、リンクも消える"_s, u"# 題\nx [wort](a.md)‸ y"_s, u"⇧← ⇧← ⇧← ⇧← 「 」"_s, u"# 題\nx  ‸ y"_s},
        {u"打ち消した字で終わるコピーも、その「\\」のまま"_s, u"# 題\n‸a & b \\\\‸\n\n"_s, u"copy moveToEndOfDocument paste"_s, u"# 題\na & b \\\\\n\na & b \\\\‸"_s},
        {u"打ったばかりの「\\」には、次の字が続く"_s, u"# 題\n(a‸)"_s, u"「\\」 「b」"_s, u"# 題\n(a\\b‸)"_s},
        {u"見えなくなっても、⌫ で消える"_s, u"# 題\n(a‸)"_s, u"「\\」 ⌫"_s, u"# 題\n(a‸)"_s},
        {u"「]」と一緒に変換して入れた「*」も、リンクの字"_s, u"# 題\nx [リ‸ンク](a.md) y"_s, u"変換「か」 「*]」"_s, u"# 題\nx [リ*\\]‸ンク](a.md) y"_s},
    });
}

/// What is left of marks that lay in each other, or side by side.
void remains()
{
    // "A _bc‸d_ is‸land" with x typed over the selection becomes "A *bcx*land": the underscores
    // turn into stars because an underscore can't close emphasis right before a letter. Two code
    // spans with the text between them deleted become one, "`ad`", but what remains of code does
    // not join bold. A link or style whose visible text is entirely gone must vanish with its
    // marks, so that no empty brackets or stars are left.
    SelfTest::keys({
        {u"太字の中の斜体の前まで消しても、記号は残らない"_s, u"# 題\n**‸a‸*b* c**"_s, u"⌫"_s, u"# 題\n**‸*b* c**"_s},
        {u"斜体の端の太字を1字ずつ消しても、残りは斜体"_s, u"# 題\nx *b **a‸***"_s, u"⌫"_s, u"# 題\nx *b* ‸"_s},
        {u"見出しの途中から消しても同じ"_s, u"# 題\n#t‸ag\n## *a **‸b** c*"_s, u"⌫"_s, u"# 題\n#t‸***b** c*"_s},
        {u"リンクの終わりまで選んで打つと、空のリンクは残らない"_s, u"# 題\n前‸の [リンク‸](https://a.b) 後"_s, u"「x」"_s, u"# 題\n前x‸ 後"_s},
        {u"太字の終わりまで選んで打っても同じ"_s, u"# 題\n前‸の **太字‸** 後"_s, u"「x」"_s, u"# 題\n前x‸ 後"_s},
        {u"「_」の斜体の途中から選んで打っても、記号は出てこない"_s, u"# 題\nA _bc‸d_ is‸land"_s, u"「x」"_s, u"# 題\nA *bcx‸*land"_s},
        {u"2つのコードは、間を消すと1つになる"_s, u"# 題\n`a‸b` と `c‸d`"_s, u"⌫"_s, u"# 題\n`a‸d`"_s},
        {u"コードの途中から次のコードの頭まで選んで打つと、1つのコードになる"_s, u"# 題\n`a‸b` と `‸cd`"_s, u"「x」"_s, u"# 題\n`ax‸cd`"_s},
        {u"コードの残りは、太字に入らない"_s, u"# 題\n**a‸b** と `c‸\\*`"_s, u"⌫"_s, u"# 題\n**a‸**`\\*`"_s},
        {u"リンクに、ほかの字は入らない"_s, u"# 題\n[[Pl‸an]] と *a‸b*"_s, u"⌫"_s, u"# 題\n[[Pl‸]]*b*"_s},
        {u"「いつも表示」では、消した字だけが消える"_s, u"# 題\n**‸a‸*b* c**"_s, u"⌫"_s, u"# 題\n**‸*b* c**"_s, Mode::Always},
    });
}

/// Signs that are text, and what comes to stand behind them.
void signsInText()
{
    // A deletion can bring a plain sign next to something that gives it a meaning. Deleting "end"
    // from "\end{array}" would leave a backslash that escapes the brace, so it is doubled; typing
    // "begin" there makes it single again. Inside a fence nothing is escaped. Code whose text now
    // ends in a backtick gets a space on both sides, as in "`` a` ``", since the sign would
    // otherwise merge with the closing marks. Bold that spans lines is closed and reopened for
    // each line where its old end no longer works.
    SelfTest::keys({
        {u"「\\」の後の語を消しても、「\\」は見えたまま"_s, u"# 題\n\\end‸{array}"_s, u"⌥⌫"_s, u"# 題\n\\\\‸{array}"_s},
        {u"そこに打った語は、元どおり「\\」に続く"_s, u"# 題\n\\end‸{array}"_s, u"⌥⌫ 「begin」"_s, u"# 題\n\\begin‸{array}"_s},
        {u"コードの中の「\\」は、そのまま"_s, u"# 題\n```\n\\end‸{array}\n```"_s, u"⌥⌫"_s, u"# 題\n```\n\\‸{array}\n```"_s},
        {u"字としての「[」は、後ろのリンクを取らない"_s, u"# 題\n前 […‸] 後\n[リ‸ンク](https://a.b)"_s, u"⌫"_s, u"# 題\n前 \\[…‸[ンク](https://a.b)"_s},
        {u"字としての「**」は、後ろの太字の記号と組にならない"_s, u"# 題\n> **一‸つ\n> **二‸つ**"_s, u"「x」"_s, u"# 題\n> \\**一x‸**つ**"_s},
        {u"字としての「`」は、後ろのコードの記号と組にならない"_s, u"# 題\n打つ `a‸b\n\n`d‸e` を"_s, u"「x」"_s, u"# 題\n打つ `ax‸``e`` を"_s},
        {u"「`」で始まるコードの後ろから消しても、コードはそのまま"_s, u"# 題\n(`` `t ‸``) x‸y"_s, u"⌫"_s, u"# 題\n(`` `t ``‸y"_s},
        {u"その途中から消しても、「`」は記号と混ざらない"_s, u"# 題\n(`` `‸t ``) x‸y"_s, u"⌫"_s, u"# 題\n(`` `‸ ``y"_s},
        {u"「`」が端に来たコードは、空白で記号と離れる"_s, u"# 題\n``a`‸b`` x‸y"_s, u"⌫"_s, u"# 題\n`` a`‸ ``y"_s},
        {u"コードのすぐ後ろに来た「`」は、字のまま"_s, u"# 題\n`a‸b` x ‸`c"_s, u"「y」"_s, u"# 題\n`ay‸`\\`c"_s},
        {u"「`」だけのコードは、字と一緒に消える"_s, u"# 題\nthe symbol (`` `‸ ``) is"_s, u"⌥⌫"_s, u"# 題\nthe ‸) is"_s},
        {u"コードに続く字も、「_」の斜体を崩さない"_s, u"# 題\nA _b‸_ is `0 <= x‸ < 1`"_s, u"「y」"_s, u"# 題\nA *b*y‸ `< 1`"_s},
        {u"行をまたぐ太字は、どちらから切っても太字のまま"_s, u"# 題\nwith **R‸un\nas Admin** x‸y"_s, u"⌫"_s, u"# 題\nwith **R‸**y"_s},
        {u"行をまたぐ太字の後ろから次の太字の途中まで消すと、1つの太字になる"_s, u"# 題\n**a\nb**‸ x **c‸d** e"_s, u"⌫"_s, u"# 題\n**a\nb‸d** e"_s},
        {u"行をまたぐ太字のすぐ後ろに字が来ても、次の太字は太字のまま"_s, u"# 題\n**a\nb**‸ x\n\ny‸z **c** d"_s, u"⌫"_s, u"# 題\n**a**\n**b**‸z **c** d"_s},
        {u"項目から、行をまたぐ太字の途中まで消しても、残りは太字"_s, u"# 題\n- a‸b\n\n**c‸d\ne** f ==g\nh== i"_s, u"⌫"_s, u"# 題\n- a‸**d**\n**e** f ==g\nh== i"_s},
        {u"行ごと消して、行をまたぐ太字の途中から残しても同じ"_s, u"# 題\n- ‸ab\n\n**c\nd‸e** f"_s, u"⌫"_s, u"# 題\n**‸e** f"_s},
        {u"行をまたぐ太字の1行目を消しても、2行目は太字"_s, u"# 題\nwith **‸Run‸\nas Admin** x"_s, u"⌫"_s, u"# 題\nwith ‸\n**as Admin** x"_s},
        {u"リンクに続く字でも同じ"_s, u"# 題\nA _b_‸ is an [_arra‸y_](g)"_s, u"「x」"_s, u"# 題\nA *b*x‸[_y_](g)"_s},
    });
}

// A fence is worth keeping only while code is left between its lines. Deleting into a block must
// therefore keep both fences or remove both.
void blocks()
{
    // Code pasted into a block lengthens the outer fence to four backticks, so that the inner
    // three can't close it. Pasted lines take on the prefix of their surroundings: "> " in a
    // quote, and five spaces under "  1. 二", two for its indent and three for "1. ". Letters typed
    // over a selection belong to one undo step together with the deletion, which is why a single
    // undo after x, y and z brings back "ld** c" and its selection.
    SelfTest::keys({
        {u"上の行からコードの途中まで消しても、残ったコードは枠の中"_s, u"# 題\n上の‸行\n```c\na\nb‸c\n```"_s, u"⌫"_s, u"# 題\n上の‸\n```c\nc\n```"_s},
        {u"コードの途中から下の行まで消しても同じ"_s, u"# 題\n```c\na‸b\nc\n```\n下の‸行"_s, u"「x」"_s, u"# 題\n```c\nax‸\n```\n行"_s},
        {u"コードが残らなければ、枠も消える"_s, u"# 題\n上の‸行\n```c\na\nb‸\n```\n下"_s, u"⌫"_s, u"# 題\n上の‸\n下"_s},
        {u"項目の頭に貼った項目は、その上に入る"_s, u"# 題\n- [x] ‸Call"_s, u"貼る「- [ ] a\n- [ ] b」"_s, u"# 題\n- [ ] a\n- [ ] b\n- [x] ‸Call"_s},
        {u"題に貼ったコードは、題の下に入る"_s, u"# ‸\n"_s, u"貼る「```python\na\n```」"_s, u"# \n```python\na\n```‸\n"_s},
        {u"コードの中に貼ったコードは、枠を終わらせない"_s, u"# 題\n```\n‸\n```\n下"_s, u"貼る「```c\na\n```」"_s, u"# 題\n````\n```c\na\n```‸\n````\n下"_s},
        {u"開く枠の行に貼った行は、コードに入る"_s, u"# 題\n```c‸\nab\n```"_s, u"貼る「x\ny」"_s, u"# 題\n```c\nx\ny\n‸ab\n```"_s},
        {u"開く枠の行末の改行は、下にほかのコードがあっても、枠を増やさない"_s, u"# 題\n```c‸\na\n```\n\n```d\nb\n```"_s, u"改行"_s, u"# 題\n```c\n‸\na\n```\n\n```d\nb\n```"_s},
        {u"太字を含めて選んで打った言葉は、一度で元に戻る"_s, u"# 題\na ‸**b** c‸ d"_s, u"「x」 「y」 undo"_s, u"# 題\na ‸**b** c‸ d"_s},
        {u"太字の途中から選んで打った言葉も、一度で元に戻る"_s, u"# 題\na **bo‸ld** c‸ d"_s, u"「x」 「y」 「z」 undo redo undo"_s, u"# 題\na **bo‸ld** c‸ d"_s},
        {u"コードから ↓ で出て打った字は、枠の下に入る"_s, u"# 題\n```\na\n‸\n```"_s, u"↓ 「下」"_s, u"# 題\n```\na\n\n```\n下‸"_s},
        {u"閉じる枠のすぐ前に打った字は、別の行になる"_s, u"# 題\n```\na\n‸```\n下"_s, u"「x」"_s, u"# 題\n```\na\nx‸\n```\n下"_s},
        {u"たためるコールアウトを打っても、空白は入らない"_s, u"# 題\n‸"_s, u"「>」 「 」 「[!note]」 「-」 「 」 「D」"_s, u"# 題\n> [!note]- D‸"_s},
        {u"引用に貼ったコードは、引用の中に入る"_s, u"# 題\n> 一‸\n下"_s, u"貼る「```\na\n```」"_s, u"# 題\n> 一\n> ```\n> a\n> ```‸\n下"_s},
        {u"項目の中のコードに貼った行は、そのコードに入る"_s, u"# 題\n- 一\n  ```\n  ‸b\n  ```\n下"_s, u"貼る「x\ny\n」"_s, u"# 題\n- 一\n  ```\n  x\n  y\n  ‸b\n  ```\n下"_s},
        {u"項目の中のコードを切って貼れば、元に戻る"_s, u"# 題\n- 一\n  ```\n  ‸if:\n    x\n  ‸y\n  ```\n下"_s, u"cut paste"_s, u"# 題\n- 一\n  ```\n  if:\n    x\n  ‸y\n  ```\n下"_s},
        {u"引用の中のコードでも同じ"_s, u"# 題\n> ```\n> ‸\n> ```\n下"_s, u"貼る「x\ny」"_s, u"# 題\n> ```\n> x\n> y‸\n> ```\n下"_s},
        {u"入れ子の項目に貼ったコードは、その項目の中に入る"_s, u"# 題\n- 一\n  1. 二‸\n下"_s, u"貼る「```\na\n```\n」"_s, u"# 題\n- 一\n  1. 二\n     ```\n     a\n     ```‸\n下"_s},
        {u"入れ子の項目に貼った項目は、同じ深さ"_s, u"# 題\n- 一\n\t- ‸"_s, u"貼る「- a\n- b」"_s, u"# 題\n- 一\n\t- a\n\t- b‸"_s},
    });
}

// The width of an indent comes from the text around it, not from a fixed setting.
void tabs()
{
    // In a list nested by two spaces, Tab moves "- c" from two to four; in code whose deeper line
    // has four spaces, it inserts four. In code inside an item, the two spaces that belong to the
    // item are not indentation of the code. The second ⇧Tab therefore finds nothing to remove, and
    // the block stays in the item. A "~~~" typed by hand as the closing line must not leave a
    // second one below it.
    SelfTest::keys({
        {u"Tab は、リストの字下げに合わせる"_s, u"# 題\n- a\n  - b\n  - c‸"_s, u"⇥"_s, u"# 題\n- a\n  - b\n    - c‸"_s},
        {u"コードの行を選んで Tab"_s, u"# 題\n```\n‸a\n  b‸\n```"_s, u"⇥"_s, u"# 題\n```\n‸  a\n    b‸\n```"_s},
        {u"項目の中のコードは、⇧Tab でも項目を出ない"_s, u"# 題\n- a\n  ```\n  ‸x\n  y‸\n  ```"_s, u"⇥ ⇧⇥ ⇧⇥"_s, u"# 題\n- a\n  ```\n‸  x\n  y‸\n  ```"_s},
        {u"コードの Tab は、その字下げの空白になる"_s, u"# 題\n```\na\n    b\n‸c\n```"_s, u"⇥"_s, u"# 題\n```\na\n    b\n    ‸c\n```"_s},
        {u"自分で閉じた「~~~」に、余分な枠が残らない"_s, u"# 題\n‸\n次"_s, u"「~~~」 改行 「a」 改行 「~」 「~」 「~」 改行 「b」"_s, u"# 題\n~~~\na\n~~~\nb‸\n次"_s},
    });
}

} // namespace

/// Marks that nobody sees stay whole, whatever is done to the text that shows.
void Sections::wholeMarks()
{
    words();
    lineBreaks();
    copies();
    cuts();
    drags();
    styles();
    insertions();
    remains();
    signsInText();
    blocks();
    tabs();
}
