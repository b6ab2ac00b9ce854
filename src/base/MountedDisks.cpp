/*
 * Tells a disk that is away from an empty folder, by comparing the kernel's list of mounts with
 * the places remembered for folders in use. One table behind one mutex holds both. `remember` and
 * the updates fill the remembered part, `enter` and `forgetOthers` thin it out, and the queries
 * look paths up in it. Folders are opened only while the table is unlocked, since a drive may take
 * long to answer.
 */
#include "base/MountedDisks.h"

#include "base/FailingDrive.h"
#include "base/FileDescriptor.h"
#include "base/FileNames.h"
#include "base/PathCheck.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QMutex>
#include <QSet>

#include <algorithm>
#include <fcntl.h>
#include <poll.h>

using namespace Qt::StringLiterals;
using FileNames::isWithin;
using MountedDisks::Mount;

namespace {

/// Blanks stand in the list as "\040".
QString unescaped(const QByteArray &path)
{
    QByteArray bytes;
    for (qsizetype i = 0; i < path.size(); ++i) {
        // Three octal digits follow the backslash: "040" is 32, a blank. Decoding waits for the
        // end, as one character may take several bytes.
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
    static const QByteArrayList vaults{"fuse.gocryptfs", "fuse.encfs", "fuse.cryfs"};
    QList<Mount> mounts;
    for (const QByteArray &line : file.readAll().split('\n')) {
        const QList<QByteArray> fields = line.split(' ');
        // The number of fields before "-" varies, so the file system's type is found from there. A
        // result below 5, such as -1 for an empty line, means no mount point at index 4.
        const qsizetype separator = fields.indexOf("-");
        // What mounts a disk on demand is no disk.
        if (separator < 5 || fields.value(separator + 1) == "autofs" || fields[4] == "/")
            continue;
        mounts.append({fields[0].toInt(), unescaped(fields[4]), vaults.contains(fields[separator + 1])});
    }
    return mounts;
}

/// What is mounted, and the disks of the folders in which somebody works.
struct Table {
    QMutex mutex;
    FileDescriptor changes;
    QList<Mount> mounts;
    QHash<QString, QString> known; ///< where a disk is mounted, by the places that belong to it
    QSet<QString> vaults;          ///< which of these disks are encrypted folders

    /// Each file that is written asks for them, and they hardly ever change.
    const QList<Mount> &current()
    {
        // The timeout of 0 keeps poll from waiting. The file is opened before the first read, so a
        // change between the two shows at the next poll. Callers hold the mutex, also while they
        // use the reference.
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

/// Some network drives are mounted when somebody opens their folder.
bool isThere(const QString &mount)
{
    // Must be called without the mutex: `isMounted` locks it, and a second lock by the same thread
    // would never return.
    if (MountedDisks::isMounted(mount))
        return true;
    const FileDescriptor opened(::open(QFile::encodeName(mount).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    return MountedDisks::isMounted(mount);
}

bool isNear(const QString &one, const QString &other) { return isWithin(one, other) || isWithin(other, one); }

} // namespace

QList<Mount> MountedDisks::of(const QString &folder)
{
    // The kernel lists mount points without links, so the folder is compared in that form.
    const QString place = PathCheck::resolved(folder).value_or(folder);
    QList<Mount> mounts;
    {
        const QMutexLocker locker(&table().mutex);
        mounts = table().current();
    }
    mounts.removeIf([&place](const Mount &mount) { return !isNear(place, mount.folder); });
    return mounts;
}

void MountedDisks::remember(const QStringList &disks, const QStringList &vaults)
{
    const QMutexLocker locker(&table().mutex);
    table().vaults.unite({vaults.begin(), vaults.end()});
    for (const QString &disk : disks) {
        if (!disk.isEmpty())
            table().known.insert(disk, disk);
    }
}

QStringList MountedDisks::remembered()
{
    const QMutexLocker locker(&table().mutex);
    // A disk is the value of several places when links lead to it, hence the duplicates.
    QStringList disks = table().known.values();
    disks.sort();
    disks.removeDuplicates();
    return disks;
}

void MountedDisks::forgetOthers(const QString &folder)
{
    const QMutexLocker locker(&table().mutex);
    table().known.removeIf([&folder](QHash<QString, QString>::iterator item) { return folder.isEmpty() || !isNear(item.key(), folder); });
    // Comes second, because it goes by the disks that the line above has left.
    table().vaults.removeIf([disks = table().known.values()](const QString &vault) { return !disks.contains(vault); });
}

QStringList MountedDisks::missing(const QString &folder)
{
    QStringList disks;
    {
        const QMutexLocker locker(&table().mutex);
        for (const auto &[place, mount] : table().known.asKeyValueRange()) {
            if (isNear(place, folder))
                disks.append(mount);
        }
    }
    disks.removeDuplicates();
    disks.removeIf(isThere);
    return disks;
}

void MountedDisks::enter(const QString &folder)
{
    update(folder);
    for (const QString &disk : missing(folder)) {
        // An empty mount point still waits for its disk. Otherwise all places of that disk go,
        // links too, so values are compared and not keys.
        if (QDir(disk).isEmpty())
            continue;
        const QMutexLocker locker(&table().mutex);
        table().known.removeIf([&disk](QHash<QString, QString>::iterator item) { return *item == disk; });
    }
}

void MountedDisks::update(const QString &folder)
{
    const QString place = PathCheck::resolved(folder).value_or(folder);
    const QList<Mount> mounts = of(folder);
    const QMutexLocker locker(&table().mutex);
    QStringList disks = table().known.values(); // those that are away, too
    for (const Mount &mount : mounts) {
        disks.append(mount.folder);
        if (mount.isVault)
            table().vaults.insert(mount.folder);
    }
    // "/media/stick" sorts before "/media/stick/inner", and a later insert replaces an earlier one
    // for the same key.
    disks.sort(); // the innermost counts
    for (const QString &disk : std::as_const(disks)) {
        if (!isNear(place, disk))
            continue;
        // If `folder` is "/drives" and leads to "/media", the disk "/media/stick" also gets the
        // place "/drives/stick". If it leads to "/media/stick/pad", "/drives" itself belongs to
        // the disk.
        table().known.insert(disk, disk);
        // The folder may be a link.
        table().known.insert(isWithin(place, disk) ? folder : folder + disk.sliced(place.size()), disk);
    }
}

void MountedDisks::updateAround(const QString &file)
{
    const QString folder = QFileInfo(file).path(), disk = holding(PathCheck::resolved(folder).value_or(folder));
    // Only a folder that reaches the disk through a link not yet known needs an entry.
    if (disk.isEmpty() || !holding(folder).isEmpty())
        return;
    const QMutexLocker locker(&table().mutex);
    table().known.insert(folder, disk);
}

QString MountedDisks::holding(const QString &path)
{
    const QMutexLocker locker(&table().mutex);
    QString around, disk;
    const auto look = [&](const QString &place, const QString &mount) {
        // For "/media/stick/inner/a" the place "/media/stick/inner" beats "/media/stick". At equal
        // length the first stays, so remembered places go before current mounts.
        if (isWithin(path, place) && place.size() > around.size()) {
            around = place;
            disk = mount;
        }
    };
    for (const auto &[place, mount] : table().known.asKeyValueRange())
        look(place, mount);
    for (const Mount &mount : table().current())
        look(mount.folder, mount.folder);
    return isWithin(QDir::homePath(), disk) ? QString() : disk;
}

bool MountedDisks::isMounted(const QString &disk)
{
    const QMutexLocker locker(&table().mutex);
    return std::ranges::any_of(table().current(), [&disk](const Mount &mount) { return mount.folder == disk; });
}

QStringList MountedDisks::vaults(Vaults which)
{
    const QMutexLocker locker(&table().mutex);
    QSet<QString> vaults;
    for (const Mount &mount : table().current()) {
        if (mount.isVault)
            vaults.insert(mount.folder);
    }
    QStringList places = vaults.values();
    // `places` was filled before this, so a locked vault gets in only through the loop below, if
    // `known` has a place for it.
    if (which == Vaults::All)
        vaults.unite(table().vaults);
    for (const auto &[place, mount] : table().known.asKeyValueRange()) {
        if (vaults.contains(mount) && !places.contains(place))
            places.append(place); // locked, or by way of a link
    }
    places.sort();
    return places;
}

// The error is checked first, as `isAway` may open folders.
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
    // One absent disk around the path is enough, even an outer one. Without a known disk the list
    // is empty, `all_of` is true, and the path isn't away.
    return !std::ranges::all_of(std::as_const(mounts), isThere);
}
