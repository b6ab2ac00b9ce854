#pragma once

#include <QTimer>

#include <algorithm>
#include <chrono>

/// Comes some time after a drive has refused something. As long as it does, each pause is twice as long as the one before.
class NextLook : public QTimer {
public:
    NextLook() { setSingleShot(true); }

    void refused()
    {
        if (isActive())
            return;
        start(m_pause);
        m_pause = std::min<std::chrono::seconds>(2 * m_pause, std::chrono::seconds(64));
    }
    /// The drive gave all, or nobody wants it any more.
    void settled()
    {
        stop();
        m_pause = firstPause;
    }

private:
    static constexpr std::chrono::seconds firstPause{4};
    std::chrono::seconds m_pause = firstPause;
};
