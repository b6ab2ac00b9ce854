#pragma once

class QObject;

/// On GNOME's Wayland, too, dialogs open over the window that they belong to, not in the screen's corner.
namespace DialogPlaces {

void follow(QObject &application);

} // namespace DialogPlaces
