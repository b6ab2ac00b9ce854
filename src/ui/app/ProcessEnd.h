#pragma once

#include <functional>

/// The last moment of a process that others end.
///
/// When the display goes, the window system's library ends the process in the middle of any call, without asking anybody. Exit
/// handlers come too late for this: by then much that a text needs is gone, and under Wayland they never run.
namespace ProcessEnd {

/// Calls `work` in place of whatever else would happen when anything here ends the process; then the process is gone. An empty one
/// leaves things as they are.
void meetWith(std::function<void()> work);

} // namespace ProcessEnd
