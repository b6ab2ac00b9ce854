#include "core/notes/PinStore.h"

#include "base/AppIdentity.h"
#include "core/notes/DataFile.h"

#include <QDebug>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace {

const QString name = u"pins.json"_s;

/// Whether the file may be written: not while it isn't here yet, nor while its broken content can't be kept.
bool keepBrokenFile(const QString &root)
{
    const QString broken = AppIdentity::readableDataFile(name, root);
    if (!QFileInfo::exists(broken))
        return false;
    const QString copy = AppIdentity::dataFile(u"pins-broken.json"_s, root);
    QDir().mkpath(QFileInfo(copy).path());
    QFile::remove(copy);
    if (QFile::copy(broken, copy))
        return true;
    qWarning().noquote() << u"ピン留めを保存できません: "_s + broken;
    return false;
}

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
    if (!load(root) && !keepBrokenFile(root))
        return;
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
