#pragma once

#include <QByteArray>

/// What desktops are told of a program's start: they let its first window come to the front, and on X11 they show a busy pointer until
/// it is there.
namespace LaunchFeedback {

/// For a start that opens no window: another process has taken over, or there is none. `launch`: what `begin` answered, or what the
/// desktop called it, as DESKTOP_STARTUP_ID said before Qt took that for itself.
void endWithoutWindow(const QByteArray &launch);

/// Another program opens a window for whoever has just clicked here. Answers what lets that come to the front; empty where nobody listens.
QByteArray begin(const QByteArray &program);
/// For what `begin` answered, when the other program has been told: it doesn't end it itself when it only brings a window forward.
void endSoon(const QByteArray &launch);

/// Brings a window to the front for a start of that name. Qt would say when this program was last used: whoever has used another one
/// since, to open a note from there, would find the window behind that.
void activate(quintptr window, const QByteArray &launch);

} // namespace LaunchFeedback
