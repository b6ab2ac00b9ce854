#pragma once

#include "core/notes/NoteSummary.h"

#include <QElapsedTimer>
#include <QMutex>
#include <QPointer>

#include <functional>
#include <memory>

/// Hands the notes that a scan finds to the main thread, in batches that leave it time for everything else.
class ScanProgress : public std::enable_shared_from_this<ScanProgress> {
public:
    using Report = std::function<void(const QList<NoteSummary> &)>;

    ScanProgress(QObject *context, Report report) : m_context(context), m_report(std::move(report)) {}

    /// From any thread. The first batch leaves at once.
    void add(const QList<NoteSummary> &notes);

private:
    void report();

    const QPointer<QObject> m_context;
    const Report m_report;
    QMutex m_lock;
    QList<NoteSummary> m_pending;
    QElapsedTimer m_sinceReport;
    bool m_isScheduled = false;
};
