#pragma once

#include "ui/commands/CommandTable.h"

#include <QMenu>

class EditorView;
class TextSurface;

/// All formats for the text at the selection. Those in force are marked.
class FormatMenu : public QMenu {
    Q_OBJECT
public:
    FormatMenu(const EditorView &editor, QWidget *parent);

private:
    QAction *add(QMenu &menu, Command command, bool isOn);
    void addCallouts(const EditorView &editor);

    TextSurface *m_surface;
};
