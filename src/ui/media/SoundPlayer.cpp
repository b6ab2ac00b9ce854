/*
 * Lets a separate program play the recording: a newline goes to it for each toggle, and each line
 * it prints is taken as the position in seconds. Its end, however it comes, resets the state
 * through the `stateChanged` handler.
 */
#include "ui/media/SoundPlayer.h"

#include "base/EndedProgram.h"
#include "base/ProgramFiles.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

SoundPlayer::SoundPlayer(const QString &file, QObject *parent) : QObject(parent), m_file(file)
{
    m_player.setArguments({file});
    m_player.setStandardErrorFile(QProcess::nullDevice());
    connect(&m_player, &QProcess::readyReadStandardOutput, this, [this] {
        while (m_player.canReadLine())
            m_position = m_player.readLine().trimmed().toDouble();
        emit changed();
    });
    connect(&m_player, &QProcess::stateChanged, this, [this](QProcess::ProcessState state) {
        if (state != QProcess::NotRunning)
            return;
        m_isPlaying = false;
        m_position.reset();
        emit changed();
    });
}

SoundPlayer::~SoundPlayer()
{
    endWithoutWaiting(&m_player);
}

void SoundPlayer::toggle()
{
    // Set before the start, so that a start that fails at once can still reset both.
    m_isPlaying = !m_isPlaying;
    if (!m_position)
        m_position = 0;
    if (m_player.state() == QProcess::NotRunning) {
        m_player.setProgram(ProgramFiles::shared().usable(QCoreApplication::applicationDirPath() + "/vantu-sound"_L1));
        m_player.start();
    }
    // `QProcess` buffers what is written while the program is still starting, so the first newline
    // isn't lost.
    m_player.write("\n");
    emit changed();
}

void SoundPlayer::stop()
{
    m_player.kill();
    m_player.waitForFinished(100); // it may wait for a silent drive
}
