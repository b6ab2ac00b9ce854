/*
 * Checks single edits that change what kind of block a line belongs to, and so where the blocks
 * around it begin and end. Each row compares the text and the caret before and after the keys.
 */
#include "diagnostics/KeyChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

/// What surrounds a line changes with its neighbours: none may keep the space of what it was before.
void Sections::blocksInPlace()
{
    // Several rows come in pairs, into a block and out of it again. Taking the marker off the
    // middle line of a quote leaves two quotes, and ⌫ at the start of plain text below a list
    // joins it to the last item.
    SelfTest::keys({
        {u"リストのすぐ下の本文を項目にする"_s, u"# 題\n- 一\n- 二\n‸本文\n次の行"_s, u"「- 」"_s, u"# 題\n- 一\n- 二\n- ‸本文\n次の行"_s},
        {u"リストの最後の項目を本文に戻す"_s, u"# 題\n- 一\n- ‸二\n本文\n次の行"_s, u"⌫"_s, u"# 題\n- 一\n‸二\n本文\n次の行"_s},
        {u"リストの最後の項目で改行する"_s, u"# 題\n- 一\n- 二‸\n本文"_s, u"改行 「三」"_s, u"# 題\n- 一\n- 二\n- 三‸\n本文"_s},
        {u"2つのリストの間の空の行を項目にする"_s, u"# 題\n- 一\n‸\n- 二\n本文"_s, u"「- 間」"_s, u"# 題\n- 一\n- 間‸\n- 二\n本文"_s},
        {u"本文の行を引用にする"_s, u"# 題\n本文\n‸引用にする行\n次の行"_s, u"「> 」"_s, u"# 題\n本文\n> ‸引用にする行\n次の行"_s},
        {u"引用のすぐ下の本文を引用にする"_s, u"# 題\n> 一\n‸二\n次の行"_s, u"「> 」"_s, u"# 題\n> 一\n> ‸二\n次の行"_s},
        {u"引用の最後の行を本文に戻す"_s, u"# 題\n> 一\n> ‸二\n次の行"_s, u"⌫"_s, u"# 題\n> 一\n‸二\n次の行"_s},
        {u"引用の途中の行を本文に戻す（2つの引用に分かれる）"_s, u"# 題\n> 一\n> ‸二\n> 三\n次の行"_s, u"⌫"_s, u"# 題\n> 一\n‸二\n> 三\n次の行"_s},
        {u"コードの囲みを開く"_s, u"# 題\n本文\n‸\n次の行\n終わり"_s, u"「```」"_s, u"# 題\n本文\n```‸\n次の行\n終わり"_s},
        {u"コードの囲みを閉じる"_s, u"# 題\n```\nコード\n‸\n次の行"_s, u"「```」"_s, u"# 題\n```\nコード\n```‸\n次の行"_s},
        {u"リストと本文の間の改行を消す"_s, u"# 題\n- 一\n- 二\n‸本文\n次の行"_s, u"⌫"_s, u"# 題\n- 一\n- 二‸本文\n次の行"_s},
    });
}
