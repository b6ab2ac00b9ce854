#pragma once

#include <QStringList>

/// X11 or Wayland. Qt chooses what the desktop is; but GNOME offers X11 programs a place, too. On its Wayland, Qt's windows open in the
/// screen's corner or beside each other, in a frame of Qt's; as X11 programs, all stand where they belong, in GNOME's own frame.
namespace WindowSystem {

/// Whether to be such a program. Not where GNOME would draw it small and enlarge it, which blurs it, nor where the user has chosen.
bool isX11Better(const QStringList &arguments);

} // namespace WindowSystem
