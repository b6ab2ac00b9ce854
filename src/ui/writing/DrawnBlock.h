#pragma once

#include "core/markdown/DocumentStructure.h"
#include "ui/text/LineLayout.h"

#include <memory>
#include <optional>

class TextSurface;

/// The text of a block that is selected in parts. Offsets count from the block's start, points from the corner of what it draws.
class SelectableText {
public:
    /// Where a selection can end, seen from a place: the nearest one behind it or before.
    virtual qsizetype selectionEnd(qsizetype offset, bool forward) const = 0;
    virtual qsizetype placeAt(QPointF point) const = 0;
    /// A part by itself, as it is copied.
    virtual QString copied(TextRange part) const = 0;

protected:
    ~SelectableText() = default;
};

/// One line of a note or several that are drawn as one thing in place of their text: a rule, pictures, a file's card,
/// a table. The text stays as it is, and the caret stays out of it.
///
/// Offsets count from the block's start. `paintOver` draws all of it, on its first line; the others take no room. Of a
/// large one, only what the painter's clip holds has to be drawn.
class DrawnBlock : public LinePainter {
public:
    /// Of its text, without the last line end.
    qsizetype length() const { return m_length; }
    /// The text of each thing that it shows, from left to right. The caret stands before the first, between them and
    /// behind the last.
    virtual QList<TextRange> items() const { return {{0, m_length}}; }
    /// How large an item is in a text of that width.
    virtual QSizeF itemSize(qsizetype item, qreal width) const = 0;
    /// Between two items.
    virtual qreal gap() const { return 0; }
    /// Whether deleting forward between it and a text does nothing. Beside others, the caret goes on.
    virtual bool keepsCaret() const { return false; }
    /// Whether its items can stand in one line with those of another such block.
    virtual bool isRow() const { return false; }
    /// Whether a text right above or below would be read as a part of it, by other programs if not here.
    virtual bool standsApart() const { return false; }
    /// Height and spacing of its line, which come as those of body text.
    virtual void setSpacing(ParagraphStyle &) const {}

    /// Whether it turns into its text while the caret is on its line, and wherever all markup shows. For single lines.
    virtual bool opensAtCaret() const { return false; }
    /// This part of it is selected from now on. Whether it looks otherwise.
    virtual bool select(TextRange) { return false; }
    /// Whether it shows by itself what of it is selected.
    virtual bool showsSelection() const { return false; }
    /// Without one, a selection takes whole items.
    virtual const SelectableText *selectableText() const { return nullptr; }
    /// Where a part of its text is seen, from the corner of what it draws. Nothing: only all of it.
    virtual std::optional<QRectF> rectOf(TextRange) const { return {}; }
    /// Whether an edit leaves it whole, or may turn it into something else.
    virtual bool allowsEdit(TextRange, const QString &) const { return true; }
    /// The caret goes on into it from one of its ends. Whether it has something there to take the input.
    virtual bool enter(bool /*fromEnd*/) { return false; }

    /// For those with widgets: where its first line's items stand in the surface, after each layout. Nowhere while it is
    /// folded away, drawn no longer, or gone.
    virtual bool hasWidgets() const { return false; }
    virtual void place(TextSurface &, const std::optional<QRectF> &) {}

    // What follows from these.
    /// Between these offsets, the caret can't stand.
    QList<TextRange> atoms() const;
    /// Its first line shows the items in place of its text.
    void replaceText(StyledParagraph &line, qsizetype contentLength, qreal width) const;
    /// From the upper left corner of the line's frame, one for each item.
    QList<QRectF> itemRects(const LineLayout &layout) const;

private:
    friend class DrawnBlocks;
    qsizetype m_length = 0;
};

/// Knows one kind of drawn blocks. It is asked about the lines that were edited, never about the others.
class DrawnBlockSource {
public:
    virtual ~DrawnBlockSource() = default;
    /// The lines that make one block with this one, if they are one.
    virtual LineSpan lines(const DocumentStructure &, qsizetype line) const { return {line, line}; }
    /// The block that these lines are; nothing where they are text. `before` is the one that stood there, if any: it may
    /// go on with the new text, and keeps what it holds.
    virtual std::shared_ptr<DrawnBlock> block(const DocumentStructure &structure, LineSpan lines, QStringView text,
                                              const std::shared_ptr<DrawnBlock> &before) = 0;
};
