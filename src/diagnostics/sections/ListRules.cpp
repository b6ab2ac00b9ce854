/*
 * Runs editing commands by name on lists and headings and compares the text and caret they leave.
 * The rows mostly concern numbering: which numbers follow when an item is added, moved deeper or
 * taken out, and which must be left alone.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using SelfTest::Step;

void Sections::listRules()
{
    // Numbers follow where the list counts up, so a list written with 1. throughout and years such
    // as 1945, 1948, 1953 keep theirs. Leaving a list halfway takes two newlines: the first adds
    // an empty 2. and pushes b and c to 3. and 4., the second removes that item and brings them
    // back to 2. and 3. Rows without a ‸ expect the work on the last line. One step back from four
    // spaces leaves two.
    SelfTest::edits({
        {u"番号の途中で改行: 後ろの番号を送る（子の番号はそのまま）"_s, u"# 題\n\n1. 一つ目‸\n2. 二つ目\n\t1. 子\n3. 三つ目\n\n後\n"_s,
         {u"insertNewline"}, u"# 題\n\n1. 一つ目\n2. ‸\n3. 二つ目\n\t1. 子\n4. 三つ目\n\n後\n"_s},
        {u"全部「1.」で書いたリストは、改行しても後ろを変えない"_s, u"# 題\n\n1. 一つ目‸\n1. 二つ目\n"_s, {u"insertNewline"},
         u"# 題\n\n1. 一つ目\n2. ‸\n1. 二つ目\n"_s},
        {u"番号の項目を Tab で下げる: 下げた項目は 1 から、後ろは詰める"_s, u"# 題\n\n1. 一つ目\n2. 二つ目‸\n3. 三つ目\n"_s, {u"insertTab"},
         u"# 題\n\n1. 一つ目\n\t1. 二つ目‸\n2. 三つ目\n"_s},
        {u"下げて戻すと元の番号に戻る"_s, u"# 題\n\n1. 一つ目\n2. 二つ目‸\n3. 三つ目\n"_s, {u"insertTab", u"insertBacktab"},
         u"# 題\n\n1. 一つ目\n2. 二つ目‸\n3. 三つ目\n"_s},
        {u"二つだけの項目も、下げて戻すと元の番号に戻る"_s, u"1. 一つ目\n2. 二つ目‸"_s, {u"insertTab", u"insertBacktab"}, u"1. 一つ目\n2. 二つ目‸"_s},
        {u"日付で始まる行を字下げしても、日は変わらない"_s, u"3. Mai 1946‸\n"_s, {u"insertTab"}, u"\t3. Mai 1946‸\n"_s},
        {u"年で始まる行を下げて戻しても、どの年も変わらない"_s, u"1945. A\n1948. B‸\n1953. C"_s, {u"insertTab", u"insertBacktab"}, u"1945. A\n1948. B‸\n1953. C"_s},
        {u"見出しの字の頭で改行: 見出しはそのまま、上に空の行を入れる"_s, u"# 題\n\n前\n\n## ‸見出し\n\n後\n"_s,
         {u"insertNewline", Step::typing(u"あ"_s)}, u"# 題\n\n前\n\n\n## あ‸見出し\n\n後\n"_s},
        {u"空の見出しで改行: 見出しをやめて本文にする"_s, u"# 題\n\n前\n\n## ‸\n\n後\n"_s, {u"insertNewline"}, u"# 題\n\n前\n\n‸\n\n後\n"_s},
        {u"題の字の頭で改行: 何もしない（題を空にしない）"_s, u"# ‸題の文\n\n本文\n"_s, {u"insertNewline"}, SelfTest::nothing},
        {u"リスト字下げ戻し: 空白4つで ⇧Tab すると2空白ずつ1段だけ戻る"_s, u"# 題\n    - 項目"_s, {u"insertBacktab"}, u"# 題\n  - 項目‸"_s},
        {u"入れ子番号リスト: 空の2段目で Return すると1段浅くなり親の続き番号（2.）になる"_s, u"# 題\n1. 一\n\t1. "_s, {u"insertNewline"},
         u"# 題\n1. 一\n2. ‸"_s},
        {u"途中でリストをやめると、後ろの番号は元に戻る"_s, u"1. a‸\n2. b\n3. c"_s, {u"insertNewline"_s, u"insertNewline"_s}, u"1. a\n‸\n2. b\n3. c"_s},
        {u"空の項目を戻すと、親のリストの後ろの番号も送る"_s, u"1. a\n   1. b\n   2. ‸\n2. c"_s, {u"insertNewline"}, u"1. a\n   1. b\n2. ‸\n3. c"_s},
        {u"変更なし操作: 字下げが無い行で ⇧Tab しても何も変わらない"_s, u"# 題\n‸本文"_s, {u"insertBacktab"}, SelfTest::nothing},
    });
}
