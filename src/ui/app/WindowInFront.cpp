/*
 * Shows and raises a window, then gives the keyboard to the modal dialog that blocks it, if there
 * is one, so that focus doesn't land where input is refused.
 */
#include "ui/app/WindowInFront.h"

#include "base/SingleInstance.h"
#include "ui/desktop/LaunchFeedback.h"
#include "ui/desktop/WaylandDesktop.h"

#include <QApplication>
#include <QWidget>

namespace {

bool isOver(const QWidget &upper, const QWidget &window)
{
    for (const QWidget *below = &upper; below; below = below->parentWidget()) {
        if (below == &window)
            return true;
    }
    return false;
}

} // namespace

QWidget *dialogOver(QWidget &window)
{
    QWidget *const dialog = QApplication::activeModalWidget();
    // A window within the dialog isn't kept waiting by it. A dialog that is not application-modal
    // counts only if it descends from the window.
    const bool waits = dialog && !isOver(window, *dialog) && (dialog->windowModality() == Qt::ApplicationModal || isOver(*dialog, window));
    return waits ? dialog : &window;
}

QWidget *bringToFront(QWidget &window)
{
    // Asked before show(), which makes the window visible in any case.
    if (window.isVisible())
        WaylandDesktop::askToComeForward();
    if (window.isMinimized())
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    QWidget *const front = dialogOver(window);
    front->activateWindow();
    if (QGuiApplication::platformName() == QLatin1String("xcb")) { // elsewhere Qt takes what the desktop has given
        LaunchFeedback::activate(front->winId(), qgetenv(SingleInstance::mayComeForward));
        // The variable serves one activation; left in place, the next call would send it again.
        qunsetenv(SingleInstance::mayComeForward);
    }
    return front;
}
