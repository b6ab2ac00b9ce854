#pragma once

#include <functional>

class QMenuBar;
class Workspace;

/// The menu bars of the windows. Their items give commands. What is made or opened there shows in the main window, which
/// `bringForward` brings to the front.
namespace AppMenus {

void fill(QMenuBar &bar, Workspace &workspace, const std::function<void()> &bringForward);
/// For the window of a single file.
void fillForFile(QMenuBar &bar, Workspace &workspace, const std::function<void()> &bringForward);

} // namespace AppMenus
