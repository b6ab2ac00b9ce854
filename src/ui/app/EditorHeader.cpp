/*
 * Builds one row of buttons that follows two things: the active note, which the format toolbar and
 * the note menus act on, and the place of the list, which decides whether these or a single menu
 * for files are seen. Everything is set up in the constructor. Each small function is connected to
 * its signal and then called once, because a signal tells only of later changes.
 */
#include "ui/app/EditorHeader.h"

#include "base/InterfaceText.h"
#include "core/workspace/Workspace.h"
#include "ui/app/NewNoteButton.h"
#include "ui/app/NoteActionsMenu.h"
#include "ui/app/NoteShareMenu.h"
#include "ui/commands/Commands.h"
#include "ui/format/FormatToolbar.h"
#include "ui/navigation/ListOptionsMenu.h"
#include "ui/theme/MenuButton.h"
#include "ui/theme/Palette.h"
#include "ui/theme/HeaderButton.h"

#include <QHBoxLayout>
#include <QPainter>

using namespace Qt::StringLiterals;

EditorHeader::EditorHeader(Workspace &workspace, QWidget *parent) : QWidget(parent)
{
    setFixedHeight(48);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(12, 4, 12, 0); // on one line with the title of the list
    QWidgetList ofNotes;
    ofNotes.append(new NewNoteButton(workspace));
    layout->addWidget(ofNotes.last());
    layout->addSpacing(12);
    auto *formats = new FormatToolbar;
    const auto follow = [formats, &notes = workspace.openNotes()] { formats->setSession(notes.active()); };
    connect(&workspace.openNotes(), &OpenNotes::activeChanged, formats, follow);
    follow();
    layout->addWidget(formats);
    ofNotes.append(formats);
    layout->addStretch();
    QToolButton *inspector = headerButton(Command::toggleOutline);
    connect(inspector, &QToolButton::clicked, this, [this] { Commands::send(Command::toggleOutline, this); });
    layout->addWidget(inspector);

    const auto addMenu = [&](const QString &symbol, const QString &title, const QString &help, auto fill) {
        OpenNotes &notes = workspace.openNotes();
        // The note is looked up when the menu is filled, not when the button is made. The
        // dereference relies on `enable` below, which disables the button while no note is active.
        auto *button = new MenuButton(symbol, title, [&notes, fill](QMenu &menu) { fill(menu, *notes.active()); });
        button->setToolTip(help);
        const auto enable = [button, &notes] { button->setEnabled(notes.active() != nullptr); };
        connect(&notes, &OpenNotes::activeChanged, button, enable);
        enable();
        layout->addWidget(button);
        ofNotes.append(button);
    };
    addMenu(u"square.and.arrow.up"_s, interfaceText(u"共有"), interfaceText(u"共有・書き出し"), &fillNoteShareMenu);
    const QString actions = interfaceText(u"メモの操作");
    addMenu(u"ellipsis"_s, actions, actions, [&workspace](QMenu &menu, DocumentSession &note) { fillNoteActionsMenu(menu, workspace, note); });

    NoteList &list = workspace.list();
    auto *ofFiles = new MenuButton(u"ellipsis"_s, interfaceText(u"並び順と表示"), [&list](QMenu &menu) { fillListOptionsMenu(menu, list); });
    layout->addWidget(ofFiles);
    // The widgets are copied into the function here, so one appended later would never be hidden.
    // While the list is about files, the new note button, the formats and both note menus go and
    // `ofFiles` comes; the inspector button is in neither group and stays.
    const auto showPlace = [ofNotes, ofFiles, &list] {
        for (QWidget *button : ofNotes)
            button->setVisible(!list.isAboutFiles());
        ofFiles->setVisible(list.isAboutFiles());
    };
    connect(&list, &NoteList::placeChanged, this, showPlace);
    showPlace();
}

void EditorHeader::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Palette::paper());
}
