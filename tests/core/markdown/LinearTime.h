#pragma once

#include <ctime>

/// Whether a piece of work costs time in line with its length. It is called with 1 for the whole text, some 60,000 units, and
/// with 2 for half of it. Half a second is enough on any machine that does nothing else; on a busy one the two are compared:
/// what is quadratic takes four times as long as its half.
template <typename Work>
bool costsLinearTime(Work work)
{
    const auto time = [&work](int divisor) {
        const std::clock_t start = std::clock(); // the processor's time, not the clock's
        work(divisor);
        return std::clock() - start;
    };
    // What disturbs one measurement hardly meets three in a row.
    for (int attempt = 1; attempt <= 3; ++attempt) {
        const std::clock_t whole = time(1);
        if (whole < CLOCKS_PER_SEC / 2 || whole <= 3 * time(2))
            return true;
    }
    return false;
}
