/*
 * Lays commands out in the menu bar of the main window or of a file window. What changes while the
 * program runs, such as templates, recent folders and titles that name the next effect, is brought
 * up to date when a menu is about to show. The title of the main format menu follows signals
 * instead, since it stands in the bar before anything is opened. The workspace and the settings
 * are held by reference and have to outlive the menus.
 */
#include "ui/app/AppMenus.h"

#include "base/AppIdentity.h"
#include "base/AppSettings.h"
#include "base/FileNames.h"
#include "base/InterfaceText.h"
#include "core/interchange/AppleNotesImporter.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "ui/app/LicenseWindow.h"
#include "ui/app/NoteShareMenu.h"
#include "ui/commands/Commands.h"
#include "ui/desktop/OtherPrograms.h"
#include "ui/navigation/TemplateMenu.h"

#include <QAbstractScrollArea>
#include <QFileInfo>
#include <QMenuBar>

using namespace Qt::StringLiterals;
using enum Command;

namespace {

/// Commands; between groups nothing stands for a line.
void add(QMenu *menu, std::initializer_list<std::optional<Command>> commands)
{
    for (const std::optional<Command> command : commands) {
        if (command)
            Commands::addAction(menu, *command);
        else
            menu->addSeparator();
    }
}

/// An item whose title says what it will do.
void addRetitled(QMenu *menu, Command command, std::function<QString()> title)
{
    QAction *action = Commands::addAction(menu, command);
    // The text is asked for at each opening; until the first one the action keeps the title it was
    // added with.
    QObject::connect(menu, &QMenu::aboutToShow, action, [action, title = std::move(title)] { action->setText(title()); });
}

void fillRecentFolders(QMenu *menu, Workspace &workspace, const std::function<void()> &bringForward)
{
    menu->clear();
    for (const QString &folder : workspace.recentFolders()) {
        // A single & would mark a letter for the keyboard: "A&B" is passed as "A&&B" and shown as
        // "A&B". The handler copies folder and bringForward, as it runs after this function is
        // done.
        menu->addAction(FileNames::display(folder).replace(u'&', u"&&"_s), &workspace,
                        [&workspace, folder, bringForward] {
                            bringForward();
                            workspace.openChosenFolder(folder, false);
                        });
    }
    menu->addSeparator();
    menu->addAction(interfaceText(u"メニューを消去"), &workspace, &Workspace::clearRecentFolders);
}

void fillFileMenu(QMenu *menu, Workspace &workspace, const std::function<void()> &bringForward)
{
    add(menu, {newNote});
    QMenu *templates = menu->addMenu(interfaceText(u"テンプレートから新規メモ"));
    QObject::connect(templates, &QMenu::aboutToShow, templates, [templates, &workspace] {
        templates->clear();
        TemplateMenu::fill(*templates, workspace);
    });
    // The signal of the whole menu covers whatever entries TemplateMenu puts in, so none of them
    // has to bring the window forward itself.
    QObject::connect(templates, &QMenu::triggered, templates, bringForward);
    add(menu, {newFolder, {}, quickOpen, openFolder});
    QMenu *folders = menu->addMenu(interfaceText(u"最近使ったフォルダ"));
    QObject::connect(folders, &QMenu::aboutToShow, folders, [folders, &workspace, bringForward] {
        fillRecentFolders(folders, workspace, bringForward);
    });
    // Set as the parent opens: a disabled submenu can't be opened, so its own aboutToShow would
    // never come to enable it again.
    QObject::connect(menu, &QMenu::aboutToShow, menu, [templates, folders, &workspace] {
        templates->setEnabled(!workspace.root().isEmpty());
        folders->setEnabled(!workspace.recentFolders().isEmpty());
    });
    add(menu, {{}, closeWindow, save, {}});
    addRetitled(menu, togglePin, [&workspace] {
        const DocumentSession *note = workspace.openNotes().active();
        // note may be null. An enabled togglePin has to mean that there is an active note, and it
        // is checked first so that note->file() is only reached then.
        return interfaceText(Commands::state(togglePin).enabled && workspace.isPinned(note->file()) ? u"ピンを外す" : u"ピン留め");
    });
    add(menu, {archive, moveToTrash, {}, importItems});
    if (QFileInfo::exists(AppleNotesImporter::scriptRunner))
        add(menu, {importAppleNotes});
    menu->addSeparator();
    addExports(*menu);
    add(menu, {{}, showSettings, quit});
}

void fillEditMenu(QMenu *menu)
{
    add(menu, {undo, redo, {}, cut, copy, paste, pasteAsPlainText, selectAll, {}});
    add(menu->addMenu(interfaceText(u"検索")), {find, findNext, findPrevious, findAndReplace, {}, searchNotes});
}

void addInspector(QMenu *menu, const Setting<bool> &isShown)
{
    // The two kinds of windows pass different settings for the same command, and the title follows
    // the one given here.
    addRetitled(menu, toggleOutline, [&isShown] { return interfaceText(isShown.value() ? u"右サイドバーを隠す" : u"右サイドバーを表示"); });
}

void addMarkdownSymbols(QMenu *menu)
{
    add(menu->addMenu(interfaceText(u"Markdownの記号")), {hideMarkdownSymbols, showMarkdownSymbolsAtCaret, showMarkdownSymbols});
}

void fillViewMenu(QMenu *menu)
{
    add(menu, {toggleSidebar});
    addInspector(menu, AppSettings::showsInspector);
    menu->addSeparator();
    add(menu->addMenu(interfaceText(u"並べ替え")), {sortByTitle, sortByModified, sortByCreated});
    add(menu->addMenu(interfaceText(u"順序")), {sortAscending, sortDescending});
    add(menu, {toggleSubfolders, toggleDateGroups, toggleAttachments, {}});
    addMarkdownSymbols(menu);
    if (AppIdentity::isTestBuild())
        add(menu, {toggleNextEditor, toggleMissingImageLabel});
    add(menu, {{}, showEditorOnly, showListAndEditor, showAllColumns, {}, goBack, goForward});
}

/// For whoever writes in a cell.
void fillTableMenu(QMenu &table, QMenu &format)
{
    add(&table, {mdTableAddRowAbove, mdTableAddRowBelow, mdTableDeleteRow, {},
                 mdTableAddColumnLeft, mdTableAddColumnRight, mdTableDeleteColumn, {},
                 mdTableAlignLeft, mdTableAlignCenter, mdTableAlignRight});
    // Some keys of folding are the table's meanwhile.
    const auto showFoldingKeys = [&format](bool shows) {
        // The actions are looked up by object name at each call, not beforehand: fillFormatMenu
        // adds the folding commands only after the table menu. With false they have no keys, with
        // true those of the command table.
        for (const Command command : {toggleFoldAtCaret, unfoldAll})
            format.findChild<QAction *>(CommandTable::name(command))->setShortcuts(shows ? CommandTable::keys(command) : QList<QKeySequence>());
    };
    QObject::connect(&format, &QMenu::aboutToShow, &table, [&table, showFoldingKeys] {
        // One command answers for the whole table menu. The order matters: the keys go by
        // isEnabled, which is set here.
        table.setEnabled(Commands::state(mdTableAddRowBelow).enabled);
        showFoldingKeys(!table.isEnabled());
    });
    // However the menu is left, the folding commands get their keys back as it closes.
    QObject::connect(&format, &QMenu::aboutToHide, &table, [showFoldingKeys] { showFoldingKeys(true); });
}

void fillFormatMenu(QMenu *menu)
{
    add(menu, {mdHeading1, mdHeading2, mdHeading3, mdHeading4,
               mdBodyText, {},
               mdBold, mdItalic, mdStrikethrough, mdHighlight,
               mdInlineCode, mdLink, mdWikiLink, {},
               mdBulletList, mdNumberedList, mdTaskList,
               mdToggleTaskCheck, {},
               mdMoveLineUp, mdMoveLineDown, mdQuote});
    QMenu *callouts = menu->addMenu(interfaceText(u"コールアウト"));
    add(callouts, {mdCalloutNote, mdCalloutTip, mdCalloutImportant, mdCalloutWarning, mdCalloutCaution});
    // One of the five answers for the whole submenu.
    QObject::connect(menu, &QMenu::aboutToShow, callouts, [callouts] { callouts->setEnabled(Commands::state(mdCalloutNote).enabled); });
    add(menu, {mdCodeBlock, mdHorizontalRule, mdInsertTable});
    fillTableMenu(*menu->addMenu(interfaceText(u"表")), *menu);
    add(menu, {mdInsertFootnote, mdAttachFile, {},
               toggleFoldAtCaret, foldAll, unfoldAll});
}

void fillHelpMenu(QMenu *menu)
{
    if (const auto form = AppIdentity::feedbackURL()) {
        menu->addAction(interfaceText(u"フィードバックを送る…"), menu, [form] { OtherPrograms::open(*form); });
        menu->addSeparator();
    }
    // A menu is a window of its own, so window() gives the menu itself, and its parent is the bar
    // that made it.
    menu->addAction(interfaceText(u"ライセンス情報…"), menu, [menu] { LicenseWindow::open(menu->window()->parentWidget()); });
}

} // namespace

void AppMenus::fill(QMenuBar &bar, Workspace &workspace, const std::function<void()> &bringForward)
{
    fillFileMenu(bar.addMenu(interfaceText(u"ファイル")), workspace, bringForward);
    fillEditMenu(bar.addMenu(interfaceText(u"編集")));
    fillViewMenu(bar.addMenu(interfaceText(u"表示")));

    QMenu *format = bar.addMenu(interfaceText(u"書式"));
    fillFormatMenu(format);
    // The same condition as for the commands on a note in AppCommands: a note is active and the
    // list isn't about files. Either can change alone, hence the two signals.
    const auto enable = [format, &workspace] {
        format->menuAction()->setEnabled(workspace.openNotes().active() && !workspace.list().isAboutFiles());
    };
    QObject::connect(&workspace.openNotes(), &OpenNotes::activeChanged, format, enable);
    QObject::connect(&workspace.list(), &NoteList::placeChanged, format, enable);
    // The signals only tell of changes, so the first state has to be set by hand.
    enable();
    fillHelpMenu(bar.addMenu(interfaceText(u"ヘルプ")));
}

// Here the format menu isn't tied to the active note of the workspace, and the view menu has just
// the inspector and the Markdown symbols: no sorting, no columns.
void AppMenus::fillForFile(QMenuBar &bar, Workspace &workspace, const std::function<void()> &bringForward)
{
    fillFileMenu(bar.addMenu(interfaceText(u"ファイル")), workspace, bringForward);
    fillEditMenu(bar.addMenu(interfaceText(u"編集")));
    QMenu *view = bar.addMenu(interfaceText(u"表示"));
    addInspector(view, AppSettings::fileWindowShowsInspector);
    addMarkdownSymbols(view);
    fillFormatMenu(bar.addMenu(interfaceText(u"書式")));
    fillHelpMenu(bar.addMenu(interfaceText(u"ヘルプ")));
}
