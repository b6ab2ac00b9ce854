#include "core/workspace/OpenNotes.h"

#include "core/notes/DocumentSession.h"
#include "core/notes/NotePaths.h"

// So far one note is open at a time, and there is no way back.

OpenNotes::OpenNotes(QObject *parent) : QObject(parent) {}
OpenNotes::~OpenNotes() = default;

QString OpenNotes::activeTitle() const { return m_active ? NotePaths::baseName(m_active->file()) : QString(); }
QList<DocumentSession *> OpenNotes::all() const { return m_active ? QList{m_active} : QList<DocumentSession *>(); }

void OpenNotes::open(const QString &path, bool)
{
    if (m_active && m_active->file() == path)
        return;
    auto session = DocumentSession::open(path, true, editorFactory);
    if (!session)
        return;
    const std::unique_ptr<DocumentSession> previous = std::exchange(m_session, std::move(*session));
    m_active = m_session.get();
    emit activeChanged();
    if (previous)
        previous->saveOrPreserve();
}

void OpenNotes::openFromQuickOpen(const QString &path) { open(path); }
void OpenNotes::goBack() {}
void OpenNotes::goForward() {}
void OpenNotes::saveAll()
{
    if (m_active)
        m_active->saveNow();
}
QList<DocumentSession *> OpenNotes::withUnsavedProblem() const { return {}; }
QStringList OpenNotes::saveOrPreserveAll()
{
    return m_active && !m_active->saveOrPreserve() ? QStringList{m_active->file()} : QStringList();
}

void OpenNotes::closeAll()
{
    if (!m_active)
        return;
    const std::unique_ptr<DocumentSession> previous = std::move(m_session);
    m_active = nullptr;
    emit activeChanged();
}

void OpenNotes::followMovedFiles() {}
void OpenNotes::reloadChanged() {}
void OpenNotes::reloadChanged(const QSet<QString> &) {}
