#pragma once

#include <QWidget>

class Workspace;

/// The sidebar with the button for a new folder above it.
class SidebarColumn : public QWidget {
    Q_OBJECT
public:
    explicit SidebarColumn(Workspace &workspace, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
};
