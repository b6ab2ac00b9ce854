/*
 * Draws one shortened line in the text's own direction, then restores the painter's.
 */
#include "ui/theme/NamePainting.h"

#include "ui/text/WholeSigns.h"

void paintName(QPainter &painter, const QRect &line, const QString &name, Qt::TextElideMode shortened)
{
    const Qt::LayoutDirection window = painter.layoutDirection();
    painter.setLayoutDirection(Qt::LayoutDirectionAuto);
    // Without AlignAbsolute, right-to-left text would turn AlignLeft into right.
    painter.drawText(line, Qt::AlignVCenter | Qt::AlignLeft | Qt::AlignAbsolute,
                     painter.fontMetrics().elidedText(WholeSigns::joined(name), shortened, line.width()));
    painter.setLayoutDirection(window);
}
