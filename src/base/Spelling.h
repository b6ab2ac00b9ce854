#pragma once

#include <QString>

/// Many drives, such as USB sticks, take "Plan.md" and "plan.md" for one name.
namespace Spelling {

/// Whether the folder really lists this spelling of the name.
bool isListed(const QString &path);

/// Whether there is something at `path`, but the folder surely lists it otherwise.
bool isOther(const QString &path);

/// Whether anything is still at `from` after it was renamed to `to`.
bool isLeft(const QString &from, const QString &to);

} // namespace Spelling
