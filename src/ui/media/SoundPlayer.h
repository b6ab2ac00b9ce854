#pragma once

#include <QObject>
#include <QProcess>

#include <optional>

/// Plays one recording.
class SoundPlayer : public QObject {
    Q_OBJECT
public:
    explicit SoundPlayer(const QString &file, QObject *parent = nullptr);
    ~SoundPlayer() override;

    const QString &file() const { return m_file; }
    bool isPlaying() const { return m_isPlaying; }
    /// The seconds played so far, also while it pauses. Nothing before the first play and after the end.
    std::optional<double> position() const { return m_position; }

    /// Plays, or pauses and keeps the place. Where nothing can be heard, it ends at once.
    void toggle();
    /// Back to the start.
    void stop();

signals:
    /// Another position, or playing began or ended.
    void changed();

private:
    const QString m_file;
    QProcess &m_player = *new QProcess; ///< runs from the first play to the end
    bool m_isPlaying = false;
    std::optional<double> m_position;
};
