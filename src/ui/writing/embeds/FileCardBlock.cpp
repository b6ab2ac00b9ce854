/*
 * Draws a file as a card with its thumbnail, name and size, and lets a sound be played from it.
 * The size is settled once, at construction, from the widest text expected, so that the card keeps
 * its shape while the position runs. The first place with a rectangle makes the button, the first
 * press makes the player, and each change of the player comes back to showState, which sets the
 * button and repaints the card. Without a rectangle the sound stops and the button hides, but both
 * objects stay.
 */
#include "ui/writing/embeds/FileCardBlock.h"

#include "base/InterfaceText.h"
#include "ui/writing/OverlayButton.h"
#include "ui/writing/embeds/EmbedPainting.h"
#include "ui/media/DurationText.h"
#include "ui/media/FileThumbnail.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/SeenFiles.h"
#include "ui/media/MediaPlayer.h"
#include "ui/text/TextMeasure.h"
#include "ui/text/TextSurface.h"
#include "ui/text/WholeSigns.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QFileInfo>
#include <QLocale>
#include <QPainter>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr qreal margin = 16, iconSide = 32, space = 12;
constexpr int buttonSide = 32;

const QFont &nameFont()
{
    static const QFont font = Fonts::interface(14, QFont::DemiBold);
    return font;
}

const QFont &detailFont()
{
    static const QFont font = Fonts::interface(12);
    return font;
}

QString sizeText(const QString &file)
{
    // SI units with one decimal, in the Japanese format whatever the system's language: 1,500,000
    // bytes read as 1.5 MB.
    return QLocale(QLocale::Japanese).formattedDataSize(SeenFiles::shared().version(file).value_or(ShownFile::Version()).bytes, 1, QLocale::DataSizeSIFormat);
}

/// Wide enough for all that it may say, within limits.
QSizeF cardSize(const EmbedLine::File &file)
{
    qreal text = TextMeasure::width(QFileInfo(file.path).fileName(), nameFont());
    for (const QString &detail : {sizeText(file.path) + (file.isSound ? u"・00:00"_s : QString()), u"00:00 / 00:00"_s})
        text = std::max(text, TextMeasure::width(detail, detailFont()));
    // With a widest text of 150, a sound gets 16 + 32 + 12 + 150 + 16 + 44 = 270, while another
    // file comes to 226 and is raised to 240. Names too long for 400 are shortened in paint.
    const qreal width = margin + iconSide + space + std::ceil(text) + margin + (file.isSound ? buttonSide + space : 0);
    return {std::clamp(width, 240.0, 400.0), 64};
}

} // namespace

FileCardBlock::FileCardBlock(EditorHost &host, const EmbedLine::File &file)
    : DrawnCard(host, cardSize(file))
    , m_file(file)
{
}

// The surface is the button's parent and may have deleted it already; the QPointer is null then,
// and deleting null does nothing.
FileCardBlock::~FileCardBlock() { delete m_button; }

// Its look

QString FileCardBlock::details() const
{
    const auto duration = m_file.isSound ? MediaFacts::shared().duration(m_file.path) : std::nullopt;
    if (!duration)
        return sizeText(m_file.path);
    // Before the first press there is no player, so size and duration show; once there is a
    // position, it takes the place of the size.
    const auto position = m_player ? m_player->position() : std::nullopt;
    return position ? durationText(*position) + u" / "_s + durationText(*duration) : sizeText(m_file.path) + u'・' + durationText(*duration);
}

void FileCardBlock::paint(QPainter &painter, const QRectF &rect) const
{
    EmbedPainting::paintCard(painter, rect);
    const QRectF icon(rect.left() + margin, rect.center().y() - iconSide / 2, iconSide, iconSide);
    FileThumbnail::of(m_file.path, EmbedPainting::devicePixels(painter, icon).width()).paint(painter, icon);

    const qreal left = icon.right() + space;
    // Leaves the same room for the button as cardSize does; the two must change together, or the
    // text runs under the button.
    const qreal right = rect.right() - margin - (m_file.isSound ? buttonSide + space : 0);
    const qreal width = std::max(40.0, right - left);
    const auto write = [&](const QString &text, const QFont &font, const QColor &color, qreal top, qreal height) {
        painter.setFont(font);
        painter.setPen(color);
        painter.drawText(QRectF(left, rect.top() + top, width, height), Qt::AlignVCenter | Qt::TextSingleLine,
                         QFontMetricsF(font).elidedText(WholeSigns::joined(text), Qt::ElideMiddle, width));
    };
    // The helper changes font and pen, which must not reach whatever is painted next. The two
    // lines take 12 to 34 and 34 to 52 of the 64, which leaves 12 above and below.
    painter.save();
    write(QFileInfo(m_file.path).fileName(), nameFont(), Palette::text(), 12, 22);
    write(details(), detailFont(), Palette::secondaryText(), 34, 18);
    painter.restore();
}

// Playing

void FileCardBlock::place(TextSurface &surface, const std::optional<QRectF> &rect)
{
    if (!rect) {
        stopPlaying();
        if (m_button)
            m_button->hide();
        return;
    }
    // Also true again after the surface has deleted the button, since the QPointer goes null with
    // it.
    if (!m_button)
        makeButton(surface);
    m_button->setGeometry(qRound(rect->right() - margin - buttonSide), qRound(rect->center().y() - buttonSide / 2.0), buttonSide, buttonSide);
    m_button->show();
}

void FileCardBlock::makeButton(TextSurface &surface)
{
    m_button = new OverlayButton(&surface);
    m_button->setObjectName(u"play"_s);
    QObject::connect(m_button, &QAbstractButton::clicked, m_button, [this] { togglePlaying(); });
    showState();
}

void FileCardBlock::togglePlaying()
{
    if (!m_player) {
        m_player = std::make_unique<MediaPlayer>(m_file.path);
        // The button is the context of the connection, so showState, which uses it untested, is
        // not called by the player once the button is gone.
        QObject::connect(m_player.get(), &MediaPlayer::changed, m_button, [this] { showState(); });
    }
    m_player->toggle();
}

void FileCardBlock::stopPlaying()
{
    if (m_player)
        m_player->stop();
}

void FileCardBlock::showState()
{
    const bool isPlaying = m_player && m_player->isPlaying();
    const QString label = isPlaying ? interfaceText(u"一時停止") : interfaceText(u"再生");
    m_button->setSymbol(isPlaying ? u"pause.fill"_s : u"play.fill"_s);
    m_button->setToolTip(label);
    m_button->setAccessibleName(label);
    // The position is drawn by the card and not by the button, so the surface under it has to be
    // painted again too.
    m_button->parentWidget()->update();
}
