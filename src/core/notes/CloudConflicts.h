#pragma once

#include <QString>

#include <functional>
#include <optional>

/// Two computers changed a workspace's pins, orders or settings before they saw each other's change. Sync programs put the second
/// version beside the file then: "pins.sync-conflict-20270101-120000-ABCDEF.json", "pins (conflicted copy 2027-01-01).json".
///
/// Such versions of notes are notes themselves, and stay when they say anything that the note doesn't.
namespace CloudConflicts {

/// Whether the path is such a version.
bool isVersion(const QString &path);
/// Merges all versions into their files, and removes those whose contents are there.
void settle(const QString &root);

/// The note beside which a sync program has put this version.
std::optional<QString> noteOf(const QString &version);
/// Removes the version when `note` has all its words and links: mostly, only these have followed a move in it. `followed` makes them lead
/// again in what was written before.
void settleNote(const QString &version, const QString &note, const std::function<QString(const QString &text)> &followed);

} // namespace CloudConflicts
