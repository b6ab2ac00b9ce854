#include "ui/app/ProcessEnd.h"

#include <QCoreApplication>

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <thread>
#include <utility>

#include <dlfcn.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

std::function<void()> lastWork; ///< the main thread's
/// In which it is done: a child that couldn't start its program ends in the same way.
std::atomic<pid_t> process = 0;

[[noreturn]] void endNow(int status)
{
    for (;;)
        syscall(SYS_exit_group, status);
}

void meet(int status)
{
    if (process != getpid())
        return;
    if (gettid() != getpid()) { // under Wayland, the thread that listens to the display is often the first to know
        QMetaObject::invokeMethod(qApp, [status] { _exit(status); }, Qt::QueuedConnection);
        std::this_thread::sleep_for(30s); // unless the main thread hangs, it ends the process long before
    } else if (lastWork) {
        std::exchange(lastWork, {})();
    }
    endNow(status);
}

} // namespace

void ProcessEnd::meetWith(std::function<void()> work)
{
    process = work ? getpid() : 0;
    lastWork = std::move(work);
}

// They take the place of the system library's, for every library and plugin in the process.
extern "C" {

void exit(int status) noexcept
{
    meet(status);
    reinterpret_cast<void (*)(int)>(dlsym(RTLD_NEXT, "exit"))(status);
    endNow(status);
}

void _exit(int status)
{
    meet(status);
    endNow(status);
}

} // extern "C"
