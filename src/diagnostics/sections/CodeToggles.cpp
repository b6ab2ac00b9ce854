/*
 * Applies the inline code, bold and italic commands to selections that partly or wholly carry the
 * format already. A pair of ‸ encloses what is selected.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::codeToggles()
{
    // Code that contains a backtick needs a longer run around it, hence `` a`b ``. Spaces go
    // outside the bold marks, because Markdown does not read `** い **` as bold.
    SelfTest::edits({
        {u"一部だけコードの行を全部選ぶと、1つのコードにまとまる"_s, u"‸きキ`くク`けケ‸"_s, {u"mdInlineCode"}, u"`きキくクけケ`"_s},
        {u"コードの一部だけ選ぶと、そこだけ外れる"_s, u"`あ‸いう‸え`"_s, {u"mdInlineCode"}, u"`あ`いう`え`"_s},
        {u"全部コードなら外れる"_s, u"‸`あい`‸"_s, {u"mdInlineCode"}, u"あい"_s},
        {u"中に ` がある文字は長い ` で囲む"_s, u"‸a`b‸"_s, {u"mdInlineCode"}, u"`` a`b ``"_s},
        {u"コードの途中で選び終えても、コードを壊さない"_s, u"‸a `co‸de` b"_s, {u"mdBold"}, u"**a `code`** b"_s},
        {u"両端の空白は太字の外に出す"_s, u"あ‸ い ‸う"_s, {u"mdBold"}, u"あ **い** う"_s},
        {u"太字にしたあとも、同じ文字を選んだまま"_s, u"‸長文の**テスト**長文‸"_s, {u"mdBold"}, u"**‸長文のテスト長文‸**"_s},
        {u"もう一度押すと外れる"_s, u"‸長文の**テスト**長文‸"_s, {u"mdBold", u"mdBold"}, u"‸長文のテスト長文‸"_s},
        {u"複数行の斜体は太字の行を外さず重ねる"_s, u"‸**一**\n二‸"_s, {u"mdItalic"}, u"***一***\n*二*"_s},
    });
}
