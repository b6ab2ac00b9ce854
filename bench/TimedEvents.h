#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>

#include <algorithm>
#include <ctime>

/// An application that measures how long its events keep the main thread: `TimedEvents<QApplication>`.
///
/// On a busy machine the clock also counts what other programs do; the processor's time is the event's own, without waits.
template <typename Application>
class TimedEvents : public Application {
public:
    using Application::Application;

    struct Longest {
        double clock = 0; ///< ms
        double processor = 0;
        int overLimit = 0; ///< events with more than 16 ms of processor time
    };
    /// Since the last call.
    Longest takeLongest() { return std::exchange(m_longest, {}); }

    bool notify(QObject *receiver, QEvent *event) override
    {
        if (m_isInside)
            return Application::notify(receiver, event);
        m_isInside = true;
        QElapsedTimer clock;
        clock.start();
        const double before = processorTime();
        const bool result = Application::notify(receiver, event);
        const double used = processorTime() - before;
        m_longest.clock = std::max(m_longest.clock, double(clock.nsecsElapsed()) / 1e6);
        m_longest.processor = std::max(m_longest.processor, used);
        m_longest.overLimit += used > 16;
        m_isInside = false;
        return result;
    }

private:
    static double processorTime()
    {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    }

    Longest m_longest;
    bool m_isInside = false;
};
