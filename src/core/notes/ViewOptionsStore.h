#pragma once

#include "core/notes/ViewOptions.h"

#include <QHash>

#include <functional>

/// The order of each place of a workspace, by the place's key, which is composed. The file is shared with other computers.
namespace ViewOptionsStore {

inline constexpr QLatin1StringView name{"view-options.json"};

using Table = QHash<QString, ViewOptions>;

/// Nothing when there is a file that can't be read, or that isn't on this computer yet.
std::optional<Table> load(const QString &root);
/// Never writes over a file that isn't here yet. Failures are logged.
void save(const Table &table, const QString &root);
/// Changes what the file has now, so that orders from elsewhere stay; `fallback` serves for a broken one. Answers what it has then, and
/// nothing when it can't be read or written now.
std::optional<Table> update(const QString &root, const Table &fallback, const std::function<void(Table &)> &change);
/// Changes the order of one place. The usual order takes no entry.
void changePlace(Table &table, const QString &key, const std::function<void(ViewOptions &)> &change);

/// As the file has them, also those that only a later version knows.
QJsonObject entries(const Table &table);
Table fromEntries(const QJsonObject &entries);

} // namespace ViewOptionsStore
