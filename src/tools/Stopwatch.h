#pragma once

#include <QElapsedTimer>

/// How long a piece of work takes.
namespace Stopwatch {

template <typename Work>
double milliseconds(Work work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

} // namespace Stopwatch
