#pragma once

#include "base/Answer.h"

/// Does the work in a thread that may wait for a drive as long as it likes.
void waitForDrive(std::function<void()> work);

/// What the main thread has to know of a drive that may be slow or silent; see `Answer`. Every question waits by itself: a silent drive
/// holds up no question to another one, and not the end of the program.
template <typename Look, typename Then> Answer askDrive(Look look, QObject *context, Then then)
{
    return Answer([](auto work) { waitForDrive(std::move(work)); }, std::move(look), context, std::move(then));
}
