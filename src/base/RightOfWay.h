#pragma once

#include <QtGlobal>

/// While it lives, somebody before the window waits for a drive. Many drives answer one question after the other: what is asked in the
/// background gives way.
class RightOfWay {
public:
    RightOfWay();
    ~RightOfWay();
    Q_DISABLE_COPY_MOVE(RightOfWay)
};

/// For background work that asks a drive for one file after the other: waits before the next one, but never for long.
void giveWay();
