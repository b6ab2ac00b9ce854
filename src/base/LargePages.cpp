#include "base/LargePages.h"

#include <cstdint>
#include <cstdlib>
#include <malloc.h>
#include <sys/mman.h>
#include <utility>

namespace {

constexpr size_t pageSize = 2 << 20;
/// The allocator keeps the memory of each thread in a stretch of this length, which begins at a multiple of it.
constexpr size_t threadMemory = 64 << 20;
/// So much of it can be written to from the start. It uses nothing before it is touched.
constexpr int step = 32 << 20;
/// Larger pieces are the system's again as soon as they are free: a long note's text is copied often, and seldom for long.
constexpr int largestPiece = 1 << 20;
/// Every stretch keeps what was freed in it, so there are few; with two of them, the threads that read a large folder mostly waited
/// for each other.
constexpr int stretches = 4;

bool isPrepared = false;

/// Takes a piece and gives it back, so that the memory has grown by it. Answers where it began.
uintptr_t tryPiece(size_t size)
{
    void *volatile piece = std::malloc(size); // without `volatile` the compiler leaves both calls out
    const auto start = reinterpret_cast<uintptr_t>(piece);
    std::free(piece);
    return start;
}

void advise(uintptr_t start, size_t length)
{
    ::madvise(reinterpret_cast<void *>(start / pageSize * pageSize), length, MADV_HUGEPAGE);
}

} // namespace

void LargePages::prepare()
{
    isPrepared = ::mallopt(M_TOP_PAD, step) == 1;
    // Setting one of them fixes the others, which would have grown with use.
    ::mallopt(M_MMAP_THRESHOLD, largestPiece);
    ::mallopt(M_TRIM_THRESHOLD, step + step / 4);
    ::mallopt(M_ARENA_MAX, stretches);
    advise(tryPiece(largestPiece / 2) + pageSize, step - pageSize);
}

void LargePages::useInThread()
{
    // Not a zero: in a program whose threads have nothing else of their own, mold 1.10 puts that in a wrong place, or never ends.
    static thread_local bool isNew = true;
    // Smaller pieces may be left over from another thread.
    if (isPrepared && std::exchange(isNew, false))
        advise(tryPiece(4096) / threadMemory * threadMemory, threadMemory);
}
