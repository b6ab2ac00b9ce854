#pragma once

#include <QCoreApplication>
#include <QDeadlineTimer>

/// Lets the program run until the condition holds. Whether it did in time.
template <typename Condition>
bool waitFor(Condition condition)
{
    const QDeadlineTimer deadline(60'000);
    while (!condition() && !deadline.hasExpired())
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    return condition();
}
