#include "base/Threads.h"

#include <QCoreApplication>
#include <QSemaphore>
#include <QThreadPool>

#include <memory>
#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr int politeness = 10;

struct Pools {
    QThreadPool background, prompt;
};

/// Their work ends with the application object, before what it uses goes. Who can't wait for a silent drive ends the process.
Pools &pools()
{
    static Pools &all = *new Pools;
    [[maybe_unused]] static const bool areJoined = (qAddPostRoutine([] {
        all.background.waitForDone();
        all.prompt.waitForDone();
    }), true);
    return all;
}

/// Makes all threads of a pool, for good: each gets the politeness of who calls this.
void startAll(QThreadPool &pool)
{
    pool.setExpiryTimeout(-1);
    struct Start {
        QSemaphore ready, all;
    };
    const auto start = std::make_shared<Start>();
    const int count = pool.maxThreadCount();
    for (int i = 0; i < count; ++i) {
        pool.start([start] {
            start->ready.release();
            start->all.acquire();
        });
    }
    start->ready.acquire(count);
    start->all.release(count);
}

} // namespace

QThreadPool &Threads::background() { return pools().background; }
QThreadPool &Threads::prompt() { return pools().prompt; }

void Threads::goLast()
{
    // Qt reads large pictures with threads of its own pool, too, and paints with the same ones: new ones would go last with this one.
    [[maybe_unused]] static const bool areThere = (startAll(*QThreadPool::globalInstance()), true);
    ::setpriority(PRIO_PROCESS, id_t(::gettid()), politeness); // on Linux it holds for the one thread
}
