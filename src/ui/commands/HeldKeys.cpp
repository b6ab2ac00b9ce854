#include "ui/commands/HeldKeys.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QWidget>

namespace {

bool repeats = false;
bool isLast = false; ///< what was pressed last was a key
QElapsedTimer sinceWritten;
QElapsedTimer sinceAsked;

/// Return writes only where there can be more than one line: elsewhere it gives something a name, opens it, or presses a button.
bool writes(const QKeyEvent &key)
{
    const QWidget *const focus = QApplication::focusWidget();
    const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    return !isReturn || (focus && focus->inputMethodQuery(Qt::ImHints).toInt() & Qt::ImhMultiLine);
}

class Watch : public QObject {
public:
    using QObject::QObject;

    /// The X server sends a release and a press for each repeat, both of the same moment.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // The release may go to another window: a click that follows is none of the key's doing.
        if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::WindowDeactivate)
            repeats = false;
        if (event->type() == QEvent::MouseButtonPress) {
            isLast = false;
            sinceWritten.invalidate();
        }
        const bool isClick = event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease;
        const auto *widget = qobject_cast<const QWidget *>(watched);
        if (isClick && widget && !widget->testAttribute(Qt::WA_InputMethodEnabled)) // into a text, it asks for nothing but the caret
            sinceAsked.start();
        if (event->type() == QEvent::InputMethod)
            sinceWritten.start();
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease && event->type() != QEvent::ShortcutOverride)
            return false;
        const auto *key = static_cast<QKeyEvent *>(event);
        const bool isRelease = event->type() == QEvent::KeyRelease;
        isLast = true;
        repeats = !isRelease && (key->isAutoRepeat() || (key->timestamp() && key->timestamp() == m_released && key->key() == m_key));
        if (isRelease) {
            m_released = key->timestamp();
            m_key = key->key();
            return false;
        }
        // Who lets go of Ctrl first after Ctrl+A doesn't mean to write an "a" over everything.
        const Qt::KeyboardModifiers with = key->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier);
        if (!repeats)
            m_with = with;
        if (with || QApplication::activePopupWidget())
            sinceAsked.start();
        // What a field has no use for goes on to those around it, when another one may have the keyboard already.
        const bool isFirst = !watched->isWidgetType() || watched == QApplication::focusWidget();
        if (!with && !key->text().isEmpty() && isFirst) {
            if (writes(*key)) {
                sinceWritten.start();
            } else {
                sinceWritten.invalidate();
                sinceAsked.start();
            }
        }
        return with != m_with;
    }

private:
    quint64 m_released = 0;
    int m_key = 0;
    Qt::KeyboardModifiers m_with; ///< when the key was pressed
};

void watch()
{
    QCoreApplication *application = QCoreApplication::instance(); // it is only being made
    application->installEventFilter(new Watch(application));
}

} // namespace

Q_COREAPP_STARTUP_FUNCTION(watch)

bool HeldKeys::isRepeat() { return repeats; }
bool HeldKeys::wereLast() { return isLast; }
bool HeldKeys::isWriting() { return sinceWritten.isValid() && !sinceWritten.hasExpired(1000); }
bool HeldKeys::haveJustAsked() { return sinceAsked.isValid() && !sinceAsked.hasExpired(200); }
