#include "base/AskDrive.h"

#include <QThreadPool>

namespace {

template <DriveUse use> QThreadPool &threads()
{
    static auto &threads = [] () -> QThreadPool & {
        auto &threads = *new QThreadPool; // never destroyed: that would wait for a silent drive
        threads.setMaxThreadCount(500); // they wait, and don't reckon
        qAddPostRoutine([] { ::threads<use>().waitForDone(300); }); // most are done by then, before what they use goes
        return threads;
    }();
    return threads;
}

} // namespace

void waitForDrive(std::function<void()> work, DriveUse use)
{
    (use == DriveUse::Painting ? threads<DriveUse::Painting>() : threads<DriveUse::Work>()).start(std::move(work));
}
