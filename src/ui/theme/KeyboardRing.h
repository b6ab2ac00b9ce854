#pragma once

class QAbstractItemView;

/// A list whose selected row is out of sight shows by a ring that it has the keyboard.
namespace KeyboardRing {

void install(QAbstractItemView *list);

} // namespace KeyboardRing
