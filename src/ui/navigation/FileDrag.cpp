#include "ui/navigation/FileDrag.h"

#include "ui/navigation/SelectedRow.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/Fonts.h"

#include <QDrag>
#include <QFontMetrics>
#include <QMimeData>
#include <QPainter>
#include <QUrl>
#include <QWidget>

namespace {

constexpr int widestLabel = 220;
constexpr int height = 26;
constexpr int padding = 10;

QPixmap picture(const QString &label, qreal scale)
{
    const QFont font = Fonts::interface(13);
    const QFontMetrics metrics(font);
    const QString text = metrics.elidedText(WholeSigns::joined(label), Qt::ElideMiddle, widestLabel);
    const QSize size(metrics.horizontalAdvance(text) + 2 * padding, height);
    QPixmap pixmap(size * scale);
    pixmap.setDevicePixelRatio(scale);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    ControlPainting::box(painter, QRectF(QPointF(), size), SelectedRow::radius, Palette::selectedContent());
    painter.setFont(font);
    painter.setPen(Palette::onSelectedContent());
    painter.drawText(QRect(QPoint(), size), Qt::AlignCenter, text);
    return pixmap;
}

} // namespace

void FileDrag::start(QWidget &source, const QStringList &files, const QString &label)
{
    QList<QUrl> urls;
    for (const QString &file : files)
        urls.append(QUrl::fromLocalFile(file));
    auto *data = new QMimeData;
    data->setUrls(urls);
    auto *drag = new QDrag(&source);
    drag->setMimeData(data);
    drag->setPixmap(picture(label, source.devicePixelRatioF()));
    drag->setHotSpot({-12, height / 2});
    // Other programs get copies: what they moved would be missing here.
    drag->exec(Qt::CopyAction);
}
