#pragma once

#include "base/FileDescriptor.h"
#include "base/FileError.h"
#include "base/FileNames.h"

#include <QByteArray>
#include <QString>

/// A file or folder in the making, beside the place where it shall stand. Unless it is put there it goes away.
///
/// Its name starts with a dot, so nobody lists it. It is locked as long as its maker lives: what a killed process left
/// is recognised by that, and removed by the next one that works in the same folder. What somebody else had written into a file
/// that was being replaced gets its name back then.
class TemporaryItem {
public:
    enum Kind { File, Folder };

    TemporaryItem(const QString &target, Kind kind);
    ~TemporaryItem();
    TemporaryItem(const TemporaryItem &) = delete;
    TemporaryItem &operator=(const TemporaryItem &) = delete;

    /// Why there is none; 0 when all is well.
    int error() const { return m_error; }
    int descriptor() const { return *m_open; }
    const QString &path() const { return m_path; }

    /// Gives the item its name, in place of what had it. Answers 0 or errno.
    int replace(const QString &target);
    /// The same, but only in place of a file that holds just this: anything else stays, and the answer is `ChangedSince`.
    /// No other program can write the file in between and have its text replaced unseen.
    /// `own`: what the item holds. The answer is ETXTBSY while somebody has the file open to write into it: what he writes would
    /// go away with it.
    int replaceOnly(const QString &target, const QByteArray &contents, const QByteArray &own);
    /// Gives the item its name, or another one when something has it. Answers its path.
    FileResult<QString> settle(const QString &target, NameTaken taken);

    /// Removes a file that holds just this. Anything else stays, also when it comes in the last moment.
    static bool removeOnly(const QString &file, const QByteArray &contents);

    static void removeLeftovers(const QString &folder);
    /// Once a folder is enough: this process removes its own. False when that has been done.
    static bool removeLeftoversOnce(const QString &folder);

private:
    /// It has its name now.
    void letGo();

    QString m_path;
    FileDescriptor m_open;
    int m_error = 0;
    bool m_isSettled = false;
};
