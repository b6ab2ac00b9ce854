#pragma once

#include "core/session/NoteEditorFactory.h"
#include "core/workspace/LinkRewriter.h"
#include "core/workspace/NoteHistory.h"
#include "core/workspace/TitleFollower.h"
#include "core/workspace/WrittenTexts.h"

#include <QList>
#include <QObject>
#include <QPointer>
#include <QSet>
#include <QString>
#include <QStringList>

#include <memory>
#include <vector>

class AttachmentStore;
class DocumentSession;
struct FileError;
class NoteLibrary;
class NoteList;
class Pins;
class SerialQueue;
class WorkspaceQuestions;

/// The notes that are open: one in the editor, a few more kept ready behind it, and the way back and forward.
class OpenNotes : public QObject {
    Q_OBJECT
public:
    /// What open notes have to do with. All live longer.
    struct Surroundings {
        WorkspaceQuestions &questions;
        NoteLibrary &library;
        NoteList &list;
        Pins &pins;
        SerialQueue &files;
    };
    explicit OpenNotes(const Surroundings &surroundings, QObject *parent = nullptr);
    ~OpenNotes() override;

    /// Makes the editors of notes; set it before the first note is opened.
    NoteEditorFactory editorFactory;
    /// What these editors may ask for: the workspace opens notes and tags, the program sets the rest as early.
    EditorRequests requests;

    /// Asked before a note is opened that isn't yet: false when it is open elsewhere and can't leave there.
    std::function<bool(const QString &file)> mayOpen;

    /// The session of the note in the editor; none when no note is open.
    DocumentSession *active() const { return m_active; }
    /// The open note's title for the window; empty without one.
    QString activeTitle() const;
    /// All open sessions, oldest first.
    QList<DocumentSession *> all() const;

    void open(const QString &path, bool recordHistory = true);
    /// Opens a note that may lie outside what the list shows, and puts the focus into it.
    void openFromQuickOpen(const QString &path);
    /// Opens a new note, whose file is made meanwhile, under a free name.
    DocumentSession &create(const QString &path, const QString &text);
    /// The same with the caret in its title. It goes away again when nobody writes into it.
    void createEmpty(const QString &path, const QString &text);

    bool canGoBack() const { return m_history.canGoBack(); }
    bool canGoForward() const { return m_history.canGoForward(); }
    void goBack();
    void goForward();

    /// Begins to save every open note that has changed, and names the files after their titles.
    void saveAll();
    /// Gives notes that are still untitled the title that their first line suggests. For when the window or the program closes.
    void titleFromFirstLines();
    /// The files within these places whose titles ask for other names.
    QStringList awaitingNames(const QStringList &places) const;
    /// Those whose last save failed or that are in conflict.
    QList<DocumentSession *> withUnsavedProblem() const;

    /// Makes the links of all notes follow a note or folder that was moved or renamed.
    LinkRewriter &links() { return m_links; }
    const WrittenTexts &written() const { return m_written; }
    /// See `WrittenTexts::addJoined`.
    void joined(const QString &note, const QString &text, const QString &from) { m_written.addJoined(note, text, from); }

    // What the workspace asks.
    /// A note or folder lies elsewhere now: open notes and the way back go with it, but for notes that stayed.
    void moved(const QString &from, const QString &to, const QStringList &stayed);
    /// A note or folder is gone from its place, to another one or to none: open notes there are saved and closed. Nobody waits for files
    /// that are still being copied into them: a note that lies elsewhere now gets their links there, one that is gone for good gets none.
    void left(const QString &from, const QString &to);
    /// A note that is going leaves the editor, but stays open until it can be closed.
    void hide(const DocumentSession &session);
    /// Saves what the open notes within these places say now, then calls `then`. Some may fail or be in conflict.
    void save(const QStringList &places, const std::function<void()> &then);
    /// The same for all open notes. The files within these places can be moved then: as long as somebody holds the loan, nothing more
    /// is written into them.
    void saveAndLend(const QStringList &places, const std::function<void(const std::shared_ptr<void> &loan)> &then);
    /// Saves until nobody writes on in these places, and what can't be saved is kept elsewhere: closing the notes then waits for no drive.
    void putAway(const QStringList &places, const std::function<void()> &then);
    /// The same for all open notes; then their files have the names of their titles, and links have followed.
    void settle(const std::function<void()> &then);
    /// Whether any of them has text that is yet to be saved, or composed, and can be saved.
    bool isBeingWritten() const;
    /// Waits for what is being saved now.
    void finishWork();
    /// Closes the open notes within a place; what can't be saved is kept in a copy beside the note. Where a text is nowhere but
    /// here, its note stays open, and the answer tells why.
    /// With `loans`, for what is about to go, notes that files are still being copied into only leave the editor. As long as somebody holds
    /// the loans, nothing is written into them.
    using Loans = QList<std::shared_ptr<void>>;
    std::optional<FileError> close(const QString &place, Loans *loans = nullptr);
    /// Before the folder is left: deletes a new note that nobody wrote into, saves all others, and writes what can't be saved
    /// into copies beside the notes. Answers the notes whose text is nowhere but here.
    QStringList saveOrPreserveAll();
    /// Keeps every unsaved text safe at once, without asking the notes' disk. False when that failed.
    bool keepSafe();
    /// For when nobody can be asked any more: keeps every unsaved text safe, then saves what can be, and does nothing else. False
    /// when one is still nowhere but here.
    bool rescueAll();
    /// Without saving, and forgets the way back and forward.
    void closeAll();
    /// Finds open notes that somebody else moved within the workspace, and goes on with them there.
    void followMovedFiles();
    /// The same when only these notes came, went or changed.
    void followMovedFiles(const QSet<QString> &files);
    /// Another program has moved these, and somebody may have written on in them: open notes go along when their files are gone.
    void othersMoved(const QList<FileMover::Moved> &items);
    /// Reads those again whose file changed.
    void reloadChanged();
    void reloadChanged(const QSet<QString> &files);

signals:
    /// An open note lies elsewhere now: it got the name that its title asks for, or somebody else has moved it.
    void noteMoved(const QString &from, const QString &to);
    void activeChanged();
    void activeTitleChanged();
    void unsavedProblemsChanged();

private:
    using Sessions = std::vector<std::unique_ptr<DocumentSession>>;

    QList<DocumentSession *> within(const QStringList &places) const;
    Sessions::iterator find(const QString &path);
    std::unique_ptr<DocumentSession> makeSession(const QString &path);
    void show(std::unique_ptr<DocumentSession> session, bool recordHistory);
    void prepare(DocumentSession &session);
    void connectSession(DocumentSession &session);
    void created(DocumentSession &session, const QString &wanted);
    void notCreated(DocumentSession &session, const FileError &error);
    void fill(EditorSources &sources, const DocumentSession &session);
    /// Where files for this note go.
    AttachmentStore attachments(const QString &note) const;
    void setActive(DocumentSession *session);
    void leave(DocumentSession &session, bool recordHistory);
    /// Saves and closes the oldest notes while too many are open.
    void closeOldest();
    void close(DocumentSession &session);
    /// Somebody may have opened a note in its new place before it was gone from the old one: from now on it is open once, as people see it.
    void closeSecond(const QString &note);
    bool discardIfUntouched(DocumentSession &session);
    void step(QString (NoteHistory::*step)(const QString &));
    void pruneHistory();
    bool isThere(const QString &note);
    void updateTitle();

    void save(const QList<DocumentSession *> &sessions, const std::function<void(DocumentSession &)> &saved, const std::function<void()> &then);
    void saveAndName(DocumentSession &session);
    void saved(DocumentSession &session);
    /// `place`: where it surely lies unless it is found elsewhere.
    void followMovedFile(DocumentSession &session, const QString &place = {});
    void followRespelt();
    bool follow(DocumentSession &session, const QString &newFile);

    const Surroundings m_around;
    Sessions m_sessions; ///< oldest first
    DocumentSession *m_active = nullptr;
    QString m_title;
    NoteHistory m_history;
    WrittenTexts m_written;
    bool m_isClosingOldest = false;
    QSet<QString> m_unlisted; ///< open notes that the library doesn't know

    QPointer<DocumentSession> m_untouched; ///< a new note that nobody has written into yet
    QString m_untouchedText;
    LinkRewriter m_links;
    TitleFollower m_titles;
};
