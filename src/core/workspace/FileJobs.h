#pragma once

#include "base/FileMover.h"
#include "base/SerialQueue.h"
#include "core/workspace/NewTitle.h"

#include <QList>
#include <QObject>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>

class MoveRecord;
class Workspace;
class WorkspaceQuestions;

/// Moves files in the background, one job after the other. Open notes are saved before, the workspace tells everybody
/// afterwards, and each job can be taken back and done again.
class FileJobs : public QObject {
    Q_OBJECT
public:
    struct Outcome {
        QList<FileMover::Moved> moved; ///< exactly what went; `to` is empty for what left the workspace
        std::optional<FileError> error = {};

        /// Only the first error is told.
        void add(const QList<FileMover::Moved> &more, const std::optional<FileError> &failure);
        void addItem(const QString &item, const FileResult<QString> &place);
    };
    using Work = std::function<Outcome(const QStringList &items, const FileMover::Announce &announce)>;
    struct Job {
        QStringList items;
        Work work;       ///< in the background, once nobody writes into the items
        QString failure; ///< how the message begins when it fails
        QString undoName = {}; ///< empty for what can't be undone
        /// The items leave their place: their notes are closed and lose their pins. Undoing brings both back.
        bool leaves = false;
        std::function<void()> whenClosed = {}; ///< the files are still there
        NewTitle title = {}; ///< for a note that gets another name
        QString folderName = {}; ///< for a folder that does
    };

    /// Both live longer.
    FileJobs(Workspace &workspace, WorkspaceQuestions &questions);
    ~FileJobs() override;

    void start(const Job &job);
    /// For what came here by other means: undoing takes it from `to` to `from`, like something that is thrown away.
    void offerUndo(const QString &name, const QList<FileMover::Moved> &arrived);
    /// Something moved, perhaps by other means: what can be undone lies elsewhere now.
    void moved(const QList<FileMover::Moved> &items);
    /// The last title that a note gets from jobs that haven't ended, or name that a folder does; empty when none gives it one.
    QString nameToCome(const QString &item) const;
    /// Waits until all are done.
    void finish();

signals:
    void folderMoved(const QString &folder);

private:
    struct Step;
    struct Running;

    void enqueue(const std::shared_ptr<Running> &job);
    void begin(const std::shared_ptr<Running> &job);
    void filesAreSaved(const std::shared_ptr<Running> &job);
    void end(const std::shared_ptr<Running> &job);
    void tellEverybody(const Running &job);
    void offerUndo(const std::shared_ptr<Step> &step);
    /// Undoes the step, or does it again.
    void flip(const std::shared_ptr<Step> &step);

    Workspace &m_workspace;
    WorkspaceQuestions &m_questions;
    QList<std::shared_ptr<Running>> m_jobs; ///< in order; the first one may be under way
    std::shared_ptr<Step> m_latest;
    SerialQueue m_queue{QStringLiteral("FileJobs")};
};
