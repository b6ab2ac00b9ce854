#pragma once

#include "ui/text/LineLayout.h"

#include <QColor>
#include <QFont>

#include <optional>

/// What is drawn around the lines of a note, by their kind. Their geometry is asked for by hit tests, too: rectangles and
/// points count from the upper corner of the line's frame where its text begins, the right one in Arabic and Hebrew. Sizes fit body text of 16 pixels, and grow with `scale`.

/// The boxes behind inline code and highlights, and footnote marks.
class TextMarks : public LinePainter {
public:
    std::shared_ptr<const LinePainter> ground; ///< painted first

    void paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

/// The mark in the margin of a heading that can be folded.
class FoldMark : public TextMarks {
public:
    bool isFolded = false;
    bool isShown = false;
    qreal offset = 12; ///< of its middle from the text's edge
    QColor color;

    /// Where a click folds: the margin beside the first visual line.
    QRectF target(const LineLayout &layout) const;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

/// What an empty title invites to write.
class TitlePlaceholder : public TextMarks {
public:
    QString text;
    QFont font;
    QColor color;
    qsizetype markerLength = 0;
    qreal gap = 0;

    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

struct Bullet {
    int level = 0;
    qreal x = 0; ///< where its item begins
    qreal scale = 1;
    QColor color;

    void paint(QPainter &painter, const LineLayout &layout, QPointF origin) const;
};

class BulletMark : public TextMarks {
public:
    Bullet bullet;

    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

class TaskMark : public TextMarks {
public:
    bool isChecked = false;
    qreal x = 0;
    qreal scale = 1;
    QColor fill, outline;

    QRectF box(const LineLayout &layout) const;
    /// Where a click ticks it.
    QRectF target(const LineLayout &layout) const;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

/// The number of a footnote's definition.
class FootnoteNumber : public TextMarks {
public:
    QString text; ///< empty while the marker shows
    QFont font;
    QColor color;
    qreal indent = 0;

    std::optional<QRectF> target(const LineLayout &layout) const;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

/// A bar for each level of a quote. It goes on in the neighbours that are as deep.
class QuoteBars : public TextMarks {
public:
    int depth = 1;
    int depthAbove = 0;
    int depthBelow = 0;
    qreal step = 0;
    QColor color;
    QFont font;
    std::optional<Bullet> bullet;

    QRectF bar(const LineLayout &layout, int level) const;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

/// The bar of a callout; on its first line the icon, and the name of its kind in place of a title.
class CalloutMarks : public TextMarks {
public:
    struct Title {
        QString text;
        QFont font;
        QColor color;
        qsizetype location = 0;
    };

    bool isFirst = false;
    bool isLast = false;
    QString symbol;
    QColor barColor, iconColor;
    QFont font;
    qreal indent = 0;
    qreal scale = 1;
    std::optional<Title> title;
    std::optional<Bullet> bullet;

    QRectF bar(const LineLayout &layout) const;
    QRectF icon(const LineLayout &layout) const;
    void paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};

/// The part of a code block's box that belongs to a line.
class CodeBox : public LinePainter {
public:
    bool isFirst = false;
    bool isLast = false;
    qreal bottomPadding = 0;
    qreal overhang = 0; ///< beyond the text, on either side
    qreal left = 0;     ///< where the text of a quote begins
    QColor color;

    QRectF box(const LineLayout &layout) const;
    void paintBehind(QPainter &painter, const LineLayout &layout, QPointF origin) const override;
};
