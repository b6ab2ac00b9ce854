#include "base/Threads.h"

#include <QCoreApplication>
#include <QThreadPool>

#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr int politeness = 10;

} // namespace

// Their work ends with the application object, before what it uses goes. Who can't wait for a silent drive ends the process.
QThreadPool &Threads::background()
{
    static QThreadPool &pool = *new QThreadPool;
    static const bool isJoined = (qAddPostRoutine([] { background().waitForDone(); }), true);
    Q_UNUSED(isJoined);
    return pool;
}

QThreadPool &Threads::prompt()
{
    static QThreadPool &pool = *new QThreadPool;
    static const bool isJoined = (qAddPostRoutine([] { prompt().waitForDone(); }), true);
    Q_UNUSED(isJoined);
    return pool;
}

void Threads::goLast()
{
    ::setpriority(PRIO_PROCESS, id_t(::gettid()), politeness); // on Linux it holds for the one thread
}
