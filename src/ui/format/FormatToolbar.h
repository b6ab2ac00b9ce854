#pragma once

#include "ui/commands/CommandTable.h"

#include <QPointer>
#include <QWidget>

class DocumentSession;
class EditorView;
class QToolButton;

/// Above the editor: the menu of formats, and buttons for what is inserted most.
class FormatToolbar : public QWidget {
    Q_OBJECT
public:
    explicit FormatToolbar(QWidget *parent = nullptr);

    /// The note that is being edited; none is allowed.
    void setSession(DocumentSession *session);

private:
    EditorView *editor() const;
    void update();
    void showMenu();

    QPointer<DocumentSession> m_session;
    QToolButton *m_menu;
    QList<std::pair<Command, QToolButton *>> m_commands;
};
