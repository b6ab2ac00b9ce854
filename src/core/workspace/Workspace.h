#pragma once

#include "base/FileReference.h"
#include "base/FolderEvents.h"
#include "base/Settings.h"
#include "base/UndoManager.h"
#include "core/notes/SharedSettings.h"
#include "core/workspace/Attachments.h"
#include "core/workspace/FileOperations.h"
#include "core/workspace/Imports.h"
#include "core/workspace/ItemNaming.h"
#include "core/workspace/LateVersions.h"
#include "core/workspace/NoteLibrary.h"
#include "core/workspace/NoteList.h"
#include "core/workspace/OpenNotes.h"
#include "core/workspace/Pins.h"
#include "core/workspace/WorkspaceQuestions.h"

#include <QObject>
#include <QStringList>
#include <QTimer>

/// The open workspace folder: what it holds, what of it is listed, and which notes are open.
///
/// There is one for the main window. All of it lives on the main thread.
class Workspace : public QObject {
    Q_OBJECT
public:
    /// `questions` outlives the workspace.
    explicit Workspace(WorkspaceQuestions &questions, QObject *parent = nullptr);
    ~Workspace() override;

    NoteLibrary &library() { return m_library; }
    Attachments &attachments() { return m_attachments; }
    NoteList &list() { return m_list; }
    OpenNotes &openNotes() { return m_openNotes; }
    Pins &pins() { return m_pins; }
    /// For what is done to files. It keeps one step.
    UndoManager &undoManager() { return m_undoManager; }
    /// Nobody expects that undoing moves a file back when something else was done since.
    void forgetFileCommands();
    FileOperations &files() { return m_fileOperations; }
    ItemNaming &naming() { return m_naming; }
    Imports &imports() { return m_imports; }

    WorkspaceQuestions &questions() const { return m_questions; }
    /// The open folder; empty when there is none.
    const QString &root() const { return m_root; }
    /// The folder of last time, when it is gone.
    const QString &missingRoot() const { return m_missingRoot; }
    /// Its disk doesn't answer. Once it does, the folder is opened, unless another one is by then.
    bool isRootSilent() const { return m_isRootSilent; }
    /// Opens the folder and note of last time. While a slow or silent drive is waited for, the program goes on without them.
    void restore();
    bool isRestoring() const { return m_isRestoring; }
    /// Asked before the folder is left for another one. As long as somebody holds the answer, its silent disk may end the program.
    std::function<std::shared_ptr<void>(const QString &next)> beforeLeaving;
    /// Shows, as long as somebody holds the answer, that another folder is about to open. People can go on in this one.
    std::function<std::shared_ptr<void>()> showLeaving;
    /// False when it stays with the old folder because of notes that can't be saved. `force` doesn't ask about them.
    bool openFolder(const QString &folder, bool force = false);
    /// Opens a note of this folder, at a heading if one is named, lists a folder in it, or opens any other folder: whatever path leads
    /// there, once its drive has said what it is. Other files are left to `then`.
    void show(const QString &path, const QString &heading, const std::function<void(bool isHere)> &then);
    void chooseFolder(bool seedWelcomeIfEmpty);
    void openChosenFolder(const QString &folder, bool seedWelcomeIfEmpty);
    /// Opens the folder that the program offers without being asked, in the user's documents, and makes it if need be.
    void openDefaultFolder();
    /// Writes down what the drive has yet to do or to take: it may be silent until the program has ended.
    void keepSafe();
    /// For when the folder is left or the program ends: finishes what is being done to files, and saves all notes. Answers those
    /// whose text is nowhere but here.
    QStringList saveOrPreserveAll();
    /// Those to offer in the menu.
    QStringList recentFolders() const;
    void clearRecentFolders();
    /// Reads the folder again.
    void refresh();
    /// The user comes back to the program: anything may have changed meanwhile.
    void becameActive();

    // The one road for what lies elsewhere now: whoever moves something tells it here, and nobody else has to know.
    /// A note or folder was renamed or moved: open notes, the way back, pins, the list and links in other notes follow.
    /// `record` tells of the move until all links have followed. `stayed`: notes that are still where their folder was.
    void moved(const QList<FileMover::Moved> &items, std::shared_ptr<MoveRecord> record = {}, const QStringList &stayed = {});
    /// A note or folder was archived, thrown away or brought back: its notes are saved and closed and lose their pins. Links in
    /// other notes stay. `to` is empty for what is no longer in the workspace.
    void left(const QList<FileMover::Moved> &items, std::shared_ptr<MoveRecord> record = {});

    /// A note was opened from the list: shows the first place in it that the search found.
    void revealSearchHit();

    /// Where a new note goes.
    QString currentFolder() const;
    /// Opens the note that a link in the open note means, at the heading that it names; makes the note when there is none.
    void openWikiLink(const QString &link);
    /// The same without making one: false when there is none.
    bool openLinkedNote(const QString &link);
    void newNote();
    void newNote(const NoteSummary &fromTemplate);
    void newTemplate();
    void showTemplates();
    void saveAsTemplate(const QString &note);

    bool isPinned(const QString &note) const { return m_pins.contains(note); }
    void togglePin(const QString &note);
    void setPinned(const QStringList &notes, bool pinned);

signals:
    void rootChanged();
    /// There is a folder now, or nobody waits for it any more: it may still come.
    void restored();
    void recentFoldersChanged();
    void pinsChanged();
    /// Notes or folders have another place or name now.
    void itemsMoved(const QList<FileMover::Moved> &items);
    /// Something was asked for that only the list shows.
    void listRequested();

private:
    /// Another computer has pinned notes before it heard that they were moved here.
    void followLatePins();
    struct LastTime;
    void takeUp(const QString &root, const LastTime &lastTime, const std::optional<QJsonValue> &settings);
    void endRestoring();
    bool enterUnseen();
    void enter(const QString &root, const std::optional<QJsonValue> &settings);
    /// Without a heading, at its beginning.
    void openAt(const QString &file, const QString &heading);
    /// The same for who comes from another program, and types at once.
    void openToWrite(const QString &file, const QString &heading);
    void watch();
    void lookAround();
    void rememberDisks();
    void openNext(int request);
    void openWhenSaved(const QString &folder, int request, const std::function<void()> &then = [] {});
    void resumeLinks();
    void keepSharedSafe();
    enum class Library { IsTold, KnowsIt };
    void follow(const QList<FileMover::Moved> &items, const QStringList &stayed = {}, Library library = Library::IsTold);
    void followOthers(const QList<FileMover::Moved> &items, Library library = Library::IsTold);
    void handle(const QList<FolderEvents::Event> &events);
    void rememberPlace();
    void checkPlace();
    void reloadShared();
    void markSearchHits();
    DocumentSession &createFilled(const QString &folder, const QString &text);
    QString placeForNew(const QString &folder, const QString &name);

    WorkspaceQuestions &m_questions;
    QString m_root;
    QString m_trueRoot; ///< where its links lead: a silent drive can't be asked again
    QString m_missingRoot;
    QString m_goneFolder; ///< that was listed
    std::optional<FileReference> m_listedFolder;
    bool m_isRestoring = false;
    bool m_isRootSilent = false;
    int m_requests = 0; ///< for what is to be shown, numbered
    /// The other folder that was asked for last, until it is opened.
    struct Next {
        QString folder = {};
        int request = 0;
        QList<std::function<void()>> then = {};
        std::shared_ptr<void> silence = {}; ///< lasts as long as the program may start anew there
        std::shared_ptr<void> sign = {};
    } m_next;
    UndoManager m_undoManager;
    SharedSettings m_sharedSettings{Settings::shared()};

    /// Reads and writes the small files that computers share, and sorts what happened in the folder.
    SerialQueue m_files{QStringLiteral("Workspace")};
    std::unique_ptr<FolderEvents> m_events;
    NoteLibrary m_library;
    Attachments m_attachments{m_library};
    Pins m_pins{m_files};
    QTimer m_latePins; ///< until what belongs to them has come, too
    NoteList m_list{m_library, m_pins, m_files};
    OpenNotes m_openNotes{{m_questions, m_library, m_list, m_pins, m_files}};
    LateVersions m_lateVersions{m_library, m_openNotes};
    FileOperations m_fileOperations{*this, m_questions};
    ItemNaming m_naming{*this, m_questions};
    Imports m_imports{*this, m_questions};
};
