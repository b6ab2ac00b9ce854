#pragma once

#include "tools/PrintLine.h"
#include "tools/Stopwatch.h"

/// A line with how long a piece of work takes.
inline void printTime(const QString &label, double milliseconds)
{
    using namespace Qt::StringLiterals;
    printLine(label.leftJustified(34) + QString::number(milliseconds, 'f', 1).rightJustified(9) + " ms"_L1);
}

template <typename Work>
void timed(const QString &label, Work work)
{
    printTime(label, Stopwatch::milliseconds(work));
}
