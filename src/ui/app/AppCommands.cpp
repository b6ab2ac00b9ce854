/*
 * Keeps a table that gives for a command what carries it out and what tells its state. The
 * constructor fills it once; after that performCommand and commandState only look things up in it,
 * and a command without an entry is answered as unknown. States are worked out at each question,
 * so an answer holds only for that moment. Handlers hold references to the window, the workspace
 * and its parts, which is why those have to outlive this object.
 */
#include "ui/app/AppCommands.h"

#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/app/ImportPanel.h"
#include "ui/app/MainWindow.h"
#include "ui/app/NoteCommands.h"
#include "ui/app/WindowInFront.h"
#include "ui/commands/HeldKeys.h"
#include "ui/navigation/NoteThumbnails.h"
#include "ui/navigation/QuickOpenPanel.h"
#include "ui/settings/SettingsWindow.h"
#include "ui/theme/EditorTheme.h"

#include <QApplication>

using namespace Qt::StringLiterals;

AppCommands::AppCommands(MainWindow &window, Workspace &workspace, std::function<void()> quit)
    : m_window(window)
    , m_workspace(workspace)
{
    m_commands[Command::quit] = {std::move(quit)};
    addLibraryCommands();
    addNoteCommands();
    addListCommands();
    addWindowCommands();
}

bool AppCommands::performCommand(Command command)
{
    const auto found = m_commands.constFind(command);
    if (found == m_commands.cend())
        return false;
    // A command that is known but not possible now does nothing and still counts as taken: true
    // says whose it is, not that it ran. Handlers rely on this check, such as those of withNote,
    // which use the active note without looking.
    if (found->state().enabled)
        found->run();
    return true;
}

std::optional<CommandState> AppCommands::commandState(Command command) const
{
    const auto found = m_commands.constFind(command);
    return found == m_commands.cend() ? std::nullopt : std::optional(found->state());
}

template <typename Value, typename Read, typename Write>
void AppCommands::addChoice(Command command, Value value, Read read, Write write)
{
    // With the sort key at Modified, read() == value holds for sortByModified and not for the
    // other two, so that one is marked. Choosing it again writes the same value once more.
    m_commands[command] = {[value, write] { write(value); }, [value, read] { return CommandState{true, read() == value}; }};
}

AppCommands::Handler AppCommands::inFront(std::function<void()> run, std::function<bool()> isPossible) const
{
    return {std::move(run), [this, isPossible = std::move(isPossible)] {
        // No active window at all, as when another program is in front, counts like the main
        // window. With the settings in front the command is disabled, and isPossible isn't even
        // asked.
        const QWidget *front = QApplication::activeWindow();
        return CommandState{(!front || front == &m_window) && isPossible()};
    }};
}

/// Those that make or open something bring the window with them.
void AppCommands::addLibraryCommands()
{
    const auto add = [this](Command command, std::function<void()> run) {
        m_commands[command] = {[this, run = std::move(run)] {
            m_window.bringForward();
            run();
        }};
    };
    add(Command::newNote, [this] { m_workspace.newNote(); });
    add(Command::newFolder, [this] {
        m_window.setColumns(ColumnLayout::Columns::All); // it gets its name there
        m_workspace.naming().newFolder();
    });
    add(Command::openFolder, [this] { m_workspace.chooseFolder(false); });
    const auto hasFolder = [this] { return !m_workspace.root().isEmpty(); };
    m_commands[Command::importItems] = inFront([this] {
        const QStringList items = ImportPanel::choose(&m_window);
        if (!items.isEmpty())
            m_workspace.imports().importItems(items, m_workspace.imports().folder());
    }, hasFolder);
    m_commands[Command::importAppleNotes] = inFront([this] { m_workspace.imports().importAppleNotes(); }, hasFolder);

    add(Command::searchNotes, [this] {
        m_window.showList();
        m_workspace.list().showSearch();
    });

    add(Command::quickOpen, [this] { QuickOpenPanel::toggle(m_workspace, &m_window); });
    // Has to follow add, which writes the whole entry and would put the default state back.
    m_commands[Command::quickOpen].state = [this] { return CommandState{!m_workspace.root().isEmpty()}; };

    m_commands[Command::showSettings] = {[this] {
        if (!m_settings)
            m_settings = new SettingsWindow(m_workspace, &m_window);
        bringToFront(*m_settings);
        // Qt sets this attribute when focus moves by keys, and styles show the focus by it. It is
        // set both ways here, so a click that brings the window up again takes it away.
        m_settings->setAttribute(Qt::WA_KeyboardFocusChange, HeldKeys::wereLast()); // they see where it is
    }};

    UndoManager &undoManager = m_workspace.undoManager();
    const auto addNamed = [this](Command command, QStringView title, Handler handler, std::function<QString()> name) {
        m_commands[command] = {std::move(handler.run), [state = std::move(handler.state), title, name = std::move(name)] {
            CommandState now = state();
            // An undo name X gives "Xを取り消す". Without a name, or with nothing to undo, the title
            // stays as state left it.
            if (now.enabled && !name().isEmpty())
                now.title = interfaceText(title).arg(name());
            return now;
        }};
    };
    addNamed(Command::undo, u"%1を取り消す", inFront([&] { undoManager.undo(); }, [&] { return undoManager.canUndo(); }),
             [&] { return undoManager.undoActionName(); });
    addNamed(Command::redo, u"%1をやり直す", inFront([&] { undoManager.redo(); }, [&] { return undoManager.canRedo(); }),
             [&] { return undoManager.redoActionName(); });
}

void AppCommands::addNoteCommands()
{
    OpenNotes &notes = m_workspace.openNotes();
    const auto isShown = [&notes, &list = m_workspace.list()] { return notes.active() && !list.isAboutFiles(); };
    // The active note is looked up when the command runs, not when the table is filled, so it may
    // be another each time. isShown guards the dereference: performCommand asks it first.
    const auto withNote = [&, isShown](std::function<void(DocumentSession &)> run) {
        return inFront([&notes, run = std::move(run)] { run(*notes.active()); }, isShown);
    };
    // notes is a reference itself, so [&] binds to the object in the workspace and holds after
    // this function has returned. There is no window condition: all open notes are saved,
    // whichever window is in front.
    m_commands[Command::save] = {[&] {
        notes.saveAll();
        m_window.askAboutConflict();
    }};
    m_commands[Command::togglePin] = withNote([this](DocumentSession &note) { m_workspace.togglePin(note.file()); });
    // The window leaves the note before the file is moved, here and for the trash. note is read
    // again after that, so leaveNote has to keep the session alive.
    m_commands[Command::archive] = withNote([this](DocumentSession &note) {
        m_window.leaveNote();
        m_workspace.files().archive({note.file()});
    });
    m_commands[Command::moveToTrash] = withNote([this](DocumentSession &note) {
        m_window.leaveNote();
        m_workspace.files().trash(note.file());
    });
    const auto &ofNotes = NoteCommands::all();
    // These entries come later than the ones above and would replace one of the same command.
    for (auto command = ofNotes.begin(); command != ofNotes.end(); ++command)
        m_commands[command.key()] = withNote(command.value());
    m_commands[Command::goBack] = inFront([&] { notes.goBack(); }, [&] { return notes.canGoBack(); });
    m_commands[Command::goForward] = inFront([&] { notes.goForward(); }, [&] { return notes.canGoForward(); });
}

void AppCommands::addListCommands()
{
    NoteList &list = m_workspace.list();
    const auto key = [&list] { return list.order().key; };
    const auto setKey = [&list](SortKey key) { list.setSortKey(key); };
    addChoice(Command::sortByTitle, SortKey::Title, key, setKey);
    addChoice(Command::sortByModified, SortKey::Modified, key, setKey);
    addChoice(Command::sortByCreated, SortKey::Created, key, setKey);

    const auto isAscending = [&list] { return list.order().ascending; };
    const auto setAscending = [&list](bool ascending) { list.setSortAscending(ascending); };
    addChoice(Command::sortAscending, true, isAscending, setAscending);
    addChoice(Command::sortDescending, false, isAscending, setAscending);

    m_commands[Command::toggleSubfolders] = {[&list] { list.setIncludesSubfolders(!list.includesSubfolders()); },
                                         [&list] { return CommandState{true, list.includesSubfolders()}; }};
    // Dates make no groups in a list sorted by title, so the command is disabled then, while its
    // mark still tells the setting.
    m_commands[Command::toggleDateGroups] = {[&list] { list.setGroupsByDate(!list.groupsByDate()); },
                                         [&list] { return CommandState{list.order().key != SortKey::Title, list.groupsByDate()}; }};
    m_commands[Command::toggleAttachments] = {[] { NoteThumbnails::setShown(!NoteThumbnails::areShown()); },
                                          [] { return CommandState{true, NoteThumbnails::areShown()}; }};
    const auto addSwitch = [this](Command command, const Setting<bool> &setting) {
        m_commands[command] = {[&setting] { setting.set(!setting.value()); }, [&setting] { return CommandState{true, setting.value()}; }};
    };
    addSwitch(Command::toggleNextEditor, AppSettings::usesNextEditor);
    addSwitch(Command::toggleMissingImageLabel, AppSettings::labelsMissingImages);
}

void AppCommands::addWindowCommands()
{
    m_commands[Command::closeWindow] = {[] {
        if (QWidget *window = QApplication::activeWindow())
            window->close();
    }};

    using Columns = ColumnLayout::Columns;
    const auto columns = [this] { return m_window.columns(); };
    const auto setColumns = [this](Columns columns) { m_window.setColumns(columns); };
    addChoice(Command::showEditorOnly, Columns::EditorOnly, columns, setColumns);
    addChoice(Command::showListAndEditor, Columns::ListAndEditor, columns, setColumns);
    addChoice(Command::showAllColumns, Columns::All, columns, setColumns);
    m_commands[Command::toggleSidebar] = {[columns, setColumns] {
        // From all columns it goes to list and editor, from either of the others to all. So
        // somebody who had the editor alone gets everything, and a second time leaves the list
        // there.
        setColumns(columns() == Columns::All ? Columns::ListAndEditor : Columns::All);
    }};

    m_commands[Command::toggleOutline] = {[this] { m_window.setInspectorShown(!m_window.hasInspector()); }};

    using Symbols = EditorTheme::MarkdownSymbols;
    const auto setSymbols = [](Symbols symbols) {
        AppSettings::markdownSymbols.set(symbols);
    };
    // Written to the setting but read back from the theme: the mark moves when
    // currentMarkdownSymbols answers the new value.
    addChoice(Command::hideMarkdownSymbols, Symbols::Hidden, &EditorTheme::currentMarkdownSymbols, setSymbols);
    addChoice(Command::showMarkdownSymbolsAtCaret, Symbols::Editing, &EditorTheme::currentMarkdownSymbols, setSymbols);
    addChoice(Command::showMarkdownSymbols, Symbols::Always, &EditorTheme::currentMarkdownSymbols, setSymbols);
}
