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
        while (m_next < m_tokens.size() && m_tokens[m_next].range.end() <= line.location)
            ++m_next;
        QList<CodeColors::Run> runs;
        for (qsizetype i = m_next; i < m_tokens.size() && m_tokens[i].range.location < line.end(); ++i) {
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
    return lines ? colored(*lines).lines[line - lines->first] : QList<Run>();
}

bool CodeColors::isCurrent(const Block &block, LineSpan lines) const
{
    const DocumentStructure &structure = m_lines.structure();
    return block.range == range(lines) && block.lines.size() == lines.last - lines.first + 1
        && block.language == structure.codeLanguage(*structure.lines[lines.first].codeBlock);
}

const CodeColors::Block &CodeColors::colored(LineSpan lines) const
{
    const qsizetype start = m_lines.lines()[lines.first].start;
    const auto known = std::find_if(m_blocks.begin(), m_blocks.end(), [start](const Block &block) { return block.range.location == start; });
    if (known != m_blocks.end()) {
        std::rotate(known, known + 1, m_blocks.end());
        if (!isCurrent(m_blocks.last(), lines))
            m_blocks.last() = color(lines);
        return m_blocks.last();
    }
    if (m_blocks.size() == mostBlocks)
        m_blocks.removeFirst();
    m_blocks.append(color(lines));
    return m_blocks.last();
}

CodeColors::Block CodeColors::color(LineSpan span) const
{
    const DocumentStructure &structure = m_lines.structure();
    Block block{range(span), structure.codeLanguage(*structure.lines[span.first].codeBlock), {}, {}};
    std::optional<TextRange> code;
    const auto isCode = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Code; };
    for (qsizetype i = span.first; i <= span.last; ++i) {
        const StructureLine &line = structure.lines[i];
        if (isCode(line))
            code = code ? code->united(line.contentRange()) : line.contentRange();
    }
    LineCutter cutter(code ? CodeTokenizer::tokens(m_store.view(*code), block.language) : QList<CodeTokenizer::Token>());
    for (qsizetype i = span.first; i <= span.last; ++i) {
        const StructureLine &line = structure.lines[i];
        block.lines.append(isCode(line) ? cutter.cut(line.contentRange().shifted(-code->location)) : QList<Run>());
        block.starts.append(line.start - block.range.location);
    }
    return block;
}

QList<TextRange> CodeColors::textEdited(const TextEdit &edit)
{
    QList<Block> touched;
    for (Block &old : std::exchange(m_blocks, {})) {
        const bool isTouched = edit.changesText && edit.oldRange().location <= old.range.end() && edit.oldRange().end() >= old.range.location;
        Block moved = old;
        moved.range.location = edit.moved(old.range.location);
        const auto lines = isTouched ? std::nullopt : coloredTogether(m_lines.lineIndex(moved.range.location));
        if (lines && isCurrent(moved, *lines))
            m_blocks.append(std::move(moved));
        else
            touched.append(std::move(old));
    }
    QList<TextRange> changed;
    for (const Block &old : std::as_const(touched))
        changed += changedLines(old, edit);
    return changed;
}

/// The lines of a block that was edited or read otherwise, as far as their colours are others now.
QList<TextRange> CodeColors::changedLines(const Block &before, const TextEdit &edit) const
{
    QHash<qsizetype, const QList<Run> *> oldLines;
    for (qsizetype i = 0; i < before.lines.size(); ++i)
        oldLines.insert(edit.moved(before.range.location + before.starts[i]), &before.lines[i]);
    const TextRange now = TextRange::between(edit.moved(before.range.location), edit.moved(before.range.end()));
    QList<TextRange> changed;
    for (qsizetype i = m_lines.lineIndex(now.location); i < m_lines.lines().size() && m_lines.lines()[i].start < now.end(); ++i) {
        const StructureLine &line = m_lines.lines()[i];
        const QList<Run> *oldRuns = oldLines.value(line.start);
        if (line.kind.type == StructureLineKind::Code && (!oldRuns || *oldRuns != runs(i)))
            changed.append(line.range());
    }
    return changed;
}
