#include "ui/app/ColumnSplitter.h"

#include "ui/theme/ControlPainting.h"

#include <QPainter>

namespace {

/// Takes no room between the columns, but lies over their edges.
class Handle : public QSplitterHandle {
public:
    using QSplitterHandle::QSplitterHandle;

protected:
    void resizeEvent(QResizeEvent *event) override
    {
        QSplitterHandle::resizeEvent(event);
        clearMask(); // Qt paints nothing beside the room that it takes
    }

    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        ControlPainting::rule(painter, QRectF(contentsRect().x(), 0, 1, height()));
    }
};

} // namespace

ColumnSplitter::ColumnSplitter(QWidget *parent) : QSplitter(parent)
{
    setHandleWidth(0);
    setChildrenCollapsible(false);
}

QSplitterHandle *ColumnSplitter::createHandle() { return new Handle(orientation(), this); }
