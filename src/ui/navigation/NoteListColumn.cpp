#include "ui/navigation/NoteListColumn.h"

#include "core/workspace/Workspace.h"
#include "ui/theme/KnobScroller.h"

NoteListColumn::NoteListColumn(Workspace &workspace, QWidget *parent) : QListWidget(parent), m_workspace(workspace)
{
    setFrameShape(QFrame::NoFrame);
    setUniformItemSizes(true);
    KnobScroller::install(this);
    connect(&workspace.list(), &NoteList::displayedChanged, this, &NoteListColumn::fill);
    connect(this, &QListWidget::currentRowChanged, this, [this](int row) {
        const auto &rows = m_workspace.list().displayed().items;
        if (row >= 0 && rows.at(row).kind == NoteListItem::Kind::Note)
            m_workspace.openNotes().open(rows.at(row).note->path);
    });
    fill();
}

void NoteListColumn::fill()
{
    const QSignalBlocker blocker(this);
    clear();
    for (const NoteListItem &item : m_workspace.list().displayed().items) {
        const bool isNote = item.kind == NoteListItem::Kind::Note;
        auto *row = new QListWidgetItem(isNote ? item.note->title : item.title, this);
        if (!isNote)
            row->setFlags(Qt::NoItemFlags);
        else if (item.note->path == m_workspace.list().selectedNote())
            setCurrentItem(row);
    }
}
