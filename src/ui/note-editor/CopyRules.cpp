/*
 * Turns a selection into Markdown and into plain text, and fills the clipboard with them. Code
 * from an item loses its indentation, and text whose markup is on view is taken as it stands;
 * other selections get the fences they lack and go through `LetterEdits`. When the selection has
 * an edge within a drawn block, the pieces of such blocks come from the blocks themselves and are
 * joined with the copied text between them.
 */
#include "ui/note-editor/CopyRules.h"

#include "base/Trim.h"
#include "core/markdown/CarriedFootnotes.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/LetterEdits.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/writing/MarkdownSurface.h"

#include <QMimeData>
#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// The fences that a part of a code block needs, and what it is without those that it has already.
struct Fenced {
    // Includes the line break behind it; empty where no fence has to be added.
    QString opening;
    // Has a line break in front unless the selection already ends with one.
    QString closing;
    TextRange range;
};

// Looks at each end by itself: the code block where the range begins and the one where it ends
// decide which fence is added, completed or left out.
Fenced fenced(const EditorContext &context, TextRange range)
{
    const StructureLines &lines = context.lines.lines();
    const DocumentStructure &structure = context.lines.structure();
    const qsizetype first = context.lines.lineIndex(range.location), last = context.lines.lineIndex(range.end());
    const auto begun = LineBlocks::closedCodeBlock(structure, first), ended = LineBlocks::closedCodeBlock(structure, last);
    const auto text = [&](qsizetype line) { return context.store.view(lines[line].contentRange()).toString(); };
    Fenced result{{}, {}, LineBlocks::withoutHalfFences(structure, range)};
    // Either both ends lie in the same block or neither lies in one, so no fence is cut off from
    // its partner.
    if (begun == ended)
        return result;
    // A start on the closing fence leaves that fence out, as none of the code is selected. A start
    // within the code adds a copy of the opening fence, and one on the opening fence takes in that
    // whole line.
    if (begun && first == begun->last)
        result.range = TextRange::between(std::min(lines[first].end(), range.end()), range.end());
    else if (begun && first > begun->first)
        result.opening = text(begun->first) + u'\n';
    else if (begun)
        result.range = TextRange::between(lines[first].start, range.end());
    // An end before any code drops the block down to its opening fence, without going back past
    // the start. An end within the code adds the closing fence: behind "a" and its line break it
    // follows directly, behind "a" alone it needs a break first.
    if (ended && range.end() <= lines[ended->first + 1].start) // nothing of the code
        result.range = TextRange::between(result.range.location, std::max(result.range.location, lines[ended->first].start));
    else if (ended && last < ended->last)
        result.closing = range.end() == lines[last].start ? text(ended->last) : u'\n' + text(ended->last);
    else if (ended)
        result.range = TextRange::between(result.range.location, lines[last].contentEnd());
    return result;
}

/// A part of code that stands in an item, without the place that it has there.
std::optional<QString> codeFromItem(const EditorContext &context, TextRange range)
{
    const StructureLine first = context.lines.lineAt(range.location), last = context.lines.lineAt(range.end());
    const QString lead = LineBlocks::leadOfCode(context.lines.structure(), context.lines.lineIndex(range.location), context.store);
    const auto isCode = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Code; };
    // Applies only from code to code in one block, and only if the code is indented at all.
    if (lead.isEmpty() || first.codeBlock != last.codeBlock || !isCode(first) || !isCode(last))
        return {};
    QStringList lines = context.store.view(range).toString().split(u'\n');
    // The selection may begin within the indentation, and then only the rest of it goes from the
    // first line. With an indentation of 4 and a start 1 behind the line's, that is 3, and 4 for
    // the lines after it.
    qsizetype depth = std::max<qsizetype>(0, lead.size() - (range.location - first.start));
    for (QString &line : lines) {
        // No more goes than there are blanks, so a line that is indented less keeps its letters.
        line.remove(0, std::min(depth, Trim::leadingSpacesAndTabs(line).size()));
        depth = lead.size();
    }
    const QString code = lines.join(u'\n');
    return code.isEmpty() ? std::nullopt : std::optional(code); // nothing but that place
}

/// A selection that begins or ends within the text of a block, with what lies outside of that.
QString withPartsOfBlocks(const EditorContext &context, TextRange selection, const PlacedBlock *first, const PlacedBlock *last)
{
    // The block counts from its own start, so the selected piece is shifted there. Without a block
    // at that edge the part is empty.
    const auto part = [selection](const PlacedBlock *placed) {
        return placed ? placed->block->selectableText()->copied(selection.intersection(placed->range).shifted(-placed->range.location)) : QString();
    };
    // With both edges in one block there is nothing between them to add.
    if (first == last)
        return part(first);
    // Runs from the end of the first block to the start of the last; an edge outside a block is
    // that of the selection.
    const TextRange between = TextRange::between(first ? first->range.end() : selection.location, last ? last->range.location : selection.end());
    return part(first) + CopyRules::copied(context, between).markdown + part(last);
}

} // namespace

CopyRules::Copied CopyRules::copied(const EditorContext &context, TextRange selection)
{
    // Asked first, because the code would otherwise get fences or keep its indentation.
    if (const auto code = codeFromItem(context, selection))
        return {*code, *code};
    if (context.reveal.mode() == SyntaxReveal::Mode::Always || context.reveal.drawnBlock(context.lines.lineAt(selection.location))) {
        const QString text = context.store.view(SelectionRules::withMarkers(context, selection)).toString();
        return {text, text};
    }
    const Fenced block = fenced(context, selection);
    // Works on the range that `fenced()` has adjusted, so a fence that was left out there doesn't
    // come back through the selection.
    const TextRange shown = SelectionRules::shownPart(context, SelectionRules::withMarkers(context, block.range));
    const LetterEdits::Note note{context.store.text(), context.lines.structure(), context.lines.titleLine()};
    // Both texts get the same fences and differ only in the marks.
    return {block.opening + LetterEdits::copied(note, shown) + block.closing, block.opening + LetterEdits::copied(note, shown, LetterEdits::Without::Marks) + block.closing};
}

void CopyRules::write(QMimeData &data, const EditorContext &context, TextRange selection)
{
    const PlacedBlock *first = SelectionRules::cutBlock(context, selection, selection.location), *last = SelectionRules::cutBlock(context, selection, selection.end());
    // Such a copy is set as plain text alone; none of the other formats below is added.
    if (first || last)
        return data.setText(withPartsOfBlocks(context, selection, first, last));
    const Copied copied = CopyRules::copied(context, selection);
    data.setText(copied.plain);
    // In a line of code, stars are no marks.
    if (copied.markdown.contains(u'\n') || context.lines.lineAt(selection.location).kind.type != StructureLineKind::Code)
        data.setData(markdownType, copied.markdown.toUtf8());
    // Looks for citations in the selection, but for their notes in the whole text, where they
    // usually stand outside of it.
    const QString notes = context.manner.hasFootnotes() ? CarriedFootnotes::citedIn(context.store.view(selection), context.store.text()) : QString();
    if (!notes.isEmpty())
        data.setData(footnotesType, notes.toUtf8());
    if (SelectionRules::isWithinBlock(context, selection))
        data.setData(drawnBlockType, "1");
}
