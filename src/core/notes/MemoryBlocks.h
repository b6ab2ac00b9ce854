#pragma once

#include <QMutex>

#include <memory>

/// Memory for the texts of thousands of notes, taken in large pieces: the system hands those out many times faster.
/// A piece is given back when the last text in it is gone. Safe from every thread.
class MemoryBlocks {
public:
    std::shared_ptr<char> allocate(qsizetype size);
    /// For a single text that comes and goes.
    static std::shared_ptr<char> allocateAlone(qsizetype size);

private:
    QMutex m_lock;
    std::shared_ptr<char> m_block;
    qsizetype m_used = 0;
};
