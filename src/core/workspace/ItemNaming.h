#pragma once

#include "base/FileError.h"
#include "base/FileMover.h"
#include "base/SerialQueue.h"

#include <QHash>
#include <QObject>
#include <QString>

#include <optional>

class Workspace;
class WorkspaceQuestions;

/// Which note or folder gets its name in place, in the list or in the sidebar, and what the user's answer means.
class ItemNaming : public QObject {
    Q_OBJECT
public:
    /// Both live longer.
    ItemNaming(Workspace &workspace, WorkspaceQuestions &questions);

    /// The note whose title is being edited in the list; empty when none is.
    QString note() const { return m_note; } // a copy: finishing clears it
    /// The folder whose name is being edited in the sidebar. The row of a new one may come a moment later, and a slow drive may
    /// not have made it yet.
    const QString &folder() const { return m_folder; }

    void editNote(const QString &note) { setNote(note); }
    /// `name` is what was typed; nothing when the user gave up. `shown`: the title that the row had before.
    void finishNote(const QString &note, const std::optional<QString> &name, const QString &shown);
    /// Something moved, perhaps the note that is just getting its next name.
    void moved(const QList<FileMover::Moved> &items);
    void editFolder(const QString &folder) { setFolder(folder); }
    void finishFolder(const QString &folder, const std::optional<QString> &name);

    /// Makes a folder, selects it and begins to name it. Without a parent in the selected folder, else at the top.
    void newFolder(const QString &parent = {});
    /// Folders with the names that were typed for them, which the drive has yet to make.
    QHash<QString, QString> comingFolders() const;
    /// Asks for the name of an attachment, over the window.
    void ask(const QString &file);

signals:
    void noteChanged();
    void folderChanged();

private:
    void setNote(const QString &note);
    void setFolder(const QString &folder);
    /// What the drive has made, or why it couldn't. `listed`: the path by which people name it meanwhile; empty if it was quick.
    void takeNew(const QString &listed, const FileResult<QString> &folder, bool selects);

    Workspace &m_workspace;
    WorkspaceQuestions &m_questions;
    QString m_note;
    QString m_folder;
    /// The first name of a folder belongs to its making, and can't be undone.
    struct Fresh {
        QString folder; ///< empty until the drive has made it
        QString name = {}; ///< that it shall get then
    };
    QHash<QString, Fresh> m_fresh; ///< by the path that is being named
    SerialQueue m_queue{QStringLiteral("ItemNaming")};
};
