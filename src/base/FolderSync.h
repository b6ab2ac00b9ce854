#pragma once

#include <QString>

/// After this, what got a name in the folder, or lost one, outlives a power cut.
void synchroniseFolder(const QString &folder);
