/*
 * Decides for X11 if the user has chosen nothing, both servers are there, and GNOME shows X11
 * programs sharply.
 */
#include "ui/desktop/WindowSystem.h"

#include "ui/desktop/GnomeScreens.h"
#include "ui/desktop/WaylandDesktop.h"

#include <algorithm>

/// Whether X11 programs are sharp on every screen.
static bool isX11Sharp()
{
    const std::optional<GnomeScreens> all = GnomeScreens::ask();
    // No answer counts as not sharp. Scales of 1 and 2 pass only if GNOME counts in pixels.
    return all && (all->inPixels || std::all_of(all->screens.begin(), all->screens.end(), [](const auto &screen) { return screen.scale == 1; }));
}

bool WindowSystem::isX11Better(const QStringList &arguments)
{
    const bool isChosen = !qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") || arguments.contains(QStringLiteral("-platform"));
    const bool isBoth = !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") && !qEnvironmentVariableIsEmpty("DISPLAY");
    // GNOME is asked last, only when the environment leaves the choice open.
    return !isChosen && isBoth && WaylandDesktop::isGnome() && isX11Sharp();
}
