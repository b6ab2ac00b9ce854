/*
 * Gives the inspector's lists their shared behaviour and row background. A click and a plain
 * Return or Enter both end in the chosen signal, so whoever uses the list connects to that alone.
 * Selection is off; the delegate marks the current row itself.
 */
#include "ui/inspector/PanelList.h"

#include "ui/theme/ControlPainting.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/Palette.h"

#include <QKeyEvent>

PanelList::PanelList(QWidget *parent) : QListView(parent)
{
    setFrameShape(NoFrame);
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setMouseTracking(true);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setResizeMode(Adjust);
    viewport()->setAutoFillBackground(false);
    viewport()->setAttribute(Qt::WA_Hover);
    KnobScroller::install(this);
    connect(this, &QListView::clicked, this, &PanelList::chosen);
}

void PanelList::keyPressEvent(QKeyEvent *event)
{
    // Enter on the number pad comes with KeypadModifier, which mustn't count as a held key.
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    if (isPlain && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && currentIndex().isValid())
        emit chosen(currentIndex());
    else
        QListView::keyPressEvent(event);
}

void PanelList::focusInEvent(QFocusEvent *event)
{
    QListView::focusInEvent(event);
    // Rows paint the focus ring themselves, so they are repainted when the keyboard arrives.
    viewport()->update();
}

void PanelRows::paintBackground(QPainter &painter, const QStyleOptionViewItem &option, bool isCurrent)
{
    painter.setRenderHint(QPainter::Antialiasing);
    const QRect box = row(option).adjusted(8, 0, -8, 0);
    // A current row keeps its full strength under the pointer; others get 0.7 there.
    if (isCurrent || option.state & QStyle::State_MouseOver)
        ControlPainting::box(painter, box, 8, Palette::selectedRowOf(isCurrent ? 1 : 0.7f)());
    if (option.state & QStyle::State_HasFocus)
        ControlPainting::focusRing(painter, box, 8);
}
