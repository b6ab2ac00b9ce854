/*
 * Runs Return and the callout commands on quoted `> [!NOTE]` blocks and compares the text and
 * caret left behind. Each row gives a name, the text before, the commands in order and the text
 * after, with ‸ for the caret. Between the two tables, the format state at a caret inside a
 * callout is compared as a string.
 */
#include "diagnostics/EditChecks.h"
#include "diagnostics/sections/FormatNames.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::callouts()
{
    // These texts carry no ‸, and the results expect the break at their end. One Return goes on
    // with `> `; a second, on that empty line, takes the prefix away instead of adding a line.
    SelfTest::edits({
        {u"コールアウトの中で改行すると、次の行もコールアウトの中"_s, u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下"_s, {u"insertNewline"},
         u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下\n> ‸"_s},
        {u"コールアウトの空の行で改行すると、コールアウトから出る"_s, u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下"_s,
         {u"insertNewline", u"insertNewline"}, u"# 題\n> [!TIP] 鍵の場所\n> 植木鉢の下\n‸"_s},
        {u"タイトル省略の1行目の終わりで改行すると、コールアウトの中身の行ができる"_s, u"# 題\n> [!NOTE]"_s, {u"insertNewline"},
         u"# 題\n> [!NOTE]\n> ‸"_s},
    });

    SelfTest::same(u"コールアウトの中では書式状態が「コールアウト」だけになり、本文・引用と重ならない"_s,
                   formatNames(u"# 題\n> [!NOTE]\n> 中‸身"_s), u"none callout:NOTE"_s);
    SelfTest::same(u"コールアウトの中では書式状態から今の種類も取れる"_s, formatNames(u"# 題\n> [!TIP]\n> 中‸身"_s), u"none callout:TIP"_s);

    // `mdCallout` wraps a plain line but unwraps when the caret is already inside, while a kind
    // command there rewrites the kind alone. In the last row NOTE grows to WARNING, 4 letters to
    // 7, so the caret behind it must move by 3 to stay in front of 本文.
    SelfTest::edits({
        {u"書式の「コールアウト」: 本文の行を中身にして、補足のコールアウトにする"_s, u"# 題\nメ‸モ\n"_s, {u"mdCallout"},
         u"# 題\n> [!NOTE]\n> メモ‸\n"_s},
        {u"コールアウトの中で別の種類を選ぶと、種類だけ書き換える"_s, u"# 題\n> [!NOTE]\n> メ‸モ\n"_s, {u"mdCalloutTip"},
         u"# 題\n> [!TIP]\n> メ‸モ\n"_s},
        {u"コールアウトの中でもう一度押すと、外れて元の行に戻る"_s, u"# 題\n> [!NOTE]\n> メ‸モ\n"_s, {u"mdCallout"}, u"# 題\nメモ‸\n"_s},
        {u"タイトルのあるコールアウトを外すと、タイトルはふつうの行で残る"_s, u"# 題\n> [!WARNING] 気をつける\n> 中身"_s, {u"mdCallout"},
         u"# 題\n気をつける‸\n中身"_s},
        {u"タイトルの行で「コールアウト」を押すと、タイトルの下に入れる"_s, u"# ‸題"_s, {u"mdCallout"}, u"# 題\n> [!NOTE]\n> ‸"_s},
        {u"コールアウト: 種類変更で後ろのカーソル位置が文字数差ぶん補正される"_s, u"# 題\n> [!NOTE] 見出し\n> ‸本文\n"_s, {u"mdCalloutWarning"},
         u"# 題\n> [!WARNING] 見出し\n> ‸本文\n"_s},
    });
}
