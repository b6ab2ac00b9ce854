/*
 * Draws a wrapped text in the middle of its room, with a busy sign above it when asked. `say`
 * stores the text at once, but a hidden message is only shown when a single-shot timer of 200 ms
 * runs out; an empty text before that stops the timer, and nothing is seen.
 */
#include "ui/navigation/ListMessage.h"

#include "ui/theme/BusySign.h"
#include "ui/theme/Fonts.h"

namespace {

constexpr int padding = 16;
constexpr int gap = 9;
constexpr int delay = 200; // ms

} // namespace

ListMessage::ListMessage(QWidget *parent) : QWidget(parent), m_sign(new BusySign(this))
{
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFont(Fonts::interface(13, QFont::Medium));
    m_appearing.setSingleShot(true);
    m_appearing.setInterval(delay);
    connect(&m_appearing, &QTimer::timeout, this, &QWidget::show);
    m_sign->hide();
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
        raise(); // the list fills its ground
        // Not started again while it runs: a second text after 150 ms replaces the first and
        // appears 50 ms later.
        m_appearing.start();
    }
    m_sign->setVisible(isBusy);
    placeSign();
    update();
}

QRect ListMessage::room() const { return rect().adjusted(padding, padding, -padding, -padding); }

void ListMessage::placeSign()
{
    // The sign depends on how many lines the text wraps to, so it is placed anew after each change
    // of text or size.
    const QRect text = fontMetrics().boundingRect(room(), Qt::AlignCenter | Qt::TextWordWrap, m_text);
    m_sign->move(room().center().x() - m_sign->width() / 2, text.top() - m_sign->height() - gap);
}

void ListMessage::resizeEvent(QResizeEvent *) { placeSign(); }

void ListMessage::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(Palette::secondaryText());
    painter.drawText(room(), Qt::AlignCenter | Qt::TextWordWrap, m_text);
}
