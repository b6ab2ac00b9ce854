#include "ui/theme/ScreenFit.h"

#include "ui/theme/WindowFrame.h"

#include <QEvent>
#include <QGuiApplication>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

static bool isOnWayland() { return QGuiApplication::platformName().startsWith(QLatin1String("wayland")); }

ScreenFit::ScreenFit(QWidget &window, QSize least, QSize inTile) : QObject(&window), m_window(window), m_least(least), m_inTile(inTile)
{
    window.installEventFilter(this);
    fit();
}

bool ScreenFit::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show && !event->spontaneous()) {
        fit();
        const QWindow *const window = m_window.windowHandle();
        window->disconnect(this);
        connect(window, &QWindow::screenChanged, this, [this](const QScreen *screen) {
            fit();
            // Qt goes on to count from where the other screen lies, and would open menus there.
            if (screen && isOnWayland())
                QTimer::singleShot(0, this, [this] { m_window.move(m_window.screen()->geometry().topLeft()); });
        });
    }
    return QObject::eventFilter(watched, event);
}

void ScreenFit::fit()
{
    const QSize room = m_window.screen()->availableSize() - QSize(0, WindowFrame::titleBar);
    m_window.setMinimumSize(m_least.boundedTo(room));
    // In a smaller tile, Qt would keep the window as large as that, and the rest of it out of sight.
    if (QWindow *const window = m_window.windowHandle(); window && isOnWayland())
        window->setMinimumSize(m_inTile.boundedTo(room));
}
