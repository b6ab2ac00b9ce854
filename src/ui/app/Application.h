#pragma once

#include "core/workspace/RescuedTexts.h"
#include "core/workspace/Workspace.h"
#include "ui/app/AppCommands.h"
#include "ui/app/ExternalFiles.h"
#include "ui/app/KeyboardHome.h"
#include "ui/app/MainWindow.h"
#include "ui/app/WindowQuestions.h"

class SingleInstance;

/// The running program: one workspace, one window, and the one way to end it.
class Application : public QObject {
    Q_OBJECT
public:
    explicit Application(SingleInstance &instance);
    ~Application() override;

    /// Until the user quits; answers the exit status.
    int run(const QStringList &arguments);
    /// Saves everything, and ends the program unless the user would lose a text and wants to stay.
    void quit();

    Workspace &workspace() { return m_workspace; }
    MainWindow &window() { return m_window; }

private:
    /// The notes are read in the background while the window is built.
    Workspace &restoredWorkspace();
    void fillFileRequests();
    /// Once its drive answers. What isn't among the notes gets a window of its own; for all else the main one comes forward.
    void openFiles(QStringList files);
    void openFile(const QString &file, const QString &heading, const std::function<void()> &then = {});
    /// First of all what needs no answer from the notes' disk: every unsaved text goes to a safe place. Answers whether all are there.
    bool keepSafe();
    void keepLastWords();
    /// Answers the notes whose text is nowhere but here.
    QStringList saveEverything(bool isSafe);
    /// The same when nobody can answer: what can't be saved goes where there is room. Answers the exit status.
    int saveWithoutAsking();
    /// Keeps every unsaved text safe, and saves what can be.
    void rescueAll();
    /// Where silence may hold up the end of the program.
    QStringList disks() const;
    void end(int status = 0);
    /// Whether it ends for another start of the program.
    bool makeRoom();
    /// Once nobody is typing.
    void askToStartAgain();

    const SingleInstance &m_instance;
    WindowQuestions m_questions;
    RescuedTexts m_rescued{m_questions};
    Workspace m_workspace{m_questions};
    MainWindow m_window;
    KeyboardHome m_keyboard;
    ExternalFiles m_files;
    AppCommands m_commands;
};
