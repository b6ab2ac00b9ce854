/*
 * Gathers notes from any thread and reports them on the main thread about every 250 ms at most:
 * the first add of a batch schedules report, and later ones only append until it has taken the
 * batch.
 */
#include "core/notes/ScanProgress.h"

#include "base/SerialQueue.h"

#include <QTimer>

namespace {

constexpr qint64 interval = 250;

} // namespace

void ScanProgress::add(const QList<NoteSummary> &notes)
{
    if (notes.isEmpty())
        return;
    const QMutexLocker locked(&m_lock);
    m_pending.append(notes);
    if (m_isScheduled)
        return;
    m_isScheduled = true;
    const qint64 passed = m_sinceReport.isValid() ? m_sinceReport.elapsed() : interval;
    SerialQueue::onMainThread(m_context, [self = shared_from_this(), delay = std::max<qint64>(0, interval - passed)] {
        if (delay == 0)
            self->report();
        else
            QTimer::singleShot(int(delay), self->m_context, [self] { self->report(); });
    });
}

void ScanProgress::report()
{
    QList<NoteSummary> batch;
    {
        const QMutexLocker locked(&m_lock);
        batch.swap(m_pending);
        m_sinceReport.start();
        m_isScheduled = false;
    }
    // The lock is free again here, so the callback may itself call add.
    m_report(batch);
}
