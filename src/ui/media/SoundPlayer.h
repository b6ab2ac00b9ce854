#pragma once

#include "ui/media/SoundOutput.h"

#include <QObject>
#include <QTimer>

#include <memory>
#include <optional>

/// Plays one recording.
class SoundPlayer : public QObject {
    Q_OBJECT
public:
    explicit SoundPlayer(const QString &file, QObject *parent = nullptr);
    ~SoundPlayer() override;

    const QString &file() const { return m_file; }
    bool isPlaying() const { return m_tick.isActive(); }
    /// The seconds played so far, also while it pauses. Nothing before the first play and after the end.
    std::optional<double> position() const;

    /// Plays, or pauses and keeps the place.
    void toggle();
    /// Back to the start.
    void stop();

signals:
    /// Another position, or playing began or ended.
    void changed();

private:
    const QString m_file;
    std::unique_ptr<SoundOutput> m_output; ///< from the first play to the end
    QTimer m_tick;                         ///< runs while it plays
};
