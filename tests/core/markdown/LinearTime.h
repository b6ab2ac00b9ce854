#pragma once

#include <ctime>

/// Whether a piece of work on some 60,000 units stays far below what a quadratic one costs, which is seconds. Counts the
/// processor's time, so that a busy machine makes no difference.
template <typename Work>
bool costsLinearTime(Work work)
{
    const std::clock_t start = std::clock();
    work();
    return std::clock() - start < CLOCKS_PER_SEC / 2;
}
