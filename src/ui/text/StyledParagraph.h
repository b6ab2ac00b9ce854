#pragma once

#include "base/TextRange.h"

#include <QColor>
#include <QFont>
#include <QList>
#include <QPointF>
#include <QRectF>
#include <QString>

#include <memory>
#include <optional>

class LineLayout;
class QPainter;

/// Something that stands in the text in place of one unit: a picture, a badge, the room for a view.
class TextAttachment {
public:
    virtual ~TextAttachment() = default;
    /// Asked whenever the line is laid out.
    virtual QSizeF size() const = 0;
    /// How far its lower edge lies below the baseline.
    virtual qreal descent() const { return 0; }
    virtual void paint(QPainter &, const QRectF &) const {}
    /// How far behind its edge the caret stands at the end of a line.
    virtual qreal caretGap() const { return 0; }
};

/// A rounded box behind a run, reaching `pad` beyond it on both sides. Drawn by the client's `LinePainter`.
struct InlineBackground {
    QColor color;
    qreal pad = 0;
    friend bool operator==(const InlineBackground &, const InlineBackground &) = default;
};

/// A small text raised above the baseline; give the character that carries it a kern that makes room.
/// Drawn by the client's `LinePainter`.
struct FootnoteMark {
    QString text;
    QFont font;
    QColor color;
    qreal raise = 0;
    friend bool operator==(const FootnoteMark &, const FootnoteMark &) = default;
};

struct CharStyle {
    QFont font; ///< Sized in pixels.
    QColor color;
    /// Without ink and width, and without any say in breaks and heights; only `kern` is left as a gap.
    bool hidden = false;
    bool underline = false;
    bool strike = false;
    /// A line never wraps between two characters of such a run, unless the run is longer than the line.
    bool unbroken = false;
    bool wavy = false;     ///< The underline is a wave: something is wrong here.
    QColor underlineColor; ///< Invalid: the text's colour.
    qreal kern = 0;        ///< Room behind each character.
    std::shared_ptr<const TextAttachment> attachment;
    std::optional<InlineBackground> background;
    std::optional<FootnoteMark> footnoteMark;

    friend bool operator==(const CharStyle &, const CharStyle &) = default;
};

struct ParagraphStyle {
    /// On which side a line begins. Indents, tab stops and marks count from there.
    enum class Direction {
        Text,              ///< As its first letter says; at the left without any.
        TextOrRightToLeft, ///< The same, at the right without any.
        LeftToRight,       ///< Whatever it says.
    };

    /// Its descent fixes the baseline, and it gives an empty or hidden line its height.
    QFont font;
    qreal firstLineIndent = 0;
    qreal headIndent = 0; ///< Of the wrapped lines.
    qreal tailIndent = 0; ///< Negative: from the right edge. Positive: from the left one. 0: none.
    /// Where a line stands in the width that it doesn't fill: 0 at its beginning, 0.5 in the middle, 1 at the right.
    qreal alignment = 0;
    qreal spaceBefore = 0;
    qreal spaceAfter = 0;
    /// Absent: as high as the line's fonts and attachments need.
    std::optional<qreal> lineHeight;
    QList<qreal> tabStops; ///< From the container's edge.
    qreal tabInterval = 0; ///< Behind the last stop.
    Direction direction = Direction::Text;
    /// Where the texts between line separators begin and end: they stand side by side, and each wraps by itself. Without any, they
    /// stand below each other.
    QList<std::pair<qreal, qreal>> columns;
    bool wraps = true;     ///< Otherwise one visual line, clipped at the container.

    friend bool operator==(const ParagraphStyle &, const ParagraphStyle &) = default;
};

/// Draws what belongs to a line besides its text. `origin` is the upper left corner of the line's frame.
class LinePainter {
public:
    virtual ~LinePainter() = default;
    /// Below the selection.
    virtual void paintBehind(QPainter &, const LineLayout &, QPointF) const {}
    /// Above the text.
    virtual void paintOver(QPainter &, const LineLayout &, QPointF) const {}
};

/// One line as it is shown, terminator included: as many units as in the text, however they look.
class StyledParagraph {
public:
    struct Run {
        TextRange range;
        CharStyle style;
        friend bool operator==(const Run &, const Run &) = default;
    };

    StyledParagraph() = default;
    StyledParagraph(const QString &text, const CharStyle &base);

    ParagraphStyle style;
    std::shared_ptr<const LinePainter> painter;

    const QString &text() const { return m_text; }
    /// They tile the text in order; an empty text has none.
    const QList<Run> &runs() const { return m_runs; }
    const CharStyle &styleAt(qsizetype offset) const { return m_runs[runIndex(offset)].style; }

    /// Calls `change(CharStyle &)` for each run in the range, cut to it.
    template <typename Change>
    void restyle(TextRange range, Change change)
    {
        const auto [first, last] = isolate(range);
        for (qsizetype i = first; i < last; ++i)
            change(m_runs[i].style);
    }
    void hide(TextRange range)
    {
        restyle(range, [](CharStyle &style) { style.hidden = true; });
    }
    /// Cuts the runs at many places at once, so that styling there in any order costs no more than what it changes.
    void cut(QList<qsizetype> offsets);
    /// Shows each unit of the range as `unit`.
    void fill(TextRange range, QChar unit);

private:
    qsizetype runIndex(qsizetype offset) const;
    std::pair<qsizetype, qsizetype> isolate(TextRange range);

    QString m_text;
    QList<Run> m_runs;
};
