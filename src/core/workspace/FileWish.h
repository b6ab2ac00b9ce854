#pragma once

#include "base/FileMover.h"
#include "core/workspace/NewTitle.h"

#include <QList>
#include <QStringList>

#include <chrono>
#include <optional>

/// What was really done with files.
struct FileOutcome {
    QList<FileMover::Moved> moved = {}; ///< exactly what went; `to` is empty for what left the workspace
    std::optional<FileError> error = {};

    /// Only the first error is told.
    void add(const QList<FileMover::Moved> &more, const std::optional<FileError> &failure);
    void addItem(const QString &item, const FileResult<QString> &place);
};

/// What somebody wants done with notes and folders. It is a value, so that it can wait for a silent drive, if need be until the
/// program is started again.
struct FileWish {
    enum class Kind {
        Move,     ///< into the folder `target`
        Relocate, ///< to the same place below `target`: the archive, the trash, or the workspace itself
        Rename,   ///< one item, to `target`; notes and other files keep their ending
        Discard,  ///< to the desktop's trash
        TakeBack, ///< what `moved` tells of
        FollowTitle, ///< one note, to the name that its title asks for
    };
    Kind kind = Kind::Move;
    QStringList items = {};
    QString target = {};
    bool isFolder = false; ///< the first item
    bool isNew = false;    ///< a folder that the drive has perhaps yet to make
    NewTitle title = {};   ///< of a note that is renamed
    QList<FileMover::Moved> moved = {};
    bool isAskedAgain = false; ///< the program has ended since, and a silent drive may have done it nevertheless

    /// A name that somebody has typed is worth waiting for a drive that fails for a while.
    static inline std::chrono::seconds longestRenaming{20};

    /// The items leave their place: their notes are closed and lose their pins.
    bool leaves() const { return kind == Kind::Relocate || kind == Kind::Discard; }
    /// What the item will be called; empty when it keeps its name.
    QString nameToCome() const;
    /// How the message begins when it fails, and what the command says that takes it back. The latter is empty for what can't be.
    QString failure(const QString &root) const;
    QString undoName(const QString &root) const;

    /// Where items will lie that go to another folder; `to` is empty for what leaves the workspace.
    QList<FileMover::Moved> places(const QString &root) const;

    /// Waits for the disk.
    FileOutcome carryOut(const QString &root, const FileMover::Announce &announce) const;

private:
    QString wantedPlace(const QString &item, const QString &root) const;
    FileWish withoutDone(const QString &root, FileOutcome &done) const;
};
