#pragma once

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <functional>
#include <mutex>
#include <shared_mutex>
#include <string>
#include <string_view>

#include <cstdarg>
#include <cstdio>
#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

/// Lets a test act between the system calls by which the program works with files, so that what two programs do to one file at
/// the same moment can be repeated. For one source file of a test.
namespace SystemCalls {

/// What a test does in any thread. Whoever takes it away waits until it is done everywhere: it may use what goes next.
template <typename... Told> class Work {
public:
    Work &operator=(std::function<void(Told...)> work)
    {
        const std::unique_lock lock(m_use);
        m_work = std::move(work);
        return *this;
    }
    void operator()(Told... told)
    {
        const std::shared_lock lock(m_use);
        if (m_work)
            m_work(told...);
    }

private:
    std::function<void(Told...)> m_work;
    std::shared_mutex m_use;
};
/// Called before each of them, in the thread that makes it. What it does to files itself doesn't call it again.
inline Work<> before;

/// What the drive answers with an error.
enum Failing { Nothing, Renames, Names, Everything }; // each with those before it
inline std::atomic<Failing> failing = Nothing;
/// And with which. One that is write-protected still tells what it holds.
inline std::atomic<int> error = EIO;
/// Whether it does what it was asked all the same.
inline std::atomic<bool> obeys = false;
/// What lies on another drive, which never fails.
inline std::string elsewhere;

/// From now on the drive is a server that has one way to rename, which replaces nothing, and no second names.
inline bool isOldServer = false;
/// Or one that has second names, and one way to rename, which replaces.
inline bool isNetworkDrive = false;

/// Or a stick that refuses some signs in names, and takes "Plan" and "plan" for one.
inline std::atomic<bool> isStick = false;

/// Whether it refuses such a name; errno says so.
inline bool refusesName(const char *path)
{
    const std::string_view all(path);
    const bool refuses = isStick && all.find_first_of("?\"*|<>\\:", all.rfind('/') + 1) != all.npos;
    errno = refuses ? EINVAL : errno;
    return refuses;
}
/// What it finds there.
inline std::filesystem::path found(const std::filesystem::path &path)
{
    struct stat status;
    if (!isStick || !path.has_relative_path() || ::fstatat(AT_FDCWD, path.c_str(), &status, AT_SYMLINK_NOFOLLOW) == 0)
        return path;
    const std::filesystem::path folder = found(path.parent_path());
    std::error_code none;
    for (const auto &entry : std::filesystem::directory_iterator(folder, none)) {
        if (::strcasecmp(entry.path().filename().c_str(), path.filename().c_str()) == 0)
            return entry.path();
    }
    return folder / path.filename();
}
inline std::filesystem::path placed(const std::filesystem::path &path) { return isStick && path.has_relative_path() ? found(path.parent_path()) / path.filename() : path; }
/// Whether it refuses something new there.
inline bool refuses(const char *path)
{
    struct stat status;
    if (!isStick || refusesName(path))
        return isStick;
    const bool isTaken = ::fstatat(AT_FDCWD, found(path).c_str(), &status, AT_SYMLINK_NOFOLLOW) == 0;
    errno = isTaken ? EEXIST : errno;
    return isTaken;
}

/// How often something was brought to the disk.
inline int synchronised = 0;
/// Called after that, with what it was.
inline Work<int> onDisk;

inline void announce()
{
    static thread_local bool isOutside = true; // no zero, for mold's sake: see `LargePages`
    if (!isOutside)
        return;
    isOutside = false;
    before();
    isOutside = true;
}

enum class Asks { Question, Change };

inline bool isRefused(const std::string &path, Failing call = Everything, Asks asks = Asks::Question)
{
    if (failing < call || (error == EROFS && asks == Asks::Question) || (!elsewhere.empty() && path.starts_with(elsewhere)))
        return false;
    errno = error;
    return true;
}

inline bool fails(const std::string &path, Failing call = Everything, Asks asks = Asks::Question)
{
    announce();
    return isRefused(path, call, asks);
}
inline std::string pathOf(int file)
{
    char path[4096];
    const ssize_t length = ::readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), path, sizeof path);
    return {path, size_t(std::max<ssize_t>(length, 0))};
}

/// What a call answers that does `work`, which changes something.
inline int answer(const char *path, Failing call, const auto &work)
{
    const bool fails = SystemCalls::fails(path, call, Asks::Change);
    if (fails && (!obeys || error == EROFS))
        return -1;
    const int result = int(work());
    if (fails)
        errno = error;
    return fails ? -1 : result;
}

} // namespace SystemCalls

// They take the place of the system library's.
extern "C" {

int open(const char *path, int flags, ...)
{
    va_list rest;
    va_start(rest, flags);
    const mode_t mode = flags & O_CREAT ? va_arg(rest, mode_t) : 0;
    va_end(rest);
    if (std::string_view(path).starts_with("/proc/")) // no drive has these, and others wait until the list of mounted ones is read
        return int(::syscall(SYS_openat, AT_FDCWD, path, flags, mode));
    const auto asks = (flags & O_ACCMODE) != O_RDONLY || flags & O_CREAT ? SystemCalls::Asks::Change : SystemCalls::Asks::Question;
    const bool fails = SystemCalls::fails(path, SystemCalls::Everything, asks);
    if ((fails && (!SystemCalls::obeys || SystemCalls::error == EROFS)) || (flags & O_CREAT && SystemCalls::refuses(path)))
        return -1;
    const int file = int(::syscall(SYS_openat, AT_FDCWD, SystemCalls::found(path).c_str(), flags, mode));
    if (!fails)
        return file;
    ::close(file);
    errno = SystemCalls::error;
    return -1;
}
int mkdir(const char *path, mode_t mode) noexcept { return SystemCalls::refuses(path) ? -1 : int(::syscall(SYS_mkdir, path, mode)); }
int symlink(const char *target, const char *path) noexcept
{
    errno = EPERM;
    return SystemCalls::isStick ? -1 : int(::syscall(SYS_symlink, target, path));
}
int renameat2(int fromFolder, const char *from, int toFolder, const char *to, unsigned flags) noexcept
{
    if (flags & RENAME_NOREPLACE ? SystemCalls::refuses(to) : SystemCalls::refusesName(to))
        return -1;
    return SystemCalls::answer(from, SystemCalls::Renames, [&]() -> long {
        if (!SystemCalls::isOldServer && !SystemCalls::isNetworkDrive && !(SystemCalls::isStick && flags & RENAME_EXCHANGE))
            return ::syscall(SYS_renameat2, fromFolder, SystemCalls::found(from).c_str(), toFolder, SystemCalls::placed(to).c_str(), flags);
        errno = EINVAL;
        return -1;
    });
}
int rename(const char *from, const char *to) noexcept
{
    if (SystemCalls::refusesName(to))
        return -1;
    return SystemCalls::answer(from, SystemCalls::Everything, [&] {
        const unsigned flags = SystemCalls::isOldServer ? RENAME_NOREPLACE : 0;
        const long answer = ::syscall(SYS_renameat2, AT_FDCWD, SystemCalls::found(from).c_str(), AT_FDCWD, SystemCalls::placed(to).c_str(), flags);
        if (answer != 0 && SystemCalls::isOldServer && errno == EEXIST)
            errno = EPERM;
        return answer;
    });
}
int link(const char *from, const char *to) noexcept
{
    return SystemCalls::answer(from, SystemCalls::Everything, [&]() -> long {
        if (!SystemCalls::isOldServer && !SystemCalls::isStick)
            return ::syscall(SYS_linkat, AT_FDCWD, from, AT_FDCWD, to, 0);
        errno = SystemCalls::isStick ? EPERM : EIO; // as drives of the web say
        return -1;
    });
}
int stat(const char *path, struct stat *status) noexcept
{
    if (SystemCalls::fails(path))
        return -1;
    return ::fstatat(AT_FDCWD, SystemCalls::found(path).c_str(), status, 0);
}
int lstat(const char *path, struct stat *status) noexcept
{
    if (SystemCalls::fails(path, SystemCalls::Names))
        return -1;
    return ::fstatat(AT_FDCWD, SystemCalls::found(path).c_str(), status, AT_SYMLINK_NOFOLLOW);
}
int statx(int folder, const char *path, int flags, unsigned mask, struct statx *status) noexcept
{
    if (*path ? SystemCalls::fails(path) : SystemCalls::failing && SystemCalls::isRefused(SystemCalls::pathOf(folder))) // what is open already was told of then
        return -1;
    return int(::syscall(SYS_statx, folder, SystemCalls::isStick && *path ? SystemCalls::found(path).c_str() : path, flags, mask, status));
}
int unlink(const char *path) noexcept
{
    return SystemCalls::answer(path, SystemCalls::Everything, [&] { return ::syscall(SYS_unlinkat, AT_FDCWD, SystemCalls::found(path).c_str(), 0); });
}
int fsync(int file)
{
    if (SystemCalls::fails(SystemCalls::pathOf(file)))
        return -1;
    ++SystemCalls::synchronised;
    const int result = int(::syscall(SYS_fsync, file));
    SystemCalls::onDisk(file);
    return result;
}

} // extern "C"
