/*
 * Lays out and paints the pictures of one line as a row. The sizes depend on each other, so they
 * are worked out for the whole row at once and kept until the width or the preferred width
 * changes. Painting matches the rectangles of the layout, the atoms and the pictures by index, so
 * all three have to keep the same order.
 */
#include "ui/writing/embeds/DrawnPictures.h"

#include "base/InterfaceText.h"
#include "core/markdown/FileExtensions.h"
#include "ui/writing/EditorHost.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/LineDrawing.h"
#include "ui/writing/embeds/EmbedPainting.h"
#include "ui/writing/embeds/PictureMarks.h"
#include "ui/media/DurationText.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/PictureRow.h"
#include "ui/media/Pictures.h"
#include "ui/text/TextSurface.h"

#include <QFileInfo>
#include <QPainter>

using namespace Qt::StringLiterals;

DrawnPictures::DrawnPictures(EditorHost &host, const QList<EmbedLine::Picture> &pictures, PictureMarks &marks)
    : m_host(host)
    , m_pictures(pictures)
    , m_marks(marks)
{
}

QList<TextRange> DrawnPictures::items() const
{
    QList<TextRange> items;
    for (const EmbedLine::Picture &picture : m_pictures)
        items.append(picture.range);
    return items;
}

QSizeF DrawnPictures::itemSize(qsizetype item, qreal width) const
{
    const auto preferred = m_host.editorStyle().imageWidth;
    // The preferred width is compared too, because the style can change while the column stays as
    // wide as it was.
    if (m_width != width || m_preferredWidth != preferred) {
        m_width = width;
        m_preferredWidth = preferred;
        // What is missing, or wasn't measured yet, takes the size of the others.
        const auto known = std::ranges::find_if(m_pictures, [](const EmbedLine::Picture &picture) { return !picture.size.isEmpty(); });
        // With sizes of none, 800 by 600 and none, all three count as 800 by 600. When none is
        // known, each counts as 640 by 480.
        const QSizeF usual = known == m_pictures.end() ? QSizeF(640, 480) : known->size;
        QList<PictureRow::Picture> row;
        for (const EmbedLine::Picture &picture : m_pictures)
            row.append({picture.size.isEmpty() ? usual : picture.size, picture.width});
        m_sizes = PictureRow::sizes(row, {width, preferred});
    }
    // Rounding in a very narrow row could leave nothing of an item, so each side is at least 1.
    return m_sizes[item].expandedTo({1, 1});
}

qreal DrawnPictures::gap() const { return PictureRow::gap; }

void DrawnPictures::setSpacing(ParagraphStyle &paragraph) const { EditorStyle::spaceBox(paragraph, m_host.editorStyle().boxSpace); }

bool DrawnPictures::select(TextRange part)
{
    // Compares the range and not just whether it is empty: going from one picture to the next
    // changes which of them is tinted.
    return std::exchange(m_selected, part) != part;
}

void DrawnPictures::paintOver(QPainter &painter, const LineLayout &layout, QPointF origin) const
{
    const QList<QRectF> rects = itemRects(layout);
    const QList<TextRange> places = atoms();
    for (qsizetype i = 0; i < rects.size(); ++i) {
        const QRectF rect = LineDrawing::placedOnPixels(painter, rects[i].translated(origin));
        paint(painter, rect, m_pictures[i]);
        if (!m_selected.intersection(places[i]).isEmpty())
            EmbedPainting::paintTint(painter, rect, m_host);
    }
}

void DrawnPictures::paint(QPainter &painter, const QRectF &rect, const EmbedLine::Picture &picture) const
{
    // A missing file gets neither badge nor marks, since there is no picture for them to lie on.
    if (picture.missing)
        return EmbedPainting::paintMissing(painter, rect, *picture.missing);
    // Asking for the exact device pixels lets paintPicture() copy the image without scaling it.
    EmbedPainting::paintPicture(painter, rect, Pictures::shared().picture(picture.file, EmbedPainting::devicePixels(painter, rect)));
    const auto words = m_marks.of(picture.file);
    if (words)
        EmbedPainting::paintWords(painter, rect, *words);
    const QString extension = QFileInfo(picture.file).suffix().toLower();
    if (extension == u"pdf") {
        // A page count that isn't known becomes 0, and the badge then says no more than PDF.
        const int pages = MediaFacts::shared().pageCount(picture.file).value_or(0);
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(m_host.editorStyle().rule);
        painter.setBrush(Qt::NoBrush);
        painter.drawRoundedRect(rect.adjusted(0.5, 0.5, -0.5, -0.5), EmbedPainting::radius, EmbedPainting::radius);
        painter.restore();
        EmbedPainting::paintBadge(painter, rect, pages > 0 ? interfaceText(u"PDF・%1 ページ").arg(pages) : u"PDF"_s);
    } else if (videoExtensions().contains(extension)) {
        const auto seconds = MediaFacts::shared().duration(picture.file);
        EmbedPainting::paintBadge(painter, rect, seconds ? interfaceText(u"動画・%1").arg(durationText(*seconds)) : interfaceText(u"動画"));
    }
    // Tests whether there is a list, not whether it has entries: an empty one draws no marks, but
    // still this frame.
    if (words)
        EmbedPainting::paintFoundFrame(painter, rect);
}
