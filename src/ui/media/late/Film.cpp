/*
 * Reads films and recordings through the FFmpeg libraries: how large the picture is, how it is
 * turned, how long it lasts, and single pictures out of it. openFilm hands out a File only when
 * its constructor could open the container. There the first real video stream is chosen, and
 * without one the size and the pictures are empty. Each call of frame() makes a decoder of its
 * own, seeks, lets nextFrame decode up to the wanted second and image scale and turn the result.
 * The container's reading position and the deadline are shared by these calls.
 */
#include "ui/media/FilmFile.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QTransform>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/display.h>
#include <libswscale/swscale.h>
}

#include <chrono>
#include <cmath>

using namespace std::chrono_literals;

namespace {

// FFmpeg's functions take the address of a pointer, to set it to null; here that is only the
// deleter's own copy.
template <typename Type, void (*free)(Type **)> struct Free {
    void operator()(Type *object) const { free(&object); }
};
using Container = std::unique_ptr<AVFormatContext, Free<AVFormatContext, avformat_close_input>>;
using Decoder = std::unique_ptr<AVCodecContext, Free<AVCodecContext, avcodec_free_context>>;
using Packet = std::unique_ptr<AVPacket, Free<AVPacket, av_packet_free>>;
using Frame = std::unique_ptr<AVFrame, Free<AVFrame, av_frame_free>>;

/// A damaged file may lead the reader round in circles.
constexpr auto longestRead = 10s;

// FFmpeg asks this while it reads; anything but 0 breaks the reading off with an error.
int isOverdue(void *deadline)
{
    return static_cast<QDeadlineTimer *>(deadline)->hasExpired();
}

class File final : public FilmFile {
public:
    explicit File(const QString &path)
    {
        AVFormatContext *container = avformat_alloc_context();
        // The address of a member is kept here, so a File must stay where it was made. The
        // deadline already runs, and covers opening as well as looking for streams.
        container->interrupt_callback = {isOverdue, &m_deadline};
        // Only files that hold sound and pictures themselves: a play list would have others read, even from the web.
        AVDictionary *options = nullptr;
        av_dict_set(&options, "protocol_whitelist", "file", 0);
        av_dict_set(&options, "format_whitelist", "mov,mp4,mp3,wav,aiff,flac,ogg,aac,amr,caf,matroska,webm,avi,asf", 0);
        // With "file:" before it, a path that has a colon in it isn't taken for another protocol.
        const int result = avformat_open_input(&container, ("file:" + QFile::encodeName(path)).constData(), nullptr, &options);
        av_dict_free(&options);
        if (result < 0)
            return; // the container is freed then
        m_container.reset(container);
        if (avformat_find_stream_info(container, nullptr) < 0) {
            m_container.reset();
            return;
        }
        for (unsigned i = 0; i < container->nb_streams && !m_stream; ++i) {
            AVStream *stream = container->streams[i];
            const bool isCover = stream->disposition & AV_DISPOSITION_ATTACHED_PIC;
            if (stream->codecpar->codec_type == AVMEDIA_TYPE_VIDEO && !isCover)
                m_stream = stream;
        }
    }

    bool isOpen() const { return m_container != nullptr; }

    QSizeF size() const override
    {
        if (!m_stream)
            return {};
        // Pixels need not be square: 720 x 576 with a shape of 16:15 is shown as 768 x 576, and as
        // 576 x 768 when turned by 90 degrees.
        const AVRational shape = av_guess_sample_aspect_ratio(m_container.get(), m_stream, nullptr);
        const double stretched = shape.num > 0 && shape.den > 0 ? av_q2d(shape) : 1;
        const QSizeF size(std::round(m_stream->codecpar->width * stretched), m_stream->codecpar->height);
        return turn() % 180 ? size.transposed() : size;
    }

    int turn() const override
    {
        const uint8_t *matrix = m_stream ? av_stream_get_side_data(m_stream, AV_PKT_DATA_DISPLAYMATRIX, nullptr) : nullptr;
        // FFmpeg counts against the clock, QTransform::rotate with it, hence the minus. A broken
        // matrix gives no number, which then counts as not turned.
        const double angle = matrix ? -av_display_rotation_get(reinterpret_cast<const int32_t *>(matrix)) : 0;
        // To the nearest quarter, from 0 to 270: -90 stays -90 after the first remainder and
        // becomes 270.
        return std::isfinite(angle) ? (int(std::round(angle / 90)) * 90 % 360 + 360) % 360 : 0;
    }

    std::optional<double> seconds() const override
    {
        if (m_container->duration == AV_NOPTS_VALUE)
            return {};
        return double(m_container->duration) / AV_TIME_BASE;
    }

    QImage frame(double second, const QSize &box) override
    {
        m_deadline = QDeadlineTimer(longestRead);
        const AVCodec *codec = m_stream ? avcodec_find_decoder(m_stream->codecpar->codec_id) : nullptr;
        const Decoder decoder(codec ? avcodec_alloc_context3(codec) : nullptr);
        if (!decoder || avcodec_parameters_to_context(decoder.get(), m_stream->codecpar) < 0 || avcodec_open2(decoder.get(), codec, nullptr) < 0)
            return {};
        // Without a certain stream (-1), the seek counts in AV_TIME_BASE, so 2.5 seconds are
        // 2500000. It goes backward because decoding has to begin at a key frame; nextFrame passes
        // over what lies between.
        const auto time = qint64(second * AV_TIME_BASE);
        if (av_seek_frame(m_container.get(), -1, time, AVSEEK_FLAG_BACKWARD) < 0)
            av_seek_frame(m_container.get(), -1, 0, AVSEEK_FLAG_BACKWARD);
        const Frame frame = nextFrame(*decoder, second);
        return frame ? image(*frame, box) : QImage();
    }

private:
    /// The first frame at this second, or the last one that there is.
    Frame nextFrame(AVCodecContext &decoder, double second)
    {
        const Packet packet(av_packet_alloc());
        Frame frame(av_frame_alloc()), last;
        bool atEnd = false;
        // When time runs out, the latest picture so far is still returned, or null if there was
        // none.
        while (!m_deadline.hasExpired()) {
            const int received = avcodec_receive_frame(&decoder, frame.get());
            if (received == 0) {
                const int64_t time = frame->best_effort_timestamp;
                // A picture without a time can't be compared, and is taken as it is.
                const bool isThere = time == AV_NOPTS_VALUE || time * av_q2d(m_stream->time_base) >= second;
                last = std::move(frame);
                if (isThere)
                    break;
                frame.reset(av_frame_alloc());
            } else if (received != AVERROR(EAGAIN) || atEnd) {
                // Either the decoder has failed or it has given out everything after the end.
                break;
            } else if (av_read_frame(m_container.get(), packet.get()) < 0) {
                atEnd = true;
                // An empty packet makes the decoder hand out the pictures that it still holds
                // back.
                avcodec_send_packet(&decoder, nullptr);
            } else {
                if (packet->stream_index == m_stream->index)
                    avcodec_send_packet(&decoder, packet.get());
                av_packet_unref(packet.get());
            }
        }
        return last;
    }

    QImage image(const AVFrame &frame, const QSize &box) const
    {
        const int turn = this->turn();
        // size() is upright, but the scaler works before turning. A film of 1920 x 1080 turned by
        // 90 degrees is 1080 x 1920, fits a box of 480 x 480 as 270 x 480, and is scaled to 480 x
        // 270 first.
        QSize size = this->size().toSize().scaled(box, Qt::KeepAspectRatio).expandedTo({1, 1});
        if (turn % 180)
            size.transpose();
        const std::unique_ptr<SwsContext, decltype(&sws_freeContext)> scaler(
            sws_getContext(frame.width, frame.height, AVPixelFormat(frame.format), size.width(), size.height(), AV_PIX_FMT_BGRA, SWS_AREA,
                           nullptr, nullptr, nullptr), sws_freeContext);
        // The scaler writes whole blocks, also beyond the end of a line.
        QImage image((size.width() + 31) / 32 * 32, size.height() + 1, QImage::Format_RGB32);
        if (!scaler || image.isNull())
            return {};
        uint8_t *const lines[] = {image.bits()};
        const int lengths[] = {int(image.bytesPerLine())};
        sws_scale(scaler.get(), frame.data, frame.linesize, 0, frame.height, lines, lengths);
        // Cuts off the columns and the line that were only room for the scaler.
        image = image.copy({{}, size});
        return turn ? image.transformed(QTransform().rotate(turn)) : image;
    }

    // Declared before the container, so that it outlives it: closing may still ask for the
    // deadline.
    QDeadlineTimer m_deadline{longestRead};
    Container m_container;
    // Belongs to the container; null when there is no picture but a cover.
    AVStream *m_stream = nullptr;
};

} // namespace

// The caller owns the result, which is null for folders and for what can't be read.
extern "C" Q_DECL_EXPORT FilmFile *openFilm(const QString &path)
{
    if (!QFileInfo(path).isFile())
        return nullptr;
    av_log_set_level(AV_LOG_QUIET);
    auto file = std::make_unique<File>(path);
    return file->isOpen() ? file.release() : nullptr;
}
