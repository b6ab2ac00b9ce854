#pragma once

#include <QWidget>

class Workspace;

/// Above the editor: what can be done with notes.
class EditorHeader : public QWidget {
    Q_OBJECT
public:
    explicit EditorHeader(Workspace &workspace, QWidget *parent = nullptr);

protected:
    void paintEvent(QPaintEvent *event) override;
};
