// Plays one recording, in a program of its own: without a sound device, or when the sound server ends, the player's library
// crashes or stands still.
//
// Each line that comes in plays or pauses; each line that goes out tells the seconds played. Ends after the last sound.

#include "ui/media/FilmFile.h"

#include <QAudioOutput>
#include <QCoreApplication>
#include <QMediaPlayer>
#include <QSocketNotifier>
#include <QTimer>
#include <QUrl>

#include <cstdio>
#include <unistd.h>

extern "C" FilmFile *openFilm(const QString &path);

int main(int argc, char **argv)
{
    // The other backend lacks readers for common files.
    qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    QCoreApplication application(argc, argv);
    const QString file = application.arguments().value(1);
    // A play list that calls itself a recording would have others read, even from the web.
    if (!std::unique_ptr<FilmFile>(openFilm(file)))
        return 1;

    QAudioOutput speakers;
    QMediaPlayer player;
    player.setAudioOutput(&speakers);
    QObject::connect(&player, &QMediaPlayer::mediaStatusChanged, &application, [](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia)
            QCoreApplication::quit();
    });
    player.setSource(QUrl::fromLocalFile(file));

    QTimer clock;
    clock.callOnTimeout([&] {
        std::printf("%f\n", double(player.position()) / 1000);
        std::fflush(stdout);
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
            clock.start(250);
        }
    });
    return application.exec();
}
