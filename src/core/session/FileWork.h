#pragma once

#include "base/Answer.h"

#include <QList>
#include <QObject>
#include <QPointer>

#include <functional>
#include <memory>

/// What is done with one note's file, in the background and one thing at a time: who saves meets nobody else who moves or reads it.
/// Whoever comes meanwhile waits for his turn.
class FileWork : public QObject {
    Q_OBJECT
public:
    /// Waits for what has begun; nobody hears its answer.
    ~FileWork() override;

    bool isRunning() const { return m_isRunning; }
    /// Something is done with the file, or somebody has borrowed it.
    bool isBusy() const { return m_isRunning || !m_loan.expired(); }

    /// Only while nothing is running. `then` gets what `work` answers, on the main thread, and may begin the next thing.
    template <typename Function, typename Then> void start(Function work, Then then)
    {
        Q_ASSERT(!m_isRunning);
        if (!m_queue)
            m_queue = std::make_unique<SerialQueue>(QStringLiteral("Vantu.save"));
        m_isRunning = true;
        const auto run = [this](auto work) { m_queue->async(std::move(work)); };
        m_answer = Answer(run, std::move(work), this, [this, then = std::move(then)](const auto &answer) {
            m_isRunning = false;
            const QPointer<FileWork> self(this);
            then(answer);
            if (self)
                giveTurns();
        });
    }
    /// Calls `then` once nothing is done with the file: at once, or in its turn. What waits still when this object goes is dropped.
    void after(std::function<void()> then);
    /// For whoever just got an answer: before all others that wait.
    void next(std::function<void()> then) { m_waiting.prepend(std::move(then)); }
    /// Only while nothing is done with the file: as long as somebody holds the answer, nobody else gets a turn.
    std::shared_ptr<void> lend();
    /// Waits for all that has begun; `then` has its answer when this returns. Whoever has borrowed the file isn't waited for.
    void finish();

signals:
    /// Nothing is done with the file any more. Whoever waits gets his turn after this.
    void ended();

private:
    void giveTurns();

    bool m_isRunning = false;
    QList<std::function<void()>> m_waiting;
    std::weak_ptr<void> m_loan;
    Answer m_answer;
    std::unique_ptr<SerialQueue> m_queue; ///< made when it is needed first: most notes are only read
};
