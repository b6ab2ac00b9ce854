/*
 * Tells which lines a style may run across and joins the content of such neighbours into one
 * range.
 */
#include "core/markdown/StylesOverLines.h"

bool StylesOverLines::isPlain(const StructureLine &line)
{
    return line.kind.type == StructureLineKind::Body || line.kind.type == StructureLineKind::ImageRow;
}

std::optional<TextRange> StylesOverLines::paragraphAround(const DocumentStructure &structure, qsizetype index)
{
    const StructureLine line = structure.lines[index];
    if (!isPlain(line))
        return {};
    TextRange range = line.contentRange();
    for (const int step : {-1, 1}) {
        // Each side starts from the line itself, so a long run above doesn't use up the room
        // below. The length is tested before a line is added, so the last one may exceed the
        // limit.
        TextRange side = line.contentRange();
        int distance = step;
        for (auto next = structure.lineBeside(index, distance); next && isPlain(*next) && side.length <= longestParagraph;
             next = structure.lineBeside(index, distance += step))
            side = side.united(next->contentRange());
        range = range.united(side);
    }
    return range == line.contentRange() ? std::nullopt : std::optional(range);
}
