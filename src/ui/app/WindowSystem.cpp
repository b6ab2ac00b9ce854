#include "ui/app/WindowSystem.h"

#include "ui/app/GnomeScreens.h"

#include <QByteArrayList>

#include <algorithm>

/// Whether X11 programs are sharp on every screen.
static bool isX11Sharp()
{
    const std::optional<GnomeScreens> all = GnomeScreens::ask();
    return all && (all->inPixels || std::all_of(all->screens.begin(), all->screens.end(), [](const auto &screen) { return screen.scale == 1; }));
}

bool WindowSystem::isX11Better()
{
    return qgetenv("XDG_CURRENT_DESKTOP").split(':').contains("GNOME") && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY")
        && !qEnvironmentVariableIsEmpty("DISPLAY") && isX11Sharp();
}
