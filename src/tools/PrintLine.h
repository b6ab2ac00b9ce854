#pragma once

#include <QString>

#include <cstdio>

/// A line on standard output, at once: whoever watches sees each when it happens.
inline void printLine(const QString &line)
{
    std::puts(line.toUtf8().constData());
    std::fflush(stdout);
}
