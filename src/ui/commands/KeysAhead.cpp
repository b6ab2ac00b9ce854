#include "ui/commands/KeysAhead.h"

#include <QApplication>
#include <QDBusAbstractInterface>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDeadlineTimer>
#include <QEvent>
#include <QPointer>
#include <QScopedValueRollback>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

class Guide : public QObject {
public:
    Guide() : QObject(qApp) { qApp->installEventFilter(this); }

    void leadTo(QWidget *window)
    {
        const bool isOnItsWay = isLeading() && !m_hasArrived; // to another window, which gets it all the same
        m_hasArrived = window->isActiveWindow() && !isOnItsWay;
        m_before = QApplication::activeWindow();
        m_window = window;
        m_patience = QDeadlineTimer(1000); // it may never get the keyboard
    }

    bool eventFilter(QObject *watched, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::MetaCall:
            if (const auto *caller = qobject_cast<QDBusAbstractInterface *>(watched); caller && caller->connection().name() == u"fcitx"_s)
                m_fcitx = watched;
            return false;
        case QEvent::FocusAboutToChange:
            if (watched->isWindowType() && isLeading())
                takeKeysBack();
            return false;
        case QEvent::WindowActivate:
            m_hasArrived |= watched == m_window;
            return false;
        case QEvent::ShortcutOverride:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::InputMethod:
            return isLeading() && lead(watched, event);
        default:
            return false;
        }
    }

private:
    bool isLeading() const { return m_window && !m_patience.hasExpired(); }

    bool lead(QObject *watched, QEvent *event)
    {
        const auto *widget = qobject_cast<QWidget *>(watched);
        QWidget *const place = m_window->focusWidget();
        if (m_leads || !widget || !place || m_window->isHidden() || widget->window() == m_window)
            return false;
        if (m_hasArrived && (widget->window() != m_before || widget->isActiveWindow()))
            return false; // it doesn't come late
        const QScopedValueRollback leads(m_leads, true);
        QCoreApplication::sendEvent(place, event);
        return true;
    }

    /// Fcitx gives a key that it has no use for back to the window where it was pressed, but drops it once another has the keyboard.
    /// Nothing else may be done meanwhile: that could open and close windows, while the keyboard moves from one to the other.
    void takeKeysBack()
    {
        if (!m_fcitx)
            return;
        constexpr int patience = 200; // ms
        QDBusMessage question = QDBusMessage::createMethodCall(u"org.fcitx.Fcitx5"_s, u"/"_s, u"org.freedesktop.DBus.Peer"_s, u"Ping"_s);
        question.setAutoStartService(false);
        QDBusConnection(u"fcitx"_s).call(question, QDBus::Block, patience); // it answers in turn, so the keys are here before
        QCoreApplication::sendPostedEvents(m_fcitx, QEvent::MetaCall);
    }

    QPointer<QWidget> m_window;
    QPointer<QWidget> m_before; ///< where people typed
    QPointer<QObject> m_fcitx; ///< brings what it says to the window where people typed last
    QDeadlineTimer m_patience;
    bool m_hasArrived = false; ///< the keyboard
    bool m_leads = false;
};

} // namespace

void KeysAhead::leadTo(QWidget *window)
{
    static const QPointer guide(new Guide);
    if (guide)
        guide->leadTo(window);
}
