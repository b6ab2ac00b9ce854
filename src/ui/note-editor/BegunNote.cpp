/*
 * Appends the missing note for a reference that was just typed and moves the caret to it. If the
 * next text shows that the sentence goes on, that edit is undone; `m_isBegun` links the two steps
 * until the caret moves.
 */
#include "ui/note-editor/BegunNote.h"

#include "core/markdown/FootnoteEditing.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/writing/MarkdownSurface.h"

void BegunNote::addMissing()
{
    const qsizetype caret = m_surface.selectedRange().location;
    if (m_surface.hasMarkedText() || !m_surface.selectedRange().isEmpty() || !m_context.manner.hasFootnotes())
        return;
    const LiveStructure &lines = m_context.lines;
    // The line is that of the character before the caret, the one just typed.
    const StructureLine &line = lines.lineAt(std::max<qsizetype>(0, caret - 1));
    if (line.codeBlock || line.kind.isTable())
        return;
    const auto note = FootnoteEditing::missingNote(caret, m_surface.text(), lines.hasTitleLine(), lines.structure().footnoteLines());
    if (!note)
        return;
    m_surface.unfold(m_surface.text().size());
    m_surface.apply({note->tail, {note->tail.range.location + note->tail.text.size(), 0}});
    // Only a caret at the very end stands in the new note.
    m_isBegun = m_surface.selectedRange() == TextRange{m_surface.text().size(), 0};
}

void BegunNote::goOnBehindReference(const QString &typed)
{
    const bool goesOn = !typed.isEmpty() && (typed.front().isSpace() || QStringView(u".,;:!?)]}。、，．：；！？）」』】…").contains(typed.front()));
    // The flag is cleared before the undo, so one note is taken back once at most.
    if (goesOn && std::exchange(m_isBegun, false) && !m_surface.hasMarkedText())
        m_surface.undo();
}
