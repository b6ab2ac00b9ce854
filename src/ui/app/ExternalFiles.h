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
    /// For when nobody can be asked any more: brings every unsaved text to the disk, wherever there is room.
    void rescueAll();

private:
    WorkspaceQuestions &m_questions;
    const NoteEditorFactory m_factory;
    QHash<QString, ExternalFileWindow *> m_windows; ///< by the file's one true path
};
