#include "ui/desktop/ScreenFit.h"

#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/WindowFrame.h"

#include <QEvent>
#include <QScreen>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <chrono>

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
        connect(window, &QWindow::screenChanged, this, [this] {
            fit();
            if (WaylandDesktop::isHere()) // Qt goes on to count from where the other screen lies, and would open menus there.
                QTimer::singleShot(0, this, [this] { m_window.move(m_window.screen()->geometry().topLeft()); });
        });
    }
    return QObject::eventFilter(watched, event);
}

void ScreenFit::fit()
{
    const QSize room = WindowFrame::room(*m_window.screen()).size();
    m_window.setMinimumSize(m_least.boundedTo(room));
    connect(m_window.screen(), &QScreen::availableGeometryChanged, this, &ScreenFit::shrink, Qt::UniqueConnection);
    QWindow *const window = m_window.windowHandle();
    if (!window || !(WaylandDesktop::isHere() || WaylandDesktop::isGnome()))
        return;
    // In a smaller tile, Qt would keep the window as large as that, and the rest of it out of sight.
    window->setMinimumSize(m_inTile.boundedTo(room));
    if (WaylandDesktop::isGnome())
        return; // it offers no tile smaller than what a hand may pull the window to
    QTimer::singleShot(0, window, [window, least = m_window.minimumSize()] { WaylandDesktop::setLeastSize(*window, least); }); // shown by then
}

/// The screen shows everything larger from now on, or has fewer pixels. The desktop makes windows smaller then, but this one no smaller than
/// it might be before.
void ScreenFit::shrink()
{
    fit();
    constexpr auto desktopIsDone = std::chrono::milliseconds(300);
    QTimer::singleShot(desktopIsDone, this, [this] {
        const QSize room = m_window.screen()->availableSize(), size = m_window.size();
        if (size.width() > room.width() || size.height() > room.height())
            m_window.resize(size.boundedTo(WindowFrame::room(*m_window.screen()).size()));
    });
}
