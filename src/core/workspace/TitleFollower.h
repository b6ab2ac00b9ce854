#pragma once

#include "core/workspace/LinkRewriter.h"

#include <QList>
#include <QObject>
#include <QPointer>
#include <QString>
#include <QTimer>

class DocumentSession;
class NoteLibrary;

/// Gives the files of open notes the names that their titles ask for, also when the drive fails for a while.
class TitleFollower : public QObject {
    Q_OBJECT
public:
    /// Both live longer.
    TitleFollower(const NoteLibrary &library, LinkRewriter &links);

    /// Renames the file when its title asks for another name. Without `isDone` not while the title is still being typed.
    void follow(DocumentSession &session, bool isDone);
    /// Its file couldn't get its name, and that will be tried again.
    bool isPutOff(const DocumentSession &session) const;

signals:
    void noteMoved(const QString &from, const QString &to);

private:
    void renameTo(DocumentSession &session, const QString &name, const LinkRewriter::Turn &turn);
    void putOff(DocumentSession &session);

    const NoteLibrary &m_library;
    LinkRewriter &m_links;
    QList<QPointer<DocumentSession>> m_putOff;
    QTimer m_nextTry;
};
