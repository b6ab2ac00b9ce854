/*
 * Checks which formats are reported as on when the caret or a selection sits in different kinds of
 * Markdown. One shared sample is marked at a different spot for each row and passed through
 * formatNames, whose words are compared with the row's. Three more checks use small texts of their
 * own.
 */
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/FormatNames.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;

void Sections::formatStates()
{
    const QString sample = u"# 題\n## 見出し2\n普通の **太字** と *斜体* と ***両方*** と ~~取消~~ と ==強調== と `**コード**`\n"
                           "- 箇条書き\n1. 番号\n> 引用\n```\nlet x = 1\n```\n---"_s;
    // The mark goes offset characters after the first place the anchor occurs, so an anchor must
    // not turn up earlier in the sample. The anchor 太字 with offset 1 gives **太‸字**, hence "body
    // bold".
    const struct {
        QString name, anchor;
        int offset;
        QString formats;
    } rows[] = {
        {u"題の行は見出し1"_s, u"# 題"_s, 2, u"heading1"_s},
        {u"見出し2"_s, u"## 見出し2"_s, 3, u"heading2"_s},
        {u"太字"_s, u"太字"_s, 1, u"body bold"_s},
        {u"斜体"_s, u"斜体"_s, 1, u"body italic"_s},
        {u"太字斜体"_s, u"両方"_s, 1, u"body bold italic"_s},
        {u"取り消し線"_s, u"取消"_s, 1, u"body strikethrough"_s},
        {u"ハイライト"_s, u"強調"_s, 1, u"body highlight"_s},
        {u"インラインコード内は太字にならない"_s, u"**コード**"_s, 3, u"body inlineCode"_s},
        {u"箇条書き"_s, u"箇条書き"_s, 1, u"body bulletList"_s},
        {u"番号付きリスト"_s, u"番号"_s, 1, u"body numberedList"_s},
        {u"引用"_s, u"引用"_s, 1, u"body quote"_s},
        {u"コードブロック"_s, u"let x = 1"_s, 1, u"codeBlock"_s},
        {u"区切り線"_s, u"---"_s, 1, u"none horizontalRule"_s},
    };
    for (const auto &row : rows) {
        QString marked = sample;
        marked.insert(sample.indexOf(row.anchor) + row.offset, u'‸');
        SelfTest::same(u"書式判定: "_s + row.name, formatNames(marked), row.formats);
    }
    SelfTest::same(u"書式判定: 空の **|** の中でも太字がON"_s, formatNames(u"# 題\n**‸**"_s), u"body bold"_s);
    SelfTest::same(u"書式判定: 斜体の端の太字は、斜体でもある"_s, formatNames(u"# 題\n*b **a‸***"_s), u"body bold italic"_s);
    // Three answers in one string: a bullet with a numbered line sets neither list flag, headings
    // of levels 2 and 3 have no common style, and five # signs don't count as a heading.
    SelfTest::same(u"書式判定: 種類の違う行を一緒に選ぶと、どちらでもない"_s,
                   formatNames(u"‸- 一\n1. 二‸"_s) + u" / "_s + formatNames(u"‸## 一\n### 二‸"_s) + u" / "_s + formatNames(u"##### ‸五"_s),
                   u"body / none / none"_s);
}
