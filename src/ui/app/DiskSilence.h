#pragma once

#include <QStringList>

#include <atomic>
#include <functional>
#include <memory>

/// While it lives, ten seconds without an answer from the disk of any of these files, or with nothing but errors, end the program,
/// after a last deed of another thread; one second is enough when it `isHurried`. For when the program can do nothing else until then
/// and all texts are safe: nobody knows when such a disk answers, and whoever logs out has the program killed.
class DiskSilence {
public:
    explicit DiskSilence(const QStringList &files, const std::function<void()> &lastDeed = {}, const std::function<bool()> &isHurried = {});
    ~DiskSilence();
    Q_DISABLE_COPY_MOVE(DiskSilence)

    /// Ends the program now, whatever still waits for a disk. For signal handlers, too.
    [[noreturn]] static void giveUp(const std::function<void()> &lastDeed = {});

private:
    const std::shared_ptr<std::atomic<bool>> m_isOver;
};
