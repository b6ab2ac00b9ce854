/*
 * Takes a missing "a/pins.json" for a placeholder when "a/.pins.json.icloud" lies beside it.
 */
#include "core/notes/CloudPlaceholder.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

bool CloudPlaceholder::standsFor(const QString &file)
{
    const QFileInfo info(file);
    return !info.exists() && QFileInfo::exists(info.path() + "/."_L1 + info.fileName() + ".icloud"_L1);
}
