#include "ui/app/Application.h"

#include "base/FileWriter.h"
#include "ui/app/MainWindow.h"
#include "ui/editor-next/NextEditorController.h"
#include "ui/theme/AppStyle.h"

#include <QApplication>
#include <QTimer>

namespace {

/// Until sessions save by themselves: writes the note a second after the last letter, and when it is closed.
class SavedEditor : public NextEditorController {
public:
    SavedEditor(const NoteEditorSetup &setup, const QString &file) : NextEditorController(watched(setup, this)), m_file(file)
    {
        m_timer.setSingleShot(true);
        m_timer.setInterval(1000);
        connect(&m_timer, &QTimer::timeout, this, &SavedEditor::save);
    }
    ~SavedEditor() override
    {
        if (m_timer.isActive())
            save();
    }

private:
    static NoteEditorSetup watched(NoteEditorSetup setup, SavedEditor *editor)
    {
        setup.events.textChanged = [editor] { editor->m_timer.start(); };
        return setup;
    }
    void save()
    {
        m_timer.stop();
        if (const auto result = FileWriter::write(m_file, committedMarkdownText().toUtf8()); !result)
            qWarning("%s was not saved", qPrintable(m_file));
    }

    const QString m_file;
    QTimer m_timer;
};

} // namespace

int Application::run()
{
    AppStyle::install(*qApp);
    EditorTheme::registerDefaults();
    NoQuestions questions;
    Workspace workspace(questions);
    workspace.openNotes().editorFactory = [](const NoteEditorSetup &setup) {
        return std::make_unique<SavedEditor>(setup, setup.folder + QLatin1Char('/') + setup.titlePlaceholder + QLatin1String(".md"));
    };
    MainWindow window(workspace);
    workspace.restore();
    if (workspace.root().isEmpty())
        workspace.openDefaultFolder();
    window.show();
    return QApplication::exec();
}
