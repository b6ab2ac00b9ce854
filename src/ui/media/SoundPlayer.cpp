#include "ui/media/SoundPlayer.h"

SoundPlayer::SoundPlayer(const QString &file, QObject *parent) : QObject(parent), m_file(file) {}
SoundPlayer::~SoundPlayer() = default;

// Nothing is played yet.
bool SoundPlayer::isPlaying() const { return false; }
std::optional<double> SoundPlayer::position() const { return {}; }
void SoundPlayer::toggle() {}
void SoundPlayer::stop() {}
