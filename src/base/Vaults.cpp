/*
 * Compares paths with the list of vaults to tell whether moving an item would break one up or take
 * the item out of its protection. `obstacle` joins both questions and answers with the first that
 * applies.
 */
#include "base/Vaults.h"

#include "base/FileNames.h"
#include "base/MountedDisks.h"

#include <cerrno>

using FileNames::isWithin;

QString Vaults::around(const QString &item, const QString &place)
{
    QString around;
    for (const QString &vault : MountedDisks::vaults(MountedDisks::Vaults::All)) {
        // Vaults around one item are nested, so the longest path is the innermost: of /a and /a/b
        // it is /a/b.
        if (isWithin(item, vault) && !isWithin(place, vault) && vault.size() > around.size())
            around = vault;
    }
    return around;
}

QStringList Vaults::within(const QString &folder)
{
    QStringList vaults = MountedDisks::vaults(MountedDisks::Vaults::Unlocked);
    vaults.removeIf([&folder](const QString &vault) { return !isWithin(vault, folder); });
    return vaults;
}

std::optional<FileError> Vaults::obstacle(const QString &item, const QString &place)
{
    if (const QStringList vaults = within(item); !vaults.isEmpty())
        return FileError{EBUSY, vaults.first()};
    return around(item, place).isEmpty() ? std::nullopt : std::optional(FileError{EXDEV, item});
}
