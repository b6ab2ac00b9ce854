#pragma once

class QMenu;
class Workspace;
struct SidebarRow;

/// What the sidebar offers for a row; for some rows nothing.
void fillSidebarMenu(QMenu &menu, Workspace &workspace, const SidebarRow &row);
