#pragma once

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
    Unknown, ///< yet: the drive fails, or takes no changes
};
/// Removes a file that was taken out of its place if it holds a text that its `TemporaryName` knows. Anything else gets the name
/// `visible`, or a numbered one. Should the program end before the drive allows that, the next start does it.
Found removeKnown(const QString &path, const QString &visible);

} // namespace Leftovers
