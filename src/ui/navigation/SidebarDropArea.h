#pragma once

#include "core/workspace/SidebarDrop.h"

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
    void drop(const QStringList &items, const SidebarDrop::Target &target);
    void mark();
    /// Folders open for who waits over them, and the rows scroll at the edges.
    void wait();
    void end();

    SidebarView &m_sidebar;
    Workspace &m_workspace;
    QStringList m_items; ///< what is dragged; there may be thousands
    bool m_areAttachments = false; ///< they stay where notes look for them, or go
    QPoint m_point;
    SidebarDrop::Target m_target;
    QTimer m_clock;
    QPersistentModelIndex m_waitingOver;
    int m_waited = 0;
};
