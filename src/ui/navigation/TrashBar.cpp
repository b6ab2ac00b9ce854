/*
 * Offers to empty the trash while the list shows it. Changes of the list's place, of the note
 * counts and of the attachments all lead to `update`, which works out the whole state anew and
 * keeps none.
 */
#include "ui/navigation/TrashBar.h"

#include "base/InterfaceText.h"
#include "core/notes/SystemFolders.h"
#include "core/workspace/Workspace.h"
#include "ui/navigation/NoteRowPainter.h"
#include "ui/theme/Rule.h"

#include <QPushButton>
#include <QVBoxLayout>

bool canEmptyTrash(Workspace &workspace)
{
    const QString trash = SystemFolders::path(workspace.root(), SystemFolders::trash);
    // Either is enough: a trash without notes may still hold attachments.
    return workspace.library().folderCount(trash, true) > 0 || !workspace.attachments().trashed().isEmpty();
}

TrashBar::TrashBar(Workspace &workspace, QWidget *parent)
    : QWidget(parent)
    , m_workspace(workspace)
    , m_empty(new QPushButton(interfaceText(u"空にする")))
{
    m_empty->setToolTip(interfaceText(u"ゴミ箱を空にする…"));
    // In a dialog, Return could press the button otherwise.
    m_empty->setAutoDefault(false);
    connect(m_empty, &QPushButton::clicked, &workspace.files(), &FileOperations::emptyTrash);
    auto *buttons = new QHBoxLayout;
    buttons->setContentsMargins(NoteRowPainter::margin, 0, NoteRowPainter::margin, 8);
    buttons->addStretch();
    buttons->addWidget(m_empty);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    // The outer layout is already set on the bar, so this also makes the button its child.
    layout->addLayout(buttons);
    layout->addWidget(new Rule);
    connect(&workspace.list(), &NoteList::placeChanged, this, &TrashBar::update);
    connect(&workspace.library(), &NoteLibrary::countsChanged, this, &TrashBar::update);
    connect(&workspace.attachments(), &Attachments::changed, this, &TrashBar::update);
    // The signals tell only of later changes.
    update();
}

// Hides QWidget::update, which isn't virtual: inside this class the name no longer means a
// repaint.
void TrashBar::update()
{
    const auto &place = m_workspace.list().place();
    setVisible(place && place->kind == SidebarItem::Kind::Trash);
    m_empty->setEnabled(canEmptyTrash(m_workspace));
}
