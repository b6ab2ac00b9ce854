#pragma once

#include <QString>

#include <optional>

/// Finds the file behind a link with a path, such as "[plan](Trip/plan.md)".
namespace LinkedFile {

/// As `LinkPath::resolveLink`, and in the archive when nothing is there any more.
std::optional<QString> find(const QString &target, const QString &noteFolder);

} // namespace LinkedFile
