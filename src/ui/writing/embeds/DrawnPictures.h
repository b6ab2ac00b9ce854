/*
 * A block with one item for each picture of a line. The sizes are worked out when they are asked
 * for, in const methods, which is why they are mutable.
 */
#pragma once

#include "ui/writing/DrawnBlock.h"
#include "ui/writing/embeds/EmbedLine.h"

class EditorHost;
class PictureMarks;

/// A line of pictures, films and PDFs: side by side, equally high.
class DrawnPictures : public DrawnBlock {
public:
    DrawnPictures(EditorHost &host, const QList<EmbedLine::Picture> &pictures, PictureMarks &marks);

    const QList<EmbedLine::Picture> &pictures() const { return m_pictures; }

    QList<TextRange> items() const override;
    QSizeF itemSize(qsizetype item, qreal width) const override;
    qreal gap() const override;
    bool isRow() const override { return true; }
    bool keepsCaret() const override { return true; }
    void setSpacing(ParagraphStyle &paragraph) const override;
    bool select(TextRange part) override;
    bool showsSelection() const override { return true; }
    void paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const override;

private:
    void paint(QPainter &painter, const QRectF &rect, const EmbedLine::Picture &picture) const;

    EditorHost &m_host;
    // Const, so that an index means the same picture for as long as the block lives.
    const QList<EmbedLine::Picture> m_pictures;
    PictureMarks &m_marks;
    // Counted from the start of the block, like atoms().
    TextRange m_selected;
    /// For the width that was asked for last.
    mutable qreal m_width = -1;
    // Together with the width, this tells whether m_sizes still holds.
    mutable std::optional<qreal> m_preferredWidth;
    mutable QList<QSize> m_sizes;
};
