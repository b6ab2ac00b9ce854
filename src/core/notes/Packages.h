#pragma once

#include <QString>

/// Folders that stand for one document. Whoever looks for files doesn't look inside.
namespace Packages {

bool isPackageName(QStringView name);

} // namespace Packages
