/*
 * Runs a save on a serial queue and reports it through `ended`, from the queue's callback or from
 * `finish`, whichever reaches `end` first.
 */
#include "core/session/NoteSaver.h"

using namespace Qt::StringLiterals;

struct NoteSaver::Run {
    NoteSave save;
    NoteSave::Result result;
};

NoteSaver::NoteSaver(QObject *parent) : QObject(parent) {}

NoteSaver::~NoteSaver() = default;

void NoteSaver::start(const NoteSave &save)
{
    Q_ASSERT(!isRunning());
    if (!m_queue)
        m_queue = std::make_unique<SerialQueue>(u"Vantu.save"_s);
    m_running = std::make_shared<Run>(Run{save, {}});
    m_queue->async([run = m_running] { run->result = run->save.run(); }, this, [this, run = m_running] { end(run); });
}

void NoteSaver::finish()
{
    if (!m_running)
        return;
    m_queue->wait();
    end(m_running);
}

void NoteSaver::end(const std::shared_ptr<Run> &run)
{
    if (run != m_running)
        return; // somebody waited for it
    // Cleared before the signal, so that `isRunning` is false in a slot, which may start the next
    // save.
    const std::shared_ptr<Run> ended = std::exchange(m_running, nullptr);
    emit this->ended(ended->save, ended->result);
}
