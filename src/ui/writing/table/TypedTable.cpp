/*
 * Follows the edits of the note to tell a table that is being typed from one that came otherwise.
 * `textMoved` notes the latest typed range, `claims` compares it with a table and remembers where
 * that starts, and `left` gives the table up once the caret is outside. `m_typed` lasts until the
 * store has settled, so `claims` has to be asked before that.
 */
#include "ui/writing/table/TypedTable.h"

#include "base/Trim.h"
#include "ui/text/TextSurface.h"

#include <algorithm>

TypedTable::TypedTable(EditorHost &host)
    : m_host(host)
{
    const TextStore &store = host.surface().store();
    connect(&store, &TextStore::moved, this, &TypedTable::textMoved);
    connect(&store, &TextStore::settled, this, [this] { m_typed.reset(); });
}

void TypedTable::textMoved(const TextEdit &edit)
{
    const TextStore &store = m_host.surface().store();
    // Text put in or removed above the table moves its start along.
    if (m_start)
        m_start = edit.moved(*m_start);
    const bool isTyped = edit.changesText && m_host.surface().hasInput() && !store.isUndoing() && !store.isRedoing()
        && std::ranges::none_of(store.view(edit.range), [](QChar unit) { return Trim::isNewline(unit.unicode()); });
    m_typed = isTyped ? std::optional(edit.range) : std::nullopt;
}

bool TypedTable::claims(TextRange table)
{
    if (m_typed && table.location <= m_typed->location && m_typed->end() <= table.end())
        m_start = table.location;
    // A table claimed once stays claimed on later calls, also when the latest edit was elsewhere.
    return m_start == table.location;
}

std::optional<TextRange> TypedTable::tableAt(qsizetype start) const
{
    const DocumentStructure &structure = m_host.structure();
    const StructureLine &line = structure.lines[structure.lineIndex(start)];
    if (line.start != start || !line.table)
        return {};
    return TextRange::between(start, structure.lines[structure.table(*line.table).lastLine].contentEnd());
}

std::optional<TextRange> TypedTable::left()
{
    const TextSurface &surface = m_host.surface();
    if (!m_start || surface.hasMarkedText())
        return {};
    const auto table = tableAt(*m_start);
    const qsizetype caret = surface.selectedRange().location;
    // Both edges still count as inside.
    if (table && table->location <= caret && caret <= table->end())
        return {};
    // The claim ends even if no table stands there any more.
    m_start.reset();
    return table;
}
