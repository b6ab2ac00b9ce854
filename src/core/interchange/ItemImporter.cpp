/*
 * Copies an item into a temporary folder, tidies it there and only then moves it to its place. The
 * order matters: names changed by the copying are followed first, then a single note fetches the
 * files it names, then the clean-up runs. Those fetched files go straight into the attachments,
 * outside the temporary folder, so a later stop or failure has to remove them separately.
 */
#include "core/interchange/ItemImporter.h"

#include "base/FileMover.h"
#include "base/FolderCopy.h"
#include "base/FolderMaking.h"
#include "base/PathCheck.h"
#include "base/StagedCopy.h"
#include "base/TemporaryItem.h"
#include "core/interchange/ImportCleanup.h"
#include "core/interchange/NamedFiles.h"
#include "core/interchange/RenamedFiles.h"
#include "core/notes/NotePaths.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <cerrno>

FileResult<ImportResult> ItemImporter::importItem(const QString &item, const QString &folder, const QString &attachments, ImportProgress &progress)
{
    // A link brings what it leads to: the clean-up would change that where it is.
    const auto source = PathCheck::resolved(item);
    if (!source)
        return FileError{ELOOP, item};
    // Taken from `item`, not from `source`: what a link leads to is imported under the link's
    // name.
    const QString name = QFileInfo(item).fileName();
    const QString target = folder + u'/' + name;
    if (PathCheck::isIntoItself(*source, target))
        return FileError{FileError::IntoItself, item};
    if (const int error = makeFolders(folder))
        return FileError{error, folder};
    const TemporaryItem stage(target, TemporaryItem::Folder);
    if (stage.error() != 0)
        return FileError{stage.error(), folder};
    CopyChanges changes;
    const auto copy = FolderCopy::copy(*source, stage.path() + u'/' + name, NameTaken::Fail, [&progress] { return progress.isStopped(); }, &changes);
    // Asked before the copy's error, so that a stopped import answers an empty result and not a
    // failure.
    if (progress.isStopped())
        return ImportResult();
    if (!copy)
        return copy.error();
    RenamedFiles::follow(*copy, changes.names);
    const bool isNote = QFileInfo(*copy).isFile() && NotePaths::isNote(*copy);
    // `*source` goes along because the neighbours of the note lie beside the original, not beside
    // the copy. Notes inside an imported folder don't take this path.
    const NamedFiles::Brought brought = isNote ? NamedFiles::bring(*copy, *source, folder, attachments) : NamedFiles::Brought();
    const auto takeBack = [&brought] {
        for (const QString &file : brought.files)
            QFile::remove(file);
    };
    const ImportCleanup::Summary summary = ImportCleanup::clean(*copy, progress);
    if (progress.isStopped()) {
        takeBack();
        return ImportResult();
    }
    // The name comes from what the clean-up answers, which may differ from `name`. If it is taken,
    // the item gets a number.
    const auto place = FileMover::move(summary.place, folder + u'/' + QFileInfo(summary.place).fileName(), NameTaken::Number);
    if (!place) {
        takeBack();
        return place.error();
    }
    QStringList unread;
    for (const QString &path : std::as_const(changes.unread))
        unread.append(QFileInfo(path).fileName());
    return ImportResult{.place = *place, .notes = summary.notes, .failed = unread + summary.failed + brought.failed, .created = QStringList(*place) + brought.files};
}
