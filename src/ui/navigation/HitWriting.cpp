#include "ui/navigation/HitWriting.h"

#include "ui/text/LatinSigns.h"
#include "ui/text/WholeSigns.h"

#include <QFontMetricsF>
#include <QTextLayout>

#include <algorithm>

namespace {

/// A tab would leave a gap.
QString onOneLine(QString text) { return text.replace(u'\t', u' '); }

} // namespace

void HitWriting::draw(const QRectF &rect, const QString &text, qsizetype start, Qt::LayoutDirection direction) const
{
    const QString shown = WholeSigns::joined(text);
    QTextLayout layout(shown, m_font, m_painter.device());
    QList<QTextLayout::FormatRange> faces = WholeSigns::fonts(shown, m_font);
    if (LatinSigns::isLatin(shown))
        faces += LatinSigns::fonts(shown, m_font);
    layout.setFormats(faces);
    QTextOption option;
    option.setTextDirection(direction);
    layout.setTextOption(option);
    layout.setCacheEnabled(true);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    layout.endLayout();
    if (!line.isValid())
        return;
    // Signs of another font are no reason for the text to move.
    const QFontMetricsF metrics(m_font, m_painter.device());
    const QPointF place(rect.x(), rect.center().y() - metrics.height() / 2 + metrics.ascent() - line.ascent());
    QList<QTextLayout::FormatRange> formats;
    for (const TextRange &hit : m_hits) {
        const int from = int(std::clamp<qsizetype>(hit.location - start, 0, text.size()));
        const int to = int(std::clamp<qsizetype>(hit.location + hit.length - start, 0, text.size()));
        if (from == to)
            continue;
        const qreal left = line.cursorToX(from), right = line.cursorToX(to);
        m_painter.setPen(Qt::NoPen);
        // The marker lets its ground through, and the text on it could hardly be read over the colour of a selected row.
        for (const ThemedColor colour : {m_ground, Palette::searchHit}) {
            m_painter.setBrush(colour());
            m_painter.drawRoundedRect(QRectF(place.x() + left, rect.y() + 0.5, right - left, rect.height() - 1), 2, 2);
        }
        QTextLayout::FormatRange format;
        format.start = from;
        format.length = to - from;
        format.format.setForeground(Palette::text());
        formats.append(format);
    }
    m_painter.setPen(m_ink);
    layout.draw(&m_painter, place, formats);
}

void HitWriting::drawElided(const QRectF &rect, const QString &text, Qt::TextElideMode mode, qsizetype start, Qt::LayoutDirection direction) const
{
    const QString whole = WholeSigns::joined(onOneLine(text)), shown = QFontMetricsF(m_font, m_painter.device()).elidedText(whole, mode, rect.width());
    if (shown == whole)
        return draw(rect, shown, start, direction);
    HitWriting cut = *this; // the sign for the rest is part of no hit
    const qsizetype end = start + shown.size() - 1;
    for (TextRange &hit : cut.m_hits)
        hit.length = std::clamp<qsizetype>(end - hit.location, 0, hit.length);
    cut.draw(rect, shown, start, direction);
}

void HitWriting::drawTwoLines(const QRectF &first, const QString &written) const
{
    const QString text = WholeSigns::joined(onOneLine(written));
    QTextLayout layout(text, m_font, m_painter.device());
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    QTextLine line = layout.createLine();
    if (line.isValid())
        line.setLineWidth(first.width());
    layout.endLayout();
    int end = line.isValid() ? line.textLength() : 0;
    if (end < text.size() && text[end].isLowSurrogate()) // a sign that is longer than the line is broken anywhere
        --end;
    // An Arabic text goes on as one, also where its second line begins with an English word.
    const Qt::LayoutDirection direction = text.isRightToLeft() ? Qt::RightToLeft : Qt::LeftToRight;
    QString beginning = text.left(end);
    while (beginning.endsWith(u' ')) // would move it, there
        beginning.chop(1);
    draw(first, beginning, 0, direction);
    if (end < text.size())
        drawElided(first.translated(0, first.height()), text.mid(end), Qt::ElideRight, end, direction);
}
