#pragma once

#include <QByteArray>
#include <QString>

/// Hidden files and folders that nobody needs any more. What can't be done while the drive fails is done once it answers again.
namespace Leftovers {

/// A file, or a folder with all that is in it.
void remove(const QString &path);

enum class Found {
    Known,   ///< it goes
    News,    ///< it has a name now under which people find it
    Unknown, ///< yet: the drive fails
};
/// Removes a file that holds just this. Anything else gets the name `visible`, or a numbered one.
Found removeOnly(const QString &path, const QByteArray &contents, const QString &visible);

} // namespace Leftovers
