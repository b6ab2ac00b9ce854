#include "ui/navigation/SidebarView.h"

#include "core/workspace/Workspace.h"
#include "ui/theme/KnobScroller.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int placeRole = Qt::UserRole;

} // namespace

SidebarView::SidebarView(Workspace &workspace, QWidget *parent) : QListWidget(parent), m_workspace(workspace)
{
    setFrameShape(QFrame::NoFrame);
    KnobScroller::install(this);
    connect(&workspace.library(), &NoteLibrary::foldersChanged, this, &SidebarView::fill);
    connect(&workspace, &Workspace::rootChanged, this, &SidebarView::fill);
    connect(this, &QListWidget::currentRowChanged, this, [this](int row) {
        if (row == 0)
            m_workspace.list().setPlace(SidebarItem{SidebarItem::Kind::AllNotes, {}});
        else if (row > 0)
            m_workspace.list().setPlace(SidebarItem::folder(item(row)->data(placeRole).toString()));
    });
    fill();
}

void SidebarView::fill()
{
    const QSignalBlocker blocker(this);
    clear();
    addItem(u"すべてのメモ"_s);
    for (const FileNode &folder : m_workspace.library().folders()) {
        auto *row = new QListWidgetItem(folder.name, this);
        row->setData(placeRole, folder.path);
    }
    setCurrentRow(0);
}
