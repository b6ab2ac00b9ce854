#include "base/AskDrive.h"

#include <QThreadPool>

namespace {

QThreadPool &threads()
{
    static auto &threads = *new QThreadPool; // never destroyed: that would wait for a silent drive
    return threads;
}

} // namespace

void waitForDrive(std::function<void()> work)
{
    [[maybe_unused]] static const bool isReady = [] {
        threads().setMaxThreadCount(500); // they wait, and don't reckon
        qAddPostRoutine([] { threads().waitForDone(300); }); // most are done by then, before what they use goes
        return true;
    }();
    threads().start(std::move(work));
}
