/*
 * Reads a pipe table into a grid of cell texts, edits the grid and writes it back as Markdown.
 * `parse` cuts the lines with `cellRanges` and pads short rows, so that `rows` and `aligns` agree
 * on the number of columns; the methods that add or remove a column change both together to keep
 * it so. `markdown` measures the columns with `displayWidth` and puts the rule back below the
 * header. `insertion` builds a new table by way of `empty` and `markdown`.
 */
#include "core/markdown/MarkdownTable.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Leaves room for a hyphen between two colons, ":-:", without which `isRule` would not accept the
// rule again.
constexpr qsizetype narrowestColumn = 3;
/// One long line among thousands of short ones would fill the memory with empty cells.
constexpr qsizetype mostCells = 1'000'000;

using Align = MarkdownTable::Align;

Align alignOf(QStringView rule)
{
    const bool left = rule.startsWith(u':');
    const bool right = rule.endsWith(u':');
    return left && right ? Align::Center : left ? Align::Left : right ? Align::Right : Align::None;
}

QString ruleOf(Align align, qsizetype width)
{
    QString rule(width, u'-');
    if (align == Align::Left || align == Align::Center)
        rule.front() = u':';
    if (align == Align::Right || align == Align::Center)
        rule.back() = u':';
    return rule;
}

bool isWide(char32_t character)
{
    static constexpr std::pair<char32_t, char32_t> ranges[] = {
        {0x1100, 0x115F}, {0x2E80, 0xA4CF}, {0xAC00, 0xD7A3}, {0xF900, 0xFAFF}, {0xFE30, 0xFE4F},
        {0xFF00, 0xFF60}, {0xFFE0, 0xFFE6}, {0x1F300, 0x1FAFF}, {0x20000, 0x3FFFD}};
    return std::ranges::any_of(ranges, [character](const auto &range) { return character >= range.first && character <= range.second; });
}

QString tableLine(const QStringList &cells) { return u"| "_s + cells.join(u" | "_s) + u" |"_s; }

} // namespace

QList<TextRange> MarkdownTable::cellRanges(QStringView line)
{
    const QStringView row = Trim::blanks(line);
    QList<TextRange> cells;
    const auto add = [&](QStringView cell) {
        const QStringView text = Trim::blanks(cell);
        // Ranges count from the start of `line`, not of the trimmed row, so they fit the caller's
        // text. An empty cell is placed where it begins, before its blanks.
        cells.append({text.isEmpty() ? cell.data() - line.data() : text.data() - line.data(), text.size()});
    };
    qsizetype start = 0;
    for (qsizetype at = 0; at < row.size(); ++at) {
        // Steps over whatever follows the backslash, so "a\|b" is one cell. The backslash stays in
        // its text.
        if (row[at] == u'\\') {
            ++at;
        } else if (row[at] == u'|') {
            add(row.sliced(start, at - start));
            start = at + 1;
        }
    }
    // What follows the last pipe is added even when it is empty, so the list has a front. "| a | b
    // |" gives four cells, and without the empty outer two, ranges at 2 and 6 remain.
    add(row.sliced(start));
    // The pipes at the ends only frame the row.
    if (cells.front().isEmpty())
        cells.removeFirst();
    if (!cells.isEmpty() && cells.back().isEmpty())
        cells.removeLast();
    return cells;
}

QStringList MarkdownTable::cells(QStringView line)
{
    QStringList cells;
    for (const TextRange cell : cellRanges(line))
        cells.append(line.sliced(cell.location, cell.length).toString());
    return cells;
}

bool MarkdownTable::isRule(QStringView cell)
{
    if (cell.startsWith(u':'))
        cell = cell.sliced(1);
    if (cell.endsWith(u':'))
        cell.chop(1);
    return !cell.isEmpty() && std::ranges::all_of(cell, [](QChar unit) { return unit == u'-'; });
}

std::optional<MarkdownTable> MarkdownTable::parse(QStringView text)
{
    QList<QStringView> lines = Lines::splitAtLineFeeds(text);
    if (lines.back().isEmpty())
        lines.removeLast();
    if (lines.size() < 2)
        return {};
    const QStringList rules = cells(lines[1]);
    if (rules.isEmpty() || !std::ranges::all_of(rules, isRule))
        return {};

    MarkdownTable table;
    for (const QString &rule : rules)
        table.aligns.append(alignOf(rule));
    lines.removeAt(1);
    // The longest row decides, so no cell is lost; columns beyond the rule get no alignment.
    qsizetype columns = rules.size();
    for (const QStringView line : lines) {
        table.rows.append(cells(line));
        columns = std::max(columns, table.rows.back().size());
    }
    // Divides because a product could overflow. The header is still among the rows, so the divisor
    // is at least 1. With 2000 rows, 500 columns are the limit.
    if (columns > mostCells / table.rows.size())
        return {};
    table.aligns.resize(columns, Align::None);
    for (QStringList &row : table.rows)
        row.resize(columns);
    return table;
}

MarkdownTable MarkdownTable::empty(qsizetype rows, qsizetype columns)
{
    return {QList<QStringList>(rows, QStringList(columns)), QList<Align>(columns, Align::None)};
}

QString MarkdownTable::markdown() const
{
    const qsizetype columns = aligns.size();
    QList<qsizetype> widths(columns, narrowestColumn);
    for (const QStringList &row : rows) {
        for (qsizetype column = 0; column < std::min(columns, row.size()); ++column)
            widths[column] = std::max(widths[column], displayWidth(row[column]));
    }
    QStringList lines;
    for (const QStringList &row : rows) {
        QStringList cells;
        for (qsizetype column = 0; column < columns; ++column) {
            const QString cell = row.value(column);
            // Padded by shown width, not by length: in a column as wide as two wide characters,
            // which is 4, "ab" gets two spaces.
            cells.append(cell + QString(widths[column] - displayWidth(cell), u' '));
        }
        lines.append(tableLine(cells));
    }
    QStringList rules;
    for (qsizetype column = 0; column < columns; ++column)
        rules.append(ruleOf(aligns[column], widths[column]));
    lines.insert(1, tableLine(rules));
    return lines.join(u'\n');
}

void MarkdownTable::insertRow(qsizetype index)
{
    // An index of 0 becomes 1, which keeps the header on top. The header must exist, or the lower
    // bound would exceed the upper one.
    rows.insert(std::clamp<qsizetype>(index, 1, rows.size()), QStringList(aligns.size()));
}

void MarkdownTable::removeRow(qsizetype index)
{
    if (index > 0 && index < rows.size())
        rows.removeAt(index);
}

void MarkdownTable::insertColumn(qsizetype index)
{
    index = std::clamp<qsizetype>(index, 0, aligns.size());
    for (QStringList &row : rows)
        row.insert(index, QString());
    aligns.insert(index, Align::None);
}

void MarkdownTable::removeColumn(qsizetype index)
{
    // The last column stays, since a table has at least one.
    if (aligns.size() < 2 || index < 0 || index >= aligns.size())
        return;
    for (QStringList &row : rows)
        row.removeAt(index);
    aligns.removeAt(index);
}

MarkdownTable::Cell MarkdownTable::cellAfter(Cell cell)
{
    if (cell.column + 1 < aligns.size())
        return {cell.row, cell.column + 1};
    // With two columns, the cell at row 1, column 1 leads to row 2, column 0.
    return cellBelow({cell.row, 0});
}

MarkdownTable::Cell MarkdownTable::cellBelow(Cell cell)
{
    if (cell.row + 1 >= rows.size())
        insertRow(rows.size());
    return {cell.row + 1, cell.column};
}

qsizetype MarkdownTable::displayWidth(QStringView text)
{
    qsizetype width = 0;
    for (qsizetype at = 0; at < text.size();) {
        const char32_t character = CharacterClasses::at(text, at);
        const QChar::Category category = QChar::category(character);
        if (category != QChar::Mark_NonSpacing && category != QChar::Mark_Enclosing)
            width += isWide(character) ? 2 : 1;
        at += U16_LENGTH(character);
    }
    return width;
}

MarkdownTable::Insertion MarkdownTable::insertion(qsizetype position, QStringView note)
{
    const Lines::Bounds line = Lines::lineBounds(note, {std::min(position, note.size()), 0});
    QString prefix;
    // A blank line keeps the table apart from text above it. In the note "abc" the insertion goes
    // to 3 and begins with two line feeds, so the table starts at 5. On an empty line right below
    // text, one is enough.
    if (!line.content().isEmpty())
        prefix = u"\n\n"_s;
    else if (line.start > 0 && !Lines::lineBounds(note, {line.start - 1, 0}).content().isEmpty())
        prefix = u"\n"_s;
    return {line.contentEnd, prefix + empty(3, 2).markdown() + u'\n', line.contentEnd + prefix.size()};
}
