/*
 * Half the desktop's flash period passes between two flips; restarting shows the caret at once,
 * and a period of 0 or 1 keeps it steady.
 */
#include "ui/text/CaretBlink.h"

#include <QApplication>

CaretBlink::CaretBlink(std::function<void()> changed)
{
    QObject::connect(&m_timer, &QTimer::timeout, &m_timer, [this, changed = std::move(changed)] {
        m_isShown = !m_isShown;
        changed();
    });
}

void CaretBlink::restart(bool hasCaret)
{
    m_isShown = true;
    const int period = QApplication::cursorFlashTime();
    if (hasCaret && period > 1)
        m_timer.start(period / 2);
    else
        m_timer.stop();
}
