#include "ui/commands/KeysAhead.h"

#include <QApplication>
#include <QEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>

namespace {

class Guide : public QObject {
public:
    explicit Guide(QWidget *window) : QObject(window), m_window(window)
    {
        qApp->installEventFilter(this);
        QTimer::singleShot(1000, this, &QObject::deleteLater); // it may never get the keyboard
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::WindowActivate:
            if (watched == m_window)
                deleteLater();
            return false;
        case QEvent::ShortcutOverride:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::InputMethod:
            break;
        default:
            return false;
        }
        const auto *widget = qobject_cast<QWidget *>(watched);
        QWidget *const place = m_window->focusWidget();
        if (m_leads || !widget || !place || m_window->isHidden() || m_window->isActiveWindow() || widget->window() == m_window)
            return false;
        const QScopedValueRollback leads(m_leads, true);
        QCoreApplication::sendEvent(place, event);
        return true;
    }

private:
    QWidget *const m_window;
    bool m_leads = false;
};

} // namespace

void KeysAhead::leadTo(QWidget *window)
{
    if (!window->isActiveWindow())
        new Guide(window);
}
