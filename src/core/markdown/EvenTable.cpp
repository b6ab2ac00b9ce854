/*
 * Rewrites only the changed cells of a table and copies the rest of its lines, or gives up with
 * nothing. The old source is parsed and checked first; then each new row is paired with its old
 * line, whose fields are taken over with their blanks where the cell is the same.
 */
#include "core/markdown/EvenTable.h"

#include "base/Trim.h"

#include <algorithm>
#include <cstdlib>

using namespace Qt::StringLiterals;

namespace {

/// What stands between the pipes of a line, with its blanks.
QList<QStringView> fields(QStringView line)
{
    QList<QStringView> fields;
    for (const TextRange cell : MarkdownTable::cellRanges(line)) {
        qsizetype start = cell.location, end = cell.end();
        while (start > 0 && Trim::isSpaceOrTab(line[start - 1].unicode()))
            --start;
        while (end < line.size() && Trim::isSpaceOrTab(line[end].unicode()))
            ++end;
        fields.append(line.sliced(start, end - start));
    }
    return fields;
}

bool isCentred(QStringView field)
{
    // The difference below is the blanks behind less those before: "  Name  " gives 8 - 4 - 4 = 0.
    // Two blanks must stand before, so " Name " doesn't count.
    const qsizetype before = Trim::leadingSpacesAndTabs(field).size(), text = Trim::spacesAndTabs(field).size();
    return before > 1 && text > 0 && std::abs(field.size() - text - 2 * before) <= 1;
}

} // namespace

std::optional<QString> EvenTable::changed(const QString &source, const MarkdownTable &table)
{
    const auto before = MarkdownTable::parse(source);
    QList<QStringView> lines = QStringView(source).split(u'\n');
    const qsizetype columns = table.aligns.size(), width = MarkdownTable::displayWidth(lines.first());
    const auto isEven = [&](QStringView line) {
        return line.startsWith(u'|') && line.endsWith(u'|') && MarkdownTable::displayWidth(line) == width && fields(line).size() == columns;
    };
    if (!before || before->aligns != table.aligns || std::ranges::none_of(fields(lines.first()), isCentred) || !std::ranges::all_of(lines, isEven))
        return {};
    // Without the rule, a line has the same index as its row.
    const QStringView rule = lines.takeAt(1);
    const QList<QStringView> room = fields(rule);
    // If a different row is put in at index 1, `above` and `added` are both 1: row 2 is the old
    // row 1, and row 1 is new, as its old index 0 lies above the change.
    const qsizetype above = std::ranges::mismatch(before->rows, table.rows).in1 - before->rows.begin();
    const qsizetype added = table.rows.size() - before->rows.size();
    QStringList written;
    for (qsizetype row = 0; row < table.rows.size(); ++row) {
        const qsizetype old = row < above ? row : row - added;
        const bool isNew = row >= above && old < above;
        const QList<QStringView> known = isNew ? QList<QStringView>() : fields(lines[old]);
        QString line = u"|"_s;
        for (qsizetype column = 0; column < columns; ++column) {
            const QString &cell = table.rows[row][column];
            // One blank goes before the cell and at least one behind: in a field 8 wide, a cell of
            // 3 gets 8 - 1 - 3 = 4, and one of 7 has no room.
            const qsizetype blanks = MarkdownTable::displayWidth(room[column]) - 1 - MarkdownTable::displayWidth(cell);
            if (!isNew && before->rows[old][column] == cell)
                line += known[column];
            else if (blanks > 0)
                line += u' ' + cell + QString(blanks, u' ');
            else
                return {};
            line += u'|';
        }
        written.append(line);
    }
    written.insert(1, rule.toString());
    return written.join(u'\n');
}
