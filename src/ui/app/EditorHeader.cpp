#include "ui/app/EditorHeader.h"

#include "ui/app/NewNoteButton.h"
#include "ui/theme/Palette.h"

#include <QHBoxLayout>
#include <QPainter>

EditorHeader::EditorHeader(Workspace &workspace, QWidget *parent) : QWidget(parent)
{
    setFixedHeight(48);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(12, 4, 12, 0); // on one line with the title of the list
    layout->addWidget(new NewNoteButton(workspace));
    layout->addStretch();
}

void EditorHeader::paintEvent(QPaintEvent *)
{
    QPainter(this).fillRect(rect(), Palette::paper());
}
