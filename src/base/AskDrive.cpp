#include "base/AskDrive.h"

#include "base/MountedDisks.h"

#include <QDeadlineTimer>
#include <QHash>
#include <QMutex>
#include <QThreadPool>

namespace {

struct Threads {
    QMutex mutex;
    QThreadPool work;
    QHash<QString, QThreadPool *> shown; ///< by disk

    Threads()
    {
        work.setMaxThreadCount(500); // they wait, and don't reckon
    }
    QThreadPool &forDisk(const QString &disk)
    {
        const QMutexLocker locker(&mutex);
        QThreadPool *&pool = shown[disk];
        if (!pool) {
            pool = new QThreadPool;
            pool->setMaxThreadCount(8);
        }
        return *pool;
    }
    /// Most are done by then, before what they use goes.
    void waitForMost()
    {
        const QDeadlineTimer end(300);
        work.waitForDone(int(end.remainingTime()));
        const QMutexLocker locker(&mutex);
        for (QThreadPool *pool : std::as_const(shown))
            pool->waitForDone(int(end.remainingTime()));
    }
};

Threads &threads()
{
    static auto &threads = [] () -> Threads & {
        auto &threads = *new Threads; // never destroyed: that would wait for a silent drive
        qAddPostRoutine([] { ::threads().waitForMost(); });
        return threads;
    }();
    return threads;
}

} // namespace

void waitForDrive(std::function<void()> work, const QString &shown)
{
    (shown.isEmpty() ? threads().work : threads().forDisk(MountedDisks::holding(shown))).start(std::move(work));
}
