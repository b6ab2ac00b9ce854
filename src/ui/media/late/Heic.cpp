#include <QColorSpace>
#include <QImageIOPlugin>

#include <libheif/heif.h>

#include <cstring>
#include <memory>

namespace {

template <auto free> struct Free {
    template <typename Type> void operator()(Type *object) const { free(object); }
};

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
        if (QImage room; !allocateImage(option(Size).toSize(), format, &room))
            return false;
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
