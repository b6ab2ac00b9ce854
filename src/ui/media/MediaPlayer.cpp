/*
 * Runs a player process for one file and mirrors what it reports. toggle() starts the process if
 * need be and writes it one empty line each time; read() takes from its output a text line with
 * position, width and height, then the raw pixels of that picture. When the process ends, however
 * that came about, the state handler clears position and picture.
 */
#include "ui/media/MediaPlayer.h"

#include "base/EndedProgram.h"
#include "base/ProgramFiles.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

MediaPlayer::MediaPlayer(const QString &file, QObject *parent) : QObject(parent), m_file(file)
{
    m_player.setArguments({file});
    m_player.setStandardErrorFile(QProcess::nullDevice());
    connect(&m_player, &QProcess::readyReadStandardOutput, this, &MediaPlayer::read);
    connect(&m_player, &QProcess::stateChanged, this, [this](QProcess::ProcessState state) {
        if (state != QProcess::NotRunning)
            return;
        m_isPlaying = false;
        m_position.reset();
        m_picture = {};
        m_coming = {};
        emit changed();
    });
}

void MediaPlayer::read()
{
    bool isNews = false;
    while (true) {
        // Four bytes a pixel: 640 by 360 makes 921600. Rows of Format_RGB32 have no padding, so
        // one read fills the image.
        const qsizetype bytes = 4 * qsizetype(m_coming.width()) * m_coming.height();
        if (!m_coming.isEmpty()) {
            // Too little has arrived: the bytes stay in the process's buffer and m_coming stays
            // set, so the next call goes on here.
            if (m_player.bytesAvailable() < bytes)
                break;
            m_picture = QImage(m_coming, QImage::Format_RGB32);
            m_player.read(reinterpret_cast<char *>(m_picture.bits()), bytes);
            m_coming = {};
        }
        if (!m_player.canReadLine())
            break;
        // "12.5 640 360" announces a picture at 12.5 seconds. With "12.5" alone the missing parts
        // become 0, the size is empty, and the next line is read at once.
        const QList<QByteArray> parts = m_player.readLine().trimmed().split(' ');
        m_position = parts.value(0).toDouble();
        m_coming = {parts.value(1).toInt(), parts.value(2).toInt()};
        isNews = true;
    }
    if (isNews)
        emit changed();
}

MediaPlayer::~MediaPlayer()
{
    endWithoutWaiting(&m_player);
}

void MediaPlayer::toggle()
{
    m_isPlaying = !m_isPlaying;
    // There is a position from the first play on, even before the process has reported one.
    if (!m_position)
        m_position = 0;
    if (m_player.state() == QProcess::NotRunning) {
        m_player.setProgram(ProgramFiles::shared().usable(QCoreApplication::applicationDirPath() + "/vantu-player"_L1));
        m_player.start();
    }
    m_player.write("\n");
    emit changed();
}

void MediaPlayer::stop()
{
    m_player.kill();
    m_player.waitForFinished(100); // it may wait for a silent drive
}
