#include "core/notes/SharedSettings.h"

#include "base/AppSettings.h"
#include "core/notes/DataFile.h"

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

/// False when the changes have to wait for the next one.
bool write(const QString &root, const QStringList &changed, const QJsonObject &stored)
{
    // What can't be read may hold the settings of other computers.
    const auto file = DataFile::read(fileName, root);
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
    m_delay.setSingleShot(true);
    m_delay.setInterval(500ms);
    connect(&m_delay, &QTimer::timeout, this, &SharedSettings::saveChanges);
    connect(&settings, &Settings::changed, this, [this](const QString &key) {
        if (keys().contains(key))
            m_delay.start();
    });
}

SharedSettings::~SharedSettings() { finish(); }

void SharedSettings::finish()
{
    if (m_delay.isActive())
        saveChanges();
    m_queue.wait();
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
    const QString before = m_root.isEmpty() ? m_settings.text(AppSettings::workspaceFolder.key).value_or(QString()) : m_root;
    m_root = root;
    QSet<QString> changed;
    // Another workspace's folder of this name may hold notes, which would vanish from the list.
    const QString &folder = AppSettings::attachmentsFolder.key;
    if (before != root && m_settings.isStored(folder)) {
        m_settings.remove(folder);
        changed.insert(folder);
    }
    ++m_changes;
    return changed + take(file);
}

void SharedSettings::reload()
{
    if (m_root.isEmpty())
        return;
    m_queue.async([root = m_root] { return read(root); }, this, [this, changes = m_changes](const std::optional<QJsonValue> &file) {
        // After a change of our own, the file is written and looked at again.
        if (changes == m_changes && !m_delay.isActive())
            take(file);
    });
}

QSet<QString> SharedSettings::take(const std::optional<QJsonValue> &file)
{
    QSet<QString> changed;
    if (file && file->isObject()) {
        const QJsonObject members = file->toObject();
        for (const QString &key : keys()) {
            const QJsonValue value = members.value(key);
            if (!isSettingsValue(value) || value == m_settings.value(key))
                continue;
            m_settings.set(key, value);
            changed.insert(key);
        }
    } else {
        begin();
    }
    m_known = current();
    m_delay.stop();
    return changed;
}

/// Begins the file with what the user has set here, unless it was only a drive that failed for a moment.
void SharedSettings::begin()
{
    m_queue.async([root = m_root, own = stored()] {
        const auto file = read(root);
        const bool isMissing = file && file->isUndefined();
        if ((file && file->isObject()) || (!isMissing && !DataFile::keepBroken(fileName, root)) || own.isEmpty())
            return;
        if (!DataFile::write(fileName, root, own))
            qWarning("The settings of the workspace can't be written");
    });
}

void SharedSettings::saveChanges()
{
    m_delay.stop();
    const QJsonObject values = current();
    QStringList changed;
    std::ranges::copy_if(keys(), std::back_inserter(changed), [&](const QString &key) { return values.value(key) != m_known.value(key); });
    if (m_root.isEmpty() || changed.isEmpty())
        return reload(); // for what was read meanwhile
    m_queue.async([root = m_root, changed, own = stored()] { return write(root, changed, own); }, this,
                  [this, values, changes = ++m_changes](bool isWritten) {
                      if (isWritten && changes == m_changes)
                          m_known = values;
                  });
}

QJsonObject SharedSettings::merged(QJsonObject file, const QStringList &changed, const QJsonObject &stored)
{
    for (const QString &key : changed) {
        if (stored.contains(key))
            file.insert(key, stored.value(key));
        else
            file.remove(key);
    }
    return file;
}
