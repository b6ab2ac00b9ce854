#pragma once

#include "base/FileTime.h"

#include <QByteArray>
#include <QList>
#include <QString>

#include <optional>

/// What becomes of a file that several computers changed before they saw each other's changes: no text is lost.
namespace CloudConflicts {

/// One version of a note.
struct Candidate {
    QString text;
    FileTime modified;
    QString device;         ///< that saved it; may be empty
    bool isCurrent = false; ///< the version that the file holds

    friend bool operator==(const Candidate &, const Candidate &) = default;
};
struct Plan {
    Candidate winner;        ///< the newest; the file shall hold it
    QList<Candidate> copies; ///< the other texts, newest first; each becomes a note beside it

    friend bool operator==(const Plan &, const Plan &) = default;
};
std::optional<Plan> plan(const QList<Candidate> &candidates);
/// The file name for a version that is kept beside its note.
QString copyName(const QString &note, const QString &device);

/// One version of any file, as it was read.
struct Version {
    QByteArray bytes;
    FileTime modified;
};
/// Merges the versions of a workspace's pins, orders or settings into the file. False for other files, and when that failed.
bool mergeDataFile(const QString &file, const QList<Version> &versions);

} // namespace CloudConflicts
