#pragma once

class Application;

/// The program's window, watched while somebody seems to write in it. It writes into the note that is open, which is why only
/// a test build does it: that has settings, and so a workspace, of its own.
namespace LiveCheck {

/// VANTU_NEXT_LIVE=type: writes a few lines some seconds after the start, tells what the window shows each time, and ends.
void startIfRequested(Application &application);

} // namespace LiveCheck
