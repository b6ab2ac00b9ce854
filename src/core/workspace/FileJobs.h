#pragma once

#include "base/FileMover.h"
#include "base/SerialQueue.h"
#include "core/workspace/WishRecord.h"

#include <QList>
#include <QObject>
#include <QStringList>

#include <chrono>
#include <functional>
#include <memory>

class DocumentSession;
class Workspace;
class WorkspaceQuestions;

/// Moves files in the background, one job after the other. Open notes are saved before, the workspace tells everybody
/// afterwards, and each job can be taken back and done again.
class FileJobs : public QObject {
    Q_OBJECT
public:
    /// Both live longer.
    FileJobs(Workspace &workspace, WorkspaceQuestions &questions);
    ~FileJobs() override;

    /// As long, notes that go wait for a failing drive to take their last words.
    static inline std::chrono::milliseconds longestSave = std::chrono::seconds(10);

    /// Begins to look after the files of this workspace.
    void open(const QString &root);
    /// Asks again for what the drive hadn't done when the program ended last time, once the notes are known.
    void resume();
    /// As long as somebody holds this, nothing of that is asked for: texts are put back into files where these were.
    std::shared_ptr<void> holdBack();
    enum class Undo { Possible, Never };
    /// `whenClosed` is called when open notes among the items are closed, and their files still there.
    void start(const FileWish &wish, Undo undo = Undo::Possible, std::function<void()> whenClosed = {});
    /// For what came here by other means: undoing takes it from `to` to `from`, like something that is thrown away.
    void offerUndo(const QString &name, const QList<FileMover::Moved> &arrived);
    /// Something moved, perhaps by other means: what can be undone lies elsewhere now.
    void moved(const QList<FileMover::Moved> &items);
    /// The last title that a note gets from jobs that haven't ended, or name that a folder does; empty when none gives it one.
    QString nameToCome(const QString &item) const;
    /// Writes down what still waits, for a drive that is silent for too long, with new folders, and notes whose files haven't got the
    /// names of their titles.
    void keepSafe();
    /// Waits until all are done, but for what a failing drive leaves to the next start.
    void finish();

signals:
    void folderMoved(const QString &folder);
    /// Something couldn't leave its place. What its notes had unsaved when they were closed for that is still to be put into them.
    void stayed();

private:
    struct Step;
    struct Running;

    /// What the drive has yet to do, in order.
    QList<FileWish> waiting() const;
    void enqueue(const std::shared_ptr<Running> &job);
    /// Lists show at once what the drive has yet to do.
    void show(const std::shared_ptr<Running> &job);
    void leaveEditor(const std::shared_ptr<Running> &job, const DocumentSession &note);
    void begin(const std::shared_ptr<Running> &job);
    void save(const std::shared_ptr<Running> &job);
    /// The first of its notes that a failing drive has yet to make. One that leaves is to take its last words along, too.
    DocumentSession *unsavedNote(const Running &job) const;
    /// Then it goes on a moment later.
    bool waitsForDrive(const std::shared_ptr<Running> &job);
    void filesAreSaved(const std::shared_ptr<Running> &job);
    void end(const std::shared_ptr<Running> &job);
    void tellEverybody(const Running &job);
    void leaveRest();
    void offerUndo(const std::shared_ptr<Step> &step);
    /// Undoes the step, or does it again.
    void flip(const std::shared_ptr<Step> &step);

    Workspace &m_workspace;
    WorkspaceQuestions &m_questions;
    QList<FileWish> m_left; ///< by the program when it ended last time
    std::weak_ptr<void> m_heldBack;
    WishRecord m_record;
    QList<std::shared_ptr<Running>> m_jobs; ///< in order; the first one may be under way
    std::shared_ptr<Step> m_latest;
    SerialQueue m_queue{QStringLiteral("FileJobs")};
};
