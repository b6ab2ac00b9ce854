#pragma once

#include "ui/media/MediaPlayer.h"

#include <QWidget>

#include <memory>

class QToolButton;
class ThemedLabel;

/// Plays the recording or film that the preview shows, and tells how far it is.
class PlayControls : public QWidget {
    Q_OBJECT
public:
    explicit PlayControls(QWidget *parent = nullptr);

    /// Ends the one before. Hidden for what is neither.
    void setFile(const QString &file);
    void stop();

signals:
    /// What the film shows now; null when it has ended.
    void pictureChanged(const QImage &picture);

private:
    void showState();

    std::unique_ptr<MediaPlayer> m_player;
    QToolButton *m_button;
    ThemedLabel *m_time;
};
