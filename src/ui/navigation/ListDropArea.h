#pragma once

#include "ui/navigation/DroppedItems.h"

#include <QWidget>

/// Takes files from other programs that are dropped on the list, as the row of its place in the sidebar does.
class ListDropArea : public QWidget {
    Q_OBJECT
public:
    /// Both live longer.
    ListDropArea(QWidget &column, Workspace &workspace);

protected:
    bool eventFilter(QObject *column, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    void dragOver(QDropEvent &event);

    QWidget &m_column;
    Workspace &m_workspace;
    DroppedItems m_dropped;
    SidebarDrop::Target m_target;
};
