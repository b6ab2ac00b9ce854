#include "core/workspace/ItemRenaming.h"

#include "base/PatientMove.h"
#include "base/RefusedName.h"
#include "core/markdown/FileNamer.h"

#include <chrono>

using namespace std::chrono_literals;

FileResult<QString> renameItem(const QString &item, const QString &name, NameTaken taken, const FileMover::Announce &announce)
{
    const auto renameTo = [&, patience = QDeadlineTimer(5s)](const QString &name) {
        return movePatiently(item, FileNames::folderOf(item) + u'/' + name, taken, announce, patience);
    };
    const auto place = renameTo(name);
    const QString portable = FileNamer::portable(name);
    return !place && mayRefuseName(place.error().code) && portable != name ? renameTo(portable) : place;
}
