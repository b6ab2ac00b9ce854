#pragma once

#include "base/FileTime.h"
#include "base/FolderListing.h"
#include "base/TemporaryItem.h"

#include <QList>

/// A copy of a file, link or folder that nobody sees before it is complete.
class StagedCopy {
public:
    /// Copies `from` to a hidden place beside `target`.
    StagedCopy(const QString &from, const QString &target);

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
    TemporaryItem m_stage;
    QList<Copied> m_copied; ///< a folder after its contents
    int m_error = 0;
};
