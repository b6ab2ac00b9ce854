/*
 * Gives each item of a drawn block a place in a line of text, and finds it again after layout.
 * `replaceText` hides the text and lets the first character of each item carry an attachment of
 * the item's size; `itemRects` asks the layout where these characters went. Both rely on `items()`
 * giving the same order.
 */
#include "ui/writing/DrawnBlock.h"

namespace {

/// The room for an item, with half of each gap beside it: a caret stands in the middle. The block draws it.
class ItemRoom : public TextAttachment {
public:
    explicit ItemRoom(QSizeF size)
        : m_size(size)
    {
    }
    QSizeF size() const override { return m_size; }
    /// Its left edge is 4 pixels away then.
    qreal caretGap() const override { return 5; }

private:
    QSizeF m_size;
};

} // namespace

QList<TextRange> DrawnBlock::atoms() const
{
    const QList<TextRange> all = items();
    QList<TextRange> atoms;
    qsizetype from = 0;
    for (qsizetype i = 0; i < all.size(); ++i) {
        // What lies between two items belongs to the later one. With a length of 20 and items at 0
        // to 8 and 10 to 20, the atoms are 0 to 8 and 8 to 20.
        const qsizetype to = i + 1 < all.size() ? all[i].end() : m_length;
        atoms.append(TextRange::between(from, to));
        from = to;
    }
    return atoms;
}

void DrawnBlock::replaceText(StyledParagraph &line, qsizetype contentLength, qreal width) const
{
    const QList<TextRange> all = items();
    line.hide({0, contentLength});
    for (qsizetype i = 0; i < all.size(); ++i) {
        const TextRange place{all[i].location, 1};
        line.fill(place, QChar::ObjectReplacementCharacter);
        line.restyle(place, [&](CharStyle &style) {
            style.hidden = false;
            // With three items and a gap of 10, the rooms are 5, 10 and 5 wider than their items.
            const int gaps = (i > 0) + (i + 1 < all.size());
            style.attachment = std::make_shared<ItemRoom>(itemSize(i, width) + QSizeF(gaps * gap() / 2, 0));
        });
    }
}

QList<QRectF> DrawnBlock::itemRects(const LineLayout &layout) const
{
    QList<QRectF> rects;
    for (const TextRange item : items()) {
        const LineLayout::VisualLine &line = layout.lines()[layout.lineIndex({item.location})];
        const qreal x = layout.xOf({item.location}) + (rects.isEmpty() ? 0 : gap() / 2);
        rects.append({QPointF(x, line.bounds.top()), itemSize(rects.size(), layout.containerWidth())});
    }
    return rects;
}
