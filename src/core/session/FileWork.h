#pragma once

#include "base/Answer.h"

#include <memory>

/// What is done with one note's file, in the background and one thing at a time: who saves meets nobody else who moves or reads it.
class FileWork {
public:
    /// Gets the answers, while it lives.
    explicit FileWork(QObject *owner) : m_owner(owner) {}
    /// Waits for what has begun; nobody hears its answer.
    ~FileWork() = default;

    bool isRunning() const { return m_isRunning; }
    /// Only while nothing is running. `then` gets what `work` answers, on the main thread.
    template <typename Function, typename Then> void start(Function work, Then then)
    {
        Q_ASSERT(!m_isRunning);
        if (!m_queue)
            m_queue = std::make_unique<SerialQueue>(QStringLiteral("Vantu.save"));
        m_isRunning = true;
        const auto run = [this](auto work) { m_queue->async(std::move(work)); };
        m_answer = Answer(run, std::move(work), m_owner, [this, then = std::move(then)](const auto &answer) {
            m_isRunning = false;
            then(answer);
        });
    }
    /// Waits for what is running; `then` has its answer when this returns.
    void finish()
    {
        if (!m_isRunning)
            return;
        m_queue->wait();
        m_answer.isThere();
    }

private:
    QObject *const m_owner;
    bool m_isRunning = false;
    Answer m_answer;
    std::unique_ptr<SerialQueue> m_queue; ///< made when it is needed first: most notes are only read
};
