#pragma once

#include "base/Answer.h"

/// Does the work in a thread that may wait for a drive as long as it likes.
///
/// `shown`: a path that is asked about to show it. A note may name hundreds of files: those on one disk share a few threads, so that
/// they hold up only one another when it is silent.
void waitForDrive(std::function<void()> work, const QString &shown = {});

/// What the main thread has to know of a drive that may be slow or silent; see `Answer`. A silent drive holds up no question to
/// another one, nothing that people do, and not the end of the program.
template <typename Look, typename Then> Answer askDrive(Look look, QObject *context, Then then, const QString &shown = {})
{
    return Answer([&shown](auto work) { waitForDrive(std::move(work), shown); }, std::move(look), context, std::move(then));
}
