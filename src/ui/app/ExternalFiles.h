#pragma once

#include "core/session/NoteEditorFactory.h"

#include <QHash>
#include <QObject>
#include <QStringList>

class ExternalFileWindow;
class QMenuBar;

/// The windows of files from outside the workspace: one for each file.
class ExternalFiles : public QObject {
    Q_OBJECT
public:
    /// `forPlainText` makes the editors of files that aren't Markdown.
    ExternalFiles(NoteEditorFactory forMarkdown, NoteEditorFactory forPlainText);
    ~ExternalFiles() override;

    /// What their editors may ask for. A link to a note only comes here when no such file lies beside the one that links.
    EditorRequests requests;
    /// Set as early.
    std::function<void(QMenuBar &)> fillMenus;

    /// Opens the file, at a heading if one is given, or brings its window forward.
    void show(const QString &file, const QString &heading = {});
    /// Saves the file and closes its window, if it has one. Else the window comes forward, and the answer is false.
    bool leave(const QString &file);
    void saveAll();
    /// Other programs may have written the files.
    void lookForChanges();
    /// Answers the files whose text is nowhere but here.
    QStringList saveOrPreserveAll();
    /// Keeps every unsaved text safe at once, without asking the files' disks. False when that failed.
    bool keepSafe();
    /// For when nobody can be asked any more: the same, and saves what can be.
    bool rescueAll();
    QStringList files() const { return m_windows.keys(); }

signals:
    /// A window is gone, and its text is saved or kept safe.
    void closed();

private:
    ExternalFileWindow *open(const QString &path);

    const NoteEditorFactory m_forMarkdown, m_forPlainText;
    QHash<QString, ExternalFileWindow *> m_windows; ///< by the file's one true path
};
