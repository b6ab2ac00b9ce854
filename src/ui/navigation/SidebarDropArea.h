#pragma once

#include "ui/navigation/DroppedItems.h"

#include <QPersistentModelIndex>
#include <QTimer>
#include <QWidget>

class QDropEvent;
class SidebarView;
class Workspace;

/// Takes notes and folders that are dropped on the sidebar, and marks where they would go.
class SidebarDropArea : public QWidget {
    Q_OBJECT
public:
    /// Both live longer.
    SidebarDropArea(SidebarView &sidebar, Workspace &workspace);

protected:
    bool eventFilter(QObject *viewport, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    SidebarDrop::Place placeAt(const QPoint &point) const;
    void dragOver(QDropEvent &event);
    void mark();
    /// Folders open for who waits over them, and the rows scroll at the edges.
    void wait();
    void end();

    SidebarView &m_sidebar;
    Workspace &m_workspace;
    DroppedItems m_dropped;
    QPoint m_point;
    SidebarDrop::Target m_target;
    QTimer m_clock;
    QPersistentModelIndex m_waitingOver;
    int m_waited = 0;
};
