#include "base/MountedDisks.h"

#include "base/FailingDrive.h"
#include "base/FileDescriptor.h"
#include "base/PathCheck.h"

#include <QFile>
#include <QHash>
#include <QMutex>

#include <algorithm>
#include <fcntl.h>
#include <poll.h>

using namespace Qt::StringLiterals;
using MountedDisks::Mount;

namespace {

bool isWithin(const QString &path, const QString &folder)
{
    return path.startsWith(folder) && (path.size() == folder.size() || path[folder.size()] == u'/');
}

/// Blanks stand in the list as "\040".
QString unescaped(const QByteArray &path)
{
    QByteArray bytes;
    for (qsizetype i = 0; i < path.size(); ++i) {
        if (path[i] == '\\' && i + 3 < path.size()) {
            bytes += char(path.sliced(i + 1, 3).toInt(nullptr, 8));
            i += 3;
        } else {
            bytes += path[i];
        }
    }
    return QFile::decodeName(bytes);
}

QList<Mount> readMounts()
{
    QFile file(QString::fromLatin1(MountedDisks::changesFile));
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QList<Mount> mounts;
    for (const QByteArray &line : file.readAll().split('\n')) {
        const QList<QByteArray> fields = line.split(' ');
        const qsizetype separator = fields.indexOf("-");
        // What mounts a disk on demand is no disk.
        if (separator < 5 || fields.value(separator + 1) == "autofs" || fields[4] == "/")
            continue;
        mounts.append({fields[0].toInt(), unescaped(fields[4])});
    }
    return mounts;
}

/// What is mounted, and the disks of the folders in which somebody works.
struct Table {
    QMutex mutex;
    FileDescriptor changes;
    QList<Mount> mounts;
    QHash<QString, QString> known; ///< where a disk is mounted, by the places that belong to it

    /// Each file that is written asks for them, and they hardly ever change.
    const QList<Mount> &current()
    {
        pollfd source{*changes, POLLPRI, 0};
        const bool isFirst = !changes;
        if (isFirst)
            changes = FileDescriptor(::open(MountedDisks::changesFile, O_RDONLY | O_CLOEXEC));
        if (isFirst || ::poll(&source, 1, 0) != 0)
            mounts = readMounts();
        return mounts;
    }
};

Table &table()
{
    static auto &table = *new Table; // never destroyed: files are still written when the program ends
    return table;
}

bool isMounted(const QString &folder)
{
    const QMutexLocker locker(&table().mutex);
    return std::ranges::any_of(table().current(), [&folder](const Mount &mount) { return mount.folder == folder; });
}

} // namespace

QList<Mount> MountedDisks::of(const QString &folder)
{
    const QString place = PathCheck::resolved(folder).value_or(folder);
    QList<Mount> mounts;
    {
        const QMutexLocker locker(&table().mutex);
        mounts = table().current();
    }
    mounts.removeIf([&place](const Mount &mount) { return !isWithin(place, mount.folder) && !isWithin(mount.folder, place); });
    return mounts;
}

QString MountedDisks::around(const QString &folder)
{
    const QString place = PathCheck::resolved(folder).value_or(folder);
    QString nearest;
    for (const Mount &mount : of(folder)) {
        if (isWithin(place, mount.folder) && mount.folder.size() > nearest.size())
            nearest = mount.folder;
    }
    return nearest;
}

void MountedDisks::enter(const QString &folder)
{
    {
        const QMutexLocker locker(&table().mutex);
        table().known.removeIf([&folder](QHash<QString, QString>::iterator item) {
            return isWithin(folder, item.key()) || isWithin(item.key(), folder);
        });
    }
    update(folder);
}

void MountedDisks::update(const QString &folder)
{
    const QString place = PathCheck::resolved(folder).value_or(folder);
    const QList<Mount> mounts = of(folder);
    const QMutexLocker locker(&table().mutex);
    for (const Mount &mount : mounts) {
        table().known.insert(mount.folder, mount.folder);
        // The folder may be a link.
        table().known.insert(isWithin(place, mount.folder) ? folder : folder + mount.folder.sliced(place.size()), mount.folder);
    }
}

int MountedDisks::reason(int error, const QString &path) { return isNothingThere(error) && isAway(path) ? ENOMEDIUM : error; }

bool MountedDisks::isAway(const QString &path)
{
    QStringList mounts;
    {
        const QMutexLocker locker(&table().mutex);
        for (const auto &[place, mount] : table().known.asKeyValueRange()) {
            if (isWithin(path, place))
                mounts.append(mount);
        }
    }
    return std::ranges::any_of(std::as_const(mounts), [](const QString &mount) {
        if (isMounted(mount))
            return false;
        // Some network drives are mounted when somebody opens their folder.
        const FileDescriptor opened(::open(QFile::encodeName(mount).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
        return !isMounted(mount);
    });
}
