/*
 * Builds the new path beside the item and moves it there; the deadline is set once and shared by
 * every name that is tried.
 */
#include "core/workspace/ItemRenaming.h"

#include "base/PatientMove.h"
#include "base/PortableName.h"

FileResult<QString> renameItem(const QString &item, const QString &name, NameTaken taken, const FileMover::Announce &announce,
                             std::chrono::seconds patience)
{
    return withPortableName(FileNames::folderOf(item) + u'/' + name, [&, end = QDeadlineTimer(patience)](const QString &place) {
        return movePatiently(item, place, taken, announce, end);
    });
}
