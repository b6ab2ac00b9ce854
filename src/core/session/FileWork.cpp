#include "core/session/FileWork.h"

#include <utility>

FileWork::~FileWork()
{
    blockSignals(true);
    const auto dropped = std::exchange(m_waiting, {}); // who waits may have borrowed the file, and gives it back by going
}

void FileWork::after(std::function<void()> then)
{
    if (isBusy())
        m_waiting.append(std::move(then));
    else
        then();
}

std::shared_ptr<void> FileWork::lend()
{
    std::shared_ptr<void> loan(nullptr, [self = QPointer(this)](void *) {
        if (self)
            self->giveTurns();
    });
    m_loan = loan;
    return loan;
}

void FileWork::finish()
{
    const QPointer<FileWork> self(this);
    if (!m_loan.expired()) {
        m_loan.reset();
        giveTurns();
    }
    while (self && m_isRunning) {
        m_queue->wait();
        m_answer.isThere();
    }
}

void FileWork::giveTurns()
{
    if (isBusy())
        return; // whoever got the answer has begun something else
    const QPointer<FileWork> self(this); // somebody may close the note, which the others still mean
    emit ended();
    while (self && !isBusy() && !m_waiting.isEmpty())
        m_waiting.takeFirst()();
}
