/*
 * Checks the commands that insert or remove whole blocks: code fences, horizontal rules and
 * footnotes, with two rows on bold. A row gives the text before, the commands and the text after,
 * with ‸ for the caret or, in a pair, the selection.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::blockCommands()
{
    // A fence must be longer than any inside it, so text with a fence of four backticks gets five.
    // A rule is set off by an empty line, because --- directly below a paragraph makes that a
    // heading in Markdown. A new footnote takes the highest number plus one: with [^2] present it
    // is 3. 9223372036854775807 is the largest signed 64-bit value and has no successor, and the
    // longer number doesn't fit at all, so both are passed over and the new one is 1. Bold around
    // 2**3 escapes the inner asterisks, which would otherwise end it early.
    SelfTest::edits({
        {u"コードブロック: 行を囲み、もう一度で外す"_s, u"# 題\nコ‸ード\n後"_s, {u"mdCodeBlock"}, u"# 題\n```\nコ‸ード\n```\n後"_s},
        {u"コードブロック: 中で押すと囲みを外す"_s, u"# 題\n```swift\nコ‸ード\n```\n後"_s, {u"mdCodeBlock"}, u"# 題\nコ‸ード\n後"_s},
        {u"コードブロック: CR LF で終わる行でも、囲みだけを外す"_s, u"```\r\nコード‸\r\n```\r\n後"_s, {u"mdCodeBlock"}, u"コード‸\r\n後"_s},
        {u"コードブロック: 囲みを含む文は、もっと長い囲みで囲む"_s, u"# 題\n‸例\n````\na\n````\n終‸"_s, {u"mdCodeBlock"},
         u"# 題\n`````\n‸例\n````\na\n````\n終‸\n`````"_s},
        {u"コードブロック: 閉じていない囲みの中では、その囲みだけを外す"_s, u"```\nコ‸ード\n\n```js\na\n```\n後"_s, {u"mdCodeBlock"},
         u"コ‸ード\n\n```js\na\n```\n後"_s},
        {u"コードブロック: 下に囲みが無くても同じ"_s, u"前\n```\nコ‸ード"_s, {u"mdCodeBlock"}, u"前\nコ‸ード"_s},
        {u"コードブロック: 空の行では中にカーソルを置く"_s, u"# 題\n‸"_s, {u"mdCodeBlock"}, u"# 題\n```\n‸\n```"_s},
        {u"題の行をコードブロックにしない"_s, u"# 題‸\n"_s, {u"mdCodeBlock"}, SelfTest::nothing},
        {u"区切り線: 本文の終わりでは空いた行をはさむ"_s, u"# 題\n本文"_s, {u"mdHorizontalRule"}, u"# 題\n本文\n\n---\n‸"_s},
        {u"区切り線: 空いた行に引く"_s, u"# 題\n\n"_s, {u"mdHorizontalRule"}, u"# 題\n\n---\n‸"_s},
        {u"区切り線: 項目や見出しの頭では、その上に引く"_s, u"# 題\n- 前\n- ‸後"_s, {u"mdHorizontalRule"}, u"# 題\n- 前\n\n---\n‸- 後"_s},
        {u"区切り線: 空の項目は区切り線に替わる"_s, u"# 題\n- 前\n- ‸\n後"_s, {u"mdHorizontalRule"}, u"# 題\n- 前\n\n---\n‸\n後"_s},
        {u"区切り線: 区切り線の行では消す"_s, u"# 題\n\n-‸--\n後"_s, {u"mdHorizontalRule"}, u"# 題\n\n‸後"_s},
        {u"区切り線: 区切り線まで選んでも、その線は消さない"_s, u"‸前\n---‸\n後"_s, {u"mdHorizontalRule"}, u"前\n---\n\n---\n‸\n後"_s},
        {u"区切り線: 選んだ文字は消さない"_s, u"# 題\n前‸中‸後"_s, {u"mdHorizontalRule"}, u"# 題\n前中\n\n---\n‸後"_s},
        {u"脚注: 最初の注は空いた行のあとに置く"_s, u"# 題\n本文"_s, {u"mdInsertFootnote"}, u"# 題\n本文[^1]\n\n[^1]: ‸"_s},
        {u"脚注: 次の注はすぐ下に続き、番号はいちばん大きい番号の次"_s, u"# 題\n本‸文[^2]\n\n[^2]: 注の文\n"_s, {u"mdInsertFootnote"},
         u"# 題\n本[^3]文[^2]\n\n[^2]: 注の文\n[^3]: ‸"_s},
        {u"脚注: 数えられない番号は数に入れない"_s, u"# 題\n本文[^9223372036854775807][^99999999999999999999]"_s, {u"mdInsertFootnote"},
         u"# 題\n本文[^9223372036854775807][^99999999999999999999][^1]\n\n[^1]: ‸"_s},
        {u"脚注: 題の行では何もしない"_s, u"# 題‸\n本文"_s, {u"mdInsertFootnote"}, SelfTest::nothing},
        {u"表や空いた行だけを選んだ太字は何もしない"_s, u"# 題\n‸| a |\n\n  | b |‸"_s, {u"mdBold"}, SelfTest::nothing},
        {u"文字の中の記号とぶつかるときは、その記号を打ち消す"_s, u"# 題\n‸2**3‸"_s, {u"mdBold"}, u"# 題\n**‸2\\**3‸**"_s},
    });
}
