#include "ui/app/WindowInFront.h"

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
    const bool waits = dialog && !isOver(window, *dialog) && (dialog->windowModality() == Qt::ApplicationModal || isOver(*dialog, window));
    return waits ? dialog : &window;
}

QWidget *bringToFront(QWidget &window)
{
    if (window.isMinimized())
        window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    QWidget *const front = dialogOver(window);
    front->activateWindow();
    return front;
}
