/*
 * Checks the table model without an editor: Markdown is parsed to rows and alignments, changed,
 * and written back with even columns. A second part checks the text of single cells, which is put
 * on one line and escaped on its way into a note and unescaped for display.
 */
#include "core/markdown/MarkdownTable.h"
#include "core/markdown/TableCellText.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

using namespace Qt::StringLiterals;
using Align = MarkdownTable::Align;
using SelfTest::report;
using SelfTest::same;

namespace {

QString rewritten(const QString &text)
{
    const auto table = MarkdownTable::parse(text);
    return table ? table->markdown() : u"(表ではない)"_s;
}

void tableModel()
{
    const QString aligned = u"| a | b |\n| :-- | --: |\n| 1 | 2 |"_s;
    same(u"表を読む: 3行・2列・寄せ"_s, MarkdownTable::parse(aligned) == MarkdownTable{{{u"a"_s, u"b"_s}, {u"1"_s, u"2"_s}}, {Align::Left, Align::Right}}, true);
    same(u"表を書き戻す: 寄せを残して幅をそろえる"_s, rewritten(aligned), u"| a   | b   |\n| :-- | --: |\n| 1   | 2   |"_s);
    const QString wide = u"| 名前   | x   |\n| ------ | :-: |\n| りんご | 1   |"_s;
    // りんご is three characters but six columns wide, so its column gets six hyphens, while x is
    // padded to the least width of three.
    same(u"全角の文字は幅2で数えてそろえる"_s, rewritten(u"| 名前 | x |\n|---|:-:|\n| りんご | 1 |"_s), wide);
    same(u"書き戻した表をもう一度読んでも同じ"_s, rewritten(wide), wide);
    same(u"足りないセルは空で埋める"_s, MarkdownTable::parse(u"| a | b | c |\n| --- | --- | --- |\n| 1 |"_s).value().rows.last(), QStringList{u"1"_s, u""_s, u""_s});
    same(u"見出しより長い行があれば、列を足す"_s, rewritten(u"a | b\n--- | ---\n1 | 2 | 3"_s),
         u"| a   | b   |     |\n| --- | --- | --- |\n| 1   | 2   | 3   |"_s);
    for (const QString &text : {u"| a |\n| b |"_s, u"| a |\n| -:- |"_s, u"| a |\n| : |"_s, u"| a |"_s})
        same(u"区切りの行が無いものは表にしない"_s, MarkdownTable::parse(text).has_value(), false);

    // The steps build on one another. The table starts with two rows, heading included; Tab from
    // the last cell makes three, Return from the new last row makes four, and removing row 0 must
    // leave those four.
    MarkdownTable table = *MarkdownTable::parse(u"| a | b |\n| --- | --- |\n| 1 | 2 |"_s);
    report(u"最後のセルで Tab → 行を足して次の行の頭へ"_s, table.cellAfter({1, 1}) == MarkdownTable::Cell{2, 0} && table.rows.size() == 3, {});
    report(u"最後の行で Enter → 行を足して同じ列の下へ"_s, table.cellBelow({2, 1}) == MarkdownTable::Cell{3, 1} && table.rows.size() == 4, {});
    table.removeRow(0);
    same(u"見出しの行は消さない"_s, table.rows.size(), 4);
}

void cellTexts()
{
    // Line breaks are joined before escaping. In a\|b\\|c the first pipe is already escaped and
    // stays, but the two backslashes before the second cancel out, so that pipe still needs one of
    // its own: a\|b\\\|c.
    const struct {
        QString name, typed, expected;
    } sources[] = {
        {u"セルの「|」は \\| にする"_s, u"a|b"_s, u"a\\|b"_s},
        {u"書いた \\| はそのまま（セルを割らない）"_s, u"a\\|b\\\\|c"_s, u"a\\|b\\\\\\|c"_s},
        {u"セルの改行は空白にする"_s, u"一\n二\r\n三"_s, u"一 二 三"_s},
    };
    for (const auto &row : sources)
        same(row.name, TableCellText::escape(TableCellText::onOneLine(row.typed)), row.expected);
    same(u"\\| は「|」として書く"_s, TableCellText::display(u"a\\|b"_s), u"a|b"_s);
    same(u"太字のセルは記号を見せない"_s, TableCellText::display(u"**黄色**"_s), u"黄色"_s);
}

} // namespace

void Sections::tableCells()
{
    tableModel();
    cellTexts();
}
