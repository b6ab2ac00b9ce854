#pragma once

/// GNOME offers X11 programs a place, too. On its Wayland, Qt's windows open in the screen's corner or beside each other; as X11 programs,
/// all stand where they belong, in GNOME's own frame.
namespace WindowSystem {

/// Whether GNOME shows the windows, of either kind.
bool isGnomeWayland();
/// Whether to be such a program. Not where GNOME would draw it small and enlarge it, which blurs it.
bool isX11Better();

} // namespace WindowSystem
