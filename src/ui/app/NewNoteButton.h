#pragma once

#include "ui/theme/HeaderButton.h"

class Workspace;

/// Makes a note; its arrow offers the templates. Among the templates it makes a template.
class NewNoteButton : public HeaderButton {
    Q_OBJECT
public:
    explicit NewNoteButton(Workspace &workspace, QWidget *parent = nullptr);

protected:
    bool event(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    /// Opens the menu; empty without one.
    QRect arrow() const;
    void update();
    bool isInTemplates() const;

    Workspace &m_workspace;
    QMenu *m_templates;
};
