#pragma once

#include <QUrl>

#include <optional>

/// The file of this computer that an address names; nothing for those of other computers and all other addresses.
inline std::optional<QString> localFile(const QUrl &address)
{
    if (!address.isLocalFile() || (!address.host().isEmpty() && address.host() != QLatin1StringView("localhost")))
        return {};
    QUrl file = address;
    file.setHost({}); // else it would become a part of the path
    return file.toLocalFile();
}
