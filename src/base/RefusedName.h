#pragma once

#include <algorithm>
#include <cerrno>

/// Whether a drive may answer so because it takes no names like that. Some say that there is nothing of such a name, and servers
/// only that it didn't work.
inline bool mayRefuseName(int error)
{
    constexpr int answers[] = {EINVAL, ENOENT, EPERM};
    return std::ranges::find(answers, error) != std::end(answers);
}
