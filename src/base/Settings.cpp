#include "base/Settings.h"

#include "base/AppFolders.h"
#include "base/FileMover.h"
#include "base/FileWriter.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QJsonDocument>
#include <QLockFile>

#include <cstdlib>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

constexpr auto writeDelay = 200ms;
constexpr auto retryDelay = 5s;

struct Content {
    enum Kind { Absent, Unreadable, Damaged, Sound };
    Kind kind = Absent;
    QJsonObject members;
};

Content read(const QString &path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        return {file.exists() || QFileInfo(path).isSymLink() ? Content::Unreadable : Content::Absent, {}};
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return {Content::Unreadable, {}};
    const QJsonDocument document = QJsonDocument::fromJson(bytes);
    if (!document.isObject())
        return {Content::Damaged, {}};
    return {Content::Sound, document.object()};
}

/// Gives the file another name, so that somebody can still mend it.
bool keepAside(const QString &path)
{
    const QFileInfo file(path);
    const QString aside = u"%1/%2.damaged.%3"_s.arg(file.path(), file.completeBaseName(), file.suffix());
    const FileResult<QString> moved = FileMover::move(path, aside, NameTaken::Number);
    if (moved)
        qWarning("The settings were damaged and are kept as %s", qUtf8Printable(*moved));
    return bool(moved);
}

void put(QJsonObject &members, const QString &key, const QJsonValue &value)
{
    if (value.isUndefined())
        members.remove(key);
    else
        members.insert(key, value);
}

} // namespace

Settings &Settings::shared()
{
    // Never destroyed: other things that end with the program may still ask for settings.
    static Settings *const settings = [] {
        auto *shared = new Settings(AppFolders::config() + u"/settings.json"_s);
        if (const QCoreApplication *application = QCoreApplication::instance())
            shared->moveToThread(application->thread());
        std::atexit([] { Settings::shared().flush(); });
        return shared;
    }();
    return *settings;
}

Settings::Settings(const QString &file, QObject *parent)
    : QObject(parent)
    , m_file(file)
    , m_writeTimer(this)
{
    m_writeTimer.setSingleShot(true);
    connect(&m_writeTimer, &QTimer::timeout, this, &Settings::flush);
    const Content content = read(m_file);
    if (content.kind == Content::Unreadable || content.kind == Content::Damaged)
        qWarning("The settings in %s can't be read; the defaults hold", qPrintable(m_file));
    m_stored = content.members;
}

Settings::~Settings()
{
    flush();
}

template <typename HasType>
QJsonValue Settings::uppermost(const QString &key, HasType hasType) const
{
    const QReadLocker lock(&m_lock);
    for (const QJsonObject *layer : {&m_launch, &m_stored, &m_defaults}) {
        const QJsonValue value = layer->value(key);
        if (!value.isUndefined() && hasType(value))
            return value;
    }
    return QJsonValue::Undefined;
}

std::optional<bool> Settings::boolean(const QString &key) const
{
    const QJsonValue value = uppermost(key, std::mem_fn(&QJsonValue::isBool));
    return value.isBool() ? std::optional(value.toBool()) : std::nullopt;
}

std::optional<double> Settings::number(const QString &key) const
{
    const QJsonValue value = uppermost(key, std::mem_fn(&QJsonValue::isDouble));
    return value.isDouble() ? std::optional(value.toDouble()) : std::nullopt;
}

std::optional<QString> Settings::text(const QString &key) const
{
    const QJsonValue value = uppermost(key, std::mem_fn(&QJsonValue::isString));
    return value.isString() ? std::optional(value.toString()) : std::nullopt;
}

QJsonValue Settings::value(const QString &key) const
{
    return uppermost(key, [](const QJsonValue &) { return true; });
}

QJsonValue Settings::storedValue(const QString &key) const
{
    const QReadLocker lock(&m_lock);
    return m_stored.value(key);
}

/// Makes a change and tells of the keys whose value is another one afterwards.
template <typename Change>
void Settings::change(const QStringList &keys, Change change)
{
    QList<QJsonValue> before;
    for (const QString &key : keys)
        before.append(value(key));
    {
        const QWriteLocker lock(&m_lock);
        change();
    }
    for (qsizetype index = 0; index < keys.size(); ++index) {
        if (value(keys[index]) != before[index])
            emit changed(keys[index]);
    }
}

void Settings::set(const QString &key, const QJsonValue &value)
{
    if (storedValue(key) == value)
        return;
    m_pending.insert(key, value);
    if (QCoreApplication::instance() && !m_writeTimer.isActive())
        m_writeTimer.start(writeDelay);
    change({key}, [&] { put(m_stored, key, value); });
}

void Settings::registerDefaults(const QJsonObject &defaults)
{
    change(defaults.keys(), [&] {
        for (auto member = defaults.begin(); member != defaults.end(); ++member)
            m_defaults.insert(member.key(), member.value());
    });
}

void Settings::setForLaunch(const QString &key, const QJsonValue &value)
{
    change({key}, [&] { put(m_launch, key, value); });
}

bool Settings::flush()
{
    m_writeTimer.stop();
    if (m_pending.isEmpty())
        return true;
    if (store())
        return true;
    qWarning("The settings can't be written to %s", qPrintable(m_file));
    if (QCoreApplication::instance())
        m_writeTimer.start(retryDelay);
    return false;
}

bool Settings::store()
{
    if (!QDir().mkpath(QFileInfo(m_file).path()))
        return false;
    // Another process may write in the same moment: read, merge and write belong together.
    QLockFile lock(m_file + u".lock"_s);
    if (!lock.tryLock(2000))
        return false;

    const Content content = read(m_file);
    if (content.kind == Content::Unreadable || (content.kind == Content::Damaged && !keepAside(m_file)))
        return false;
    QJsonObject members = content.kind == Content::Sound ? content.members : m_stored;
    for (auto change = m_pending.cbegin(); change != m_pending.cend(); ++change)
        put(members, change.key(), change.value());
    if (!FileWriter::write(m_file, QJsonDocument(members).toJson()))
        return false;

    m_pending.clear();
    QStringList keys = members.keys();
    for (const QString &key : m_stored.keys()) {
        if (!members.contains(key))
            keys.append(key);
    }
    change(keys, [&] { m_stored = members; });
    return true;
}
