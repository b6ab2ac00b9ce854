#pragma once

#include "ui/text/StyledParagraph.h"

#include <QRectF>
#include <QTextLayout>

#include <optional>

/// A place between two units. At a soft wrap it is the end of the upper line (`upstream`) or the start of the lower one.
struct TextCaret {
    qsizetype offset = 0;
    bool upstream = false;
    friend bool operator==(const TextCaret &, const TextCaret &) = default;
};

/// Colours over a stretch of text, for search hits: they need no layout.
struct TextHighlight {
    TextRange range;
    QColor background;
    QColor text; ///< Invalid: as it is.
    friend bool operator==(const TextHighlight &, const TextHighlight &) = default;
};

/// One line of the text, laid out. Offsets count from the line's start, points from the upper left corner of its frame;
/// the frame is as wide as the container.
class LineLayout {
public:
    struct VisualLine {
        /// They tile the paragraph. Hidden characters at a soft wrap belong to the lower line.
        TextRange range;
        /// Without the paragraph's spacing; x is the indent, the width that of the text.
        QRectF bounds;
        qreal baseline = 0;
    };

    LineLayout(StyledParagraph paragraph, qreal containerWidth);
    ~LineLayout();
    LineLayout(const LineLayout &) = delete;

    const StyledParagraph &paragraph() const { return m_paragraph; }
    /// What the client made to draw around the line; to be asked for its class, too.
    const LinePainter *painter() const { return m_paragraph.painter.get(); }
    qreal containerWidth() const { return m_containerWidth; }
    /// Space before + visual lines + space after.
    qreal height() const { return m_height; }
    /// Whether the line begins at the right edge, as Arabic and Hebrew do.
    bool isRightToLeft() const { return m_isRightToLeft; }
    /// At least one.
    const QList<VisualLine> &lines() const { return m_lines; }

    qsizetype lineIndex(TextCaret caret) const;
    /// The visual line at that height; the nearest one above or below them all.
    qsizetype lineIndexAt(qreal y) const;
    /// The same where lines stand side by side, too.
    qsizetype lineIndexAt(QPointF point) const;
    /// The visual line below another one, or above; none behind the last.
    std::optional<qsizetype> lineBeside(qsizetype line, int direction) const;
    qreal xOf(TextCaret caret) const;
    /// The x of an offset on a given visual line, held within that line.
    qreal xOf(qsizetype offset, qsizetype line) const;
    /// How far behind its place a caret stands: at the line's end it would lie on an attachment's edge. Negative where a letter has room
    /// behind it: the next one comes right behind the letter.
    qreal caretGap(TextCaret caret) const;
    /// Never behind the terminator.
    TextCaret caretAt(qreal x, qsizetype line) const;
    /// Whether the text goes on below because the line is full.
    bool wrapsSoftly(qsizetype line) const;
    /// The last place on a visual line: before the blank at which it wraps.
    TextCaret endOf(qsizetype line) const;
    /// The character drawn at that point: none beside the text and over what is hidden.
    std::optional<qsizetype> characterAt(QPointF point) const;
    /// The place of a range on one visual line; several pieces where writing directions mix.
    QList<QRectF> rects(TextRange range, qsizetype line) const;

    /// Draws the visual lines that touch the area. `highlights` count from the line's start.
    void paintText(QPainter &painter, QPointF origin, const QRectF &area, const QList<TextHighlight> &highlights = {}) const;

private:
    /// A stretch of the paragraph that shows, and where it stands in the string that is laid out.
    struct Piece {
        qsizetype source = 0;
        qsizetype display = 0;
        qsizetype length = 0;
        bool isGap = false; ///< A stand-in for an attachment, or for what is left of a hidden character.
    };
    struct Heights {
        qreal ascent = 0;
        qreal descent = 0;
    };

    /// A style in the string that is laid out.
    struct Span {
        TextRange range;
        const CharStyle *style = nullptr;
    };

    QString showPieces(QList<Span> &spans);
    QList<QTextLayout::FormatRange> formats(const QString &shown, const QList<Span> &spans);
    bool startsAtRight(const QString &shown) const;
    QTextOption option(const QString &shown) const;
    static QList<TextRange> unbrokenRanges(const QList<Span> &spans);
    void breakLines(const QList<Span> &spans);
    bool endsColumn(qsizetype line) const;
    void placeLines();
    Heights naturalHeights(TextRange display) const;
    qsizetype toDisplay(qsizetype source) const;
    qsizetype toSource(qsizetype display, bool behindHidden) const;
    qsizetype rowEnd(qsizetype display) const;
    QList<QRectF> displayRects(TextRange display, qsizetype line) const;
    void paintAttachments(QPainter &painter, QPointF origin, qsizetype line) const;
    void paintHighlight(QPainter &painter, QPointF origin, qsizetype line, const TextHighlight &highlight) const;

    StyledParagraph m_paragraph;
    qreal m_containerWidth = 0;
    qreal m_height = 0;
    QList<VisualLine> m_lines;
    QList<qreal> m_shifts; ///< From the frame's left edge to that of each `QTextLine`.
    QTextLayout m_layout;
    QList<Piece> m_pieces;
    qsizetype m_contentLength = 0; ///< Without the terminator.
    bool m_isRightToLeft = false;
    // Of the text that has no format of its own:
    QColor m_color;
    bool m_standsAlone = false; ///< Letters that need no shaping.
};
