/*
 * Keeps a budget of waiting time in `left`, which wait() uses up and a call queued in the event
 * loop refills.
 */
#include "ui/media/Patience.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QSemaphore>

#include <chrono>

using namespace std::chrono_literals;

namespace {

std::chrono::nanoseconds patience = 8ms, left = patience;

} // namespace

void Patience::lengthen() { patience = left = 10s; }

bool Patience::wait(QSemaphore &done)
{
    if (left <= 0ms)
        return done.tryAcquire();
    // True just for the first wait of a turn, so one refill is queued, not many.
    if (left == patience)
        QMetaObject::invokeMethod(qApp, [] { left = patience; }, Qt::QueuedConnection);
    QElapsedTimer timer;
    timer.start();
    const bool isDone = done.tryAcquire(1, int(std::chrono::ceil<std::chrono::milliseconds>(left).count()));
    // At least 1 ns goes, or `left` could still equal `patience`.
    left -= std::chrono::nanoseconds(std::max<qint64>(timer.nsecsElapsed(), 1));
    return isDone;
}
