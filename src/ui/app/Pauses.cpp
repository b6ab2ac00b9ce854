/*
 * Watches the input events of the whole program and emits ended() at the first one after more than
 * a minute without any.
 */
#include "ui/app/Pauses.h"

#include <QCoreApplication>
#include <QEvent>

#include <chrono>

using namespace std::chrono_literals;

Pauses::Pauses(QObject *parent) : QObject(parent)
{
    m_quiet.start();
    QCoreApplication::instance()->installEventFilter(this);
}

bool Pauses::eventFilter(QObject *, QEvent *event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress:
    case QEvent::Wheel:
    case QEvent::KeyPress:
    case QEvent::InputMethod:
        // An event can pass here once for each receiver; restart() lets only the first find the
        // minute gone.
        if (std::chrono::milliseconds(m_quiet.restart()) > 1min)
            emit ended();
        break;
    default:
        break;
    }
    return false;
}
