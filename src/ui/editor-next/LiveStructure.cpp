/*
 * Keeps the line structure and the title line in step with the store's text. Each edit hands on
 * its range and delta to update the structure; a caret move changes nothing here.
 */
#include "ui/editor-next/LiveStructure.h"

qsizetype markerLength(const StructureLineKind &kind)
{
    return kind.marker;
}

LiveStructure::LiveStructure(const TextStore &store)
    : m_store(store)
{
}

void LiveStructure::setHasTitleLine(bool has)
{
    m_hasTitleLine = has;
    findTitle();
}

void LiveStructure::findTitle()
{
    m_title = m_hasTitleLine ? TitleLine::locate(m_store.text(), m_frontMatterEnd) : std::nullopt;
}

void LiveStructure::textEdited(const TextEdit &edit, const CaretState &)
{
    ++m_generation;
    // Comes first, because the title and the structure are both worked out from it.
    m_frontMatterEnd = TitleLine::frontMatterEnd(m_store.text());
    findTitle();
    m_structure = m_structure.updated(m_store.text(), edit.range, edit.delta, m_frontMatterEnd);
}

bool LiveStructure::caretMoved(const CaretState &)
{
    return false;
}
