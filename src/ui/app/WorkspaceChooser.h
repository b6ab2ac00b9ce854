#pragma once

#include <QWidget>

class QPushButton;
class ThemedLabel;
class Workspace;

/// Over a window without a folder: where shall the notes live? It stays until there is one.
class WorkspaceChooser : public QWidget {
    Q_OBJECT
public:
    /// Stands over `covered`, as its sibling, and leaves the menus free.
    WorkspaceChooser(Workspace &workspace, QWidget &covered);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QRect card() const;

    QWidget &m_covered;
    QPushButton *m_default;
};
