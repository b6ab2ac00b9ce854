/*
 * Shows the tables of a note as blocks with one line for each cell, and writes them back as
 * Markdown. A block starts with a table mark and the signs of its columns, and a cell mark stands
 * before the text of each cell. `display` keeps the source of each table under the table that its
 * block reads as, so `markdown` can reuse it where nothing has changed. The group functions find
 * the blocks again in the text, and `safeEdits` uses them to keep edits off the marks.
 */
#include "core/markdown/TableDocument.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/TableCellText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Notes may hold the marks as characters of their own: symbol fonts use them. In the display text, two characters that
// Unicode keeps for programs stand for them.
constexpr char16_t firstStandIn = u'\uFDD0';
constexpr char16_t asItStands = u'\uFDD2'; ///< before one of these three that the note holds itself

bool isMark(QChar unit) { return unit == TableDocument::cellMark || unit == TableDocument::tableMark; }
bool isStandIn(QChar unit) { return unit >= firstStandIn && unit <= asItStands; }

QString withoutMarks(const QString &markdown)
{
    if (std::ranges::none_of(markdown, [](QChar unit) { return isMark(unit) || isStandIn(unit); }))
        return markdown;
    QString result;
    for (const QChar unit : markdown) {
        if (isStandIn(unit))
            result += asItStands;
        result += isMark(unit) ? QChar(unit.unicode() - TableDocument::cellMark + firstStandIn) : unit;
    }
    return result;
}

QString withItsMarks(const QString &text)
{
    if (std::ranges::none_of(text, isStandIn))
        return text;
    QString result;
    for (qsizetype at = 0; at < text.size(); ++at) {
        // The character behind the sign is taken as it is. If none follows, the index stays on the
        // sign itself, which is then kept.
        if (text[at] == asItStands)
            result += text[std::min(++at, text.size() - 1)];
        else
            result += isStandIn(text[at]) ? QChar(text[at].unicode() - firstStandIn + TableDocument::cellMark) : text[at];
    }
    return result;
}

Lines::Bounds lineAt(qsizetype location, QStringView text) { return Lines::lineBounds(text, {location, 0}); }

bool isMarkAt(qsizetype location, QStringView text) { return location < text.size() && isMark(text[location]); }

bool endsLine(QStringView text) { return !text.isEmpty() && Trim::isNewline(text.back().unicode()); }

bool hasText(Lines::Bounds line, QStringView text)
{
    return !Trim::spacesAndTabs(text.sliced(line.start, line.contentEnd - line.start)).isEmpty();
}

QString signOf(MarkdownTable::Align align)
{
    using Align = MarkdownTable::Align;
    return align == Align::Left ? u":-"_s : align == Align::Center ? u":-:"_s : align == Align::Right ? u"-:"_s : u"-"_s;
}

/// A table written anew, with the blank lines that keep it apart from its neighbours.
QString writtenTable(const TableDocument::Group &group, const MarkdownTable &table, QStringView display, QStringView before)
{
    // Behind a line with text, a second line break goes before the table. At the very start or
    // behind a blank line, nothing is added.
    QString result;
    if (before.endsWith(u'\n') && !before.endsWith(u"\n\n"))
        result += u'\n';
    result += table.markdown();
    const qsizetype end = group.range.end();
    if (endsLine(display.first(end)))
        result += u'\n';
    if (end < display.size() && hasText(lineAt(end, display), display))
        result += u'\n';
    return result;
}

/// What an edit may not touch in a block that it doesn't take away as a whole: all but the cells' texts.
QList<TextRange> bordersOf(const TableDocument::Group &group)
{
    // With T and C for the two marks and `\n` as one character, the block `T-|-Ca\nCb\n` at 0 has
    // cells at 5 and 8 and borders at 0 to 4, 6, 7 and 9. The character before a block is a border
    // too, as its table mark must stay at the start of a line.
    QList<TextRange> borders;
    if (group.range.location > 0)
        borders.append({group.range.location - 1, 1});
    qsizetype end = group.range.location;
    for (const TextRange cell : group.cells) {
        borders.append(TextRange::between(end, cell.location));
        end = cell.end();
        if (end < group.range.end())
            borders.append({end++, 1});
    }
    return borders;
}

// Needs the borders in text order, as `start` only moves forward. A range that borders cover
// entirely gives no pieces.
QList<TextRange> without(TextRange range, const QList<TextRange> &borders)
{
    QList<TextRange> pieces;
    qsizetype start = range.location;
    for (const TextRange border : borders) {
        if (!border.intersects(range))
            continue;
        if (border.location > start)
            pieces.append(TextRange::between(start, border.location));
        start = std::max(start, border.end());
    }
    if (start < range.end())
        pieces.append(TextRange::between(start, range.end()));
    return pieces;
}

QString cellTextFrom(const QString &replacement)
{
    return TableCellText::onOneLine(replacement).removeIf(isMark);
}

} // namespace

QList<TableDocument::TypedTable> TableDocument::typedTables(QStringView text)
{
    QList<TypedTable> tables;
    TextRange lines;
    const auto endRun = [&] {
        if (!lines.isEmpty()) {
            const TextRange range = lines.united(lineAt(lines.end(), text).range());
            if (auto table = MarkdownTable::parse(text.sliced(range.location, range.length)))
                tables.append({range, lines.end(), std::move(*table)});
        }
        lines = {};
    };
    if (text.contains(u'|')) {
        MarkdownParser::forEachLine(text, [&](const MarkdownParser::Visited &line) {
            if (line.kind.type == LineKind::Table)
                lines = lines.isEmpty() ? line.range : lines.united(line.range);
            else
                endRun();
            return true;
        });
        // A table in the last lines has no other line behind it to end its run.
        endRun();
    }
    return tables;
}

TableDocument::Display TableDocument::display(const QString &markdown)
{
    Display result;
    const QString text = withoutMarks(markdown);
    qsizetype done = 0;
    // Tables with equal content share a key, and their sources are listed in text order for
    // `markdown` to hand out again.
    for (const TypedTable &typed : typedTables(text)) {
        const QString block = displayText(typed.table);
        result.text += QStringView(text).sliced(done, typed.range.location - done);
        result.text += block;
        // As the block will be read, which has no line breaks within cells.
        result.originals[groupStartingAt(0, block)->table(block)].append(text.sliced(typed.range.location, typed.range.length));
        done = typed.range.end();
    }
    result.text += QStringView(text).sliced(done);
    return result;
}

QString TableDocument::markdown(const QString &display, const Originals &originals)
{
    if (std::ranges::none_of(display, isMark))
        return withItsMarks(display);
    QString result;
    QHash<MarkdownTable, qsizetype> met;
    for (qsizetype at = 0; at < display.size();) {
        const auto group = groupStartingAt(at, display);
        if (!group) {
            const qsizetype end = lineAt(at, display).end;
            result += QStringView(display).sliced(at, end - at).sliced(prefixLength(at, display));
            at = end;
            continue;
        }
        const MarkdownTable table = group->table(display);
        const QStringList sources = originals.value(table);
        if (sources.isEmpty()) {
            result += writtenTable(*group, table, display, result);
        } else {
            // Only a deleted line between them brings two tables together; they would be read as one.
            if (at > 0 && groupContaining(at - 1, display) && !result.endsWith(u"\n\n"))
                result += u'\n';
            // Equal tables take their sources in turn. With two sources, a third copy gets index
            // min(2, 1) = 1, the last one again.
            result += sources[std::min(met[table]++, sources.size() - 1)];
            // A source from the end of a note may lack the line break that it needs once text
            // follows.
            if (!endsLine(result) && group->range.end() < display.size())
                result += u'\n';
        }
        at = group->range.end();
    }
    return withItsMarks(result);
}

QString TableDocument::displayText(const MarkdownTable &table)
{
    QStringList signs;
    for (const MarkdownTable::Align align : table.aligns)
        signs.append(signOf(align));
    QString text;
    for (const QStringList &row : table.rows) {
        for (qsizetype column = 0; column < table.aligns.size(); ++column) {
            if (text.isEmpty())
                text += tableMark + signs.join(u'|');
            text += cellMark + TableCellText::onOneLine(row.value(column)) + u'\n';
        }
    }
    return text;
}

std::optional<MarkdownTable::Cell> TableDocument::Group::cellAt(qsizetype location) const
{
    // The end counts as well, so a place right behind the text is still in the cell. With 2
    // columns, the cell at index 3 is in row 1, column 1, both counted from 0.
    const auto found = std::ranges::find_if(cells, [location](TextRange cell) {
        return cell.location <= location && location <= cell.end();
    });
    if (found == cells.end())
        return {};
    const qsizetype index = found - cells.begin();
    return MarkdownTable::Cell{index / aligns.size(), index % aligns.size()};
}

std::optional<TextRange> TableDocument::Group::textOf(MarkdownTable::Cell cell) const
{
    // The column must be below the number of columns, since a larger one would count on into the
    // next row.
    const qsizetype index = cell.row * aligns.size() + cell.column;
    return index >= 0 && index < cells.size() ? std::optional(cells[index]) : std::nullopt;
}

MarkdownTable TableDocument::Group::table(QStringView text) const
{
    MarkdownTable table = MarkdownTable::empty(rowCount(), aligns.size());
    table.aligns = aligns;
    for (qsizetype index = 0; index < cells.size(); ++index) {
        const QStringView cell = text.sliced(cells[index].location, cells[index].length);
        // `display` and `markdown` both read blocks through here, so equal blocks give equal keys
        // for the sources.
        table.rows[index / aligns.size()][index % aligns.size()] = TableCellText::escape(cell);
    }
    return table;
}

qsizetype TableDocument::prefixLength(qsizetype lineStart, QStringView text)
{
    if (!isMarkAt(lineStart, text))
        return 0;
    if (text[lineStart] == cellMark)
        return 1;
    // In `T:-|-Ca`, with T and C for the marks, the cell mark is at 5, so the prefix is 6 long.
    // Without a cell mark it ends before the line break or with the text.
    for (qsizetype at = lineStart + 1; at < text.size(); ++at) {
        if (text[at] == cellMark)
            return at + 1 - lineStart;
        if (Trim::isNewline(text[at].unicode()))
            return at - lineStart;
    }
    return text.size() - lineStart;
}

std::optional<TableDocument::Group> TableDocument::groupStartingAt(qsizetype location, QStringView text)
{
    if (location >= text.size() || text[location] != tableMark)
        return {};
    const qsizetype prefix = prefixLength(location, text);
    Group group{.aligns = MarkdownTable::alignsFromSigns(text.sliced(location + 1, std::max<qsizetype>(0, prefix - 2)))};
    qsizetype end = location;
    do {
        const Lines::Bounds line = lineAt(end, text);
        const qsizetype start = end + (end == location ? prefix : 1);
        group.cells.append({start, std::max<qsizetype>(0, line.contentEnd - start)});
        end = line.end;
    } while (end < text.size() && text[end] == cellMark);
    group.range = TextRange::between(location, end);
    return group;
}

std::optional<TableDocument::Group> TableDocument::groupContaining(qsizetype location, QStringView text)
{
    if (text.isEmpty() || (location >= text.size() && endsLine(text)))
        return {};
    qsizetype start = lineAt(std::min(location, text.size() - 1), text).start;
    // Climbs from cell to cell up to the line with the table mark. If the climb ends on another
    // line, `groupStartingAt` gives nothing.
    while (start > 0 && text[start] == cellMark)
        start = lineAt(start - 1, text).start;
    return groupStartingAt(start, text);
}

QList<TableDocument::Group> TableDocument::groups(QStringView text)
{
    QList<Group> groups;
    for (qsizetype at = text.indexOf(tableMark); at >= 0; at = text.indexOf(tableMark, at)) {
        // A mark within a line starts no block. Behind a block, the search goes on from its end.
        if (at > 0 && !Trim::isNewline(text[at - 1].unicode())) {
            ++at;
            continue;
        }
        groups.append(*groupStartingAt(at, text));
        at = groups.back().range.end();
    }
    return groups;
}

// Gives no value where it has nothing to change about the edit, and otherwise the edits to make in
// its place.
std::optional<QList<TextReplacement>> TableDocument::safeEdits(TextRange range, const QString &replacement, QStringView text)
{
    QList<Group> touched = groups(text);
    touched.removeIf([range](const Group &group) {
        // The character before a block counts as touched, for without that line break the block
        // would no longer start a line. A block from 10 to 20 is touched by a range that ends at 9
        // or later and begins at 20 or earlier.
        return range.end() < std::max<qsizetype>(0, group.range.location - 1) || group.range.end() < range.location;
    });
    if (touched.isEmpty())
        return {};

    const QString cellText = cellTextFrom(replacement);
    if (range.isEmpty()) {
        const auto around = std::ranges::find_if(touched, [range](const Group &group) { return group.range.contains(range.location); });
        if (around == touched.end() || !around->cellAt(range.location) || cellText == replacement)
            return {};
        return QList<TextReplacement>{{range, cellText}};
    }

    // Whoever selects all cells means the table.
    const TextRange given = range;
    for (const Group &group : std::as_const(touched)) {
        if (range.contains(group.cells.front().united(group.cells.back())))
            range = range.united(group.range);
    }
    // A block that goes as a whole needs no borders.
    touched.removeIf([range](const Group &group) { return range.contains(group.range); });
    QList<TextRange> borders;
    for (const Group &group : std::as_const(touched))
        borders.append(bordersOf(group));
    const QList<TextRange> pieces = without(range, borders);

    // The range isn't empty here, so it can lack pieces only if borders cover it, and then
    // `borders` has a first one.
    const qsizetype start = pieces.isEmpty() ? std::max(range.location, borders.front().location) : pieces.front().location;
    const bool isInCell = std::ranges::any_of(touched, [start](const Group &group) { return group.cellAt(start).has_value(); });
    const QString &inserted = isInCell ? cellText : replacement;
    if (pieces.isEmpty())
        return QList<TextReplacement>{{{start, 0}, inserted}};
    if (pieces == QList{given} && inserted == replacement)
        return {};
    QList<TextReplacement> edits;
    // The last piece comes first, so that the places of the others stay right while the edits are
    // made in order. With `abc` at 5 and `def` at 10, a range from 6 to 11 gives {10, 1} with no
    // text and then {6, 2} with the new text.
    for (const TextRange piece : pieces)
        edits.prepend({piece, piece == pieces.front() ? inserted : QString()});
    return edits;
}

MarkdownTable::Insertion TableDocument::insertion(qsizetype position, QStringView text)
{
    MarkdownTable::Insertion insertion = MarkdownTable::insertion(position, text);
    // Keeps what comes before the table and puts a block in place of its Markdown, so `tableStart`
    // still holds.
    insertion.text.truncate(insertion.tableStart - insertion.location);
    insertion.text += displayText(MarkdownTable::empty(3, 2));
    return insertion;
}
