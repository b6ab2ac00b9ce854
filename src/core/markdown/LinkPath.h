#pragma once

#include <QString>

#include <optional>

/// Between a link's target and the file that it means.
namespace LinkPath {

/// Whether the target names its scheme ("https:", "mailto:") and so is no path.
bool hasScheme(QStringView target);
/// The target up to its first "#" or "?", which begin what isn't part of the path.
QStringView path(QStringView target);
/// Without percent escapes; nothing when they are no text.
std::optional<QString> decoded(QStringView target);
/// One name with everything escaped that would end a link's target.
QString encoded(QStringView name);

/// The file behind a target, whether it exists or not. An existing file is found in spite of other case or composition.
/// Nothing for web addresses, nor for a relative target without a folder.
std::optional<QString> resolve(const QString &target, const QString &folder);
/// The same for a link, which may leave out the ending of a note.
std::optional<QString> resolveLink(const QString &target, const QString &folder);
/// The target for a link to `file` in a note that lies in `folder`.
QString relative(const QString &folder, const QString &file);

} // namespace LinkPath
