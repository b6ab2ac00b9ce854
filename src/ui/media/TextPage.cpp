/*
 * Draws the first 4096 bytes of a text on a white sheet, laid out in units of 300×400 and scaled
 * to the box.
 */
#include "ui/media/TextPage.h"

#include "core/notes/NoteEncoding.h"
#include "ui/theme/Fonts.h"

#include <QFile>
#include <QFontMetrics>
#include <QPainter>

namespace {

constexpr QSize sheet(300, 400);
constexpr int margin = 20;
constexpr qint64 mostBytes = 4096;

} // namespace

QImage textPage(const QString &path, const QSize &box, bool isToBeRead)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QByteArray bytes = file.read(mostBytes);
    // With no line break in the first 4096 bytes of a longer file, -1 + 1 cuts to nothing, and
    // there is no page.
    if (!file.atEnd())
        bytes.truncate(bytes.lastIndexOf('\n') + 1); // not within a character
    const auto text = NoteEncoding::decode(bytes);
    // A null character gives away a binary file that happens to decode.
    if (!text || text->isEmpty() || text->contains(QChar::Null))
        return {};

    const QRect lines = QFontMetrics(Fonts::interface(12)).boundingRect(QRect({}, sheet).adjusted(margin, margin, -margin, -margin), Qt::TextWordWrap, text->trimmed());
    // Less than 100 of the 400 units in height counts as a few lines.
    if (!isToBeRead && lines.height() < sheet.height() / 4)
        return {};

    QImage image(sheet.scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1}), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    painter.scale(qreal(image.width()) / sheet.width(), qreal(image.height()) / sheet.height());
    painter.setFont(Fonts::interface(12));
    painter.drawText(QRect({}, sheet).adjusted(margin, margin, -margin, -margin), Qt::TextWordWrap, *text);
    return image;
}
