#pragma once

#include <QString>

#include <optional>

/// Two computers changed a workspace's pins, orders or settings before they saw each other's change. Sync programs put the second
/// version beside the file then: "pins.sync-conflict-20270101-120000-ABCDEF.json", "pins (conflicted copy 2027-01-01).json".
///
/// Such versions of notes are notes themselves (`SecondVersion`).
namespace CloudConflicts {

/// By which the name of a version that this program puts beside a note differs from the note's (`PreservedCopy`). Other computers know it
/// by this, so it is the same on all.
inline constexpr QStringView ownMark = u"（この Mac の変更）";

/// Whether the path is such a version.
bool isVersion(const QString &path);
/// Merges all versions into their files, and removes those whose contents are there.
void settle(const QString &root);

/// The note beside which a sync program has put this version lately. Whoever has kept an older one may want it, and the note has gone on.
std::optional<QString> noteOf(const QString &version);
/// The same of any age, also of one that this program has put there (`PreservedCopy`).
std::optional<QString> noteBeside(const QString &version);

} // namespace CloudConflicts
