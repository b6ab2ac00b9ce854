#include "ui/app/ColumnSplitter.h"

#include "ui/theme/ControlPainting.h"

#include <QPainter>

namespace {

class Handle : public QSplitterHandle {
public:
    using QSplitterHandle::QSplitterHandle;

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        // At some scales there is room beside the line: it looks like the column there.
        const QWidget *column = splitter()->widget(splitter()->indexOf(this));
        painter.fillRect(rect(), column->palette().color(column->backgroundRole()));
        ControlPainting::rule(painter, QRectF(contentsRect().x(), 0, 1, height()));
    }
};

} // namespace

ColumnSplitter::ColumnSplitter(QWidget *parent) : QSplitter(parent)
{
    setHandleWidth(1); // where it lay over the columns, these would have to be painted anew at each step of a wheel
    setChildrenCollapsible(false);
}

QSplitterHandle *ColumnSplitter::createHandle() { return new Handle(orientation(), this); }
