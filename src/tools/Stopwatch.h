#pragma once

#include <QElapsedTimer>
#include <QString>

#include <cstdio>

/// How long a piece of work takes, and the lines that tell it.
namespace Stopwatch {

template <typename Work>
double milliseconds(Work work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

inline void printLine(const QString &line)
{
    std::puts(line.toUtf8().constData());
    std::fflush(stdout);
}

} // namespace Stopwatch
