#pragma once

class QMenuBar;
class Workspace;

/// The menu bar of the window. Its items give commands.
namespace AppMenus {

void fill(QMenuBar &bar, Workspace &workspace);
/// For the window of a single file.
void fillForFile(QMenuBar &bar);

} // namespace AppMenus
