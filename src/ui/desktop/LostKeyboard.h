#pragma once

class QGuiApplication;

/// On GNOME, a window that opens while somebody types may not get the keyboard, though it says that it has it. When that window closes, Qt
/// believes that no other has it either: letters come as they are on the keys, and no shortcut works, until somebody clicks.
namespace LostKeyboard {

/// Sees to it that Qt knows. Only where windows are X11's.
void follow(QGuiApplication &application);

} // namespace LostKeyboard
