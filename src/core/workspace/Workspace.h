#pragma once

#include "core/notes/NoteSummary.h"
#include "core/workspace/NoteLibrary.h"
#include "core/workspace/NoteList.h"
#include "core/workspace/OpenNotes.h"
#include "core/workspace/WorkspaceQuestions.h"

#include <QObject>
#include <QStringList>

class UndoManager;

/// The open workspace folder: what it holds, what of it is listed, and which notes are open.
///
/// There is one for the main window. All of it lives on the main thread.
class Workspace : public QObject {
    Q_OBJECT
public:
    /// `questions` outlives the workspace.
    explicit Workspace(WorkspaceQuestions &questions, QObject *parent = nullptr);
    ~Workspace() override;

    NoteLibrary &library() { return m_library; }
    NoteList &list() { return m_list; }
    OpenNotes &openNotes() { return m_openNotes; }
    UndoManager &undoManager();

    /// The open folder; empty when there is none.
    const QString &root() const { return m_root; }
    /// The folder of last time, when it is gone.
    const QString &missingRoot() const { return m_missingRoot; }
    /// Opens the folder and note of last time.
    void restore();
    /// False when it stays with the old folder because of notes that can't be saved.
    bool openFolder(const QString &folder, bool force = false);
    void chooseFolder(bool seedWelcomeIfEmpty);
    void openChosenFolder(const QString &folder, bool seedWelcomeIfEmpty);
    /// The folder that the program offers without being asked.
    void openDefaultFolder();
    bool isOpeningDefaultFolder() const { return false; }
    /// Those to offer in the menu.
    QStringList recentFolders() const;
    void clearRecentFolders();

    /// Reads the folder again.
    void refresh();

    void newNote();
    void newNote(const NoteSummary &fromTemplate);
    void newTemplate();
    void showTemplates();

    bool isPinned(const QString &note) const;
    void togglePin(const QString &note);
    void setPinned(const QStringList &notes, bool pinned);

signals:
    void rootChanged();
    void recentFoldersChanged();
    void pinsChanged();

private:
    WorkspaceQuestions &m_questions;
    NoteLibrary m_library;
    NoteList m_list;
    OpenNotes m_openNotes;
    QString m_root;
    QString m_missingRoot;
};
