/*
 * Two stacks of paths hold the notes behind and ahead, each with the nearest one last, so a step
 * takes a path from one end and puts the current note on the other.
 */
#include "core/workspace/NoteHistory.h"

#include "core/notes/NotePaths.h"

#include <algorithm>

void NoteHistory::left(const QString &note)
{
    m_back.append(note);
    m_forward.clear();
}

QString NoteHistory::step(QStringList &from, QStringList &to, const QString &current)
{
    // Asked before `current` is put away: at the end of the way both stacks stay as they are.
    if (from.isEmpty())
        return {};
    if (!current.isEmpty())
        to.append(current);
    return from.takeLast();
}

void NoteHistory::move(const QString &from, const QString &to)
{
    for (QStringList *notes : {&m_back, &m_forward})
        std::ranges::transform(*notes, notes->begin(), [&](const QString &note) { return NotePaths::moved(note, from, to); });
}

void NoteHistory::remove(const QString &path)
{
    for (QStringList *notes : {&m_back, &m_forward})
        notes->removeIf([&path](const QString &note) { return NotePaths::isWithin(note, path); });
}

// Stops at the first note that is there, so gone ones may remain further down.
void NoteHistory::prune(const std::function<bool(const QString &note)> &isThere)
{
    for (QStringList *notes : {&m_back, &m_forward}) {
        while (!notes->isEmpty() && !isThere(notes->last()))
            notes->removeLast();
    }
}
