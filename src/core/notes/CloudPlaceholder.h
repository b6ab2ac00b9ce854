#pragma once

#include <QString>

/// Some cloud drives leave ".name.icloud" where a file isn't on this computer yet.
namespace CloudPlaceholder {

/// Whether there is only a placeholder: the file exists elsewhere and must not be written here.
bool standsFor(const QString &file);

} // namespace CloudPlaceholder
