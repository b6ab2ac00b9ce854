#include "base/SerialQueue.h"

#include "base/LargePages.h"

#include <QThread>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <exception>
#include <map>
#include <mutex>
#include <set>

using Clock = std::chrono::steady_clock;

struct SerialQueue::Work::State {
    enum Phase { Pending, Started, Cancelled };
    std::atomic<Phase> phase = Pending;
    std::function<void()> work;
};

namespace {

/// One piece of work that found no memory costs itself, not the program with all that was typed.
void tryTo(const std::function<void()> &work)
{
    try {
        work();
    } catch (const std::exception &exception) {
        qCritical("%s: %s", qPrintable(QThread::currentThread()->objectName()), exception.what());
    }
}

} // namespace

/// What the queue and its thread share.
struct SerialQueue::Shared {
    std::mutex mutex;
    std::condition_variable wake;
    /// By the moment when it is due; what is due at the same moment stays in order.
    std::multimap<Clock::time_point, std::shared_ptr<Work::State>> waiting;
    bool isEnding = false; ///< what is due is still done, even when it came later
    bool hasEnded = false;
    std::unique_ptr<QThread> thread;

    /// The next piece that is due, waited for; nothing when the queue ends.
    std::shared_ptr<Work::State> next()
    {
        std::unique_lock lock(mutex);
        for (;;) {
            const bool isDue = !waiting.empty() && waiting.begin()->first <= Clock::now();
            if (isDue)
                return waiting.extract(waiting.begin()).mapped();
            if (isEnding) {
                hasEnded = true;
                return nullptr;
            }
            if (waiting.empty())
                wake.wait(lock);
            else
                wake.wait_until(lock, Clock::time_point(waiting.begin()->first));
        }
    }

    void run()
    {
        LargePages::useInThread();
        while (const std::shared_ptr<Work::State> state = next()) {
            auto expected = Work::State::Pending;
            if (!state->phase.compare_exchange_strong(expected, Work::State::Started))
                continue;
            tryTo(state->work);
            state->work = nullptr;
        }
    }
};

void SerialQueue::Work::cancel()
{
    auto expected = State::Pending;
    if (m_state && m_state->phase.compare_exchange_strong(expected, State::Cancelled))
        m_state->work = nullptr; // a whole text may hang on it
}

/// Every queue that lives. Work may post its result to the application object, so none may outlast that.
struct SerialQueue::Register {
    std::mutex mutex;
    std::set<SerialQueue *> queues;

    static Register &shared()
    {
        static Register *const all = [] {
            qAddPostRoutine([] {
                while (SerialQueue *queue = shared().anyRunning())
                    queue->end();
            });
            return new Register; // static queues may go later than a static register would
        }();
        return *all;
    }

    SerialQueue *anyRunning()
    {
        const std::lock_guard lock(mutex);
        const auto found = std::ranges::find_if(queues, [](SerialQueue *queue) { return queue->m_shared->thread->isRunning(); });
        return found == queues.end() ? nullptr : *found;
    }
};

SerialQueue::SerialQueue(const QString &name)
    : m_shared(std::make_unique<Shared>())
{
    Register &all = Register::shared();
    const std::lock_guard lock(all.mutex);
    all.queues.insert(this);
    m_shared->thread.reset(QThread::create([shared = m_shared.get()] { shared->run(); }));
    m_shared->thread->setObjectName(name);
    m_shared->thread->start();
}

SerialQueue::~SerialQueue()
{
    end();
    Register &all = Register::shared();
    const std::lock_guard lock(all.mutex);
    all.queues.erase(this);
}

void SerialQueue::end()
{
    {
        const std::lock_guard lock(m_shared->mutex);
        m_shared->isEnding = true;
    }
    m_shared->wake.notify_one();
    m_shared->thread->wait();
}

SerialQueue::Work SerialQueue::after(std::chrono::milliseconds delay, std::function<void()> work)
{
    auto state = std::make_shared<Work::State>();
    state->work = std::move(work);
    {
        const std::lock_guard lock(m_shared->mutex);
        if (m_shared->hasEnded)
            state->phase = Work::State::Cancelled;
        else
            m_shared->waiting.emplace(Clock::now() + delay, state);
    }
    m_shared->wake.notify_one();
    return Work(state);
}

void SerialQueue::runAndWait(const std::function<void()> &work)
{
    if (QThread::currentThread() == m_shared->thread.get()) {
        work();
        return;
    }
    std::mutex mutex;
    std::condition_variable finished;
    bool isDone = false;
    std::exception_ptr thrown; // for whoever waits
    const Work queued = async([&] {
        try {
            work();
        } catch (...) {
            thrown = std::current_exception();
        }
        // Notified under the lock: the waiting function owns the condition and leaves at once.
        const std::lock_guard lock(mutex);
        isDone = true;
        finished.notify_one();
    });
    if (queued.m_state->phase == Work::State::Cancelled) { // the queue has ended
        work();
        return;
    }
    std::unique_lock lock(mutex);
    finished.wait(lock, [&] { return isDone; });
    if (thrown)
        std::rethrow_exception(thrown);
}

void SerialQueue::onMainThread(QPointer<QObject> context, std::function<void()> work)
{
    // Whether the context lives can only be told on its own thread, so the application object carries the call there.
    if (QCoreApplication *application = QCoreApplication::instance()) {
        QMetaObject::invokeMethod(application, [context = std::move(context), work = std::move(work)] {
            if (context)
                work();
        }, Qt::QueuedConnection);
    }
}
