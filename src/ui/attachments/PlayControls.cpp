/*
 * Drives one player for the shown file and keeps a button and a time label in step with it.
 * Setting a file replaces the player, and hides the whole widget when the extension is neither
 * audio nor video. Each change of the player refreshes the label and sends its picture on as a
 * signal. The length comes from the shared media facts.
 */
#include "ui/attachments/PlayControls.h"

#include "base/InterfaceText.h"
#include "core/markdown/FileExtensions.h"
#include "ui/media/DurationText.h"
#include "ui/media/MediaFacts.h"
#include "ui/theme/HeaderButton.h"
#include "ui/theme/ThemedLabel.h"

#include <QFileInfo>
#include <QHBoxLayout>

using namespace Qt::StringLiterals;

PlayControls::PlayControls(QWidget *parent)
    : QWidget(parent), m_button(headerButton(u"play.fill"_s, {}, {})), m_time(new ThemedLabel({}, Fonts::interface(12), Palette::text))
{
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(8);
    layout->addWidget(m_button);
    layout->addWidget(m_time);
    connect(m_button, &QToolButton::clicked, this, [this] { m_player->toggle(); });
    // The length may become known only after the player was made, so the label is written again
    // then.
    connect(&MediaFacts::shared(), &MediaFacts::measured, this, [this](const QString &file) {
        if (m_player && m_player->file() == file)
            showState();
    });
    // The click handler uses the player unchecked, so the button must stay out of reach until
    // setFile() has made one.
    hide();
}

void PlayControls::setFile(const QString &file)
{
    m_player.reset();
    const QString extension = QFileInfo(file).suffix().toLower();
    const bool canPlay = isAudio(extension) || videoExtensions().contains(extension);
    setVisible(canPlay);
    if (!canPlay)
        return;
    m_player = std::make_unique<MediaPlayer>(file);
    connect(m_player.get(), &MediaPlayer::changed, this, [this] {
        showState();
        emit pictureChanged(m_player->picture());
    });
    showState();
}

void PlayControls::stop()
{
    if (m_player)
        m_player->stop();
}

// Uses the player unchecked: call it only while there is one.
void PlayControls::showState()
{
    const bool isPlaying = m_player->isPlaying();
    const QString label = isPlaying ? interfaceText(u"一時停止") : interfaceText(u"再生");
    m_button->setIcon(SymbolIcon::icon(isPlaying ? u"pause.fill"_s : u"play.fill"_s));
    m_button->setAccessibleName(label);
    m_button->setToolTip(label);
    const auto duration = MediaFacts::shared().duration(m_player->file());
    // Without a known length the label stays empty; an unknown position counts as 0.
    m_time->setText(duration ? durationText(m_player->position().value_or(0)) + u" / "_s + durationText(*duration) : QString());
}
