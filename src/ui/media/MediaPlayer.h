#pragma once

#include <QImage>
#include <QObject>
#include <QProcess>

#include <optional>

/// Plays one recording or film.
class MediaPlayer : public QObject {
    Q_OBJECT
public:
    explicit MediaPlayer(const QString &file, QObject *parent = nullptr);
    ~MediaPlayer() override;

    const QString &file() const { return m_file; }
    bool isPlaying() const { return m_isPlaying; }
    /// The seconds played so far, also while it pauses. Nothing before the first play and after the end.
    std::optional<double> position() const { return m_position; }
    /// What a film shows at that moment; null as long as there is no position, and for a recording.
    const QImage &picture() const { return m_picture; }

    /// Plays, or pauses and keeps the place. Where nothing can be heard, it ends at once.
    void toggle();
    /// Back to the start.
    void stop();

signals:
    /// Another position or picture, or playing began or ended.
    void changed();

private:
    /// All that has arrived.
    void read();

    const QString m_file;
    QProcess &m_player = *new QProcess; ///< runs from the first play to the end
    bool m_isPlaying = false;
    std::optional<double> m_position;
    QImage m_picture;
    QSize m_coming; ///< of the next picture, whose position has arrived
};
