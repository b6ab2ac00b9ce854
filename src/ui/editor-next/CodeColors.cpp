#include "ui/editor-next/CodeColors.h"

CodeColors::CodeColors(const TextStore &store, const LiveStructure &lines)
    : m_store(store)
    , m_lines(lines)
{
}

QList<CodeColors::Run> CodeColors::runs(qsizetype) const { return {}; }
QList<TextRange> CodeColors::textEdited(const TextEdit &) { return {}; }

std::optional<LineSpan> closedCodeBlock(const DocumentStructure &structure, qsizetype line)
{
    const auto &front = structure.frontMatterLines;
    if (front && line >= front->first && line <= front->last)
        return {};
    auto block = structure.codeBlockLines(line);
    if (!block)
        return {};
    // The empty line at the text's end is no part of it.
    if (block->first < block->last && structure.lines[block->last].length == 0)
        --block->last;
    const auto isFence = [&](qsizetype at) { return structure.lines[at].kind.type == StructureLineKind::Fence; };
    return block->first < block->last && isFence(block->first) && isFence(block->last) ? block : std::nullopt;
}
