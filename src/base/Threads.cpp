#include "base/Threads.h"

#include <QCoreApplication>
#include <QThreadPool>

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

} // namespace

QThreadPool &Threads::background() { return pools().background; }
QThreadPool &Threads::prompt() { return pools().prompt; }

void Threads::goLast()
{
    ::setpriority(PRIO_PROCESS, id_t(::gettid()), politeness); // on Linux it holds for the one thread
}
