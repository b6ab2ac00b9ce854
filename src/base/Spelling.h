#pragma once

#include <QString>

#include <optional>

/// Many drives, such as USB sticks, take "Plan.md" and "plan.md" for one name.
namespace Spelling {

/// Whether the folder really lists this spelling of the name.
bool isListed(const QString &path);

/// Whether there is something at `path`, but the folder surely lists it otherwise.
bool isOther(const QString &path);

/// What the drive has made of a name that it has just taken: many drop the dots and blanks at its end, and don't say so.
QString taken(const QString &path);

/// What lies beside `path` under the same name but for case and composition. For whoever makes thousands of files, a folder is listed
/// only every few seconds; more rarely where that takes long.
std::optional<QString> twin(const QString &path);

/// What lies at `path`, below `root`, as the folders list it. The same where they list it otherwise only in composition or case, or
/// can't be asked.
QString listed(const QString &path, const QString &root);

/// Whether anything is still at `from` after it was renamed to `to`.
bool isLeft(const QString &from, const QString &to);

} // namespace Spelling
