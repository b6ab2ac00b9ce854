#pragma once

#include <QJsonObject>
#include <QSet>
#include <QString>

#include <functional>
#include <optional>

/// The pinned notes of a workspace, by their path in it. The file is shared with other computers, some of which write "ガ" as "カ" and
/// its mark: in memory, all are composed.
namespace PinStore {

inline constexpr QLatin1StringView name{"pins.json"};

/// Nothing when there is a file that can't be read, or that isn't on this computer yet.
std::optional<QSet<QString>> load(const QString &root);
/// Never writes over a file that isn't here yet, and keeps a copy of a broken one. Failures are logged.
void save(const QSet<QString> &pins, const QString &root);
/// Changes what the file has now, so that pins from elsewhere stay; `fallback` serves for a broken one. Answers what it has then, and
/// nothing when it can't be read or written now.
std::optional<QSet<QString>> update(const QString &root, const QSet<QString> &fallback, const std::function<void(QSet<QString> &)> &change);

bool contain(const QSet<QString> &pins, QStringView relativePath);

/// As an object with an entry for each.
QJsonObject entries(const QSet<QString> &pins);
QSet<QString> fromEntries(const QJsonObject &entries);

} // namespace PinStore
