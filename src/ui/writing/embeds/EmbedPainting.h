#pragma once

#include <QImage>
#include <QString>

class EditorHost;
class QPainter;
class QRectF;
struct MissingFile;

/// What pictures and cards in a note have in common on the screen.
namespace EmbedPainting {

inline constexpr qreal radius = 8;

/// How many device pixels a picture there has; made in that size, it is painted fastest.
QSize devicePixels(const QPainter &painter, const QRectF &rect);
/// With rounded corners. Without an image yet, its place is filled.
void paintPicture(QPainter &painter, const QRectF &rect, const QImage &image);
/// A few words in the lower left corner, where there is room.
void paintBadge(QPainter &painter, const QRectF &rect, const QString &text);
/// Marks over the words that were searched for. Their places are parts of the picture.
void paintWords(QPainter &painter, const QRectF &rect, const QList<QRectF> &places);
/// Around a picture with such words.
void paintFoundFrame(QPainter &painter, const QRectF &rect);
/// A frame that says what should be there.
void paintMissing(QPainter &painter, const QRectF &rect, const MissingFile &missing);
/// The plate of a card.
void paintCard(QPainter &painter, const QRectF &rect);
/// Over what is selected.
void paintTint(QPainter &painter, const QRectF &rect, EditorHost &host);

} // namespace EmbedPainting
