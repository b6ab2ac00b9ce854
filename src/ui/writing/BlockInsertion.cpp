#include "ui/writing/BlockInsertion.h"

#include "core/markdown/BlockInsertion.h"
#include "core/markdown/ImageLine.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/TitleLine.h"
#include "ui/writing/EditorHost.h"
#include "ui/text/TextSurface.h"

namespace {

/// A title stays one line, with the block below. A marker that stands out of sight before the caret stays with its text, below the
/// block, but that of an empty item gives way.
TextRange besideText(EditorHost &host, TextRange range)
{
    const StructureLine line = host.lineAt(range.location);
    const QString &text = host.surface().text();
    const auto title = host.hasTitleLine() ? TitleLine::locate(text, TitleLine::frontMatterEnd(text)) : std::nullopt;
    if (range.isEmpty() && title && title->line.location == line.start)
        return {line.contentEnd(), 0};
    if (const StructureLine last = host.lineAt(range.end()); last.start > line.start && last.kind.marker > 0 && range.end() <= last.start + last.kind.marker)
        return TextRange::between(range.location, last.start - 1);
    if (line.codeBlock || line.kind.marker == 0 || range != TextRange{line.start + line.kind.marker, 0})
        return range;
    const bool isEmpty = range.location == line.contentEnd();
    return {line.start, isEmpty ? line.kind.marker : 0};
}

/// With a blank line between it and a table, which would take it for one of its rows. Into a table it can't go: it stands below.
EditResult apartFromTables(EditorHost &host, TextRange place, const QString &markdown)
{
    const DocumentStructure &structure = host.structure();
    const auto isTable = [&structure](qsizetype line, int distance) {
        const auto beside = structure.lineBeside(line, distance);
        return beside && beside->table;
    };
    qsizetype first = structure.lineIndex(place.location);
    if (const auto table = structure.lines[first].table; table && place.isEmpty()) {
        const TableBlock lines = structure.table(*table);
        if (place.location > structure.lines[lines.firstLine].start) {
            first = lines.lastLine;
            place = {structure.lines[first].contentEnd(), 0};
        }
    }
    const qsizetype last = structure.lineIndex(place.end());
    const bool isBelow = isTable(first, place.location > structure.lines[first].start ? 0 : -1);
    const bool isAbove = isTable(last, place.end() < structure.lines[last].contentEnd() ? 0 : 1);
    const QString block = QString(isBelow, u'\n') + markdown + QString(isAbove, u'\n');
    EditResult result = BlockInsertion::insert(block, place, host.surface().text());
    result.selection.location -= isAbove;
    return result;
}

} // namespace

EditResult insertedBlock(EditorHost &host, TextRange range, const QString &markdown)
{
    const PlacedBlock *placed = host.blocks().at(range.location);
    const qsizetype place = placed ? range.location - placed->range.location : 0;
    if (placed && placed->block->isRow() && place + range.length <= placed->block->length() && ImageLine::tokens(markdown)) {
        if (!range.isEmpty()) {
            const QString picture = place == 0 ? markdown : u' ' + markdown;
            return {{{range, picture}}, {range.location + picture.size(), 0}};
        }
        if (place == 0)
            return {{{range, markdown + u' '}}, {range.location + markdown.size(), 0}};
        for (const TextRange item : placed->block->items()) {
            // What follows the last item, such as blanks, counts as its end.
            if (item.end() == place || (place == placed->block->length() && item == placed->block->items().last())) {
                const qsizetype end = placed->range.location + item.end();
                return {{{{end, 0}, u' ' + markdown}}, {end + 1 + markdown.size(), 0}};
            }
        }
    }
    const QString &text = host.surface().text();
    const auto insert = [&](TextRange at) { return std::optional(apartFromTables(host, at, markdown)); };
    return *LetterEdits::withBlock(LetterEdits::Note::of(text, host.structure(), host.hasTitleLine()), besideText(host, range), insert);
}
