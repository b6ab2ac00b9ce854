#pragma once

#include <QList>
#include <QString>

/// Disks that come and go, sticks and network drives. Where one was mounted an empty folder stays without it, and nothing may be
/// taken for its contents there or be written.
namespace MountedDisks {

struct Mount {
    int id; ///< another one each time
    QString folder;

    friend bool operator==(const Mount &, const Mount &) = default;
};
/// The disks on which the folder lies and those that are mounted in it. The system's own isn't among them.
QList<Mount> of(const QString &folder);
/// Where the disk is mounted on which the folder lies; empty for the system's own.
QString around(const QString &folder);

/// Somebody works in the folder from now on, as it is.
void enter(const QString &folder);
/// Disks in it may have come since.
void update(const QString &folder);
/// Whether the path belongs to a disk that was there when somebody worked in its folder, and isn't now.
bool isAway(const QString &path);
/// Why something failed: errno's answer for a path, or ENOMEDIUM when there is nothing because its disk is away.
int reason(int error, const QString &path);

/// Becomes readable as an exception whenever a disk comes or goes.
inline constexpr char changesFile[] = "/proc/self/mountinfo";

} // namespace MountedDisks
