#include "core/session/Standstill.h"

#include "core/session/DocumentSession.h"

#include <algorithm>
#include <atomic>

namespace {

std::atomic<bool> safe = false;

} // namespace

Standstill::Standstill()
{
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
        safe = std::ranges::all_of(texts, [](const UnsavedText &text) { return text.finish() == 0; });
        isOver->acquire();
        safe = false;
    }));
}

Standstill::~Standstill()
{
    for (SerialQueue::Work &work : m_work)
        work.cancel();
    m_isOver->release();
    pthread_sigmask(SIG_SETMASK, &m_blocked, nullptr);
}

bool Standstill::isSafe() { return safe; }
