#pragma once

#include "base/FileTime.h"
#include "base/FolderListing.h"
#include "base/TemporaryItem.h"

#include <QHash>
#include <QList>
#include <QStringList>

#include <functional>

/// What a copied folder couldn't bring along as it is.
struct CopyChanges {
    QStringList unread; ///< what couldn't be copied at all
    /// What has another name in the copy, since its drive refuses the old one: that name, by the old path below the copy.
    QHash<QString, QString> names;
};

/// A copy of a file, link or folder that nobody sees before it is complete.
class StagedCopy {
public:
    /// Copies `from` to a hidden place beside `target`. `isStopped` is asked before each file; the error is ECANCELED then.
    /// What a folder can't bring along ends the copy, or is only told to `changes`.
    StagedCopy(const QString &from, const QString &target, std::function<bool()> isStopped = {}, CopyChanges *changes = nullptr);

    /// Makes the copy visible, if need be under a name that its drive takes. Answers its path, or what went wrong up to here.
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
    int copyEntry(const QString &from, const FolderEntry &entry, const QString &to);

    QString m_from;
    QString m_target;
    std::function<bool()> m_isStopped;
    CopyChanges *m_changes;
    TemporaryItem m_stage;
    QList<Copied> m_copied; ///< a folder after its contents
    int m_error = 0;
};
