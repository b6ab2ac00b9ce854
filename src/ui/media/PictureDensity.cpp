/*
 * Reads how many pixels an inch a picture file claims to have, without decoding the picture.
 * pictureDensity() tells the format by the first bytes and hands the device to ofPng(), ofJpeg()
 * or TiffDirectory, which step from block to block by the lengths and offsets in the file. What
 * they find goes through density(), which rounds it and turns an empty or meaningless value into
 * nothing. The device must allow seeking.
 */
#include "ui/media/PictureDensity.h"

#include <QBuffer>
#include <QtEndian>

#include <cmath>

namespace {

constexpr double centimetresPerInch = 2.54;

/// What programs of this desktop write when they mean nothing by it, for screenshots above all.
constexpr QSizeF noDensity(96, 96);

/// Files count pixels a metre, and so miss the round number by a little.
std::optional<QSizeF> density(double across, double down)
{
    // PNG stores 300 an inch as 11811 a metre, which comes back as 299.9994 and is rounded to 300.
    // 3780 a metre gives 96.012, so 96, which counts as no density. Zero in either direction gives
    // nothing too.
    const QSizeF density(std::round(across * 10) / 10, std::round(down * 10) / 10);
    return density.isEmpty() || density == noDensity ? std::nullopt : std::optional(density);
}

template <typename Number> Number bigEndian(const QByteArray &bytes, qsizetype at)
{
    // Beyond the end of the bytes the number is 0, so callers can read from a short block without
    // checking first.
    return at + qsizetype(sizeof(Number)) <= bytes.size() ? qFromBigEndian<Number>(bytes.constData() + at) : Number{};
}

std::optional<QSizeF> ofPng(QIODevice &file)
{
    // The density stands before the pixels, in one of a few small chunks.
    for (int chunk = 0; chunk < 64; ++chunk) {
        // Four bytes of length, then four of type. At the end of the file the type comes out too
        // short, which ends the search below.
        const QByteArray head = file.read(8);
        const auto length = bigEndian<quint32>(head, 0);
        const QByteArray type = head.sliced(std::min<qsizetype>(4, head.size()));
        if (type == "pHYs") {
            const QByteArray content = file.read(9);
            constexpr char metre = 1;
            if (content.size() < 9 || content[8] != metre)
                return {};
            return density(bigEndian<quint32>(content, 0) * centimetresPerInch / 100, bigEndian<quint32>(content, 4) * centimetresPerInch / 100);
        }
        // The length covers the content alone; the 4 more are the checksum behind it.
        if (type.size() < 4 || type == "IDAT" || !file.seek(file.pos() + length + 4))
            return {};
    }
    return {};
}

/// A TIFF file, which is also what cameras put into their JPEG files.
class TiffDirectory {
public:
    explicit TiffDirectory(QIODevice &file) : m_file(file), m_isLittle(file.peek(2) == "II") {}

    std::optional<QSizeF> density()
    {
        // Byte 4 holds the offset of the directory. Offsets count from the start of the device, so
        // a TIFF inside another file needs a device of its own.
        if (!m_file.seek(4) || !m_file.seek(number<quint32>()))
            return {};
        double across = 0, down = 0;
        // Inches, unless the directory names another unit.
        int unit = 2;
        const int count = std::min<int>(number<quint16>(), 512);
        for (int i = 0; i < count; ++i) {
            const auto tag = number<quint16>();
            // An entry has 12 bytes: tag 2, type 2, count 4, value 4. This passes over type and
            // count.
            m_file.skip(6);
            const qint64 value = m_file.pos();
            if (tag == 0x11a)
                across = ratio();
            else if (tag == 0x11b)
                down = ratio();
            else if (tag == 0x128)
                unit = number<quint16>();
            // To the next entry, wherever ratio() has moved the position to.
            if (!m_file.seek(value + 4))
                return {};
        }
        // Unit 3 is the centimetre: 118.11 times 2.54 gives 300 an inch. Unit 1 means that the
        // numbers are a mere proportion, so there is no density.
        const double scale = unit == 3 ? centimetresPerInch : 1;
        return unit == 1 ? std::nullopt : ::density(across * scale, down * scale);
    }

private:
    template <typename Number> Number number()
    {
        Number value{};
        m_file.read(reinterpret_cast<char *>(&value), sizeof value);
        return m_isLittle ? qFromLittleEndian(value) : qFromBigEndian(value);
    }
    /// It stands elsewhere; here is where.
    double ratio()
    {
        if (!m_file.seek(number<quint32>()))
            return 0;
        const auto above = number<quint32>(), below = number<quint32>();
        // A denominator of 0 gives 0, which density() turns into nothing.
        return below ? double(above) / below : 0;
    }

    QIODevice &m_file;
    const bool m_isLittle;
};

std::optional<QSizeF> ofJpeg(QIODevice &file)
{
    std::optional<QSizeF> ofCamera;
    for (int segment = 0; segment < 64; ++segment) {
        const QByteArray head = file.read(4);
        const auto marker = bigEndian<quint16>(head, 0);
        const auto length = bigEndian<quint16>(head, 2);
        constexpr int application0 = 0xffe0, application1 = 0xffe1, scan = 0xffda;
        // Ends at what is no marker, where the compressed picture begins, or at a length too small
        // to include its own two bytes.
        if (marker < 0xff00 || marker == scan || length < 2)
            break;
        // The length includes its own two bytes, which are already read: 16 means that 14 more
        // follow.
        const qint64 next = file.pos() + length - 2;
        if (marker == application0) {
            const QByteArray content = file.read(12);
            // Byte 7 is the unit: 1 for inches, 2 for centimetres. Anything else scales to 0, so
            // density() finds nothing and the search goes on.
            const double scale = content.size() < 12 || !content.startsWith("JFIF") ? 0 : content[7] == 1 ? 1 : content[7] == 2 ? centimetresPerInch : 0;
            if (const auto found = density(bigEndian<quint16>(content, 8) * scale, bigEndian<quint16>(content, 10) * scale))
                return found;
        } else if (marker == application1 && !ofCamera && file.peek(6) == QByteArrayView("Exif\0\0", 6)) {
            QByteArray content = file.read(length - 2).sliced(6);
            QBuffer directory(&content);
            directory.open(QIODevice::ReadOnly);
            ofCamera = TiffDirectory(directory).density();
        }
        if (!file.seek(next))
            break;
    }
    // Reached when no JFIF segment gave a density; one that does wins, even if the camera's came
    // before it.
    return ofCamera;
}

} // namespace

std::optional<QSizeF> pictureDensity(QIODevice &file)
{
    // The device has to stand at its beginning: the peek goes by the current position, the seeks
    // below by absolute ones.
    const qint64 start = file.pos();
    const QByteArray head = file.peek(8);
    std::optional<QSizeF> found;
    if (head.startsWith("\x89PNG") && file.seek(8))
        found = ofPng(file);
    else if (head.startsWith("\xff\xd8") && file.seek(2))
        found = ofJpeg(file);
    else if (head.startsWith(QByteArrayView("II*\0", 4)) || head.startsWith(QByteArrayView("MM\0*", 4)))
        found = TiffDirectory(file).density();
    file.seek(start);
    return found;
}
