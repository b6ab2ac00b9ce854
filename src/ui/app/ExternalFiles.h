#pragma once

#include "core/session/NoteEditorFactory.h"

#include <QHash>
#include <QObject>
#include <QStringList>

class ExternalFileWindow;
class WorkspaceQuestions;

/// The windows of files from outside the workspace: one for each file.
class ExternalFiles : public QObject {
    Q_OBJECT
public:
    /// `questions` outlives them.
    ExternalFiles(WorkspaceQuestions &questions, NoteEditorFactory factory);
    ~ExternalFiles() override;

    /// What their editors may ask for.
    EditorRequests requests;

    /// Opens the file, or brings its window forward.
    void show(const QString &file);
    void saveAll();
    /// Answers the files whose text is nowhere but here.
    QStringList saveOrPreserveAll();
    /// Keeps every unsaved text safe at once, without asking the files' disks. False when that failed.
    bool keepSafe();
    /// For when nobody can be asked any more: the same, and saves what can be.
    void rescueAll();
    QStringList files() const { return m_windows.keys(); }

signals:
    /// A window is gone, and its text is saved or kept safe.
    void closed();

private:
    WorkspaceQuestions &m_questions;
    const NoteEditorFactory m_factory;
    QHash<QString, ExternalFileWindow *> m_windows; ///< by the file's one true path
};
