#pragma once

#include "base/SerialQueue.h"
#include "core/session/NoteSave.h"

#include <QObject>

#include <memory>

/// Runs the saves of one note in the background, one at a time.
class NoteSaver : public QObject {
    Q_OBJECT
public:
    explicit NoteSaver(QObject *parent = nullptr);
    /// Waits for a save that has begun; nobody hears its result.
    ~NoteSaver() override;

    bool isRunning() const { return m_running != nullptr; }
    /// Only while none is running.
    void start(const NoteSave &save);
    /// Waits for the running save; `ended` comes before this returns.
    void finish();

signals:
    void ended(const NoteSave &save, const NoteSave::Result &result);

private:
    struct Run;
    void end(const std::shared_ptr<Run> &run);

    std::shared_ptr<Run> m_running;
    std::unique_ptr<SerialQueue> m_queue; ///< made for the first save: most notes are only read
};
