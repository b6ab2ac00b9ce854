/*
 * Decides from the environment and GNOME's screens whether to run as an X11 program.
 */
#include "ui/app/WindowSystem.h"

#include "ui/app/GnomeScreens.h"
#include "ui/commands/WaylandDesktop.h"

#include <algorithm>

/// Whether X11 programs are sharp on every screen.
static bool isX11Sharp()
{
    // No answer counts as not sharp. Without inPixels, one screen of scale 2 beside others of
    // scale 1 is enough for false.
    const std::optional<GnomeScreens> all = GnomeScreens::ask();
    return all && (all->inPixels || std::all_of(all->screens.begin(), all->screens.end(), [](const auto &screen) { return screen.scale == 1; }));
}

bool WindowSystem::isGnomeWayland()
{
    return WaylandDesktop::isGnome() && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

bool WindowSystem::isX11Better() { return isGnomeWayland() && !qEnvironmentVariableIsEmpty("DISPLAY") && isX11Sharp(); }
