#pragma once

#include <algorithm>
#include <cerrno>

/// Whether a drive answers so while it fails, or is away: a moment later, it may do what it was asked.
inline bool isDriveFailing(int error)
{
    constexpr int answers[] = {ENOMEDIUM, EIO, ENXIO, ENODEV, // a stick that was pulled
                               ETIMEDOUT, EREMOTEIO, EHOSTDOWN, EHOSTUNREACH, ENETDOWN, ENETUNREACH, ENOTCONN, ECONNRESET, ECONNABORTED, ESHUTDOWN,
                               ESTALE}; // a server that has begun anew
    return std::ranges::find(answers, error) != std::end(answers);
}

/// Whether it is worth waiting for: a disk that is away may stay so for long.
inline bool mayAnswerSoon(int error) { return isDriveFailing(error) && error != ENOMEDIUM; }

/// Whether it says so that there is no such file. Other errors say nothing about that.
inline bool isNothingThere(int error) { return error == ENOENT || error == ENOTDIR; }
