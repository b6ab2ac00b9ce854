#pragma once

#include "ui/media/SoundPlayer.h"

#include <QWidget>

#include <memory>

class QToolButton;
class ThemedLabel;

/// Plays the recording that the preview shows, and tells how far it is.
class SoundControls : public QWidget {
    Q_OBJECT
public:
    explicit SoundControls(QWidget *parent = nullptr);

    /// Ends the one before. Hidden for what is no recording.
    void setFile(const QString &file);
    void stop();

private:
    void showState();

    std::unique_ptr<SoundPlayer> m_player;
    QToolButton *m_button;
    ThemedLabel *m_time;
};
