/*
 * Keeps the set of pinned notes as composed paths below the workspace folder, so that pins don't
 * depend on where that folder lies. Paths from callers pass through `key` first, which needs the
 * root that `open` sets. Changes are handed to the shared value as functions on the set, not as
 * finished sets.
 */
#include "core/workspace/Pins.h"

#include "core/notes/MovedPaths.h"
#include "core/notes/NotePaths.h"
#include "core/notes/PinStore.h"

#include <algorithm>

Pins::Pins(SerialQueue &files, QObject *parent)
    : QObject(parent)
    , m_pins(this, files, {PinStore::name, PinStore::update, PinStore::entries, PinStore::fromEntries}, [this] { emit changed(); })
{
}

std::optional<QString> Pins::key(const QString &path) const
{
    const QString relative = NotePaths::relative(path, m_root);
    // `relative` gives back an outside path unchanged, which is how it is recognised. With the
    // root /w, /w/a/n.md becomes a/n.md, and /x/n.md has no key.
    return m_root.isEmpty() || relative == path ? std::nullopt : std::optional(FileNames::composed(relative));
}

bool Pins::contains(const QString &note) const
{
    const auto pin = key(note);
    return pin && all().contains(*pin);
}

QStringList Pins::within(const QList<FileMover::Moved> &moves) const
{
    QStringList notes;
    const QList<FileMover::Moved> items = MovedPaths::composed(moves);
    for (const QString &pin : all()) {
        const QString note = FileNames::composed(m_root) + u'/' + pin;
        // Matches a moved folder as well as the note itself, so one move can yield many pins.
        if (std::ranges::any_of(items, [&note](const FileMover::Moved &move) { return NotePaths::isWithin(note, move.from); }))
            notes.append(note);
    }
    return notes;
}

void Pins::set(const QStringList &notes, bool pinned)
{
    QSet<QString> keys;
    for (const QString &note : notes) {
        const auto pin = key(note);
        // Keeps just the notes whose state would change; if there are none, nothing is written.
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

void Pins::move(const QList<FileMover::Moved> &items)
{
    // Paths and root are captured by value, so the function doesn't depend on the caller's list or
    // a later `m_root`. If /w/a moves to /w/b, the pin a/n.md becomes b/n.md; if it moves to /x,
    // the pin is dropped.
    m_pins.change([paths = MovedPaths(MovedPaths::composed(items)), root = FileNames::composed(m_root)](QSet<QString> &pins) {
        QSet<QString> moved;
        for (const QString &pin : std::as_const(pins)) {
            const QString place = paths.now(root + u'/' + pin);
            if (const QString now = NotePaths::relative(place, root); now != place) // else it has left the workspace
                moved.insert(now);
        }
        pins = moved;
    });
}

void Pins::open(const QString &root)
{
    m_root = root;
    m_pins.open(root);
}
