#include "core/workspace/Pins.h"

#include "core/notes/NotePaths.h"
#include "core/notes/PinStore.h"

namespace {

/// The key after the move; nothing when the pin goes away.
std::optional<QString> moved(const QString &key, const QString &from, const std::optional<QString> &to)
{
    const bool isMoved = key.startsWith(from) && (key.size() == from.size() || key[from.size()] == u'/');
    if (!isMoved)
        return key;
    return to ? std::optional(*to + key.sliced(from.size())) : std::nullopt;
}

} // namespace

Pins::Pins(SerialQueue &files, QObject *parent)
    : QObject(parent)
    , m_pins(this, files, {PinStore::load, PinStore::update}, [this] { emit changed(); })
{
}

std::optional<QString> Pins::key(const QString &path) const
{
    const QString relative = NotePaths::relative(path, m_root);
    return m_root.isEmpty() || relative == path ? std::nullopt : std::optional(relative);
}

bool Pins::contains(const QString &note) const
{
    const auto pin = key(note);
    return pin && all().contains(*pin);
}

void Pins::set(const QStringList &notes, bool pinned)
{
    QSet<QString> keys;
    for (const QString &note : notes) {
        const auto pin = key(note);
        if (pin && all().contains(*pin) != pinned)
            keys.insert(*pin);
    }
    if (keys.isEmpty())
        return;
    m_pins.change([keys, pinned](QSet<QString> &pins) {
        if (pinned)
            pins.unite(keys);
        else
            pins.subtract(keys);
    });
}

void Pins::move(const QString &from, const std::optional<QString> &to)
{
    const auto old = key(from);
    if (!old)
        return;
    m_pins.change([old = *old, now = to ? key(*to) : std::nullopt](QSet<QString> &pins) {
        QSet<QString> result;
        for (const QString &pin : std::as_const(pins)) {
            if (const auto key = moved(pin, old, now))
                result.insert(*key);
        }
        pins = result;
    });
}

void Pins::open(const QString &root)
{
    m_root = root;
    m_pins.open(root);
}
