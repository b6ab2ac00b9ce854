#pragma once

#include "base/Answer.h"

/// What a drive is asked for. A note may show hundreds of files on a silent one: they hold up only what is painted, too.
enum class DriveUse { Work, Painting };

/// Does the work in a thread that may wait for a drive as long as it likes.
void waitForDrive(std::function<void()> work, DriveUse use = DriveUse::Work);

/// What the main thread has to know of a drive that may be slow or silent; see `Answer`. Every question waits by itself: a silent drive
/// holds up no question to another one, and not the end of the program.
template <typename Look, typename Then> Answer askDrive(Look look, QObject *context, Then then, DriveUse use = DriveUse::Work)
{
    return Answer([use](auto work) { waitForDrive(std::move(work), use); }, std::move(look), context, std::move(then));
}
