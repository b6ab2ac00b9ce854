#pragma once

#include "core/notes/NoteEditorFactory.h"

#include <QList>
#include <QObject>
#include <QSet>
#include <QString>
#include <QStringList>

#include <memory>

class DocumentSession;

/// The notes that are open: one in the editor, a few more kept ready behind it, and the way back and forward.
class OpenNotes : public QObject {
    Q_OBJECT
public:
    explicit OpenNotes(QObject *parent = nullptr);
    ~OpenNotes() override;

    /// Makes the editors of notes; set it before the first note is opened.
    NoteEditorFactory editorFactory;

    /// The session of the note in the editor; none when no note is open.
    DocumentSession *active() const { return m_active; }
    /// The open note's title for the window; empty without one.
    QString activeTitle() const;
    /// All open sessions, oldest first.
    QList<DocumentSession *> all() const;

    void open(const QString &path, bool recordHistory = true);
    /// Opens a note that may lie outside what the list shows, and puts the focus into it.
    void openFromQuickOpen(const QString &path);

    bool canGoBack() const { return m_canGoBack; }
    bool canGoForward() const { return m_canGoForward; }
    void goBack();
    void goForward();

    /// Saves every open note that has changed.
    void saveAll();
    /// Those whose last save failed or that are in conflict.
    QList<DocumentSession *> withUnsavedProblem() const;

    // What the workspace asks.
    /// Before the folder is left: deletes a new note that nobody wrote into, saves all others, and writes what can't be saved
    /// into copies beside the notes. Answers the notes whose text is nowhere but here.
    QStringList saveOrPreserveAll();
    /// Without saving, and forgets the way back and forward.
    void closeAll();
    /// Finds open notes that somebody else moved within the workspace, and goes on with them there.
    void followMovedFiles();
    /// Reads those again whose file changed.
    void reloadChanged();
    void reloadChanged(const QSet<QString> &files);

signals:
    void activeChanged();
    void historyChanged();

private:
    std::unique_ptr<DocumentSession> m_session;
    DocumentSession *m_active = nullptr;
    bool m_canGoBack = false;
    bool m_canGoForward = false;
};
