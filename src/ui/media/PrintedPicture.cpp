/*
 * Decodes a JPEG of four inks and converts it to screen colours with the profile embedded in it.
 * Decoder wraps the JPEG library: open() has to succeed before size(), colours() and readLine()
 * mean anything. readPrintedPicture() then passes one line after the other through the colour
 * transform into the image, and returns a null image where the file doesn't qualify.
 */
#include "ui/media/PrintedPicture.h"

#include <QFile>

#include <csetjmp>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include <jpeglib.h>
#include <lcms2.h>

namespace {

/// The library tells of errors by a jump, so nothing here has anything to clean up but this.
class Decoder {
public:
    Decoder()
    {
        m_jpeg.err = jpeg_std_error(&m_errors.manager);
        // The library's own handler would end the process. It knows only the manager, but as that
        // is the first member of Errors, its address leads to the jump buffer as well.
        m_errors.manager.error_exit = [](j_common_ptr jpeg) { std::longjmp(reinterpret_cast<Errors *>(jpeg->err)->jump, 1); };
        m_errors.manager.output_message = [](j_common_ptr) {};
        jpeg_create_decompress(&m_jpeg);
    }
    ~Decoder()
    {
        jpeg_destroy_decompress(&m_jpeg);
        std::free(m_profile);
    }
    // The library's struct points into `m_errors`, so a copy would report to the wrong object.
    Q_DISABLE_COPY_MOVE(Decoder)

    /// False for anything but four colours with a profile.
    bool open(std::FILE *file, const QSize &least)
    {
        // Arrives here a second time, with 1, after an error. The jump needs a function that
        // hasn't returned yet, so readLine() sets its own.
        if (setjmp(m_errors.jump))
            return false;
        jpeg_stdio_src(&m_jpeg, file);
        // The profile lies in these markers, which are skipped unless this is asked for before the
        // header is read.
        jpeg_save_markers(&m_jpeg, JPEG_APP0 + 2, 0xffff);
        if (jpeg_read_header(&m_jpeg, TRUE) != JPEG_HEADER_OK || m_jpeg.num_components != 4 || !jpeg_read_icc_profile(&m_jpeg, &m_profile, &m_profileSize))
            return false;
        m_jpeg.out_color_space = JCS_CMYK;
        // Halves as long as both sides stay large enough: 4000x3000 for at least 900x700 stops at
        // a quarter, 1000x750, as 500 would be too narrow.
        while (m_jpeg.scale_denom < 8 && int(m_jpeg.image_width / m_jpeg.scale_denom / 2) >= least.width() && int(m_jpeg.image_height / m_jpeg.scale_denom / 2) >= least.height())
            m_jpeg.scale_denom *= 2;
        return jpeg_start_decompress(&m_jpeg);
    }
    QSize size() const { return QSize(int(m_jpeg.output_width), int(m_jpeg.output_height)); }
    bool readLine(uchar *line)
    {
        if (setjmp(m_errors.jump))
            return false;
        return jpeg_read_scanlines(&m_jpeg, &line, 1) == 1;
    }
    /// From its lines to those of an image; null when the profile is no good.
    cmsHTRANSFORM colours() const
    {
        const cmsHPROFILE press = cmsOpenProfileFromMem(m_profile, m_profileSize), screen = cmsCreate_sRGBProfile();
        // Whoever writes this marker writes ink as light.
        const cmsHTRANSFORM transform = press ? cmsCreateTransform(press, m_jpeg.saw_Adobe_marker ? TYPE_CMYK_8_REV : TYPE_CMYK_8, screen, TYPE_BGRA_8, INTENT_PERCEPTUAL, 0) : nullptr;
        if (press)
            cmsCloseProfile(press);
        cmsCloseProfile(screen);
        return transform;
    }

private:
    struct Errors {
        jpeg_error_mgr manager;
        std::jmp_buf jump;
    } m_errors;
    jpeg_decompress_struct m_jpeg;
    JOCTET *m_profile = nullptr;
    unsigned m_profileSize = 0;
};

} // namespace

QImage readPrintedPicture(const QString &path, const QSize &least)
{
    // Declared before the decoder, so it is closed after the decoder is gone.
    const std::unique_ptr<std::FILE, decltype(&std::fclose)> file(std::fopen(QFile::encodeName(path).constData(), "rbe"), &std::fclose);
    Decoder decoder;
    if (!file || !decoder.open(file.get(), least))
        return {};
    const std::unique_ptr<void, decltype(&cmsDeleteTransform)> colours(decoder.colours(), &cmsDeleteTransform);
    QImage image(decoder.size(), QImage::Format_RGB32);
    if (!colours || image.isNull())
        return {};
    // The transform leaves the fourth byte of a pixel alone, so it has to be set here. Lines that
    // can't be read stay white.
    image.fill(Qt::white);
    QByteArray line(4 * image.width(), Qt::Uninitialized);
    for (int y = 0; y < image.height() && decoder.readLine(reinterpret_cast<uchar *>(line.data())); ++y)
        cmsDoTransform(colours.get(), line.constData(), image.scanLine(y), cmsUInt32Number(image.width()));
    return image;
}
