#pragma once

#include <QList>
#include <QString>

/// Disks that come and go: sticks, network drives, and encrypted folders that are there only while they are unlocked. Where one was
/// mounted an empty folder stays without it, and nothing may be taken for its contents there or be written.
///
/// Whoever finds nothing in `FileContents`, `FileNames` or a listing is told so only if the disk is there: else the error is
/// ENOMEDIUM.
namespace MountedDisks {

struct Mount {
    int id; ///< another one each time
    QString folder;
    bool isVault = false; ///< an encrypted folder, unlocked

    friend bool operator==(const Mount &, const Mount &) = default;
};
/// The disks on which the folder lies and those that are mounted in it. The system's own isn't among them.
QList<Mount> of(const QString &folder);

/// Where disks were mounted in earlier starts, and which of them were encrypted folders.
void remember(const QStringList &disks, const QStringList &vaults);
/// For the next start.
QStringList remembered();
/// But for those of this folder.
void forgetOthers(const QString &folder);

/// Somebody works in the folder from now on. Where anything is to be seen in place of a disk that is away, people have it there now,
/// and the disk is forgotten.
void enter(const QString &folder);
/// Disks in it may have come since.
void update(const QString &folder);
/// The same for a single file.
void updateAround(const QString &file);
/// Where the disk is mounted, or was, that holds the path. Empty for the one that holds the user's home, too. Asks no drive.
QString holding(const QString &path);
bool isMounted(const QString &disk);
/// Whether the path belongs to a disk that was there when somebody worked in its folder, and isn't now.
bool isAway(const QString &path);
/// Where encrypted folders are unlocked; `All`: or were, since people may go on writing there.
enum class Vaults { Unlocked, All };
QStringList vaults(Vaults which);
/// The disks of the folder, and of those in it, that were there and aren't now.
QStringList missing(const QString &folder);
/// Why something failed: errno's answer for a path, or ENOMEDIUM when there is nothing because its disk is away.
int reason(int error, const QString &path);

/// Becomes readable as an exception whenever a disk comes or goes.
inline constexpr char changesFile[] = "/proc/self/mountinfo";

} // namespace MountedDisks
