#include "ui/media/SoundOutput.h"

#include <QAudioOutput>
#include <QMediaPlayer>
#include <QUrl>

namespace {

class Output final : public SoundOutput {
public:
    Output(const QString &file, const std::function<void()> &ended)
    {
        m_player.setAudioOutput(&m_speakers);
        QObject::connect(&m_player, &QMediaPlayer::mediaStatusChanged, &m_player, [ended](QMediaPlayer::MediaStatus status) {
            if (status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia)
                ended();
        });
        m_player.setSource(QUrl::fromLocalFile(file));
    }

    void play() override { m_player.play(); }
    void pause() override { m_player.pause(); }
    double seconds() const override { return double(m_player.position()) / 1000; }

private:
    QAudioOutput m_speakers;
    QMediaPlayer m_player;
};

} // namespace

extern "C" Q_DECL_EXPORT SoundOutput *openSound(const QString &file, const std::function<void()> &ended)
{
    // The other backend lacks readers for common files.
    if (!qEnvironmentVariableIsSet("QT_MEDIA_BACKEND"))
        qputenv("QT_MEDIA_BACKEND", "ffmpeg");
    return new Output(file, ended);
}
