#include "core/markdown/StylesOverLines.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/TitleLine.h"

#include <algorithm>

namespace {

/// The styles that cross line ends in the paragraphs that a selection touches.
QList<InlineSpan> stylesIn(TextRange selection, QStringView text)
{
    const DocumentStructure structure(text, TitleLine::frontMatterEnd(text));
    const qsizetype last = structure.lineIndex(selection.end());
    QList<InlineSpan> styles;
    for (qsizetype line = structure.lineIndex(selection.location); line <= last; ++line) {
        const auto paragraph = StylesOverLines::paragraphAround(structure, line);
        if (!paragraph)
            continue;
        if (paragraph->length <= StylesOverLines::longestParagraph)
            styles += InlineAnalyzer::acrossLines(text, *paragraph);
        line = structure.lineIndex(paragraph->end());
    }
    return styles;
}

/// Where a line's marks go: beside its text, and before a backslash that breaks it.
TextRange textOf(TextRange line, QStringView text)
{
    qsizetype start = line.location, end = line.end();
    while (start < end && Trim::isBlank(text[start].unicode()))
        ++start;
    while (end > start && (Trim::isBlank(text[end - 1].unicode()) || text[end - 1] == u'\\'))
        --end;
    return TextRange::between(start, end);
}

} // namespace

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
        TextRange side = line.contentRange();
        int distance = step;
        for (auto next = structure.lineBeside(index, distance); next && isPlain(*next) && side.length <= longestParagraph;
             next = structure.lineBeside(index, distance += step))
            side = side.united(next->contentRange());
        range = range.united(side);
    }
    return range == line.contentRange() ? std::nullopt : std::optional(range);
}

std::optional<StylesOverLines::Parted> StylesOverLines::parted(TextRange selection, QStringView text)
{
    struct Mark {
        qsizetype place;
        QStringView text;
        bool opens;
    };
    QList<Mark> marks;
    for (const InlineSpan &span : stylesIn(selection, text)) {
        if (!span.range.intersects(selection))
            continue;
        const QStringView mark = text.sliced(span.open.location, span.open.length);
        for (qsizetype start = span.open.end(); start < span.close.location;) {
            const Lines::Bounds line = Lines::paragraphBounds(text, {start, 0});
            const TextRange part = textOf(TextRange::between(start, std::min(line.contentEnd, span.close.location)), text);
            if (start > span.open.end())
                marks.append({part.location, mark, true});
            if (line.contentEnd < span.close.location)
                marks.append({part.end(), mark, false});
            start = line.end;
        }
    }
    if (marks.isEmpty())
        return {};
    std::ranges::stable_sort(marks, std::greater(), &Mark::place);
    Parted parted{text.toString(), selection};
    qsizetype start = selection.location, end = selection.end();
    for (const Mark &mark : marks) {
        parted.text.insert(mark.place, mark.text);
        start += mark.place < selection.location || (mark.opens && mark.place == selection.location) ? mark.text.size() : 0;
        end += mark.place < selection.end() ? mark.text.size() : 0;
    }
    parted.selection = TextRange::between(start, std::max(start, end));
    return parted;
}
