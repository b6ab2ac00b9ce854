#pragma once

class QObject;

/// The menus of Qt's own fields. Those that come with them look first at what has been copied, and as long as the program that has it
/// hangs, the window would stand still.
namespace FieldMenus {

/// In the whole program, as long as the owner lives.
void replace(QObject *owner);

} // namespace FieldMenus
