/*
 * Starts a drag whose data are file URLs and whose picture is a rounded label beside the pointer.
 * The paths are kept as `FollowedItems` and resolved at each request, not when the drag begins.
 */
#include "ui/navigation/FileDrag.h"

#include "core/notes/FollowedItems.h"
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

/// Whoever asks for the files gets them where they lie by then.
class DraggedFiles : public QMimeData {
public:
    explicit DraggedFiles(const QStringList &files) : m_files(files) {}

    QStringList formats() const override { return {uriList}; }

protected:
    // A format other than the URI list gets an invalid variant.
    QVariant retrieveData(const QString &format, QMetaType) const override
    {
        QVariantList urls;
        for (const QString &file : m_files.now())
            urls.append(QUrl::fromLocalFile(file));
        return format == uriList ? urls : QVariant();
    }

private:
    static constexpr QLatin1StringView uriList{"text/uri-list"};
    const FollowedItems m_files;
};

constexpr int widestLabel = 220;
constexpr int height = 26;
constexpr int padding = 10;

QPixmap picture(const QString &label, qreal scale)
{
    const QFont font = Fonts::interface(13);
    const QFontMetrics metrics(font);
    const QString text = metrics.elidedText(WholeSigns::joined(label), Qt::ElideMiddle, widestLabel);
    const QSize size(metrics.horizontalAdvance(text) + 2 * padding, height);
    // The pixmap is made in device pixels and then told its scale, so that all painting below
    // counts in logical ones: at scale 2 the height of 26 takes 52 pixels.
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
    // Not deleted here: Qt disposes of a `QDrag` itself after `exec`.
    auto *drag = new QDrag(&source);
    drag->setMimeData(new DraggedFiles(files));
    drag->setPixmap(picture(label, source.devicePixelRatioF()));
    // The negative x puts the label 12 to the right of the pointer, and half the height, 13,
    // centres it there.
    drag->setHotSpot({-12, height / 2});
    // Other programs get copies: what they moved would be missing here.
    drag->exec(Qt::CopyAction);
}
