#pragma once

class QMenuBar;
class Workspace;

/// The menu bar of the window. Its items give commands.
namespace AppMenus {

void fill(QMenuBar &bar, Workspace &workspace);

} // namespace AppMenus
