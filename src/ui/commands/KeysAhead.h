#pragma once

class QWidget;

/// People type on at once, but the window system takes a moment to give another window the keyboard.
namespace KeysAhead {

/// What is typed until the window has the keyboard goes to where it will be in there.
void leadTo(QWidget *window);

} // namespace KeysAhead
