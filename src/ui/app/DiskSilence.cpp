#include "ui/app/DiskSilence.h"

#include "base/Presence.h"
#include "base/RescueCopy.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

DiskSilence::DiskSilence(const QStringList &files, const std::function<void()> &lastDeed, const std::function<bool()> &isHurried)
    : m_isOver(std::make_shared<std::atomic<bool>>(false))
{
    for (const QString &file : files) {
        const auto answered = std::make_shared<std::atomic<int>>(0);
        std::thread([isOver = m_isOver, answered, file] {
            for (; !*isOver; std::this_thread::sleep_for(500ms)) {
                if (isDriveAnswering(file))
                    ++*answered;
            }
        }).detach();
        // Counted, not measured: a program that somebody has paused missed no answer.
        std::thread([isOver = m_isOver, answered, lastDeed, isHurried] {
            for (int known = 0, silent = 0; !*isOver; std::this_thread::sleep_for(500ms)) {
                silent = *answered == known ? silent + 1 : 0;
                known = *answered;
                if (silent > 20 || (silent > 2 && isHurried && isHurried()))
                    giveUp(lastDeed);
            }
        }).detach();
    }
}

DiskSilence::~DiskSilence() { *m_isOver = true; }

void DiskSilence::giveUp(const std::function<void()> &lastDeed)
{
    RescueCopy::letGo();
    if (lastDeed)
        lastDeed();
    // A thread that waits for the disk outlasts the program, and with it all that is open: the window would stay, and the next
    // start would take this one for running.
    for (int descriptor = 3; descriptor < 1024; ++descriptor) {
        ::shutdown(descriptor, SHUT_RDWR);
        for (int start; (start = ::accept(descriptor, nullptr, nullptr)) >= 0;) // it may wait for this one already
            ::close(start);
    }
    std::_Exit(EXIT_FAILURE);
}
