#include "ui/media/SoundPlayer.h"

#include <chrono>

using namespace std::chrono_literals;

SoundPlayer::SoundPlayer(const QString &file, QObject *parent) : QObject(parent), m_file(file)
{
    m_tick.setInterval(250ms);
    m_tick.callOnTimeout(this, &SoundPlayer::changed);
}

SoundPlayer::~SoundPlayer() = default;

std::optional<double> SoundPlayer::position() const
{
    return m_output ? std::optional(m_output->seconds()) : std::nullopt;
}

void SoundPlayer::toggle()
{
    if (!m_output)
        m_output = SoundOutput::open(m_file, [this] { QMetaObject::invokeMethod(this, &SoundPlayer::stop, Qt::QueuedConnection); });
    if (!m_output)
        return;
    if (isPlaying()) {
        m_output->pause();
        m_tick.stop();
    } else {
        m_output->play();
        m_tick.start();
    }
    emit changed();
}

void SoundPlayer::stop()
{
    m_tick.stop();
    m_output.reset();
    emit changed();
}
