/*
 * Plays real files through MediaPlayer and checks its state from start to end. Recordings are
 * written by recording(), while the film is copied from the test data. The position is empty
 * before playing, after stop() and after the end, but stays during a pause.
 */
#include "ui/media/MediaPlayer.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>
#include <QtEndian>

using namespace Qt::StringLiterals;

class MediaPlayerTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;

    /// Silence.
    QString recording(int milliseconds)
    {
        // The bytes of a number in the order WAV wants. Its type decides how many are written,
        // hence the casts to 16 or 32 bits below.
        const auto number = [](auto value) { value = qToLittleEndian(value); return QByteArray(reinterpret_cast<const char *>(&value), sizeof value); };
        // One channel with two bytes a sample: 200 ms make 8000 * 2 * 200 / 1000 = 3200 bytes. The
        // product is formed in 32 bits, which is enough for about 268 seconds.
        const quint32 rate = 8000, length = rate * 2 * milliseconds / 1000;
        // A space, a percent sign and Japanese letters, which a path has to survive on its way to
        // the player.
        QFile file(m_folder.filePath(u"録音 %1%.wav"_s.arg(milliseconds)));
        if (file.open(QIODevice::WriteOnly))
            file.write("RIFF" + number(length + 36) + "WAVEfmt " + number(quint32(16)) + number(quint16(1)) + number(quint16(1)) + number(rate)
                       + number(rate * 2) + number(quint16(2)) + number(quint16(16)) + "data" + number(length) + QByteArray(length, 0));
        return file.fileName();
    }

private slots:
    void playsAndPauses()
    {
        MediaPlayer player(recording(30000));
        QCOMPARE(player.position(), std::nullopt);
        player.toggle();
        QVERIFY(player.isPlaying());
        // Also ends when the player gives up, as on a machine without sound; the test is then
        // skipped. An empty position compares as less than any number.
        QTRY_VERIFY(player.position() > 0.1 || !player.isPlaying());
        if (!player.isPlaying())
            QSKIP("Nothing can be heard here");
        player.toggle();
        QVERIFY(!player.isPlaying());
        QVERIFY(player.position() > 0.1);
        player.stop();
        QCOMPARE(player.position(), std::nullopt);
    }

    void aFilmShowsItsPictures()
    {
        const QString film = m_folder.filePath(u"映画.mp4"_s);
        QVERIFY(QFile::copy(QFINDTESTDATA("turned.mp4"), film));
        MediaPlayer player(film);
        QSize shown;
        // Keeps the largest size seen, because the picture is gone again when the film ends.
        connect(&player, &MediaPlayer::changed, this, [&] { shown = shown.expandedTo(player.picture().size()); });
        player.toggle();
        QTRY_VERIFY_WITH_TIMEOUT(!player.isPlaying(), 30'000);
        QCOMPARE(shown, QSize(32, 64));
        QVERIFY(player.picture().isNull());
    }

    void endsAtTheStart()
    {
        MediaPlayer player(recording(200));
        player.toggle();
        QTRY_VERIFY(!player.isPlaying());
        QCOMPARE(player.position(), std::nullopt);
    }
};

QTEST_MAIN(MediaPlayerTest)
#include "MediaPlayerTest.moc"
