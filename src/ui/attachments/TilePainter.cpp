/*
 * Paints each gallery tile into a pixmap and copies that for as long as it holds. The cache has
 * one entry for each file path, which serves while the tile's data and the screen's scale are
 * unchanged. Entries are dropped when a picture loads, a file is measured, the appearance changes
 * or a minute passes, and a signal then tells which tile to paint again.
 */
#include "ui/attachments/TilePainter.h"

#include "base/DateText.h"
#include "core/notes/SearchHits.h"
#include "ui/media/FileThumbnail.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/Pictures.h"
#include "ui/media/SeenFiles.h"
#include "ui/navigation/HitWriting.h"
#include "ui/theme/Fonts.h"

#include <QFontMetricsF>

namespace {

constexpr int gapAboveName = 6;
constexpr int gapAboveDate = 2;
constexpr int mostHits = 10;
constexpr qreal markedFrame = 2.5;
/// Enough for a large screen, in kilobytes.
constexpr int roomForTiles = 48 * 1024;

/// In the middle of a line.
void write(QPainter &painter, const QRectF &line, const QFont &font, const QString &text, ThemedColor ink, const QStringList &terms = {})
{
    const QFontMetricsF metrics(font, painter.device());
    const QString shown = metrics.elidedText(text, Qt::ElideMiddle, line.width());
    QRectF place(0, 0, metrics.horizontalAdvance(shown), line.height());
    place.moveCenter(line.center());
    // The terms are sought in the shortened text, because the ranges must fit what is drawn. A
    // match in the part cut out is not marked.
    HitWriting(painter, font, ink(), SearchText::ranges(terms, shown, 0, mostHits), Palette::paper).draw(place, shown);
}

} // namespace

TilePainter::TilePainter(QObject *parent) : QObject(parent), m_painted(roomForTiles)
{
    const auto forget = [this](const QString &file) {
        // An empty path stands for all tiles. The cast gives both branches the type void, as
        // remove() returns a bool.
        file.isEmpty() ? m_painted.clear() : void(m_painted.remove(file));
        emit changed(file);
    };
    connect(&Pictures::shared(), &Pictures::loaded, this, forget);
    connect(&MediaFacts::shared(), &MediaFacts::measured, this, forget);
    connect(&Appearance::shared(), &Appearance::changed, this, [forget] { forget({}); });
    // "Just now" doesn't stay true.
    m_clock.start(std::chrono::minutes(1));
    connect(&m_clock, &QTimer::timeout, this, [forget] { forget({}); });
}

void TilePainter::paint(QPainter &painter, QPoint place, const Tile &tile, bool isPassing)
{
    const QString &file = tile.attachment.file.path;
    const qreal scale = painter.device()->devicePixelRatioF();
    const Painted *known = m_painted.object(file);
    // A provisional picture will do for a passing tile, but not for one that stays: that is
    // painted again. A missing file therefore never gets a lasting entry, and is painted at each
    // call.
    if (known && known->tile == tile && known->pixmap.devicePixelRatio() == scale && (isPassing || !known->isProvisional))
        return painter.drawPixmap(place, known->pixmap);
    // A file that was just thrown away is as it was until the list follows, and may come back.
    const bool isProvisional = isPassing || SeenFiles::shared().isMissing(file);
    const QPixmap pixmap = painted(tile, scale, isProvisional);
    // The cost is in kilobytes, at 4 bytes a pixel, and at least 1: 448 by 276 pixels cost 483 + 1
    // = 484, so about a hundred such tiles fit. The cache owns the entry, deletes the earlier one
    // of this path, and may drop the new one at once if it is too large. So `known` is not to be
    // used from here on, and the local pixmap is drawn.
    m_painted.insert(file, new Painted{tile, pixmap, isProvisional}, pixmap.width() * pixmap.height() * 4 / 1024 + 1);
    painter.drawPixmap(place, pixmap);
}

QPixmap TilePainter::painted(const Tile &tile, qreal scale, bool isProvisional)
{
    static const QFont nameFont = Fonts::interface(12), dateFont = Fonts::interface(11);
    const AttachmentFile &file = tile.attachment.file;
    // The pixmap is sized in device pixels; with its ratio set before the painter starts,
    // everything below is drawn in the tile's own units.
    QPixmap pixmap(tile.size * scale);
    pixmap.setDevicePixelRatio(scale);
    pixmap.fill(Palette::paper());
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);

    const QRectF box(0, 0, tile.size.width(), tile.boxHeight);
    const int side = qCeil(tile.boxHeight * scale);
    const FileThumbnail thumbnail = isProvisional ? FileThumbnail::kept(file.path, side) : FileThumbnail::of(file.path, side);
    // Only one frame is drawn. Selection goes before the keyboard's mark, and that before a
    // recognised hit.
    if (tile.isSelected)
        thumbnail.paintFramed(painter, box, tile.hasKeyboard ? Palette::accent : Palette::accent.faded(0.5f), markedFrame);
    else if (tile.hasKeyboard)
        thumbnail.paintFramed(painter, box, Palette::accent, 1);
    else if (tile.attachment.isRecognisedHit)
        thumbnail.paintFramed(painter, box, Palette::searchHitBorder, markedFrame);
    else
        thumbnail.paintFramed(painter, box);

    QRectF line(0, box.bottom() + gapAboveName, box.width(), QFontMetricsF(nameFont).height());
    write(painter, line, nameFont, file.name, Palette::text, tile.searchTerms);
    line = QRectF(0, line.bottom() + gapAboveDate, box.width(), QFontMetricsF(dateFont).height());
    write(painter, line, dateFont, DateText::list(file.modified.dateTime()), Palette::secondaryText);
    return pixmap;
}
