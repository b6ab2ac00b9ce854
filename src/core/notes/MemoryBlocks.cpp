#include "core/notes/MemoryBlocks.h"

#include <QMutexLocker>

#include <cstdlib>
#include <new>
#include <sys/mman.h>

namespace {

constexpr qsizetype pageSize = 2 << 20; ///< of the large pages that the processor offers
constexpr qsizetype blockSize = 2 * pageSize;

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
        void *memory = std::aligned_alloc(size_t(pageSize), size_t(blockSize));
        if (!memory)
            throw std::bad_alloc();
        ::madvise(memory, size_t(blockSize), MADV_HUGEPAGE);
        m_block = std::shared_ptr<char>(static_cast<char *>(memory), std::free);
        m_used = 0;
    }
    const std::shared_ptr<char> place(m_block, m_block.get() + m_used);
    m_used += size;
    return place;
}
