#pragma once

#include <QByteArray>
#include <QSize>

class QWindow;

/// What Qt doesn't say to a Wayland desktop. Nothing happens where windows aren't Wayland's, or the desktop knows nothing of the kind.
namespace WaylandDesktop {

/// Whether such a desktop shows the windows.
bool isHere();
/// Whether the desktop is GNOME, which also shows the windows of X11 programs.
bool isGnome();

/// Leave to come to the front, for a program that opens a window for whoever has just clicked here. While the keyboard is in another program,
/// it only makes the desktop tell the user that the window asks for it.
QByteArray leaveToComeForward();
/// For a window of this program that is shown already, before it is activated: Qt doesn't say what the user has done, and GNOME would
/// leave the window where it is.
void askToComeForward();

/// GNOME shows a busy pointer until it hears that a program which its file manager has started is there. Of X11's programs it hears that in
/// this way only.
void endLaunch(const QByteArray &launch);

/// How small a hand may pull a window that is shown. Qt's own limit would also hold where the desktop gives the window less room.
void setLeastSize(QWindow &window, QSize size);

/// The colours of the title bar of a window that is shown: a file as Plasma has them, or empty for the desktop's own.
void setTitleBarColours(QWindow &window, const QByteArray &file);

/// GNOME lets a window open over its parent only when that has to wait for it: so it does, for as long as that takes. For a window that was
/// told to show, and isn't seen yet.
void openOverParent(QWindow &window);

} // namespace WaylandDesktop
