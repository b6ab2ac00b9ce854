#include "core/markdown/TableCellText.h"
#include "core/markdown/TableDocument.h"
#include "core/markdown/TableEditing.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"

#include <algorithm>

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

/// A note with its tables shown as cells, and a caret in them.
class CellText {
public:
    explicit CellText(const QString &markdown) : m_display(TableDocument::display(markdown)) {}

    QString markdown() const { return TableDocument::markdown(m_display.text, m_display.originals); }
    const QString &text() const { return m_display.text; }
    TextRange selection() const { return m_selection; }
    QString selectedText() const { return text().sliced(m_selection.location, m_selection.length); }
    TableDocument::Group table() const { return TableDocument::groups(text()).value(0); }

    void select(TextRange selection) { m_selection = selection; }
    void moveTo(MarkdownTable::Cell cell) { m_selection = {table().textOf(cell).value().end(), 0}; }
    /// "row column" of the caret; nothing outside of tables.
    QString cell() const
    {
        const auto group = TableDocument::groupContaining(m_selection.location, text());
        const auto cell = group ? group->cellAt(m_selection.location) : std::nullopt;
        return cell ? u"%1 %2"_s.arg(cell->row).arg(cell->column) : QString();
    }

    void type(const QString &typed)
    {
        const TextReplacement edit{m_selection, typed};
        for (const TextReplacement &sound : TableDocument::safeEdits(m_selection, typed, text()).value_or(QList{edit})) {
            m_display.text = sound.appliedTo(text());
            m_selection = {sound.range.location + sound.text.size(), 0};
        }
    }
    void apply(const std::optional<EditResult> &result)
    {
        if (!result)
            return;
        if (result->edit)
            m_display.text = result->edit->appliedTo(text());
        m_selection = result->selection;
    }
    void choose(TableOperation operation)
    {
        for (const TableEditing::Action &action : TableEditing::actions(m_selection.location, text())) {
            if (action.operation == operation && action.enabled)
                return apply(action.result());
        }
    }

private:
    TableDocument::Display m_display;
    TextRange m_selection;
};

void tableModel()
{
    const QString aligned = u"| a | b |\n| :-- | --: |\n| 1 | 2 |"_s;
    same(u"表を読む: 3行・2列・寄せ"_s, MarkdownTable::parse(aligned) == MarkdownTable{{{u"a"_s, u"b"_s}, {u"1"_s, u"2"_s}}, {Align::Left, Align::Right}}, true);
    same(u"表を書き戻す: 寄せを残して幅をそろえる"_s, rewritten(aligned), u"| a   | b   |\n| :-- | --: |\n| 1   | 2   |"_s);
    const QString wide = u"| 名前   | x   |\n| ------ | :-: |\n| りんご | 1   |"_s;
    same(u"全角の文字は幅2で数えてそろえる"_s, rewritten(u"| 名前 | x |\n|---|:-:|\n| りんご | 1 |"_s), wide);
    same(u"書き戻した表をもう一度読んでも同じ"_s, rewritten(wide), wide);
    same(u"足りないセルは空で埋める"_s, MarkdownTable::parse(u"| a | b | c |\n| --- | --- | --- |\n| 1 |"_s).value().rows.last(), QStringList{u"1"_s, u""_s, u""_s});
    same(u"見出しより長い行があれば、列を足す"_s, rewritten(u"a | b\n--- | ---\n1 | 2 | 3"_s),
         u"| a   | b   |     |\n| --- | --- | --- |\n| 1   | 2   | 3   |"_s);
    for (const QString &text : {u"| a |\n| b |"_s, u"| a |\n| -:- |"_s, u"| a |\n| : |"_s, u"| a |"_s})
        same(u"区切りの行が無いものは表にしない"_s, MarkdownTable::parse(text).has_value(), false);

    MarkdownTable table = *MarkdownTable::parse(u"| a | b |\n| --- | --- |\n| 1 | 2 |"_s);
    report(u"最後のセルで Tab → 行を足して次の行の頭へ"_s, table.cellAfter({1, 1}) == MarkdownTable::Cell{2, 0} && table.rows.size() == 3, {});
    report(u"最後の行で Enter → 行を足して同じ列の下へ"_s, table.cellBelow({2, 1}) == MarkdownTable::Cell{3, 1} && table.rows.size() == 4, {});
    table.removeRow(0);
    same(u"見出しの行は消さない"_s, table.rows.size(), 4);
}

void cellTexts()
{
    const struct {
        QString name, edited, original, expected;
    } sources[] = {
        {u"セルの「|」は \\| にする"_s, u"a|b"_s, u""_s, u"a\\|b"_s},
        {u"書いた \\| はそのまま（セルを割らない）"_s, u"a\\|b\\\\|c"_s, u""_s, u"a\\|b\\\\\\|c"_s},
        {u"太字のセルは、記号を見せずに書き換えて太字のまま"_s, u"黄"_s, u"**黄色**"_s, u"**黄**"_s},
        {u"リンクのセルは、文字だけ書き換えて行き先は残す"_s, u"サイト"_s, u"[例](https://example.com/a)"_s, u"[サイト](https://example.com/a)"_s},
        {u"変えていないセルは記法のまま"_s, u"黄色"_s, u"**黄色**"_s, u"**黄色**"_s},
        {u"セルの改行は空白にする"_s, u"一\n二\r\n三"_s, u""_s, u"一 二 三"_s},
    };
    for (const auto &row : sources)
        same(row.name, TableCellText::source(row.edited, row.original), row.expected);
    same(u"\\| は「|」として書く"_s, TableCellText::display(u"a\\|b"_s), u"a|b"_s);
    same(u"太字のセルは記号を見せない"_s, TableCellText::display(u"**黄色**"_s), u"黄色"_s);
}

void thereAndBack()
{
    const struct {
        QString label, text;
    } notes[] = {
        {u"そろっていない表"_s, u"# 題\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\n後ろ"_s},
        {u"寄せ・全角・飾り"_s, u"| 項目 | 値 |\n| :--- | ---: |\n| りんご | **120** |\n| a \\| b | [x](y) |\n"_s},
        {u"ファイルの最後で改行の無い表"_s, u"前\n\n| a | b |\n| - | - |\n| 1 | 2 |"_s},
        {u"コードの中の表はそのまま"_s, u"```\n| a | b |\n| - | - |\n```\n"_s},
        {u"同じ表を2通りに書いたもの"_s, u"|a|\n|-|\n\n| a |\n| --- |\n"_s},
        {u"記号のフォントの文字"_s, u"\uE000 家\n\uE001\n| \uE000 |\n|-|\n\uE001 人\uFDD0\n"_s},
    };
    for (const auto &note : notes)
        same(u"表の行き来（"_s + note.label + u"）"_s, CellText(note.text).markdown(), note.text);
}

void keysInCells()
{
    const QString sample = u"# 題\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\n後ろ"_s;
    CellText note(sample);
    same(u"表はセルごとの段落になる"_s, note.text(), u"# 題\n\n\uE001-|-\uE000a\n\uE000b\n\uE0001\n\uE0002\n\n後ろ"_s);
    note.moveTo({1, 1});
    note.type(u"2"_s);
    same(u"セルに書くと、表を Markdown に戻して保存する"_s, note.markdown(), u"# 題\n\n| a   | b   |\n| --- | --- |\n| 1   | 22  |\n\n後ろ"_s);
    note.apply(TableEditing::tab(true, note.selection(), note.text(), true));
    report(u"最後のセルで Tab → 行を足して次の行の頭へ（表示のまま）"_s,
           note.cell() == u"2 0" && note.markdown().contains(u"| 1   | 22  |\n|     |     |"_s), note.markdown());
    note.apply(TableEditing::tab(false, note.selection(), note.text(), true));
    same(u"⇧Tab → 前のセルの文字を選ぶ"_s, note.selectedText(), u"22"_s);
    note.apply(TableEditing::tab(false, note.selection(), note.text(), true));
    same(u"セルの文字を選んだまま⇧Tabで移動できる"_s, note.selectedText(), u"1"_s);

    note = CellText(sample);
    note.moveTo({0, 1});
    note.apply(TableEditing::newline(note.selection(), note.text()));
    same(u"Enter → 同じ列の下のセルへ"_s, note.cell(), u"1 1"_s);
    note.apply(TableEditing::previousRow(note.selection(), note.text()));
    same(u"表で⇧Returnを押すと同じ列の上へ移動する"_s, note.cell(), u"0 1"_s);
    note.moveTo({1, 1});
    note.apply(TableEditing::vertical(false, note.selection(), note.selection().location + 1, note.text()));
    same(u"最後の行で ↓ → 表の後ろへ出る"_s, note.selection().location, note.table().range.end());
    note.moveTo({0, 0});
    note.apply(TableEditing::vertical(true, note.selection(), 0, note.text()));
    same(u"見出しで ↑ → 表の前へ出る"_s, note.selection().location, note.table().range.location - 1);
    const TextRange last = note.table().cells.last();
    report(u"セルの頭で ⌫ を押しても、となりのセルとつながらない"_s,
           TableEditing::blocksDelete(false, {last.location, 0}, note.text()) && TableEditing::blocksDelete(true, {last.end(), 0}, note.text())
               && !TableEditing::blocksDelete(true, {last.location, 0}, note.text()), {});

    note.moveTo({0, 1});
    QList<TextRange> selected;
    for (int times = 0; times < 2; ++times) {
        note.select(TableEditing::selectWithinTable(note.selection(), note.text()).value_or(TextRange()));
        selected.append(note.selection());
    }
    const QList<TextRange> cells = note.table().cells;
    report(u"表で⌘Aを押すたびにセル、表、メモ本文を選ぶ"_s,
           selected == QList{cells[1], cells.first().united(cells.last())} && !TableEditing::selectWithinTable(note.selection(), note.text()), {});
}

void editsAcrossCells()
{
    const QString sample = u"# 題\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\n後ろ"_s;
    const CellText original(sample);
    const QList<TextRange> cells = original.table().cells;
    const auto after = [&](TextRange selection, const QString &typed) {
        CellText note = original;
        note.select(selection);
        note.type(typed);
        return note.markdown();
    };
    same(u"セルをまたいで消すと、セルの中身だけ消える（表の形は残る）"_s, after(cells[2].united(cells[3]), u"x"_s),
         u"# 題\n\n| a   | b   |\n| --- | --- |\n| x   |     |\n\n後ろ"_s);
    same(u"セルに改行を含む文字を貼ると、改行は空白になる"_s, after(cells[3], u"a\nb"_s),
         u"# 題\n\n| a   | b   |\n| --- | --- |\n| 1   | a b |\n\n後ろ"_s);
    same(u"セルの中の書き換えはそのまま"_s, TableDocument::safeEdits(cells[3], u"z"_s, original.text()).has_value(), false);
    same(u"セルの区切りだけは消えない"_s, after({cells[2].end(), 2}, u""_s), sample);
    same(u"全部のセルを選んで消すと、表が消える"_s, after(cells.first().united(cells.last()), u""_s), u"# 題\n\n\n後ろ"_s);
    same(u"並んだ2つの表は、間の行を消しても1つにならない"_s, [] {
        CellText note(u"|a|\n|-|\n\n|b|\n|-|\n"_s);
        note.select({note.table().range.end(), 1});
        note.type({});
        return note.markdown();
    }(), u"|a|\n|-|\n\n|b|\n|-|\n"_s);
}

void tableCommands()
{
    CellText note(u"# 題\n\n| a | b |\n| --- | --- |\n| 1 | 2 |\n\n後\n"_s);
    note.moveTo({1, 0});
    note.choose(TableOperation::RowBelow);
    note.choose(TableOperation::ColumnRight);
    same(u"メニューバーの「表」: カーソルのあるセルを基準に、行を下に・列を右に足す"_s, note.markdown(),
         u"# 題\n\n| a   |     | b   |\n| --- | --- | --- |\n| 1   |     | 2   |\n|     |     |     |\n\n後\n"_s);
    note.choose(TableOperation::ColumnDelete);
    note.choose(TableOperation::RowDelete);
    note.choose(TableOperation::AlignCenter);
    same(u"メニューバーの「表」: 列を削除・行を削除・中央揃え"_s, note.markdown(), u"# 題\n\n| a   | b   |\n| :-: | --- |\n| 1   | 2   |\n\n後\n"_s);
    note.choose(TableOperation::AlignCenter);
    note.moveTo({1, 1});
    note.choose(TableOperation::RowDelete);
    same(u"最後の行を削除 → 見出しだけの表になる"_s, note.markdown(), u"# 題\n\n| a   | b   |\n| --- | --- |\n\n後\n"_s);
    note.choose(TableOperation::ColumnDelete);
    note.choose(TableOperation::ColumnDelete);
    note.choose(TableOperation::RowAbove);
    same(u"最後の列を削除 → 1列の表になる"_s, note.markdown(), u"# 題\n\n| a   |\n| --- |\n\n後\n"_s);
    same(u"メニューバーの「表」: カーソルが表の外にあるときは、何もしない"_s, TableEditing::actions(0, note.text()).size(), 0);

    note = CellText(u"# 題\n本文"_s);
    note.apply(TableEditing::insertTable(6, note.text(), true));
    same(u"表を挿入 → 2列・見出しと2行を、空の行をはさんで次の行に入れる"_s, note.markdown(),
         u"# 題\n本文\n\n|     |     |\n| --- | --- |\n|     |     |\n|     |     |\n"_s);
    same(u"表を挿入 → 最初のセルから書く"_s, note.cell(), u"0 0"_s);
    same(u"題の行には表を入れない"_s, TableEditing::insertTable(2, note.text(), true).has_value(), false);
    same(u"前書きの中には表を入れない"_s, TableEditing::insertTable(5, u"---\ntags: a\n---\n# 題\n"_s, true).has_value(), false);

    note = CellText({});
    note.type(u"|a|b|\n|-|-|"_s);
    same(u"書いている途中の表は、そのまま"_s, TableEditing::convertTypedTable(note.selection(), note.text()).has_value(), false);
    note.type(u"\n"_s);
    note.apply(TableEditing::convertTypedTable(note.selection(), note.text()));
    same(u"区切りの行の後ろで Enter → 表になり、次の行のセルへ"_s, note.text() + note.cell(), u"\uE001-|-\uE000a\n\uE000b\n\uE000\n\uE000\n1 0"_s);
}

} // namespace

void Sections::tableCells()
{
    tableModel();
    cellTexts();
    thereAndBack();
    keysInCells();
    editsAcrossCells();
    tableCommands();
}
