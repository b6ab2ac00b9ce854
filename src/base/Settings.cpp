/*
 * Keeps the settings in memory as layers of JSON and brings the stored layer into line with a file
 * that other processes may write too. A change goes into m_stored and m_pending at once and starts
 * a timer. The write then runs on copies in another thread, merges the changes into what the file
 * holds by then, and hands its result through finishWriting to take. There, what has arrived
 * leaves m_pending, and the file's members become the stored layer. flush goes the same way in the
 * caller's thread, without the delay.
 */
#include "base/Settings.h"

#include "base/AppFolders.h"
#include "base/AppSettings.h"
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

// A change doesn't restart a running timer, so a steady stream of changes can't put off the write
// again and again.
constexpr auto writeDelay = 200ms;
constexpr auto retryDelay = 5s;

// The kind decides what write may do: a Sound file is merged with, a Damaged one must be moved
// away first, and an Unreadable one is left alone.
struct Content {
    enum Kind { Absent, Unreadable, Damaged, Sound };
    Kind kind = Absent;
    QJsonObject members;
};

Content read(const QString &path)
{
    QFile file(path);
    // A link whose target is gone doesn't exist for QFile, yet counts as unreadable, so that write
    // leaves it in place.
    if (!file.open(QFile::ReadOnly))
        return {file.exists() || QFileInfo(path).isSymLink() ? Content::Unreadable : Content::Absent, {}};
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        return {Content::Unreadable, {}};
    const QJsonDocument document = QJsonDocument::fromJson(bytes);
    // An empty file is damaged too, as it holds no JSON object.
    if (!document.isObject())
        return {Content::Damaged, {}};
    return {Content::Sound, document.object()};
}

/// Gives the file another name, so that somebody can still mend it.
bool keepAside(const QString &path)
{
    const QFileInfo file(path);
    // For settings.json this gives settings.damaged.json in the same folder.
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

QList<SettingEntry> &SettingEntry::all()
{
    // Made at the first call, so that entries can be added while static objects are still being
    // set up, in whatever order.
    static QList<SettingEntry> entries;
    return entries;
}

Settings &Settings::shared()
{
    // Never destroyed: other things that end with the program may still ask for settings.
    static Settings *const settings = [] {
        auto *shared = new Settings(AppFolders::config() + u"/settings.json"_s);
        // The first call may come from any thread, but the timer and the queued finishWriting need
        // the event loop of the application's thread. The timer moves along as a child.
        if (const QCoreApplication *application = QCoreApplication::instance())
            shared->moveToThread(application->thread());
        QJsonObject defaults;
        for (const SettingEntry &setting : SettingEntry::all())
            defaults.insert(setting.key, setting.standard);
        shared->registerDefaults(defaults);
        // The destructor never runs for this object, so its last flush is arranged here.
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
    connect(&m_writeTimer, &QTimer::timeout, this, &Settings::writeInBackground);
    const Content content = read(m_file);
    if (content.kind == Content::Unreadable || content.kind == Content::Damaged)
        qWarning("The settings in %s can't be read; the defaults hold", qPrintable(m_file));
    m_stored = content.members;
}

Settings::~Settings()
{
    // Also waits for a background write, which still needs this object to report its end.
    flush();
}

template <typename HasType>
QJsonValue Settings::uppermost(const QString &key, HasType hasType) const
{
    const QReadLocker lock(&m_lock);
    for (const QJsonObject *layer : {&m_launch, &m_stored, &m_defaults}) {
        const QJsonValue value = layer->value(key);
        // A value of the wrong type doesn't hide the layers below: with the text "yes" stored over
        // the default true, boolean answers true.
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
    // value takes the lock itself, so it is asked before and after the write lock, not under it,
    // where it would block. The signals go out unlocked too, so a slot may read or set again. With
    // 3 set for this launch, a stored change from 1 to 2 emits nothing.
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
    // Removing what isn't stored ends here too, as both sides are undefined.
    if (storedValue(key) == value)
        return;
    // Must come before change: a slot may set the same key again, and inserting afterwards would
    // put the older value over the newer one.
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

// Works on its arguments alone, since it may run beside the main thread. A failure gives the
// changes back without members, which tells take to keep them pending.
Settings::Written Settings::write(const QString &file, const QHash<QString, QJsonValue> &changes, const QJsonObject &stored)
{
    if (!QDir().mkpath(QFileInfo(file).path()))
        return {changes, {}};
    // Another process may write in the same moment: read, merge and write belong together.
    QLockFile lock(file + u".lock"_s);
    if (!lock.tryLock(2000))
        return {changes, {}};

    const Content content = read(file);
    if (content.kind == Content::Unreadable || (content.kind == Content::Damaged && !keepAside(file)))
        return {changes, {}};
    // The file wins over memory for keys not changed here: if another process made b 3 and this
    // one sets a to 5, the file gets both. Without a sound file, the values in memory are the
    // base.
    QJsonObject members = content.kind == Content::Sound ? content.members : stored;
    for (auto change = changes.cbegin(); change != changes.cend(); ++change)
        put(members, change.key(), change.value());
    if (!FileWriter::write(file, QJsonDocument(members).toJson()))
        return {changes, {}};
    return {changes, members};
}

bool Settings::flush()
{
    m_writeTimer.stop();
    // Collects a running write first; otherwise its older result would be taken after the newer
    // one.
    finishWriting();
    return m_pending.isEmpty() || take(write(m_file, m_pending, m_stored));
}

void Settings::writeInBackground()
{
    // While a write runs, no second one starts; take starts the timer again for what is left.
    if (m_pending.isEmpty() || m_writing.valid())
        return;
    // The copies are made here, in the calling thread, because no lock guards m_pending.
    m_writing = std::async(std::launch::async, [this, file = m_file, changes = m_pending, stored = m_stored] {
        Written written = write(file, changes, stored);
        QMetaObject::invokeMethod(this, &Settings::finishWriting, Qt::QueuedConnection);
        return written;
    });
}

void Settings::finishWriting()
{
    // get waits for a thread that isn't quite done and leaves the future invalid, so that the next
    // write can start.
    if (m_writing.valid())
        take(m_writing.get());
}

bool Settings::take(const Written &written)
{
    if (!written.members) {
        qWarning("The settings can't be written to %s", qPrintable(m_file));
        if (QCoreApplication::instance())
            m_writeTimer.start(retryDelay);
        return false;
    }
    // What was changed since holds, and is still to be written.
    m_pending.removeIf([&written](const std::pair<const QString &, QJsonValue &> &change) {
        const auto done = written.changes.constFind(change.first);
        return done != written.changes.cend() && *done == change.second;
    });
    QJsonObject members = *written.members;
    for (auto change = m_pending.cbegin(); change != m_pending.cend(); ++change)
        put(members, change.key(), change.value());
    if (!m_pending.isEmpty() && QCoreApplication::instance())
        m_writeTimer.start(writeDelay);

    // Keys that only m_stored has are missing from the file. They are compared too, or nobody
    // would hear that another process removed them.
    QStringList keys = members.keys();
    for (const QString &key : m_stored.keys()) {
        if (!members.contains(key))
            keys.append(key);
    }
    change(keys, [&] { m_stored = members; });
    return true;
}
