#include "ui/app/WindowInFront.h"

#include <QApplication>
#include <QWidget>

namespace {

/// The window itself if there is none.
QWidget *dialogOver(QWidget &window)
{
    QWidget *const dialog = QApplication::activeModalWidget();
    for (const QWidget *below = dialog; below; below = below->parentWidget()) {
        if (below == &window)
            return dialog;
    }
    return &window;
}

} // namespace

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
