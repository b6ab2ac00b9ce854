#include "base/Vaults.h"

#include "base/MountedDisks.h"

#include <cerrno>

namespace {

bool isWithin(const QString &path, const QString &folder) { return path == folder || path.startsWith(folder + u'/'); }

} // namespace

QString Vaults::around(const QString &item, const QString &place)
{
    QString around;
    for (const QString &vault : MountedDisks::vaults()) {
        if (isWithin(item, vault) && !isWithin(place, vault) && vault.size() > around.size())
            around = vault;
    }
    return around;
}

QString Vaults::within(const QString &folder)
{
    for (const QString &vault : MountedDisks::vaults()) {
        if (isWithin(vault, folder))
            return vault;
    }
    return {};
}

std::optional<FileError> Vaults::obstacle(const QString &item, const QString &place)
{
    if (const QString vault = within(item); !vault.isEmpty())
        return FileError{EBUSY, vault};
    return around(item, place).isEmpty() ? std::nullopt : std::optional(FileError{EXDEV, item});
}
