#include "core/notes/ViewOptionsStore.h"

#include "base/AppIdentity.h"
#include "core/notes/CloudPlaceholder.h"
#include "core/notes/DataFile.h"

#include <QDebug>

using namespace Qt::StringLiterals;

namespace {

const QString name = u"view-options.json"_s;

} // namespace

std::optional<ViewOptionsStore::Table> ViewOptionsStore::load(const QString &root)
{
    const auto value = DataFile::read(name, root);
    if (!value || !(value->isUndefined() || value->isObject()))
        return {};
    Table table;
    const QJsonObject object = value->toObject();
    for (auto entry = object.begin(); entry != object.end(); ++entry) {
        const auto options = ViewOptions::fromJson(*entry);
        if (!options)
            return {};
        table.insert(entry.key(), *options);
    }
    return table;
}

void ViewOptionsStore::save(const Table &table, const QString &root)
{
    if (CloudPlaceholder::standsFor(AppIdentity::readableDataFile(name, root)))
        return;
    QJsonObject object;
    for (auto entry = table.begin(); entry != table.end(); ++entry)
        object.insert(entry.key(), entry->toJson());
    if (const auto written = DataFile::write(name, root, object); !written)
        qWarning().noquote() << u"表示設定を保存できません: "_s + written.error().text();
}

ViewOptionsStore::Table ViewOptionsStore::update(const QString &root, const Table &fallback, const std::function<void(Table &)> &change)
{
    const Table before = load(root).value_or(fallback);
    Table table = before;
    change(table);
    if (table != before)
        save(table, root);
    return table;
}

void ViewOptionsStore::changePlace(Table &table, const QString &key, const std::function<void(ViewOptions &)> &change)
{
    ViewOptions options = table.value(key);
    change(options);
    if (options == ViewOptions())
        table.remove(key);
    else
        table.insert(key, options);
}
