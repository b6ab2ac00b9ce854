#include "ui/media/PictureFile.h"

#include "ui/media/PictureDensity.h"
#include "ui/media/PrintedPicture.h"
#include "ui/media/VectorFile.h"

#include <QColorSpace>
#include <QFile>
#include <QFileInfo>
#include <QImageReader>
#include <QSemaphore>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;

namespace {

/// For the pictures that are being read, all together, in megabytes. A larger one isn't read at all.
constexpr int roomForReading = 96;
constexpr int largestPicture = 256;
constexpr double mostPixels = 24'000'000; ///< of them, while one is scaled

class Reader {
public:
    explicit Reader(const QString &path) : m_file(path)
    {
        // Opening a pipe would wait for somebody to write into it, and some formats are read as a whole, however large they claim
        // to be.
        const QFileInfo info(path);
        if (!info.isFile() || info.size() > largestPicture * 1'000'000LL || !m_file.open(QIODevice::ReadOnly))
            return;
        m_reader.setDecideFormatFromContent(true);
        m_reader.setAutoTransform(true);
        m_reader.setDevice(&m_file);
        m_isTurned = m_reader.transformation() & QImageIOHandler::TransformationRotate90;
    }

    /// Upright; empty for what is no picture, and for a few formats that don't tell in advance.
    QSize pixels()
    {
        if (!m_file.isOpen() || !m_reader.canRead())
            return {};
        const QSize size = m_reader.size();
        return m_isTurned ? size.transposed() : size;
    }
    QImage read() { return m_reader.read(); }
    QImage read(const QSize &size)
    {
        if (hasTwoColours())
            return scaledTwoColours(m_reader.read(), size);
        if (const QImage printed = format() == "jpeg" ? readPrintedPicture(m_file.fileName(), m_isTurned ? size.transposed() : size) : QImage(); !printed.isNull())
            return upright(printed).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        m_reader.setScaledSize(m_isTurned ? size.transposed() : size);
        return m_reader.read();
    }
    QByteArray format() const { return m_reader.format(); }
    /// Qt's own reader knows only a part of SVG, and can be led astray.
    bool isDrawing() const { return m_file.isOpen() && (format().startsWith("svg") || m_file.fileName().endsWith(".svg"_L1, Qt::CaseInsensitive)); }
    QFile &file() { return m_file; }

private:
    QImage upright(const QImage &image) const
    {
        const auto how = m_reader.transformation();
        const QImage mirrored = image.mirrored(how & QImageIOHandler::TransformationMirror, how & QImageIOHandler::TransformationFlip);
        return m_isTurned ? mirrored.transformed(QTransform().rotate(90)) : mirrored;
    }
    bool hasTwoColours() const
    {
        const QImage::Format format = m_reader.imageFormat();
        return format == QImage::Format_Mono || format == QImage::Format_MonoLSB;
    }
    /// Scaled with the two alone, they get dots for their shades.
    static QImage scaledTwoColours(QImage image, const QSize &size)
    {
        // A large scan would take 32 times its memory.
        while (double(image.width()) * image.height() > mostPixels && image.width() > 4 * size.width())
            image = image.scaled(image.size() / 2);
        return image.convertToFormat(QImage::Format_ARGB32_Premultiplied).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }

    QFile m_file;
    QImageReader m_reader;
    bool m_isTurned = false;
};

std::optional<QSize> sizeOf(Reader &reader)
{
    if (reader.isDrawing()) {
        const auto drawing = VectorFile::open(reader.file().fileName());
        return drawing ? std::optional(drawing->pageSize(0).toSize().expandedTo({1, 1})) : std::nullopt;
    }
    QSize pixels = reader.pixels();
    if (pixels.isEmpty() && reader.file().isOpen())
        pixels = reader.read().size();
    return pixels.isEmpty() ? std::nullopt : std::optional(pixels);
}

/// "photo@2x.png" has two pixels to a point.
int scaleInName(const QString &file)
{
    const QString name = QFileInfo(file).completeBaseName();
    return name.endsWith("@2x"_L1) ? 2 : name.endsWith("@3x"_L1) ? 3 : 1;
}

QSize fitted(const QSize &picture, const QSize &box)
{
    const QSize size = picture.scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1});
    // A place in a row is rounded down to whole pixels: filling it exactly saves scaling at each painting.
    const QSize rest = box - size;
    return rest.width() <= 2 && rest.height() <= 2 ? box : size;
}

/// Megabytes that reading takes. JPEG files are scaled down while they are read.
int cost(const Reader &reader, const QSize &picture, const QSize &wanted)
{
    constexpr double pixelsPerMegabyte = 1 << 18;
    const double whole = double(picture.width()) * picture.height();
    const double scaled = 4.0 * wanted.width() * wanted.height();
    return int(std::ceil((reader.format() == "jpeg" ? std::min(whole, scaled) : whole) / pixelsPerMegabyte));
}

/// What painting takes without converting it each time.
QImage readyToPaint(QImage image)
{
    if (image.colorSpace().isValid() && image.colorSpace() != QColorSpace(QColorSpace::SRgb))
        image.convertToColorSpace(QColorSpace::SRgb);
    image.setDevicePixelRatio(1);
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    return image;
}

} // namespace

std::optional<QSize> PictureFile::pixels(const QString &file)
{
    Reader reader(file);
    return sizeOf(reader);
}

std::optional<QSizeF> PictureFile::size(const QString &file)
{
    Reader reader(file);
    const std::optional<QSize> known = sizeOf(reader);
    if (!known)
        return {};
    const QSize pixels = *known;
    reader.file().seek(0);
    const QSizeF density = pictureDensity(reader.file()).value_or(QSizeF(72, 72));
    const QSizeF size(72 * pixels.width() / density.width(), 72 * pixels.height() / density.height());
    const bool isPlain = std::abs(size.width() - pixels.width()) < 0.5;
    return isPlain ? size / scaleInName(file) : size;
}

QImage PictureFile::read(const QString &file, const QSize &box)
{
    static QSemaphore room(roomForReading);
    [[maybe_unused]] static const bool isLimited = [] { QImageReader::setAllocationLimit(largestPicture); return true; }();

    Reader reader(file);
    if (reader.isDrawing()) {
        const auto drawing = VectorFile::open(file);
        return drawing && !box.isEmpty() ? drawing->image(0, fitted(drawing->pageSize(0).toSize().expandedTo({1, 1}), box)) : QImage();
    }
    const QSize pixels = reader.pixels();
    if (pixels.isEmpty() || box.isEmpty())
        return {};
    const QSize wanted = fitted(pixels, box);
    const int megabytes = std::clamp(cost(reader, pixels, wanted), 1, roomForReading);
    room.acquire(megabytes);
    const QSemaphoreReleaser releaser(room, megabytes);
    return readyToPaint(reader.read(wanted));
}
