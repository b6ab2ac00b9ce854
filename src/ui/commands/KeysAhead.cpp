#include "ui/commands/KeysAhead.h"

#include <QApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QEvent>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>

using namespace Qt::StringLiterals;

namespace {

/// Fcitx gives a key that it has no use for back to the window where it was pressed, but drops it once another has the keyboard.
void takeKeysBack()
{
    const QDBusConnection fcitx(u"fcitx"_s); // opened by its plugin for Qt, and not there without it
    if (!fcitx.isConnected())
        return;
    constexpr int patience = 200; // ms
    QDBusMessage question = QDBusMessage::createMethodCall(u"org.fcitx.Fcitx5"_s, u"/"_s, u"org.freedesktop.DBus.Peer"_s, u"Ping"_s);
    question.setAutoStartService(false);
    fcitx.call(question, QDBus::Block, patience); // it answers in turn, so the keys are here before
    QCoreApplication::sendPostedEvents(nullptr, QEvent::MetaCall);
}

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
        case QEvent::FocusAboutToChange:
            if (watched->isWindowType())
                takeKeysBack();
            return false;
        case QEvent::WindowActivate:
            if (watched == m_window)
                deleteLater(); // not at once: keys that were taken back come right behind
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
        if (m_leads || !widget || !place || m_window->isHidden() || widget->window() == m_window)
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
