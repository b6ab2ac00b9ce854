/*
 * Turns blocks of code into coloured runs, line by line, and keeps the results for a limited
 * number of blocks. A line asked for is first mapped to its block, or to a part of at most 1000
 * lines in a long one; that span is then taken from the cache or tokenised anew. Parts of a long
 * block form a chain: each needs to know how far a token of the part before it may reach in, so
 * colouring one can colour earlier ones first. After an edit, the cache is sorted into blocks that
 * merely moved and blocks to be compared again, which needs the structure to be renewed already.
 */
#include "ui/note-editor/CodeColors.h"

#include "core/markdown/CodeTokenizer.h"

#include <QHash>

#include <algorithm>
#include <utility>

namespace {

/// More than are ever laid out around the screen.
constexpr qsizetype mostBlocks = 200;
/// Hardly any string or comment is longer.
constexpr qsizetype mostLines = 1000;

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
        // A token that ends at or before this line can't reach a later one either, so it is passed
        // for good. One that goes on into the next line stays at `m_next`.
        while (m_next < m_tokens.size() && m_tokens[m_next].range.end() <= line.location)
            ++m_next;
        QList<CodeColors::Run> runs;
        // Counts with its own index, since a token that spans several lines has to be cut again
        // for each of them.
        for (qsizetype i = m_next; i < m_tokens.size() && m_tokens[i].range.location < line.end(); ++i) {
            // A token from 8 to 12 and a line from 10 to 15 share 10 to 12, which becomes a run at
            // 0 with length 2.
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
    // Reaches to `end()` of the last line, so that the next part begins where this one ends.
    // `textEdited()` recognises neighbours by that.
    return TextRange::between(m_lines.lines()[lines.first].start, m_lines.lines()[lines.last].end());
}

/// The block around a line, or of a very long one the part with the line: a letter typed there costs no more.
std::optional<LineSpan> CodeColors::coloredTogether(qsizetype line) const
{
    auto lines = m_lines.structure().codeBlockLines(line);
    if (lines && lines->last - lines->first >= mostLines) {
        lines->first += (line - lines->first) / mostLines * mostLines;
        lines->last = std::min(lines->last, lines->first + mostLines - 1);
    }
    return lines;
}

QList<CodeColors::Run> CodeColors::runs(qsizetype line) const
{
    const auto lines = coloredTogether(line);
    // A line outside any code block has no runs. The list is returned by value because the cached
    // block can move or go with the next call.
    return lines ? colored(*lines).lines[line - lines->first] : QList<Run>();
}

/// How far before these lines something begins that colours them, too.
qsizetype CodeColors::reachInto(LineSpan lines) const
{
    // The lines must belong to a code block. A first part has nothing before it; for a later one
    // the 1000 lines above are coloured, which goes on up to the block's start unless a part on
    // the way is known.
    const auto block = m_lines.structure().codeBlockLines(lines.first);
    return lines.first > block->first ? colored({lines.first - mostLines, lines.first - 1}).behind : 0;
}

bool CodeColors::isCurrent(const Block &block, LineSpan lines) const
{
    const DocumentStructure &structure = m_lines.structure();
    // The text itself isn't compared. An edit of the same length would pass here, which is why
    // `textEdited()` doesn't keep a block whose text was touched.
    return block.range == range(lines) && block.lines.size() == lines.last - lines.first + 1
        && block.language == structure.codeLanguage(*structure.lines[lines.first].codeBlock);
}

const CodeColors::Block &CodeColors::colored(LineSpan lines) const
{
    // Blocks are found by where they start, so there is at most one for each place after this
    // call.
    const qsizetype start = m_lines.lines()[lines.first].start;
    const auto known = std::ranges::find(m_blocks, start, [](const Block &block) { return block.range.location; });
    // To colour one part may bring up others, and move those that are here.
    Block block = known != m_blocks.end() && isCurrent(*known, lines) ? *known : color(lines);
    // Removes the outdated block as well as the one just copied. Appending it again makes it the
    // latest, and leaves the one unused for longest in front, where it goes first when the list is
    // full.
    m_blocks.removeIf([start](const Block &old) { return old.range.location == start; });
    if (m_blocks.size() == mostBlocks)
        m_blocks.removeFirst();
    m_blocks.append(std::move(block));
    // The reference holds only until the cache changes again.
    return m_blocks.last();
}

CodeColors::Block CodeColors::color(LineSpan span) const
{
    const DocumentStructure &structure = m_lines.structure();
    // The first line must belong to a code block, as its `codeBlock` is read unchecked. Finding
    // the reach may colour the parts before this one.
    Block block{range(span), structure.codeLanguage(*structure.lines[span.first].codeBlock), {}, {}, reachInto(span), 0};
    std::optional<TextRange> code;
    const auto isCode = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Code; };
    // Fences aren't of the kind `Code`, so the tokenizer doesn't get to see them.
    for (qsizetype i = span.first; i <= span.last; ++i) {
        const StructureLine &line = structure.lines[i];
        if (isCode(line))
            code = code ? code->united(line.contentRange()) : line.contentRange();
    }
    // Begins early enough to include the start of a token that comes from the part before.
    // Otherwise the rest of a long comment would be read as code.
    if (code)
        code = TextRange::between(code->location - block.before, code->end());
    const auto tokens = code ? CodeTokenizer::tokens(m_store.view(*code), block.language) : QList<CodeTokenizer::Token>();
    // Only a token that ends with the code can go on in the next part. If the part ends at 5000,
    // its code starts at 100 and the last token at 4880 within it, `behind` is 5000 - 100 - 4880 =
    // 20.
    if (!tokens.isEmpty() && tokens.last().range.end() == code->length)
        block.behind = block.range.end() - code->location - tokens.last().range.location;
    LineCutter cutter(tokens);
    for (qsizetype i = span.first; i <= span.last; ++i) {
        const StructureLine &line = structure.lines[i];
        // Tokens count from where the code starts, and so must the line. A fence gets an empty
        // list, which keeps the indices here equal to those of the span's lines.
        block.lines.append(isCode(line) ? cutter.cut(line.contentRange().shifted(-code->location)) : QList<Run>());
        block.starts.append(line.start - block.range.location);
    }
    return block;
}

QList<TextRange> CodeColors::textEdited(const TextEdit &edit)
{
    // The cache is emptied first, so what is coloured during the loop comes from the new text.
    QList<Block> touched, known = std::exchange(m_blocks, {});
    std::ranges::sort(known, {}, [](const Block &block) { return block.range.location; }); // each depends on the one before it
    for (Block &old : known) {
        // An edit that leaves the text as it is touches no block, but the block still has to pass
        // `isCurrent()`, since its language or extent may be read differently now.
        const bool isTouched = edit.changesText && edit.touches(old.range);
        Block moved = old;
        moved.range.location = edit.moved(old.range.location);
        const auto lines = isTouched ? std::nullopt : coloredTogether(m_lines.lineIndex(moved.range.location));
        // A part right behind a touched one can have the same text and other colours, as when a
        // comment is opened above it. It is kept only if what reaches into it begins as far before
        // as it did.
        const bool isBehindTouched = !touched.isEmpty() && edit.moved(touched.last().range.end()) == moved.range.location;
        if (lines && isCurrent(moved, *lines) && (!isBehindTouched || moved.before == reachInto(*lines)))
            m_blocks.append(std::move(moved));
        else
            touched.append(std::move(old));
    }
    QList<TextRange> changed;
    // Comparing asks for the new colours and thereby fills the cache, so it waits until the blocks
    // to keep are settled.
    for (const Block &old : std::as_const(touched))
        changed += changedLines(old, edit);
    return changed;
}

/// The lines of a block that was edited or read otherwise, as far as their colours are others now.
QList<TextRange> CodeColors::changedLines(const Block &before, const TextEdit &edit) const
{
    QHash<qsizetype, const QList<Run> *> oldLines;
    // Old lines are filed under the place where the edit has moved their start, to be found by the
    // new lines there. The map points into `before`, which must stay unchanged meanwhile.
    for (qsizetype i = 0; i < before.lines.size(); ++i)
        oldLines.insert(edit.moved(before.range.location + before.starts[i]), &before.lines[i]);
    const TextRange now = TextRange::between(edit.moved(before.range.location), edit.moved(before.range.end()));
    QList<TextRange> changed;
    for (qsizetype i = m_lines.lineIndex(now.location); i < m_lines.lines().size() && m_lines.lines()[i].start < now.end(); ++i) {
        const StructureLine &line = m_lines.lines()[i];
        const QList<Run> *oldRuns = oldLines.value(line.start);
        // A line without an old counterpart counts as changed. One that is no longer code isn't
        // reported.
        if (line.kind.type == StructureLineKind::Code && (!oldRuns || *oldRuns != runs(i)))
            changed.append(line.range());
    }
    return changed;
}
