#include "ui/navigation/ListMessage.h"

#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QPainter>

namespace {

constexpr int padding = 16;
constexpr int signSize = 16;
constexpr int delay = 200; // ms

} // namespace

ListMessage::ListMessage(QWidget *parent) : QWidget(parent)
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFont(Fonts::interface(13, QFont::Medium));
    m_appearing.setSingleShot(true);
    m_appearing.setInterval(delay);
    connect(&m_appearing, &QTimer::timeout, this, &QWidget::show);
    m_turning.setStartValue(0);
    m_turning.setEndValue(360);
    m_turning.setDuration(1000);
    m_turning.setLoopCount(-1);
    connect(&m_turning, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    hide();
}

void ListMessage::say(const QString &text, bool isBusy)
{
    m_text = text;
    setAccessibleName(text);
    if (text.isEmpty()) {
        m_appearing.stop();
        hide();
    } else if (!isVisible() && !m_appearing.isActive()) {
        m_appearing.start();
    }
    if (isBusy != (m_turning.state() == QAbstractAnimation::Running))
        isBusy ? m_turning.start() : m_turning.stop();
    update();
}

void ListMessage::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRect room = rect().adjusted(padding, padding, -padding, -padding);
    painter.setPen(Palette::secondaryText());
    painter.drawText(room, Qt::AlignCenter | Qt::TextWordWrap, m_text);
    if (m_turning.state() != QAbstractAnimation::Running)
        return;
    const QRect text = painter.boundingRect(room, Qt::AlignCenter | Qt::TextWordWrap, m_text);
    const QRectF sign(room.center().x() - signSize / 2.0, text.top() - signSize - 10, signSize, signSize);
    painter.setPen(QPen(Palette::rule(), 2));
    painter.drawEllipse(sign);
    painter.setPen(QPen(Palette::secondaryText(), 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawArc(sign, -m_turning.currentValue().toInt() * 16, 90 * 16);
}
