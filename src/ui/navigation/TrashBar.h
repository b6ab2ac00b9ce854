#pragma once

#include <QWidget>

class QPushButton;
class Workspace;

/// Whether a note or another file lies in the trash.
bool canEmptyTrash(Workspace &workspace);

/// Above the notes of the trash: empties it.
class TrashBar : public QWidget {
    Q_OBJECT
public:
    explicit TrashBar(Workspace &workspace, QWidget *parent = nullptr);

private:
    void update();

    Workspace &m_workspace;
    QPushButton *m_empty;
};
