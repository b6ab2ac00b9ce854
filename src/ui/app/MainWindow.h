#pragma once

#include "core/workspace/Workspace.h"

#include <QMainWindow>

class QStackedWidget;

/// The program's one window: places on the left, the notes beside them, the open note on the right.
class MainWindow : public QMainWindow {
    Q_OBJECT
public:
    explicit MainWindow(Workspace &workspace);

private:
    void showActiveNote();

    Workspace &m_workspace;
    QStackedWidget *m_editors;
};
