#pragma once

#include "ui/text/LineLayout.h"

class QPainter;

/// Draws the marks around a line of Markdown, sharp at every scale. `origin` is the upper left corner of the line's frame.
namespace LineDrawing {

/// A rectangle of whole device pixels for a mark that must be equally large wherever it stands.
QRectF placedOnPixels(const QPainter &painter, const QRectF &rect);

/// Marks count from the side where their line begins: in Arabic and Hebrew, that is the right one. The place in the frame.
QRectF inFrame(const LineLayout &layout, const QRectF &mark);

/// Half the height of a capital above the first visual line's baseline: where marks beside the text are centred.
qreal letterMiddle(const LineLayout &layout);
/// The last visual line with anything in it.
const LineLayout::VisualLine &lastFilledLine(const LineLayout &layout);

struct Corners {
    bool top = false;
    bool bottom = false;
};
void paintBar(QPainter &painter, const QRectF &rect, const QColor &color, Corners rounded, qreal radius);
/// A disc, a ring or a square, by level.
void paintBullet(QPainter &painter, QPointF centre, int level, const QColor &color, qreal size);
void paintCheckbox(QPainter &painter, const QRectF &rect, bool isChecked, const QColor &fill, const QColor &outline);
/// `start` is on the baseline.
void paintText(QPainter &painter, QPointF start, const QString &text, const QFont &font, const QColor &color);

/// Between the text in a box and a letter beside it that leaves no room by itself: half of it belongs to the box.
constexpr qreal roomForBox = 7;
/// Whether that is one: Japanese, which has no blanks, with ink up to the box.
bool needsRoom(QChar beside, bool isBefore);

bool hasInlineBackgrounds(const StyledParagraph &paragraph);
bool hasFootnoteMarks(const StyledParagraph &paragraph);
/// The boxes behind inline code and highlights: one for each visual line that a run is on, as high as its tallest font.
/// `within`: only of runs that reach into this part of the text.
QList<std::pair<QRectF, QColor>> inlineBoxes(const LineLayout &layout, std::optional<TextRange> within = {});
void paintInlineBoxes(QPainter &painter, const LineLayout &layout, QPointF origin);
/// The left edge of the room for the mark that a character carries.
qreal footnoteMarkStart(const LineLayout &layout, qsizetype offset, qsizetype line);
void paintFootnoteMarks(QPainter &painter, const LineLayout &layout, QPointF origin);

} // namespace LineDrawing
