#pragma once

class QModelIndex;
class QTreeView;

/// Tells screen readers that a row which is on the screen was opened or closed. Qt answers when they ask, but tells nobody.
void announceOpen(const QTreeView &tree, const QModelIndex &row);
