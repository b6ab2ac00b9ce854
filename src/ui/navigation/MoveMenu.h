#pragma once

#include <QStringList>

class QMenu;
class Workspace;

/// Adds "move", with all folders that notes or folders can go to.
void addMoveMenu(QMenu &menu, Workspace &workspace, const QStringList &items);
