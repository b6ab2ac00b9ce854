#pragma once

#include <algorithm>
#include <cerrno>

/// Whether a drive answers so while it fails: a moment later, it may do what it was asked.
inline bool isDriveFailing(int error)
{
    constexpr int answers[] = {EIO, ETIMEDOUT, EREMOTEIO, EHOSTDOWN, EHOSTUNREACH, ENETDOWN, ENETUNREACH, ENOTCONN, ECONNRESET, ECONNABORTED};
    return std::ranges::find(answers, error) != std::end(answers);
}
