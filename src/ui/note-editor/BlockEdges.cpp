/*
 * Finds out whether the caret is at the edge of something drawn as one, and which line ends a text
 * needs there. `at` asks for the drawn block in the caret's line and turns to the fences of code
 * and front matter only without one. `roomFor` makes a place, line ends and a lead of that answer;
 * neither edits the text.
 */
#include "ui/note-editor/BlockEdges.h"

#include "base/Trim.h"
#include "ui/note-editor/LineBlocks.h"

using namespace Qt::StringLiterals;

namespace BlockEdges {
namespace {

/// What a line begins with that belongs to the quote or the item around it.
QStringView leadOf(const EditorContext &context, const StructureLine &line)
{
    const QStringView text = context.store.view(line.contentRange());
    // A line may be shorter than its marker, and `first` must not go beyond it.
    if (line.kind.type == StructureLineKind::Quote)
        return text.first(std::min(line.kind.marker, text.size()));
    const QStringView blanks = Trim::leadingSpacesAndTabs(text);
    if (line.kind.type == StructureLineKind::ImageRow)
        return blanks == u' ' ? QStringView() : blanks; // one alone parted it from another picture
    return line.kind.isFence() ? blanks : QStringView();
}

/// A letter before a fence would undo it, and one behind a closing fence that nobody sees as text.
std::optional<Edge> fenceEdge(const EditorContext &context, const StructureLine &line, qsizetype caret)
{
    if (!line.kind.isFence())
        return {};
    const DocumentStructure &structure = context.lines.structure();
    const qsizetype index = context.lines.lineIndex(line.start);
    const auto block = LineBlocks::closedCodeBlock(structure, index);
    const auto &front = structure.frontMatterLines;
    const bool closes = block ? index == block->last : front && index == front->last;
    const qsizetype start = line.start + leadOf(context, line).size();
    const bool isAbove = block ? index == block->first : closes;
    // With an opening fence "  ```" at 10, the places 10 to 12 are its start; with a closing one
    // only 10 is, since text behind its indentation would still be inside the code.
    if ((block || closes) && caret <= (isAbove ? start : line.start))
        return Edge::Start;
    const bool isBehind = (closes || (front && index == front->first)) && caret == line.contentEnd();
    return isBehind && context.reveal.mode() == SyntaxReveal::Mode::Hidden ? std::optional(Edge::End) : std::nullopt;
}

} // namespace

std::optional<Edge> at(const EditorContext &context, qsizetype caret)
{
    if (caret < 0 || caret > context.store.length())
        return {};
    const StructureLine line = context.lines.lineAt(caret);
    const PlacedBlock *placed = context.reveal.drawnBlock(line);
    if (!placed)
        return fenceEdge(context, line, caret);
    if (caret == placed->range.location)
        return Edge::Start;
    // Must come before the atoms, as the last of them may end here too.
    if (caret == placed->range.end())
        return Edge::End;
    // Atoms count from the block's start: with the block at 20 and an atom that ends at 5, the
    // caret is between at 25.
    const bool isBetween = std::ranges::any_of(placed->block->atoms(), [&](TextRange atom) { return placed->range.location + atom.end() == caret; });
    return isBetween ? std::optional(Edge::Between) : std::nullopt;
}

Room roomFor(const EditorContext &context, qsizetype caret)
{
    const auto edge = at(context, caret);
    if (edge == Edge::Between) {
        qsizetype end = caret; // the blanks that part two pictures go
        while (end < context.store.length() && context.store.text()[end] == u' ')
            ++end;
        return {TextRange::between(caret, end), u"\n"_s, u"\n"_s};
    }
    // A missing line, or one with nothing drawn, asks for no distance.
    const auto standsApart = [&context](const std::optional<StructureLine> &line) {
        const PlacedBlock *placed = line ? context.reveal.drawnBlock(*line) : nullptr;
        return placed && placed->block->standsApart();
    };
    const qsizetype index = context.lines.lineIndex(caret);
    const StructureLine line = context.lines.lines()[index];
    if (edge) {
        const bool staysInside = line.kind.type == StructureLineKind::Quote || edge == Edge::Start;
        // A block that stands apart needs an empty line between, hence two line ends. The lead
        // follows them, so that the next line stays in its quote or item.
        const QString lead = staysInside ? leadOf(context, line).toString() : QString(), ends = (standsApart(line) ? u"\n\n"_s : u"\n"_s) + lead;
        // Before "  ```" at 10, text is put at 12, behind the blanks, and "\n  " behind it gives
        // the fence its indentation back.
        return edge == Edge::Start ? Room{{line.start + lead.size(), 0}, {}, ends, lead} : Room{{caret, 0}, ends, {}, lead};
    }
    // Text in the empty line beside such a block would use up the distance, so one more line end
    // restores it on that side. Elsewhere both stay empty and no room is needed.
    const auto end = [&](int step) { return line.contentLength == 0 && standsApart(context.lines.lineBeside(index, step)) ? u"\n"_s : QString(); };
    return {{caret, 0}, end(-1), end(1)};
}

} // namespace BlockEdges
