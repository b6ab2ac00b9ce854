#pragma once

class Application;

/// The program's window, watched while somebody seems to write in it. It writes into the note that is open, which is why only
/// a test build does it: that has settings, and so a workspace, of its own.
namespace LiveCheck {

/// VANTU_NEXT_LIVE says what is watched from some seconds after the start on: "type" writes a few lines, "toolbar" makes the
/// window narrower step by step, anything else changes to the other editor and back. The program ends by itself.
void startIfRequested(Application &application);

} // namespace LiveCheck
