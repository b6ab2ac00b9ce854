#pragma once

#include <QString>

class QPainter;
class QRectF;

/// What a card says of a web address: the page's title, its site and its picture.
namespace LinkCard {

/// Paints what is known of the address and never asks the web. `title` stands for a page whose own title isn't known.
void paint(QPainter &painter, const QRectF &card, const QString &address, const QString &title);

} // namespace LinkCard
