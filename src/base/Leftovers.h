#pragma once

#include <QByteArrayList>
#include <QString>

/// Hidden files and folders that nobody needs any more. What can't be done while the drive fails is done once it answers again.
namespace Leftovers {

/// A file, or a folder with all that is in it.
void remove(const QString &path);
/// A file whose making was answered with an error: it may be there all the same.
void removeUnsure(const QString &path);

enum class Found {
    Known,   ///< it goes
    News,    ///< it has a name now under which people find it
    Unknown, ///< yet: the drive fails
};
/// Removes a file that holds one of the `known` texts. Anything else gets the name `visible`, or a numbered one.
Found removeOnly(const QString &path, const QByteArrayList &known, const QString &visible);

} // namespace Leftovers
