#pragma once

#include "base/RightOfWay.h"
#include "base/SerialQueue.h"

#include <csignal>
#include <memory>
#include <vector>

/// While it lives, the main thread waits for a drive: no session saves its text or keeps it elsewhere. Should that last, another
/// thread does the latter for all of them, since people end a program that stands still.
class Standstill {
public:
    Standstill();
    ~Standstill();
    Q_DISABLE_COPY_MOVE(Standstill)

    /// The main thread still waits, and every text is kept: who ends the program now loses nothing. For signal handlers, too.
    static bool isSafe();

private:
    const RightOfWay m_rightOfWay;
    sigset_t m_blocked; ///< before
    std::vector<SerialQueue::Work> m_work;
    const std::shared_ptr<bool> m_isOver = std::make_shared<bool>(false); ///< behind the lock
};
