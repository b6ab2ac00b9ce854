#include "core/notes/PinStore.h"

#include "core/notes/DataFile.h"

#include <QDebug>
#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace {

const QString name = u"pins.json"_s;

} // namespace

std::optional<QSet<QString>> PinStore::load(const QString &root)
{
    const auto value = DataFile::read(name, root);
    if (!value || !(value->isUndefined() || value->isArray()))
        return {};
    QSet<QString> pins;
    for (const QJsonValue pin : value->toArray()) {
        if (!pin.isString())
            return {};
        pins.insert(pin.toString());
    }
    return pins;
}

void PinStore::save(const QSet<QString> &pins, const QString &root)
{
    if (!load(root) && !DataFile::keepBroken(name, root)) {
        qWarning().noquote() << u"ピン留めを保存できません: "_s + root;
        return;
    }
    QStringList sorted = pins.values();
    sorted.sort();
    if (const auto written = DataFile::write(name, root, QJsonArray::fromStringList(sorted)); !written)
        qWarning().noquote() << u"ピン留めを保存できません: "_s + written.error().text();
}

QSet<QString> PinStore::update(const QString &root, const QSet<QString> &fallback, const std::function<void(QSet<QString> &)> &change)
{
    const QSet<QString> before = load(root).value_or(fallback);
    QSet<QString> pins = before;
    change(pins);
    if (pins != before)
        save(pins, root);
    return pins;
}
