#include "core/workspace/NoteHistory.h"

#include <QFileInfo>

#include <algorithm>

void NoteHistory::left(const QString &note)
{
    m_back.append(note);
    m_forward.clear();
}

QString NoteHistory::step(QStringList &from, QStringList &to, const QString &current)
{
    if (from.isEmpty())
        return {};
    if (!current.isEmpty())
        to.append(current);
    return from.takeLast();
}

void NoteHistory::move(const QString &from, const QString &to)
{
    for (QStringList *notes : {&m_back, &m_forward})
        std::replace(notes->begin(), notes->end(), from, to);
}

void NoteHistory::prune()
{
    for (QStringList *notes : {&m_back, &m_forward}) {
        while (!notes->isEmpty() && !QFileInfo::exists(notes->last()))
            notes->removeLast();
    }
}
