#pragma once

#include "core/workspace/LibraryContents.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/NoteRewrite.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <memory>
#include <optional>

class MoveRecord;

/// What was found out in the background about a text that is open.
struct OpenText {
    QString text;
    QString known = {}; ///< what its file said, if that isn't the session's
    MovedLinks::Follow left = MovedLinks::Follow::AllLinks;
    std::optional<QString> followed = {};
    bool isLeft = false; ///< its links should follow, and can't
};
using OpenTexts = QHash<QString, OpenText>; ///< by their files

/// Links that follow what has moved: all that waits for the drive, so nobody calls it on the main thread.
struct LinkRun {
    MovedLinks links;
    QList<FileMover::Moved> moves = {};
    std::shared_ptr<MoveRecord> record = {};
    bool isResumed = false; ///< somebody has begun it who didn't finish it
    LibraryContents library = {}; ///< when it began

    QSet<QString> seenTo = {}; ///< notes that have followed, or will with their sessions
    QHash<QString, NoteRewrite::Written> rewritten = {};
    QStringList left = {}; ///< notes whose links can't follow
    bool isUnfinished = false; ///< a file couldn't be written now

    /// What was left undone in this workspace: the disk was full, or the program ended. Nothing while the drive can't tell what has
    /// moved: then it stays for the next chance.
    static std::optional<QList<LinkRun>> leftBehind(const QString &root, const QList<NoteSummary> &notes);

    /// Looks at the files that links lead to.
    OpenTexts lookedUp(OpenTexts texts) const;

    struct Rewritten {
        std::optional<NoteRewrite::Written> written = {};
        bool isLeft = false; ///< for good
        bool isPutOff = false;
    };
    /// One file. `begun` tells of the moves as long as it is kept; it may be missing.
    Rewritten rewrite(const QString &file, MoveRecord *begun, MovedLinks::Follow follow) const;
    /// The same for a file that may have followed already, unless there is no record.
    Rewritten rewriteAgain(const QString &file, MoveRecord *begun) const;
    /// All that aren't open. `changed`: notes whose summaries may still tell of their links as they were.
    void rewriteClosedNotes(const QString &root, const QSet<QString> &changed);

private:
    void add(const QString &file, const Rewritten &done);
    QStringList concerned(const LibraryContents &library, const QSet<QString> &changed) const;
    QStringList news(const QString &root, const LibraryContents &library, const QSet<QString> &known, QList<FileError> &unlisted) const;
};
