#include "core/workspace/ItemRenaming.h"

#include "base/PatientMove.h"
#include "core/notes/PortableName.h"

#include <chrono>

using namespace std::chrono_literals;

FileResult<QString> renameItem(const QString &item, const QString &name, NameTaken taken, const FileMover::Announce &announce)
{
    return withPortableName(FileNames::folderOf(item) + u'/' + name, [&, patience = QDeadlineTimer(5s)](const QString &place) {
        return movePatiently(item, place, taken, announce, patience);
    });
}
