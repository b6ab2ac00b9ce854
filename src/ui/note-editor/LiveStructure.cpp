/*
 * Keeps the parsed lines of a text, the end of its front matter and its title in step with edits
 * and caret moves. After an edit it settles first whether a closing line is held, then where the
 * front matter ends, and hands both to the parser. Each renewal replaces the structure, raises the
 * generation and looks for the title again. A caret move can end either hold, and then the lines
 * are read anew.
 */
#include "ui/note-editor/LiveStructure.h"

#include "base/Lines.h"
#include "ui/note-editor/LineBlocks.h"

#include <utility>

namespace {

/// Where a block ends that starts like front matter, whatever stands in it; 0 when it has no end.
qsizetype looseFrontMatterEnd(QStringView text)
{
    if (!text.startsWith(u"---\n") && !text.startsWith(u"---\r\n"))
        return 0;
    // The search begins below the first line, so the opening marker can't close itself: `---\n`
    // alone gives 0, `---\n---\n` gives 8.
    for (auto line = Lines::paragraphBounds(text, {}); line.end < text.size();) {
        line = Lines::paragraphBounds(text, {line.end, 0});
        const QStringView content = text.sliced(line.start, line.contentEnd - line.start);
        if (content == u"---" || content == u"...")
            return line.end;
    }
    return 0;
}

} // namespace

LiveStructure::LiveStructure(const TextStore &store)
    : m_store(store)
{
}

void LiveStructure::setHasTitleLine(bool has)
{
    m_hasTitleLine = has;
    findTitle();
    ++m_generation;
}

void LiveStructure::setDialect(Dialect dialect)
{
    // Parsed from scratch, but with the held fence and front matter passed along, so a change of
    // dialect ends neither hold.
    renew(DocumentStructure(m_store.text(), m_frontMatterEnd, openFence(), dialect));
}

void LiveStructure::findTitle()
{
    m_title = m_hasTitleLine ? TitleLine::locate(m_store.text(), m_frontMatterEnd) : std::nullopt;
}

void LiveStructure::textEdited(const TextEdit &edit, const CaretState &caret)
{
    // This order matters: the closing line is looked up in the structure from before the edit, and
    // the front matter's end depends on it.
    m_closingLine = closingLineAfter(edit);
    m_frontMatterEnd = findFrontMatterEnd(caret);
    renew(m_structure.updated(m_store.text(), edit.range, edit.delta, m_frontMatterEnd, openFence()));
}

bool LiveStructure::caretMoved(const CaretState &caret)
{
    bool isLeft = false;
    // Taken before the reset below, because the update has to start where the held line was.
    // Without one it starts at 0, where front matter stands.
    const qsizetype closingLine = m_closingLine ? m_closingLine->start : 0;
    if (m_closingLine) {
        const TextRange selection = caret.selection;
        isLeft = !caret.isFocused || selection.location < m_closingLine->start
            || selection.end() > Lines::paragraphBounds(m_store.text(), {m_closingLine->start, 0}).contentEnd;
        if (isLeft)
            m_closingLine.reset();
    }
    if (!isLeft && !m_keepsFrontMatter)
        return false;
    const qsizetype end = findFrontMatterEnd(caret);
    // The exchange stands first so that the new end is stored even when `isLeft` alone would force
    // the renewal.
    if (std::exchange(m_frontMatterEnd, end) == end && !isLeft)
        return false;
    renew(m_structure.updated(m_store.text(), {closingLine, 0}, 0, m_frontMatterEnd, openFence()));
    return true;
}

std::optional<qsizetype> LiveStructure::openFence() const
{
    return m_closingLine ? std::optional(m_closingLine->start) : std::nullopt;
}

void LiveStructure::renew(DocumentStructure structure)
{
    m_structure = std::move(structure);
    ++m_generation;
    findTitle();
}

/// Whether the edit goes on, or begins, behind the marker of a line that closes a block. `m_structure` is still the old one.
std::optional<LiveStructure::ClosingLine> LiveStructure::closingLineAfter(const TextEdit &edit) const
{
    const qsizetype start = edit.range.location;
    if (start > m_structure.lines.last().end())
        return {};
    const qsizetype index = m_structure.lineIndex(start);
    const StructureLine &line = m_structure.lines[index];
    // The line is old, the text new. Typing `a` behind a fence ending at 13 moves its content end
    // to 14, which fits; a line break leaves it at 13, so the hold ends.
    const bool staysInLine = start <= line.contentEnd() && edit.oldRange().end() <= line.end()
        && Lines::paragraphBounds(m_store.text(), {line.start, 0}).contentEnd == line.contentEnd() + edit.delta;
    if (line.kind.type != StructureLineKind::Fence || !staysInLine)
        return {};
    if (m_closingLine && m_closingLine->start == line.start && start >= m_closingLine->markerEnd)
        return m_closingLine;
    if (edit.delta <= 0 || start != line.contentEnd())
        return {};
    const auto &front = m_structure.frontMatterLines;
    const bool isInFront = front && index <= front->last;
    const auto block = LineBlocks::closedCodeBlock(m_structure, index);
    // An opening fence is no closing line: it must be the last line of its block.
    if (isInFront ? index != front->last : !block || index != block->last)
        return {};
    return ClosingLine{line.start, line.contentEnd(), isInFront};
}

qsizetype LiveStructure::findFrontMatterEnd(const CaretState &caret)
{
    const QString &text = m_store.text();
    const qsizetype end = m_closingLine && m_closingLine->isFrontMatter
        ? Lines::paragraphBounds(text, {m_closingLine->start, 0}).end
        : TitleLine::frontMatterEnd(text);
    const bool hadSome = std::exchange(m_keepsFrontMatter, false) || m_frontMatterEnd > 0;
    if (end > 0 || !hadSome)
        return end;
    // It has just lost its shape; while the caret is in it, that is only a line half written.
    const qsizetype loose = looseFrontMatterEnd(text);
    const qsizetype place = caret.selection.location;
    // At `loose` itself the caret is still on the closing line only if no line break ends that
    // line.
    m_keepsFrontMatter = loose > 0 && (place < loose || (place == loose && text[loose - 1] != u'\n'));
    return m_keepsFrontMatter ? loose : 0;
}
