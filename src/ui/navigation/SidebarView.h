#pragma once

#include <QListWidget>

class Workspace;

/// The places whose notes the list can show.
class SidebarView : public QListWidget {
    Q_OBJECT
public:
    explicit SidebarView(Workspace &workspace, QWidget *parent = nullptr);

private:
    void fill();

    Workspace &m_workspace;
};
