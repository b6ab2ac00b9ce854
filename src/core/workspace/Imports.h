#pragma once

#include "base/FileError.h"
#include "base/SerialQueue.h"
#include "core/interchange/ImportProgress.h"

#include <QObject>
#include <QTimer>

#include <memory>

class Workspace;
class WorkspaceQuestions;

/// Brings notes and files from outside into the workspace, one import after the other, in the background.
///
/// What one call brought in is one step to undo. What can't be had is told at the end, by name.
class Imports : public QObject {
    Q_OBJECT
public:
    /// Both live longer.
    Imports(Workspace &workspace, WorkspaceQuestions &questions);
    ~Imports() override;

    /// Where notes go for which nobody names a folder: the one that is shown, or beside it if only an import has led there.
    QString folder() const;
    /// The user means to be where the list is.
    void stay() { m_arrival.reset(); }

    /// Copies of notes, other files and folders, and the notes in ENEX files.
    void importItems(const QStringList &items, const QString &folder);
    /// All notes of Apple's notes program, after a question.
    void importAppleNotes();

    /// What is being imported, in words for the user; empty when nothing is.
    QString title() const;
    int done() const;
    int total() const; ///< 0 while nobody knows
    /// What came in already stays, and can be undone.
    void stop();
    /// Stops everything and waits, without showing or telling anything. For when the folder is left or the program ends.
    void finish();

signals:
    /// The title, or how far it is.
    void progressChanged();

private:
    struct Failure {
        QString message;
        QString detail;
    };
    struct Outcome {
        ImportResult result;
        QList<Failure> failures;
    };
    struct Job {
        QString title;
        QString folder;
        std::function<Outcome(ImportProgress &)> work;
        ImportProgress progress = {};
        std::optional<Outcome> outcome = {}; ///< the queue's until it is done
        bool isPlaceFolder = false;          ///< as well
    };

    void start(const QString &title, const QString &folder, std::function<Outcome(ImportProgress &)> work);
    void end(const std::shared_ptr<Job> &job);
    void show(const Job &job);
    void tell(const Outcome &outcome);
    static Outcome importAll(const QStringList &items, const QString &folder, const QString &attachments, ImportProgress &progress);

    Workspace &m_workspace;
    WorkspaceQuestions &m_questions;
    QList<std::shared_ptr<Job>> m_jobs; ///< the first one is under way
    std::optional<QString> m_arrival;   ///< where the import went whose result the list shows, until somebody goes elsewhere
    QTimer m_look;
    SerialQueue m_queue{QStringLiteral("Imports")};
};
