#pragma once

class QApplication;

/// How the ordinary widgets of the program look: its font, its palette, and a style that draws them calmly.
namespace AppStyle {

/// Call it once, before the first window. From then on everything follows the user's and the desktop's appearance.
void install(QApplication &application);

} // namespace AppStyle
