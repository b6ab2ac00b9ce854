#pragma once

#include "base/FileTime.h"
#include "base/SerialQueue.h"
#include "core/workspace/LinkChange.h"

#include <QList>
#include <QObject>
#include <QSet>

#include <functional>
#include <memory>

class DocumentSession;
struct LibraryContents;
class NoteLibrary;

/// Rewrites the links of all notes to one that was moved or renamed, in the background. Rewritten notes keep their date.
class LinkRewriter : public QObject {
    Q_OBJECT
public:
    /// `library` lives longer. `openNotes` answers the sessions that are open now.
    LinkRewriter(NoteLibrary &library, std::function<QList<DocumentSession *>()> openNotes, QObject *parent = nullptr);
    ~LinkRewriter() override;

    /// The item has moved already.
    void follow(const WikiLinks::Move &move);
    /// Waits until all links are rewritten, those in open notes included.
    void finish();

private:
    struct Rewritten {
        QString text;
        FileTime before;
        FileTime modified;
    };
    struct Run;

    void start(const std::shared_ptr<Run> &run);
    void end(const std::shared_ptr<Run> &run);
    /// Brings an open note into line with what happened to its file.
    void settle(DocumentSession &session, const std::shared_ptr<Run> &run);
    static QStringList concerned(const Run &run, const QSet<QString> &changed, const QString &root, const LibraryContents &library);
    static std::optional<Rewritten> rewrite(const QString &file, const LinkChange &change, bool isOpen);

    NoteLibrary &m_library;
    const std::function<QList<DocumentSession *>()> m_openNotes;
    QList<std::shared_ptr<Run>> m_runs; ///< that haven't ended
    /// Notes whose summaries may still tell of their links as they were. Only the queue touches them.
    std::shared_ptr<QSet<QString>> m_changed;
    SerialQueue m_queue{QStringLiteral("LinkRewriter")};
};
