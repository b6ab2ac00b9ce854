#pragma once

#include <QListWidget>

class Workspace;

/// The notes of the chosen place.
class NoteListColumn : public QListWidget {
    Q_OBJECT
public:
    explicit NoteListColumn(Workspace &workspace, QWidget *parent = nullptr);

private:
    void fill();

    Workspace &m_workspace;
};
