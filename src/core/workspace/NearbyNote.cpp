#include "core/workspace/NearbyNote.h"

#include "base/FileDates.h"
#include "base/FileNames.h"
#include "base/MountedDisks.h"

#include <utility>

std::optional<NearbyFile> noteNear(const QString &path, const QList<NoteSummary> &notes)
{
    const QString disk = MountedDisks::holding(path), folder = FileNames::folderOf(path);
    // What is oldest will hardly change until the disk is back.
    const auto order = [&folder](const QString &note, FileTime modified) { return std::pair(FileNames::folderOf(note) != folder, modified.nanoseconds); };
    std::optional<NearbyFile> nearest;
    for (const NoteSummary &note : disk.isEmpty() ? QList<NoteSummary>() : notes) {
        const bool isNearer = !nearest || order(note->path, note->modified) < order(nearest->path, nearest->modified);
        if (isNearer && MountedDisks::holding(note->path) == disk)
            nearest = {note->path, note->modified};
    }
    return nearest;
}

bool isAt(const QString &place, const NearbyFile &note)
{
    constexpr qint64 drift = 10'000'000'000; // whenever its links follow, its date moves on by two seconds at most
    const auto date = FileDates::modified(place);
    return date && *date >= note.modified && date->nanoseconds - note.modified.nanoseconds <= drift;
}
