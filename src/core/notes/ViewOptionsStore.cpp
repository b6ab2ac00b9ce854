/*
 * Loads and changes the table of orders that a workspace keeps in one JSON file. Each change goes
 * through `update`, which reads the file, lets the caller alter the table and writes only if
 * something differs. Entries that can't be interpreted travel along in `unknown`, so writing the
 * table doesn't lose them.
 */
#include "core/notes/ViewOptionsStore.h"

#include "base/FileNames.h"
#include "core/notes/DataFile.h"

#include <QDebug>

using namespace Qt::StringLiterals;

namespace {

/// Nothing for a broken file.
std::optional<ViewOptionsStore::Table> tableIn(const QJsonValue &file)
{
    // An undefined value gives an empty table; anything else that isn't an object, such as an
    // array, counts as broken.
    return file.isUndefined() || file.isObject() ? std::optional(ViewOptionsStore::fromEntries(file.toObject())) : std::nullopt;
}

} // namespace

std::optional<ViewOptionsStore::Table> ViewOptionsStore::load(const QString &root)
{
    const auto file = DataFile::read(name, root);
    return file ? tableIn(*file) : std::nullopt;
}

void ViewOptionsStore::save(const Table &table, const QString &root)
{
    // The fallback can be empty because the change replaces the whole table anyway.
    update(root, {}, [&table](Table &all) { all = table; });
}

std::optional<ViewOptionsStore::Table> ViewOptionsStore::update(const QString &root, const Table &fallback, const std::function<void(Table &)> &change)
{
    const auto file = DataFile::read(name, root);
    if (!file)
        return {};
    const Table before = tableIn(*file).value_or(fallback);
    Table table = before;
    change(table);
    // A broken file is compared by its fallback, so it stays as it is until a change really alters
    // that.
    if (table == before)
        return table;
    if (const auto written = DataFile::write(name, root, entries(table)); !written) {
        qWarning().noquote() << u"表示設定を保存できません: "_s + written.error().text();
        return {};
    }
    return table;
}

QJsonObject ViewOptionsStore::entries(const Table &table)
{
    QJsonObject entries;
    for (const auto &[place, options] : table.asKeyValueRange())
        entries.insert(place, options.toJson());
    return entries;
}

ViewOptionsStore::Table ViewOptionsStore::fromEntries(const QJsonObject &entries)
{
    Table table;
    // Two keys that differ only in how their characters are composed become one, and the later
    // entry holds.
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        table.insert(FileNames::composed(entry.key()), ViewOptions::fromJson(*entry).value_or(ViewOptions{.unknown = *entry}));
    return table;
}

void ViewOptionsStore::changePlace(Table &table, const QString &key, const std::function<void(ViewOptions &)> &change)
{
    const ViewOptions before = table.value(key);
    ViewOptions options = before;
    change(options);
    // A new choice replaces the order that wasn't understood; otherwise `toJson` would go on
    // writing the old one.
    if (options != before)
        options.unknown = QJsonValue::Undefined;
    // An order that is still unknown differs from the default one, so its entry stays.
    if (options == ViewOptions())
        table.remove(key);
    else
        table.insert(key, options);
}
