#include "ui/app/MainWindow.h"

#include "core/notes/DocumentSession.h"
#include "ui/editor/EditorView.h"
#include "ui/navigation/NoteListColumn.h"
#include "ui/navigation/SidebarView.h"

#include <QAbstractScrollArea>
#include <QSplitter>
#include <QStackedWidget>

using namespace Qt::StringLiterals;

MainWindow::MainWindow(Workspace &workspace) : m_workspace(workspace), m_editors(new QStackedWidget)
{
    auto *columns = new QSplitter;
    columns->setChildrenCollapsible(false);
    columns->addWidget(new SidebarView(workspace));
    columns->addWidget(new NoteListColumn(workspace));
    columns->addWidget(m_editors);
    columns->setSizes({216, 288, 776});
    columns->setStretchFactor(2, 1);
    setCentralWidget(columns);
    setMinimumSize(832, 480);
    resize(1280, 800);
    connect(&workspace.openNotes(), &OpenNotes::activeChanged, this, &MainWindow::showActiveNote);
    showActiveNote();
}

void MainWindow::showActiveNote()
{
    const QString title = m_workspace.openNotes().activeTitle();
    setWindowTitle(title.isEmpty() ? u"Vantu"_s : title);
    if (DocumentSession *session = m_workspace.openNotes().active()) {
        QWidget *editor = dynamic_cast<EditorView &>(session->editor()).editorScrollView();
        m_editors->addWidget(editor);
        m_editors->setCurrentWidget(editor);
    }
}
