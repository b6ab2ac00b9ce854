#include "core/notes/MemoryBlocks.h"

#include <QMutexLocker>

#include <new>
#include <sys/mman.h>

namespace {

constexpr qsizetype pageSize = 2 << 20; ///< of the large pages that the processor offers
constexpr qsizetype blockSize = 2 * pageSize;

/// Straight from the system: among what the threads allocate, it would leave gaps, and large pages fill those, too.
std::shared_ptr<char> newBlock()
{
    // One page more, as it needn't start where a large page does. What nobody touches takes no memory.
    constexpr size_t length = blockSize + pageSize;
    void *const memory = ::mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED)
        throw std::bad_alloc();
    void *start = memory;
    size_t room = length;
    std::align(size_t(pageSize), size_t(blockSize), start, room);
    ::madvise(start, size_t(blockSize), MADV_HUGEPAGE);
    return std::shared_ptr<char>(static_cast<char *>(start), [memory](char *) { ::munmap(memory, length); });
}

} // namespace

std::shared_ptr<char> MemoryBlocks::allocateAlone(qsizetype size)
{
    return std::shared_ptr<char>(new char[size_t(size)], std::default_delete<char[]>());
}

std::shared_ptr<char> MemoryBlocks::allocate(qsizetype size)
{
    if (size > blockSize / 4)
        return allocateAlone(size);
    const QMutexLocker locked(&m_lock);
    if (!m_block || m_used + size > blockSize) {
        m_block = newBlock();
        m_used = 0;
    }
    const std::shared_ptr<char> place(m_block, m_block.get() + m_used);
    m_used += size;
    return place;
}
