/*
 * Keeps a set of pinned paths as a JSON array. Changes go through `update`, which reads the file
 * anew, lets the callback alter a copy of the set and writes only if the two differ. `save` is the
 * case where the callback ignores what was there.
 */
#include "core/notes/PinStore.h"

#include "base/FileNames.h"
#include "core/notes/DataFile.h"

#include <QDebug>
#include <QJsonArray>

using namespace Qt::StringLiterals;

namespace {

/// Nothing for a broken file.
std::optional<QSet<QString>> pinsIn(const QJsonValue &file)
{
    // An undefined value passes and gives an empty set, which is not the same as nothing.
    if (!file.isUndefined() && !file.isArray())
        return {};
    QSet<QString> pins;
    for (const QJsonValue pin : file.toArray()) {
        // A single entry of another type makes the whole file count as broken.
        if (!pin.isString())
            return {};
        pins.insert(FileNames::composed(pin.toString()));
    }
    return pins;
}

} // namespace

std::optional<QSet<QString>> PinStore::load(const QString &root)
{
    const auto file = DataFile::read(name, root);
    return file ? pinsIn(*file) : std::nullopt;
}

void PinStore::save(const QSet<QString> &pins, const QString &root)
{
    update(root, {}, [&pins](QSet<QString> &all) { all = pins; });
}

std::optional<QSet<QString>> PinStore::update(const QString &root, const QSet<QString> &fallback, const std::function<void(QSet<QString> &)> &change)
{
    const auto file = DataFile::read(name, root);
    if (!file)
        return {};
    const auto known = pinsIn(*file);
    const QSet<QString> before = known.value_or(fallback);
    QSet<QString> pins = before;
    change(pins);
    if (pins == before)
        return pins;
    // The broken file must be set aside before the write below replaces it. If that fails, nothing
    // is written.
    if (!known && !DataFile::keepBroken(name, root)) {
        qWarning().noquote() << u"ピン留めを保存できません: "_s + root;
        return {};
    }
    // A QSet has no fixed order. Sorted, equal sets give equal files.
    QStringList sorted = pins.values();
    sorted.sort();
    if (const auto written = DataFile::write(name, root, QJsonArray::fromStringList(sorted)); !written) {
        qWarning().noquote() << u"ピン留めを保存できません: "_s + written.error().text();
        return {};
    }
    return pins;
}

QJsonObject PinStore::entries(const QSet<QString> &pins)
{
    QJsonObject entries;
    for (const QString &pin : pins)
        entries.insert(pin, true);
    return entries;
}

bool PinStore::contain(const QSet<QString> &pins, QStringView relativePath)
{
    // The set holds composed paths, so the one sought must be composed too.
    return !pins.isEmpty() && pins.contains(FileNames::composed(relativePath.toString()));
}

QSet<QString> PinStore::fromEntries(const QJsonObject &entries)
{
    const QStringList pins = entries.keys();
    return {pins.begin(), pins.end()};
}
