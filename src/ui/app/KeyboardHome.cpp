#include "ui/app/KeyboardHome.h"

#include "ui/app/OfferedNames.h"
#include "ui/app/WindowInFront.h"
#include "ui/theme/FilePanelColumns.h"

#include <QApplication>
#include <QFileDialog>
#include <QKeyEvent>
#include <QMenuBar>
#include <QWindow>

#include <algorithm>

namespace {

constexpr qsizetype mostPlaces = 32;

bool takesKeys(const QWidget *place) { return place && place->isVisible() && place->window()->isVisible() && place->isEnabled(); }

/// A cell stands in a text, and a name's field in a list.
QWidget *placeAround(QWidget *place)
{
    while (place && !place->isWindow()) {
        place = place->parentWidget();
        if (place && place->focusPolicy() != Qt::NoFocus)
            return place;
    }
    return nullptr;
}

/// The desktop lets people click into a window that a dialog keeps waiting, and gives it the keys that it can't take.
void leadToDialog(const QWindow *focused)
{
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto window = std::ranges::find_if(windows, [focused](const QWidget *window) { return focused && window->windowHandle() == focused; });
    if (window == windows.end() || (*window)->windowType() == Qt::Popup)
        return;
    if (QWidget *const dialog = dialogOver(**window); dialog != *window)
        QMetaObject::invokeMethod(dialog, &QWidget::activateWindow, Qt::QueuedConnection);
}

} // namespace

KeyboardHome::KeyboardHome(QObject *parent) : QObject(parent)
{
    qApp->installEventFilter(this);
    connect(qApp, &QApplication::focusChanged, this, &KeyboardHome::focusChanged);
    connect(qApp, &QGuiApplication::focusWindowChanged, this, leadToDialog);
}

void KeyboardHome::focusChanged(QWidget *before, QWidget *now)
{
    if (auto *bar = qobject_cast<QMenuBar *>(now)) {
        if (std::exchange(m_isBarPressed, false))
            QMetaObject::invokeMethod(this, [this, bar = QPointer(bar)] { leave(bar); }, Qt::QueuedConnection);
        return;
    }
    const QWidget *const window = QApplication::activeWindow();
    const bool isGone = before && !before->isVisible() && before->window() == window;
    if (window && (isGone || !now)) {
        // Whoever put it away may know a better place.
        QMetaObject::invokeMethod(this, [this, window = QPointer(window), chosen = QPointer(now), around = QPointer(placeAround(before))] {
            if (!window || !window->isActiveWindow() || QApplication::focusWidget() != chosen)
                return;
            if (takesKeys(around))
                around->setFocus(Qt::OtherFocusReason);
            else
                giveBack(*window);
        }, Qt::QueuedConnection);
    } else if (now && !now->isWindow()) {
        m_places.removeIf([now](const QPointer<QWidget> &place) { return !place || place == now; });
        m_places.append(now);
        if (m_places.size() > mostPlaces)
            m_places.removeFirst();
    }
}

/// After Escape in one of its menus the bar keeps the keyboard, for those who go on to the next menu with arrow keys.
void KeyboardHome::leave(QMenuBar *bar) const
{
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    if (bar)
        QCoreApplication::sendEvent(bar, &escape);
    if (bar && bar->window()->focusWidget() == bar) // the window may not be active yet
        giveBack(*bar->window());
}

QWidget *KeyboardHome::latestPlace(const QWidget *window) const
{
    const auto isThere = [window](const QPointer<QWidget> &place) { return takesKeys(place) && (!window || place->window() == window); };
    const auto place = std::find_if(m_places.rbegin(), m_places.rend(), isThere);
    return place == m_places.rend() ? nullptr : place->data();
}

void KeyboardHome::giveBack(const QWidget &window) const
{
    if (QWidget *const place = latestPlace(&window))
        place->setFocus(Qt::OtherFocusReason);
}

void KeyboardHome::windowCloses(QWidget &window) const
{
    const QWidget *const below = window.parentWidget() ? window.parentWidget()->window() : nullptr;
    if (below && below->focusWidget() == below)
        giveBack(*below);
    // Not every desktop gives the keyboard back, nor to the window where people wrote. If they are in another program, they stay there.
    const bool isOver = window.windowHandle() && window.windowHandle()->transientParent();
    if (isOver && !QApplication::activeWindow() && QGuiApplication::applicationState() == Qt::ApplicationActive) {
        if (const QWidget *const place = latestPlace())
            dialogOver(*place->window())->activateWindow();
    }
}

bool KeyboardHome::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Polish:
        if (auto *panel = qobject_cast<QFileDialog *>(watched))
            OfferedNames::standBesideField(*panel);
        break;
    case QEvent::Show: // it had its columns from Qt just now
        if (auto *panel = qobject_cast<QFileDialog *>(watched); panel && !event->spontaneous())
            fitPanelColumns(*panel);
        break;
    case QEvent::MouseButtonPress:
        if (watched->isWidgetType() && !qobject_cast<QMenu *>(watched))
            m_isBarPressed = qobject_cast<QMenuBar *>(watched);
        break;
    case QEvent::KeyPress:
        m_isBarPressed &= QApplication::activePopupWidget() != nullptr;
        break;
    case QEvent::WindowActivate:
        if (auto *window = qobject_cast<QWidget *>(watched); window && window->isWindow() && !takesKeys(window->focusWidget()))
            giveBack(*window);
        break;
    case QEvent::Hide:
        if (auto *window = qobject_cast<QWidget *>(watched); window && window->isWindow() && !event->spontaneous())
            windowCloses(*window);
        break;
    default:
        break;
    }
    return false;
}
