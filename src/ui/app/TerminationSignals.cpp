#include "ui/app/TerminationSignals.h"

#include "core/session/Standstill.h"
#include "ui/app/DiskSilence.h"

#include <QSocketNotifier>

#include <csignal>
#include <fcntl.h>
#include <unistd.h>

namespace {

int ends[2] = {-1, -1};

void note(int)
{
    // All that a signal handler may do. A full pipe already holds the news.
    [[maybe_unused]] const ssize_t written = write(ends[1], "", 1);
    alarm(10);
}

/// The event loop hasn't heard of it for so long. A note's disk may be silent, or the machine just busy.
void endIfSafe(int)
{
    if (Standstill::isSafe())
        DiskSilence::giveUp();
    alarm(1);
}

} // namespace

TerminationSignals::TerminationSignals(QObject *parent) : QObject(parent)
{
    if (pipe2(ends, O_CLOEXEC | O_NONBLOCK) != 0) {
        qWarning("The program won't save when it is told to end");
        return;
    }
    auto *notifier = new QSocketNotifier(ends[0], QSocketNotifier::Read, this);
    connect(notifier, &QSocketNotifier::activated, this, [this] {
        alarm(0);
        char byte;
        while (read(ends[0], &byte, 1) > 0) { }
        emit received();
    });
    struct sigaction action = {};
    action.sa_handler = note;
    action.sa_flags = SA_RESTART;
    for (int signal : {SIGTERM, SIGINT, SIGHUP})
        sigaction(signal, &action, nullptr);
    action.sa_handler = endIfSafe;
    sigaction(SIGALRM, &action, nullptr);
}
