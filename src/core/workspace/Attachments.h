#pragma once

#include "base/FileMover.h"
#include "base/NextLook.h"
#include "base/SerialQueue.h"
#include "core/notes/AttachmentFile.h"
#include "core/notes/NoteSummary.h"

#include <QObject>

class NoteLibrary;

/// The files that belong to the notes of the open folder, and which notes use them.
class Attachments : public QObject {
    Q_OBJECT
public:
    /// `library` lives longer.
    explicit Attachments(const NoteLibrary &library, QObject *parent = nullptr);

    const QList<AttachmentFile> &files() const { return m_shown.files; }
    /// Those in the folder's own trash.
    const QList<AttachmentFile> &trashed() const { return m_shown.trashed; }

    /// From opening a folder until its files are known.
    bool isLoading() const { return m_isLoading; }

    /// The notes outside the trash that refer to a file of this name, or to the folder that it came in, also in what was only just typed.
    QList<NoteSummary> notesUsing(const QString &file) const;
    /// While some note isn't read, or can't be, nobody can say that a file isn't used.
    bool isEveryUseKnown() const;

    // What the workspace tells.
    void open(const QString &root);
    /// Looks through the folder again.
    void refresh();
    /// Files or folders lie elsewhere now, or nowhere: the lists follow at once.
    void moved(const QList<FileMover::Moved> &items);

signals:
    void changed();
    /// Comes before `changed`.
    void filesMoved(const QList<FileMover::Moved> &items);

private:
    struct Found {
        QList<AttachmentFile> files;
        QList<AttachmentFile> trashed;
        friend bool operator==(const Found &, const Found &) = default;
    };
    void take(const Found &found);
    void show();

    const NoteLibrary &m_library;
    QString m_root;
    Found m_found;
    Found m_shown; ///< without what a slow drive is still to take away
    bool m_isLoading = false;
    int m_revision = 0; ///< what was read before the program moved a file is out of date
    SerialQueue::Work m_scan;
    NextLook m_nextLook;
    SerialQueue m_queue{QStringLiteral("Attachments")};
};
