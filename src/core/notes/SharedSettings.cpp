/*
 * Carries settings both ways between `Settings` and the workspace's file. A change of a shared key
 * starts a short delay, after which `saveChanges` merges the keys that differ from `m_known` into
 * the file, on a serial queue. `load` and `reload` bring the file's values in through `take`,
 * which leaves unsaved changes alone. Answers from the queue are dropped when another load came in
 * between. What the file couldn't take goes to `WaitingEntries`, and the next `load` of that
 * workspace puts it back.
 */
#include "core/notes/SharedSettings.h"

#include "base/AppSettings.h"
#include "core/notes/DataFile.h"
#include "core/notes/WaitingEntries.h"

#include <QDebug>

#include <algorithm>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString fileName = u"settings.json"_s;

bool isSettingsValue(const QJsonValue &value) { return value.isBool() || value.isDouble() || value.isString(); }

/// The shared settings that have a value, as `read` answers it.
QJsonObject values(const Settings &settings, QJsonValue (Settings::*read)(const QString &key) const)
{
    QJsonObject values;
    for (const QString &key : SharedSettings::keys()) {
        if (const QJsonValue value = (settings.*read)(key); !value.isUndefined())
            values.insert(key, value);
    }
    return values;
}

/// False when the changes have to wait.
bool write(const QString &root, const QStringList &changed, const QJsonObject &stored)
{
    // What can't be read may hold the settings of other computers.
    const auto file = DataFile::read(fileName, root);
    // An undefined value lets the write go on: `toObject` makes an empty object of it, and the
    // file begins with the changed keys.
    if (!file || !(file->isObject() || file->isUndefined()))
        return false;
    const auto written = DataFile::write(fileName, root, SharedSettings::merged(file->toObject(), changed, stored));
    if (!written)
        qWarning("The settings of the workspace can't be written");
    return bool(written);
}

} // namespace

SharedSettings::SharedSettings(Settings &settings, QObject *parent) : QObject(parent), m_settings(settings)
{
    // Each further change starts the half second anew, so that several in a row are written
    // together.
    m_delay.setSingleShot(true);
    m_delay.setInterval(500ms);
    connect(&m_delay, &QTimer::timeout, this, &SharedSettings::saveChanges);
    connect(&m_nextLook, &QTimer::timeout, this, &SharedSettings::saveChanges);
    connect(&settings, &Settings::changed, this, [this](const QString &key) {
        if (keys().contains(key))
            m_delay.start();
    });
}

SharedSettings::~SharedSettings() { finish(); }

void SharedSettings::finish()
{
    // Either timer may stand for a change that isn't written yet. It has to be in the queue before
    // the wait, or the wait wouldn't cover it.
    if (m_delay.isActive() || m_nextLook.isActive())
        saveChanges();
    m_queue.wait();
}

void SharedSettings::keepSafe()
{
    if (m_delay.isActive())
        saveChanges();
    QJsonObject waiting;
    const QJsonObject own = stored();
    // The work itself sets `m_written`, while `m_known` changes only when the answer arrives here.
    // Equal numbers thus tell that the newest save is in the file even before its answer. A null
    // stands for a setting that was removed, and `load` removes it again.
    for (const QString &key : *m_written == m_saves ? QStringList() : unsaved())
        waiting.insert(key, own.contains(key) ? own.value(key) : QJsonValue());
    if (m_isKept || !waiting.isEmpty())
        WaitingEntries::keep(waiting, fileName, m_root);
    m_isKept = !waiting.isEmpty();
}

const QStringList &SharedSettings::keys()
{
    static const QStringList keys = [] {
        QStringList keys;
        for (const SettingEntry &setting : SettingEntry::all()) {
            if (setting.scope == SettingScope::Workspace)
                keys.append(setting.key);
        }
        return keys;
    }();
    return keys;
}

QJsonObject SharedSettings::current() const { return values(m_settings, &Settings::value); }

QJsonObject SharedSettings::stored() const { return values(m_settings, &Settings::storedValue); }

QStringList SharedSettings::unsaved() const
{
    const QJsonObject values = current();
    QStringList unsaved;
    // A key without a value on both sides is undefined twice, which is equal, and so isn't
    // unsaved.
    std::ranges::copy_if(keys(), std::back_inserter(unsaved), [&](const QString &key) { return values.value(key) != m_known.value(key); });
    return unsaved;
}

std::optional<QJsonValue> SharedSettings::read(const QString &root) { return DataFile::read(fileName, root); }

QSet<QString> SharedSettings::load(const QString &root)
{
    finish(); // it may be the same workspace
    return load(root, read(root));
}

QSet<QString> SharedSettings::load(const QString &root, const std::optional<QJsonValue> &file)
{
    // A change of the last moment belongs to the workspace in which it was made.
    finish();
    // Has to come before `m_root` changes, because the entries are kept under the root they belong
    // to.
    if (!m_root.isEmpty())
        keepSafe();
    // Before the first load there is no root yet, and the folder in the settings stands for the
    // workspace before. Opening that one again keeps its attachments folder.
    const QString before = m_root.isEmpty() ? m_settings.text(AppSettings::workspaceFolder.key).value_or(QString()) : m_root;
    m_root = root;
    QSet<QString> changed;
    // Another workspace's folder of this name may hold notes, which would vanish from the list.
    const QString &folder = AppSettings::attachmentsFolder.key;
    if (before != root && m_settings.isStored(folder)) {
        m_settings.remove(folder);
        changed.insert(folder);
    }
    ++m_loads;
    // Now nothing counts as unsaved, so `take` lets the file win for each setting it holds.
    m_known = current();
    changed += take(file);
    // Comes after `take`: these are changes that the file never got, and they have to win over its
    // values.
    const QJsonObject left = WaitingEntries::left(fileName, root);
    for (auto entry = left.begin(); entry != left.end(); ++entry) {
        if (entry->isNull())
            m_settings.remove(entry.key());
        else
            m_settings.set(entry.key(), *entry);
        changed.insert(entry.key());
        m_known.insert(entry.key(), QJsonValue()); // whatever it is now, the file has yet to get it
        m_delay.start();
    }
    m_isKept = !left.isEmpty();
    return changed;
}

void SharedSettings::reload()
{
    if (m_root.isEmpty())
        return;
    m_queue.async([root = m_root] { return read(root); }, this, [this, load = m_loads](const std::optional<QJsonValue> &file) {
        if (load != m_loads)
            return;
        // The timeout of `m_nextLook` leads to `saveChanges`, which comes back to `reload` when
        // there is nothing to write.
        if (file)
            take(file);
        else
            m_nextLook.refused();
    });
}

/// What the user has changed since holds: the file gets it soon.
QSet<QString> SharedSettings::take(const std::optional<QJsonValue> &file)
{
    // Asked before the loop, since each `set` below changes what `unsaved` answers.
    const QStringList own = unsaved();
    QSet<QString> changed;
    if (file && file->isObject()) {
        const QJsonObject members = file->toObject();
        for (const QString &key : keys()) {
            const QJsonValue value = members.value(key);
            if (!isSettingsValue(value) || value == m_settings.value(key) || own.contains(key))
                continue;
            m_settings.set(key, value);
            changed.insert(key);
        }
    } else {
        begin();
    }
    // Unsaved keys keep their old known value. If the user went from 12 to 14 and the file says
    // 13, then 14 stays in the settings and 12 in `m_known`, so the key is still written later.
    QJsonObject known = current();
    for (const QString &key : own)
        known.insert(key, m_known.value(key));
    m_known = known;
    // Taking over values may have started the delay through `changed`, though the file has them
    // already.
    if (own.isEmpty()) {
        m_delay.stop();
        m_nextLook.settled();
    }
    return changed;
}

/// Begins the file with what the user has set here, unless it was only a drive that failed for a moment.
void SharedSettings::begin()
{
    m_queue.async([root = m_root, own = stored()] {
        const auto file = read(root);
        // The file is read again, as it may have changed since. An object is left alone, and
        // anything else is replaced only after `keepBroken` has succeeded.
        if (!file || file->isObject() || (!file->isUndefined() && !DataFile::keepBroken(fileName, root)) || own.isEmpty())
            return;
        if (!DataFile::write(fileName, root, own))
            qWarning("The settings of the workspace can't be written");
    });
}

void SharedSettings::saveChanges()
{
    m_delay.stop();
    const QStringList changed = unsaved();
    if (m_root.isEmpty() || changed.isEmpty())
        return reload(); // for what was read meanwhile
    // The values are copied here, so the work in the background reads no members; it shares only
    // the atomic counter.
    const auto work = [root = m_root, changed, own = stored(), written = m_written, save = ++m_saves] {
        const bool isWritten = write(root, changed, own);
        if (isWritten)
            *written = save;
        return isWritten;
    };
    m_queue.async(work, this, [this, changed, values = current(), load = m_loads](bool isWritten) {
        if (load != m_loads)
            return;
        // `m_known` stays as it was, so the next try finds the same keys unsaved.
        if (!isWritten)
            return m_nextLook.refused();
        // What was sent becomes known, not what holds now: a change made during the write still
        // differs and is written next.
        for (const QString &key : changed)
            m_known.insert(key, values.value(key));
        m_nextLook.settled();
        if (m_isKept)
            keepSafe();
    });
}

QJsonObject SharedSettings::merged(QJsonObject file, const QStringList &changed, const QJsonObject &stored)
{
    for (const QString &key : changed) {
        // With a and b changed but only a stored, a is set, b is taken out, and a member c stays.
        if (stored.contains(key))
            file.insert(key, stored.value(key));
        else
            file.remove(key);
    }
    return file;
}
