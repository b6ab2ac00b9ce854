#include "ui/app/Application.h"

#include "ui/app/MainWindow.h"
#include "ui/editor-next/NextEditorController.h"
#include "ui/theme/AppStyle.h"

#include <QApplication>

int Application::run()
{
    AppStyle::install(*qApp);
    EditorTheme::registerDefaults();
    NoQuestions questions;
    Workspace workspace(questions);
    workspace.openNotes().editorFactory = [](const NoteEditorSetup &setup) {
        return std::make_unique<NextEditorController>(setup);
    };
    MainWindow window(workspace);
    workspace.restore();
    if (workspace.root().isEmpty())
        workspace.openDefaultFolder();
    window.show();
    const int result = QApplication::exec();
    workspace.openNotes().saveOrPreserveAll();
    return result;
}
