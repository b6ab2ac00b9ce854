#include <QColorSpace>
#include <QImageIOPlugin>
#include <QtEndian>

#include <libheif/heif.h>
#include <libheif/heif_plugin.h>

#include <algorithm>
#include <memory>

namespace {

template <auto free> struct Free {
    template <typename Type> void operator()(Type *object) const { free(object); }
};

/// The head of a picture as the codec writes it, where a 3 behind two zeros only keeps them apart from what follows.
class Bits {
public:
    explicit Bits(QByteArrayView bytes) : m_bytes(bytes) {}

    quint32 next(int count)
    {
        quint32 value = 0;
        for (; count > 0; --count)
            value = value << 1 | bit();
        return value;
    }
    /// With as many zeros before it as it has bits more than one.
    quint32 number()
    {
        int zeros = 0;
        while (zeros < 32 && !isAtEnd() && bit() == 0)
            ++zeros;
        return zeros < 32 ? (1u << zeros) - 1 + next(zeros) : ~0u;
    }
    bool isAtEnd() const { return m_at >= m_bytes.size(); }

private:
    quint32 bit()
    {
        if (m_bit == 0 && m_at >= 2 && !isAtEnd() && m_bytes[m_at] == 3 && m_bytes[m_at - 1] == 0 && m_bytes[m_at - 2] == 0)
            ++m_at;
        if (isAtEnd())
            return 0;
        const quint32 bit = uchar(m_bytes[m_at]) >> (7 - m_bit) & 1;
        m_bit = (m_bit + 1) % 8;
        m_at += m_bit == 0;
        return bit;
    }

    QByteArrayView m_bytes;
    qsizetype m_at = 0;
    int m_bit = 0;
};

/// How large a picture the codec makes room for, by a head that may begin there; empty when it is none.
QSize codedSize(QByteArrayView bytes)
{
    Bits bits(bytes);
    const quint32 layers = bits.next(7) & 7;
    const auto skip = [&bits](int count) { while (count-- > 0) bits.next(1); };
    skip(1 + 88 + 8);
    quint32 parts[7] = {};
    for (quint32 layer = 0; layer < layers; ++layer)
        parts[layer] = bits.next(2);
    skip(layers > 0 ? 2 * int(8 - layers) : 0);
    for (const quint32 part : parts)
        skip((part & 2 ? 88 : 0) + (part & 1 ? 8 : 0));
    const quint32 number = bits.number(), colours = bits.number();
    skip(colours == 3);
    const quint32 width = bits.number(), height = bits.number();
    constexpr quint32 most = 70'000; // for the codec, too
    const bool isHead = !bits.isAtEnd() && number < 16 && colours < 4 && width <= most && height <= most;
    return isHead ? QSize(int(width), int(height)) : QSize();
}

/// The largest one in a file. It may be another than the file says.
QSize largestCoded(const QByteArray &file)
{
    QSize largest(0, 0);
    qsizetype endOfHeads = 0;
    for (qsizetype at = 4; at + 2 < file.size(); ++at) {
        const quint32 length = qFromBigEndian<quint32>(file.constData() + at - 4);
        if (file[at] == 'h' && QByteArrayView(file).sliced(at).startsWith("hvcC"))
            endOfHeads = length < 31 ? file.size() : std::max(endOfHeads, at - 4 + qsizetype(length)); // a lesser one stands for another
        if ((file[at] & 0x7f) != 0x42 || uchar(file[at + 1]) > 7)
            continue;
        // Its length stands before it: among the heads in two bytes, among the pixels in four. Two would fit so many places there that
        // some photographs seemed huge by chance.
        if ((length < 15 || length > file.size() - at) && (at >= endOfHeads || (length & 0xffff) < 15))
            continue;
        const QSize size = codedSize(QByteArrayView(file).sliced(at + 2));
        if (qint64(size.width()) * size.height() > qint64(largest.width()) * largest.height())
            largest = size;
    }
    return largest;
}

/// Such a file may hold a picture of another codec, too, and the size that is known before is no limit for these.
void refuseOtherCodecs()
{
    static const heif_decoder_plugin &refusal = *[] { // never destroyed: the library keeps it
        auto *plugin = new heif_decoder_plugin{};
        plugin->plugin_api_version = 1;
        plugin->get_plugin_name = [] { return "none"; };
        plugin->does_support_format = [](heif_compression_format format) { return format == heif_compression_HEVC ? 0 : 1000; }; // before all others
        plugin->new_decoder = [](void **) { return heif_error{heif_error_Unsupported_feature, heif_suberror_Unsupported_codec, "refused"}; };
        return plugin;
    }();
    [[maybe_unused]] static const heif_error registered = heif_register_decoder_plugin(&refusal);
}

/// The photographs of many telephones.
class Handler final : public QImageIOHandler {
public:
    static bool canRead(QIODevice &device)
    {
        const QByteArray head = device.peek(12);
        return head.size() == 12 && heif_check_filetype(reinterpret_cast<const uint8_t *>(head.constData()), 12) == heif_filetype_yes_supported;
    }

    bool canRead() const override
    {
        if (!m_picture && !canRead(*device()))
            return false;
        const_cast<Handler *>(this)->setFormat("heic");
        return true;
    }

    bool read(QImage *image) override
    {
        if (!open())
            return false;
        const bool hasAlpha = heif_image_handle_has_alpha_channel(m_picture.get());
        const QImage::Format format = hasAlpha ? QImage::Format_RGBA8888 : QImage::Format_RGB888;
        // A small file can claim any size. Pictures of all other kinds are refused like this, too.
        for (const QSize &size : {option(Size).toSize(), largestCoded(m_data)}) {
            if (QImage room; !size.isEmpty() && !allocateImage(size, format, &room))
                return false;
        }
        heif_image *decoded = nullptr;
        heif_decode_image(m_picture.get(), &decoded, heif_colorspace_RGB, hasAlpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, nullptr);
        const std::unique_ptr<heif_image, Free<heif_image_release>> owner(decoded);
        int stride = 0;
        const uint8_t *pixels = decoded ? heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride) : nullptr;
        if (!pixels)
            return false;
        const QImage view(pixels, heif_image_get_width(decoded, heif_channel_interleaved), heif_image_get_height(decoded, heif_channel_interleaved),
                          stride, format);
        *image = m_scaledSize.isEmpty() ? view : view.scaled(m_scaledSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
        image->detach(); // in its own size, it still is the decoder's
        // Telephones record more colours than the usual ones.
        QByteArray profile(qsizetype(heif_image_handle_get_raw_color_profile_size(m_picture.get())), Qt::Uninitialized);
        if (!profile.isEmpty() && heif_image_handle_get_raw_color_profile(m_picture.get(), profile.data()).code == heif_error_Ok)
            image->setColorSpace(QColorSpace::fromIccProfile(profile));
        return !image->isNull();
    }

    bool supportsOption(ImageOption option) const override { return option == Size || option == ScaledSize; }
    void setOption(ImageOption option, const QVariant &value) override
    {
        if (option == ScaledSize)
            m_scaledSize = value.toSize();
    }
    QVariant option(ImageOption option) const override
    {
        // The size is upright already, like the pixels.
        if (option == Size && const_cast<Handler *>(this)->open())
            return QSize(heif_image_handle_get_width(m_picture.get()), heif_image_handle_get_height(m_picture.get()));
        return option == ScaledSize ? QVariant(m_scaledSize) : QVariant();
    }

private:
    bool open()
    {
        if (m_picture)
            return true;
        refuseOtherCodecs();
        m_data = device()->readAll();
        m_file.reset(heif_context_alloc());
        heif_image_handle *picture = nullptr;
        if (heif_context_read_from_memory_without_copy(m_file.get(), m_data.constData(), size_t(m_data.size()), nullptr).code == heif_error_Ok)
            heif_context_get_primary_image_handle(m_file.get(), &picture);
        m_picture.reset(picture);
        return picture != nullptr;
    }

    QByteArray m_data;
    std::unique_ptr<heif_context, Free<heif_context_free>> m_file;
    std::unique_ptr<heif_image_handle, Free<heif_image_handle_release>> m_picture;
    QSize m_scaledSize;
};

} // namespace

class HeicPlugin final : public QImageIOPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QImageIOHandlerFactoryInterface_iid FILE "Heic.json")
public:
    Capabilities capabilities(QIODevice *device, const QByteArray &format) const override
    {
        if (format == "heic" || format == "heif")
            return CanRead;
        return format.isEmpty() && device && device->isReadable() && Handler::canRead(*device) ? Capabilities(CanRead) : Capabilities();
    }
    QImageIOHandler *create(QIODevice *device, const QByteArray &format) const override
    {
        auto *handler = new Handler;
        handler->setDevice(device);
        handler->setFormat(format);
        return handler;
    }
};

#include "Heic.moc"
