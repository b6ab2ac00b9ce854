#pragma once

class QThreadPool;

/// Threads for work that takes long. Never Qt's own global pool: Qt paints large areas with that, and a window stands still
/// while it is full.
namespace Threads {

/// Reads notes, follows links: nobody waits for it.
QThreadPool &background();
/// What somebody waits for, a search for instance. It never stands behind a scan.
QThreadPool &prompt();

/// From now on this thread goes after all that people see move.
void goLast();

} // namespace Threads
