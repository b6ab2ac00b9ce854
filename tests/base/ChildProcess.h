#pragma once

#include <QByteArray>
#include <QFile>
#include <QString>

#include <cstddef>
#include <cerrno>
#include <csignal>
#include <functional>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

/// Real processes for tests: what one of them does to itself ends with it.
namespace ChildProcess {

/// Runs `work` in a process of its own, which ends with it, or when the test is killed.
inline pid_t start(const std::function<void()> &work)
{
    const pid_t test = ::getpid();
    const pid_t child = ::fork();
    if (child == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        if (::getppid() == test) // else it has gone already
            work();
        ::_exit(0);
    }
    return child;
}

/// The answer of `work`, run in a process of its own; "died" when it gave none.
inline QByteArray ask(const std::function<QByteArray()> &work)
{
    int ends[2];
    if (::pipe(ends) != 0)
        return "no pipe";
    const pid_t child = start([&] {
        const QByteArray answer = work();
        if (::write(ends[1], answer.constData(), size_t(answer.size())) < 0)
            ::_exit(1);
    });
    ::close(ends[1]);
    char answer[1024];
    const ssize_t length = ::read(ends[0], answer, sizeof answer);
    ::close(ends[0]);
    ::waitpid(child, nullptr, 0);
    return length > 0 ? QByteArray(answer, length) : QByteArray("died");
}

/// Makes this process an administrator, for what is its own alone.
inline bool becomeOwnAdministrator()
{
    const QByteArray user = "0 " + QByteArray::number(::getuid()) + " 1";
    const QByteArray group = "0 " + QByteArray::number(::getgid()) + " 1";
    const auto set = [](const char *file, const QByteArray &value) {
        QFile open(QString::fromLatin1(file));
        return open.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && open.write(value) == value.size();
    };
    return ::unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0 && set("/proc/self/setgroups", "deny") && set("/proc/self/uid_map", user)
        && set("/proc/self/gid_map", group);
}

/// Mounts a small disk for this process alone, also without an administrator's rights. Call it in a child only.
inline bool mountSmallDisk(const QString &folder, const char *options)
{
    if (::unshare(CLONE_NEWNS) != 0 && !becomeOwnAdministrator())
        return false;
    return ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0
        && ::mount("tmpfs", folder.toUtf8().constData(), "tmpfs", 0, options) == 0;
}

/// From now on this process meets file systems as those of other computers are: without the rename that never replaces.
inline bool forbidRenameWithoutReplacing()
{
    sock_filter program[] = {
        BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
        BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_renameat2, 0, 1),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EINVAL),
        BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
    };
    const sock_fprog filter = {std::size(program), program};
    return ::prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && ::prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &filter) == 0;
}

} // namespace ChildProcess
