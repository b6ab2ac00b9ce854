/*
 * Lets the main thread wait briefly for work done elsewhere, from one budget of time shared by all
 * answers. `finish` releases the semaphore and then posts `give` to the main thread; `isThere` may
 * get ahead of that post. Whichever comes first takes the function out of the state, so the result
 * is given once.
 */
#include "base/Answer.h"

#include <QElapsedTimer>

using namespace std::chrono_literals;

namespace {

std::chrono::nanoseconds patience = 8ms, left = patience;

bool wait(QSemaphore &done)
{
    if (left <= 0ms)
        return done.tryAcquire();
    // The first wait of a turn queues the refill. Each wait takes off at least 1 ns, so `left`
    // then differs from `patience` and no second refill is queued.
    if (left == patience)
        QMetaObject::invokeMethod(qApp, [] { left = patience; }, Qt::QueuedConnection);
    QElapsedTimer timer;
    timer.start();
    // Rounded up, as 0.3 ms would otherwise become a wait of 0.
    const bool isDone = done.tryAcquire(1, int(std::chrono::ceil<std::chrono::milliseconds>(left).count()));
    left -= std::chrono::nanoseconds(std::max<qint64>(timer.nsecsElapsed(), 1));
    return isDone;
}

} // namespace

void Answer::lengthenPatience() { patience = left = 10s; }

bool Answer::isThere(std::chrono::milliseconds longer) const
{
    const std::shared_ptr<State> state = m_state; // who gets the answer may drop this object
    if (!state->give)
        return true;
    // The extra time comes on top of the shared budget and isn't taken from it.
    if (!wait(state->done) && !state->done.tryAcquire(1, int(longer.count()))) {
        state->wasMissed = true;
        return false;
    }
    give(*state);
    return true;
}

void Answer::finish(std::shared_ptr<State> state, QPointer<QObject> context)
{
    state->done.release();
    SerialQueue::onMainThread(std::move(context), [state = std::move(state)] { give(*state); });
}

void Answer::give(State &state)
{
    if (const auto give = std::exchange(state.give, nullptr))
        give();
}
