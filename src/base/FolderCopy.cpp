/*
 * Refuses what can't succeed, then has a `StagedCopy` do the work.
 */
#include "base/FolderCopy.h"

#include "base/PathCheck.h"
#include "base/StagedCopy.h"

#include <cerrno>

FileResult<QString> FolderCopy::copy(const QString &from, const QString &to, NameTaken taken, std::function<bool()> isStopped, CopyChanges *changes)
{
    if (PathCheck::isIntoItself(from, to))
        return FileError{FileError::IntoItself, from};
    if (taken == NameTaken::Fail && FileNames::isTaken(to))
        return FileError{EEXIST, to}; // before the long work
    // `settle` needs `taken` again, since the name can be taken during the copying.
    return StagedCopy(from, to, std::move(isStopped), changes).settle(taken);
}
