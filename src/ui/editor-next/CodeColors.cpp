/*
 * Colours code blocks and keeps the result by the place where each block starts. `runs` finds the
 * block of a line and colours it only if what is kept no longer fits. After an edit, `textEdited`
 * moves the blocks that it left alone and compares the rest with fresh colours, line by line. The
 * structure must be renewed before that, since the places after the edit are looked up in it.
 */
#include "ui/editor-next/CodeColors.h"

#include "core/markdown/CodeTokenizer.h"

#include <utility>

namespace {

/// The tokens cut into lines, each counted from its line's start.
class LineCutter {
public:
    explicit LineCutter(QList<CodeTokenizer::Token> tokens)
        : m_tokens(std::move(tokens))
    {
    }

    /// Lines must come in order.
    QList<CodeColors::Run> cut(TextRange line)
    {
        // Drops only tokens that end before this line. One that reaches further stays, since the
        // next line needs its share, too.
        while (m_next < m_tokens.size() && m_tokens[m_next].range.end() <= line.location)
            ++m_next;
        QList<CodeColors::Run> runs;
        for (qsizetype i = m_next; i < m_tokens.size() && m_tokens[i].range.location < line.end(); ++i) {
            // A token from 5 to 20 in a line from 10 to 15 gives a run from 0 to 5.
            const TextRange part = m_tokens[i].range.intersection(line);
            if (!part.isEmpty())
                runs.append({part.shifted(-line.location), int(m_tokens[i].kind)});
        }
        return runs;
    }

private:
    QList<CodeTokenizer::Token> m_tokens;
    qsizetype m_next = 0;
};

} // namespace

CodeColors::CodeColors(const TextStore &store, const LiveStructure &lines)
    : m_store(store)
    , m_lines(lines)
{
}

TextRange CodeColors::range(LineSpan lines) const
{
    return TextRange::between(m_lines.lines()[lines.first].start, m_lines.lines()[lines.last].end());
}

QList<CodeColors::Run> CodeColors::runs(qsizetype line) const
{
    const auto lines = m_lines.structure().codeBlockLines(line);
    return lines ? colored(*lines).lines[line - lines->first] : QList<Run>();
}

// The text itself isn't compared: an edit that keeps range, line count and language is noticed
// only through `textEdited`.
bool CodeColors::isCurrent(const Block &block, LineSpan lines) const
{
    const DocumentStructure &structure = m_lines.structure();
    return block.range == range(lines) && block.lines.size() == lines.last - lines.first + 1
        && block.language == structure.codeLanguages.value(*structure.lines[lines.first].codeBlock);
}

const CodeColors::Block &CodeColors::colored(LineSpan lines) const
{
    // A block that isn't there yet is inserted empty; having no lines, it never counts as current.
    // The reference holds only until the hash changes.
    Block &block = m_blocks[m_lines.lines()[lines.first].start];
    if (!isCurrent(block, lines))
        block = color(lines);
    return block;
}

CodeColors::Block CodeColors::color(LineSpan span) const
{
    const DocumentStructure &structure = m_lines.structure();
    Block block{range(span), structure.codeLanguages.value(*structure.lines[span.first].codeBlock), {}, {}};
    std::optional<TextRange> code;
    const auto isCode = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Code; };
    for (qsizetype i = span.first; i <= span.last; ++i) {
        const StructureLine &line = structure.lines[i];
        // From the first line of code to the last, without the fences, so that a token can run
        // across lines.
        if (isCode(line))
            code = code ? code->united(line.contentRange()) : line.contentRange();
    }
    LineCutter cutter(code ? CodeTokenizer::tokens(m_store.view(*code), block.language) : QList<CodeTokenizer::Token>());
    for (qsizetype i = span.first; i <= span.last; ++i) {
        const StructureLine &line = structure.lines[i];
        // The tokens count from the start of the code, so the line is shifted to match. Other
        // lines get an empty list, which keeps the indexes equal to those of the block.
        block.lines.append(isCode(line) ? cutter.cut(line.contentRange().shifted(-code->location)) : QList<Run>());
        block.starts.append(line.start - block.range.location);
    }
    return block;
}

QList<TextRange> CodeColors::textEdited(const TextEdit &edit)
{
    QList<TextRange> changed;
    // Emptied first, or `runs` below could find an old block at a place that now holds another.
    const QHash<qsizetype, Block> before = std::exchange(m_blocks, {});
    for (const Block &old : before) {
        const TextRange moved = TextRange::between(edit.moved(old.range.location), edit.moved(old.range.end()));
        // An edit that only meets the edge of a block counts as well, since what is typed there
        // may belong to it.
        const bool isTouched = edit.changesText && edit.oldRange().location <= old.range.end() && edit.oldRange().end() >= old.range.location;
        if (!isTouched) {
            const auto lines = m_lines.structure().codeBlockLines(m_lines.lineIndex(moved.location));
            Block block = old;
            block.range = moved;
            // Even a block that wasn't touched can have become another, as when a fence above it
            // opens or closes.
            if (lines && isCurrent(block, *lines)) {
                m_blocks.insert(moved.location, block);
                continue;
            }
        }
        // Old colours by where their lines start now. The pointers lead into `before`, which isn't
        // changed.
        QHash<qsizetype, const QList<Run> *> oldLines;
        for (qsizetype i = 0; i < old.lines.size(); ++i)
            oldLines.insert(edit.moved(old.range.location + old.starts[i]), &old.lines[i]);
        for (qsizetype i = m_lines.lineIndex(moved.location); i < m_lines.lines().size() && m_lines.lines()[i].start < moved.end(); ++i) {
            const StructureLine &line = m_lines.lines()[i];
            const QList<Run> *oldRuns = oldLines.value(line.start);
            // A line of code without an old counterpart is told, too; one with equal runs needs no
            // new look.
            if (line.kind.type == StructureLineKind::Code && (!oldRuns || *oldRuns != runs(i)))
                changed.append(line.range());
        }
    }
    return changed;
}
