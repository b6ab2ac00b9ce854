#include "core/session/Standstill.h"

#include "core/session/DocumentSession.h"

#include <QThread>

#include <algorithm>
#include <atomic>
#include <mutex>

namespace {

std::mutex lock;
std::atomic<bool> safe = false; ///< written behind the lock, and read by signal handlers

} // namespace

Standstill::Standstill()
{
    Q_ASSERT(QThread::currentThread() == QCoreApplication::instance()->thread()); // sessions are asked
    // Asked to end the program, the system tells the main thread as long as that listens, and waits with it for the drive.
    sigset_t ending;
    sigemptyset(&ending);
    for (int signal : {SIGTERM, SIGINT, SIGHUP, SIGALRM})
        sigaddset(&ending, signal);
    pthread_sigmask(SIG_BLOCK, &ending, &m_blocked);

    std::vector<UnsavedText> texts;
    for (DocumentSession *session : DocumentSession::all()) {
        m_work.push_back(session->keepSafeLater());
        if (session->isDirty())
            texts.push_back(session->unsaved());
    }
    m_work.push_back(UnsavedText::queue().after(DocumentSession::silence, [texts, isOver = m_isOver] {
        const bool isKept = std::ranges::all_of(texts, [](const UnsavedText &text) { return text.finish() == 0; });
        const std::lock_guard guard(lock);
        safe = isKept && !*isOver;
    }));
}

Standstill::~Standstill()
{
    for (SerialQueue::Work &work : m_work)
        work.cancel();
    {
        const std::lock_guard guard(lock);
        *m_isOver = true;
        safe = false;
    }
    pthread_sigmask(SIG_SETMASK, &m_blocked, nullptr);
}

bool Standstill::isSafe() { return safe; }
