#pragma once

#include <QString>

/// Whether there is such a file or folder, as far as its drive says. One that fails or is away says nothing, and what is closed to
/// the user counts as there.
enum class Presence { There, Missing, Unknown };

Presence presenceOf(const QString &path);

/// Whether the drive itself answers, and not the system from memory. One that fails is as good as silent. A folder's listing would wait
/// for whoever asks about its files.
bool isDriveAnswering(const QString &path);
