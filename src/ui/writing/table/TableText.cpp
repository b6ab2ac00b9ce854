/*
 * Translates between offsets in the note's source and places in the cells of a table, where text
 * is counted as people read it. Everything goes through the structure's lines: the first line of a
 * table is row 0, the second is the rule and no row, and line n after that is row n - 1. The cells
 * of a line are found anew from its source at each call, so results hold only until the note
 * changes.
 */
#include "ui/writing/table/TableText.h"

#include "ui/text/TextSurface.h"

#include <algorithm>

namespace {

QList<TextRange> sourcesIn(EditorHost &host, const StructureLine &line)
{
    // Other lines have no cells, and callers pass over the empty list.
    if (line.kind.type != StructureLineKind::TableRow)
        return {};
    QList<TextRange> cells = MarkdownTable::cellRanges(host.surface().store().view(line.contentRange()));
    for (TextRange &cell : cells)
        cell = cell.shifted(line.start);
    return cells;
}

/// The sources of a row's cells, in the note.
QList<TextRange> sources(EditorHost &host, TextRange table, qsizetype row)
{
    const DocumentStructure &structure = host.structure();
    return sourcesIn(host, structure.lines[structure.lineIndex(table.location) + row + (row > 0)]); // past the rule
}

/// The part of a range that lies in a cell, as people read it there.
TextRange inCell(EditorHost &host, TextRange source, TextRange range)
{
    const TextRange part = range.intersection(source);
    const auto written = [&](qsizetype offset) {
        // An offset between the backslash and its bar would count the backslash as a letter. In
        // `a\|b` the offset 2 goes back to 1 and gives one letter. At the source's end the bar is
        // the one between cells, and is left alone.
        if (offset < source.end() && host.surface().store().text()[offset] == u'|')
            --offset; // a cell's own bar shows without the backslash before it
        return CellLook::written(host.surface().store().view(TextRange::between(source.location, offset)).toString()).size();
    };
    return TextRange::between(written(part.location), written(part.end()));
}

} // namespace

std::optional<TableText::Place> TableText::placeOf(EditorHost &host, TextRange table, TextRange range)
{
    const qsizetype line = host.structure().lineIndex(range.location) - host.structure().lineIndex(table.location);
    // Nothing on the rule, and nothing that reaches out of the table, has a place.
    if (!table.contains(range) || line == 1)
        return {};
    const qsizetype row = line - (line > 0);
    const QList<TextRange> cells = sources(host, table, row);
    for (qsizetype column = 0; column < cells.size(); ++column) {
        // The range has to lie in one cell entirely; one that spans two finds none.
        if (cells[column].contains(range))
            return Place{{row, column}, inCell(host, cells[column], range)};
    }
    return {};
}

qsizetype TableText::placeIn(EditorHost &host, TextRange table, MarkdownTable::Cell cell, qsizetype offset)
{
    const QList<TextRange> cells = sources(host, table, cell.row);
    if (cells.isEmpty())
        return table.location;
    // In a row of two cells, column 3 is taken as column 1, the last one there.
    const TextRange source = cells[std::min(cell.column, cells.size() - 1)]; // rows may end early
    return source.location + CellLook::placeInSource(host.surface().store().view(source), offset);
}

QList<TableText::Part> TableText::parts(EditorHost &host, TextRange table, TextRange selection)
{
    const DocumentStructure &structure = host.structure();
    const qsizetype first = structure.lineIndex(table.location);
    QList<Part> parts;
    const TextRange reached = selection.intersection(table);
    for (qsizetype line = structure.lineIndex(reached.location); line <= structure.lineIndex(reached.end()); ++line) {
        const QList<TextRange> cells = sourcesIn(host, structure.lines[line]);
        for (qsizetype column = 0; column < cells.size(); ++column) {
            const TextRange selected = cells[column].intersection(selection);
            // An empty cell counts when the selection goes over its position, as an intersection
            // could never show it. One with text needs at least one selected character; touching
            // its edge isn't enough.
            if (cells[column].isEmpty() ? selection.contains(cells[column]) : !selected.isEmpty())
                parts.append({{line - first - (line > first), column}, cells[column], selected});
        }
    }
    return parts;
}

qsizetype TableText::nearestPlace(EditorHost &host, TextRange table, qsizetype place, bool forward)
{
    const DocumentStructure &structure = host.structure();
    const qsizetype first = structure.lineIndex(table.location), last = structure.lineIndex(table.end());
    // Starts at the line of the place and goes on to the table's edge; lines without cells, like
    // the rule, are passed over.
    for (qsizetype line = structure.lineIndex(place); line >= first && line <= last; line += forward ? 1 : -1) {
        QList<TextRange> cells = sourcesIn(host, structure.lines[line]);
        if (!forward)
            std::ranges::reverse(cells);
        for (const TextRange cell : std::as_const(cells)) {
            // A place within a cell stays, one between cells goes to the nearer edge of the next
            // in that direction. With cells from 2 to 5 and from 8 to 11, 6 becomes 8 forward and
            // 5 backward.
            if (forward ? place <= cell.end() : cell.location <= place)
                return forward ? std::max(place, cell.location) : std::min(place, cell.end());
        }
    }
    return forward ? table.end() : table.location;
}

TableGrid::Highlights TableText::highlights(EditorHost &host, TextRange table)
{
    const QList<TextHighlight> all = host.surface().flow().highlights(table);
    // The empty function must not be called; `TableGrid::paintCell` tests for it.
    if (all.isEmpty())
        return {};
    // The highlights are copied as they are now, but the cells are looked up when the function is
    // called, so it should be used before the note changes.
    return [&host, table, all](MarkdownTable::Cell cell) {
        // `value` answers an empty range where a row ends early, instead of reading past the list.
        const TextRange source = sources(host, table, cell.row).value(cell.column);
        QList<TextHighlight> marks;
        for (const TextHighlight &highlight : all) {
            if (highlight.range.intersects(source))
                marks.append({inCell(host, source, highlight.range), highlight.background, highlight.text});
        }
        return marks;
    };
}
