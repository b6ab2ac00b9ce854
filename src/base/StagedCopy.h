#pragma once

#include "base/FileTime.h"
#include "base/FolderListing.h"
#include "base/TemporaryItem.h"

#include <QList>

#include <functional>

/// A copy of a file, link or folder that nobody sees before it is complete.
class StagedCopy {
public:
    /// Copies `from` to a hidden place beside `target`. `isStopped` is asked before each file; the error is ECANCELED then.
    /// What can't be read in a folder ends the copy, or is only told to `unread`.
    StagedCopy(const QString &from, const QString &target, std::function<bool()> isStopped = {}, QStringList *unread = nullptr);

    /// Makes the copy visible. Answers its path, or what went wrong up to here.
    FileResult<QString> settle(NameTaken taken);
    /// After `settle`: removes what was copied. What changed or arrived meanwhile stays.
    void removeSource() const;

private:
    struct Copied {
        QString path;
        FolderEntry::Kind kind;
        FileTime modified;
    };

    QString copyPath() const;
    int copyItem(const QString &from, FolderEntry::Kind kind, const QString &to);
    int copyFile(const QString &from, const QString &to);
    int copyLink(const QString &from, const QString &to);
    int copyFolder(const QString &from, const QString &to);

    QString m_from;
    QString m_target;
    std::function<bool()> m_isStopped;
    QStringList *m_unread;
    TemporaryItem m_stage;
    QList<Copied> m_copied; ///< a folder after its contents
    int m_error = 0;
};
