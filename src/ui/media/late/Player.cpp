// Plays one recording or film, in a program of its own: without a sound device, or when the sound server ends, the player's library
// crashes or stands still.
//
// Each letter that comes in plays or pauses. What goes out are lines with the seconds played and the size of the film's picture at that
// moment, and behind each the picture itself, 32 bits for a pixel. Ends after the last sound.

#include "ui/media/FilmFile.h"

#include <QAudioOutput>
#include <QFile>
#include <QGuiApplication>
#include <QMediaPlayer>
#include <QSocketNotifier>
#include <QTimer>
#include <QTransform>
#include <QUrl>
#include <QVideoFrame>
#include <QVideoSink>

#include <cstdio>
#include <unistd.h>

using namespace std::chrono_literals;

extern "C" FilmFile *openFilm(const QString &path);

namespace {

/// Larger pictures would come too late.
constexpr QSize mostPixels{1280, 720};

QImage picture(const QVideoFrame &frame, int turn)
{
    const QImage image = frame.toImage().convertToFormat(QImage::Format_RGB32);
    const QSize size = image.size().scaled(mostPixels, Qt::KeepAspectRatio);
    const QImage small = image.width() > size.width() ? image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : image;
    return turn ? small.transformed(QTransform().rotate(turn)) : small;
}

void tell(double seconds, const QImage &image)
{
    std::printf("%f %d %d\n", seconds, image.width(), image.height());
    std::fwrite(image.constBits(), 1, size_t(image.sizeInBytes()), stdout);
    std::fflush(stdout);
}

} // namespace

int main(int argc, char **argv)
{
    // The other backend lacks readers for common files.
    qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    // It shows nothing itself, and needs no graphics card for that.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qunsetenv("DISPLAY");
    QGuiApplication application(argc, argv);
    QFile file(application.arguments().value(1));
    // A play list that calls itself a recording would have others read, even from the web.
    const std::unique_ptr<FilmFile> film(openFilm(file.fileName()));
    if (!film || !file.open(QIODevice::ReadOnly))
        return 1;
    const bool hasPicture = !film->size().isEmpty();

    QAudioOutput speakers;
    QVideoSink screen;
    QMediaPlayer player;
    player.setAudioOutput(&speakers);
    if (hasPicture)
        player.setVideoSink(&screen);
    QObject::connect(&player, &QMediaPlayer::mediaStatusChanged, &application, [](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia)
            QCoreApplication::quit();
    });
    // By its address, the player finds no file with other letters than English ones in its path.
    player.setSourceDevice(&file, QUrl::fromLocalFile(file.fileName()));

    QTimer clock;
    qint64 shown = -1;
    clock.callOnTimeout([&] {
        const QVideoFrame frame = screen.videoFrame();
        const bool isNew = frame.isValid() && std::exchange(shown, frame.startTime()) != frame.startTime();
        if (isNew || !hasPicture)
            tell(double(player.position()) / 1000, isNew ? picture(frame, film->turn()) : QImage());
    });
    QSocketNotifier commands(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&commands, &QSocketNotifier::activated, &application, [&] {
        char command = 0;
        if (read(STDIN_FILENO, &command, 1) <= 0)
            return QCoreApplication::quit(); // nobody listens any more
        if (player.playbackState() == QMediaPlayer::PlayingState) {
            player.pause();
            clock.stop();
        } else {
            player.play();
            clock.start(hasPicture ? 15ms : 250ms);
        }
    });
    return application.exec();
}
