#include "base/Threads.h"

#include <QThreadPool>

#include <sys/resource.h>
#include <unistd.h>

namespace {

constexpr int politeness = 10;

} // namespace

// Never destroyed: a thread may still wait for a silent drive when the program ends.
QThreadPool &Threads::background()
{
    static QThreadPool &pool = *new QThreadPool;
    return pool;
}

QThreadPool &Threads::prompt()
{
    static QThreadPool &pool = *new QThreadPool;
    return pool;
}

void Threads::goLast()
{
    ::setpriority(PRIO_PROCESS, id_t(::gettid()), politeness); // on Linux it holds for the one thread
}
