#pragma once

#include "base/RescueCopy.h"
#include "core/notes/NoteSummary.h"

#include <QList>

#include <optional>

/// The note that lies nearest to a path on a disk that comes and goes. Nothing for the system's own.
std::optional<NearbyFile> noteNear(const QString &path, const QList<NoteSummary> &notes);
/// Whether it is at another place now.
bool isAt(const QString &place, const NearbyFile &note);
