/*
 * Keeps the lines of a text as shared sections and turns places within a section into places
 * within the whole text. append notes what stands before a section, and line adds those counts to
 * a copy of the stored line. The sections themselves stay unaltered, so an earlier and a later
 * text can hold the same one, and changedSince can compare pointers instead of lines.
 */
#include "core/markdown/StructureLines.h"

#include <algorithm>

void StructureLines::append(std::shared_ptr<const StructureSection> section)
{
    Placed placed{.section = std::move(section)};
    if (!m_sections.isEmpty()) {
        // The counts build on the section above, so sections must come in text order. One that
        // starts at table 3 and holds 2 tables puts the next at 5.
        const Placed &above = m_sections.last();
        placed.start = above.start + above.section->length();
        placed.line = m_size;
        placed.table = above.table + int(above.section->tables.size());
        placed.callout = above.callout + int(above.section->callouts.size());
        placed.codeBlock = above.codeBlock + int(above.section->languages.size());
    }
    m_size += placed.section->lines.size();
    m_sections.append(std::move(placed));
}

qsizetype StructureLines::sectionOfLine(qsizetype index) const
{
    const auto next = std::upper_bound(m_sections.begin(), m_sections.end(), index,
                                       [](qsizetype line, const Placed &placed) { return line < placed.line; });
    return std::max<qsizetype>(next - m_sections.begin() - 1, 0);
}

qsizetype StructureLines::sectionAt(qsizetype offset) const
{
    const auto next = std::upper_bound(m_sections.begin(), m_sections.end(), offset,
                                       [](qsizetype place, const Placed &placed) { return place < placed.start; });
    return std::max<qsizetype>(next - m_sections.begin() - 1, 0);
}

/// `section`: where to look first.
StructureLine StructureLines::line(qsizetype index, qsizetype &section) const
{
    const auto holds = [this, index](qsizetype at) {
        const Placed &placed = m_sections[at];
        return index >= placed.line && index < placed.line + placed.section->lines.size();
    };
    // Reading in order stays in a section or enters the next, so the search is left for jumps. The
    // caller's `section` is updated for the next call.
    if (!holds(section))
        section = section + 1 < m_sections.size() && holds(section + 1) ? section + 1 : sectionOfLine(index);
    const Placed &placed = m_sections[section];
    StructureLine line = placed.section->lines[index - placed.line];
    line.start += placed.start;
    if (line.table)
        *line.table += placed.table;
    if (line.callout)
        *line.callout += placed.callout;
    if (line.codeBlock)
        *line.codeBlock += placed.codeBlock;
    return line;
}

LineSpan StructureLines::changedSince(const StructureLines &before) const
{
    const auto isSame = [](const Placed &one, const Placed &other) { return one.section == other.section; };
    const auto above = std::mismatch(m_sections.begin(), m_sections.end(), before.m_sections.begin(), before.m_sections.end(), isSame).first;
    // An empty span, with the last line before the first: all sections here also begin the earlier
    // text.
    if (above == m_sections.end())
        return {m_size, m_size - 1};
    const auto rest = std::make_reverse_iterator(above);
    const auto oldRest = std::make_reverse_iterator(before.m_sections.begin() + (above - m_sections.begin()));
    // The search from the end stops where the one from the start did, so no section counts twice.
    // If sections A B C became A C, both searches meet at C and the span is empty.
    const auto below = std::mismatch(m_sections.rbegin(), rest, before.m_sections.rbegin(), oldRest, isSame).first.base();
    return {above->line, (below == m_sections.end() ? m_size : below->line) - 1};
}
