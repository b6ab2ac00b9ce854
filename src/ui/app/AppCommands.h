#pragma once

#include "ui/commands/Commands.h"

#include <QHash>
#include <QPointer>

#include <functional>

class MainWindow;
class SettingsWindow;
class Workspace;

/// The commands that concern the window, its workspace and the open note, from wherever they are given.
class AppCommands : public CommandTarget {
public:
    /// All live as long as the commands are taken.
    AppCommands(MainWindow &window, Workspace &workspace, std::function<void()> quit);

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;

private:
    struct Handler {
        std::function<void()> run;
        std::function<CommandState()> state = [] { return CommandState{}; };
    };

    /// One of several values: the command that sets it is marked while it holds.
    template <typename Value, typename Read, typename Write>
    void addChoice(Command command, Value value, Read read, Write write);
    /// For what only the main window shows: nothing happens to it unseen, from another window.
    Handler inFront(std::function<void()> run, std::function<bool()> isPossible) const;
    void addLibraryCommands();
    void addNoteCommands();
    void addListCommands();
    void addWindowCommands();

    MainWindow &m_window;
    Workspace &m_workspace;
    QHash<Command, Handler> m_commands;
    QPointer<SettingsWindow> m_settings; ///< made when it is shown first; goes with the window
};
