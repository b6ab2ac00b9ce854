#pragma once

#include "ui/commands/CommandTable.h"

#include <QMenu>

class EditorView;
class QWidgetAction;
class TextSurface;

/// All formats for the text at the selection. Those in force are marked.
class FormatMenu : public QMenu {
    Q_OBJECT
public:
    FormatMenu(const EditorView &editor, QWidget *parent);

protected:
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    QAction *add(QMenu &menu, Command command, bool isOn);
    void addCallouts(const EditorView &editor);

    TextSurface *m_surface;
    QMenu *m_callouts = nullptr;
    QWidgetAction *m_buttons = nullptr;
};
