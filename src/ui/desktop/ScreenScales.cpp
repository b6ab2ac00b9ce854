/*
 * Gives each screen its own factor in Qt, taken from what GNOME tells of its screens. The
 * constructor applies a first answer, then lets changed resolutions, added screens and GNOME's own
 * signal all start one timer. When that has run out, ask() puts the question again without
 * blocking, and apply() matches the answer to Qt's screens and rescales them with their windows.
 */
#include "ui/desktop/ScreenScales.h"

#include "ui/desktop/GnomeScreens.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QGuiApplication>
#include <QScreen>
#include <QWindow>
#include <private/qhighdpiscaling_p.h>
#include <qpa/qplatformscreen.h>
#include <qpa/qplatformwindow.h>
#include <qpa/qwindowsysteminterface.h>

#include <algorithm>

using namespace Qt::StringLiterals;

static QWindowList windowsOn(const QScreen &screen)
{
    QWindowList windows = QGuiApplication::topLevelWindows();
    // A window without a handle has no geometry in pixels, which scale() reads.
    windows.removeIf([&screen](const QWindow *window) { return !window->handle() || window->screen() != &screen; });
    return windows;
}

/// Sets the screen's scale. Windows stay as large as they look.
static void scale(QScreen &screen, qreal factor)
{
    // Measured before the factor is replaced. From 1 to 1.5, a window of 900×600 pixels is 600×400
    // to Qt after the flush below; times 1.5 it is 900×600 to Qt again, now 1350×900 pixels.
    const qreal growth = factor / QHighDpiScaling::factor(&screen);
    QHighDpiScaling::setScreenFactor(&screen, factor);
    if (qFuzzyCompare(growth, 1))
        return;
    emit screen.availableGeometryChanged(screen.availableGeometry()); // Qt tells nobody
    for (QWindow *const window : windowsOn(screen))
        QWindowSystemInterface::handleGeometryChange(window, window->handle()->geometry());
    QWindowSystemInterface::flushWindowSystemEvents(); // else they have the size that they had, and aren't painted anew
    // Listed anew, since what the flush has set off may have closed windows. Maximized and
    // full-screen ones keep the size that the desktop gave them.
    for (QWindow *const window : windowsOn(screen)) {
        if (window->isVisible() && window->windowStates() == Qt::WindowNoState)
            window->resize(window->size() * growth);
    }
}

ScreenScales::ScreenScales()
{
    if (const auto known = GnomeScreens::ask())
        apply(*known);

    // X11, GNOME and its settings each tell of a change, one after the other.
    m_settled.setSingleShot(true);
    // Each further change starts the 200 ms again, so a burst of them leads to one question.
    m_settled.setInterval(200);
    connect(&m_settled, &QTimer::timeout, this, &ScreenScales::ask);
    const auto follow = [this](QScreen *screen) {
        for (const auto change : {&QScreen::logicalDotsPerInchChanged, &QScreen::physicalDotsPerInchChanged})
            connect(screen, change, &m_settled, qOverload<>(&QTimer::start));
    };
    for (QScreen *const screen : QGuiApplication::screens())
        follow(screen);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, [this, follow](QScreen *screen) {
        follow(screen);
        m_settled.start();
    });
    const QDBusMessage question = GnomeScreens::question();
    QDBusConnection::sessionBus().connect(question.service(), question.path(), question.interface(), u"MonitorsChanged"_s, &m_settled, SLOT(start()));
}

void ScreenScales::ask()
{
    auto *watcher = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(GnomeScreens::question()), this);
    connect(watcher, &QDBusPendingCallWatcher::finished, this, [watcher] {
        watcher->deleteLater();
        // An answer that can't be read leaves the factors as they are.
        if (const auto known = GnomeScreens::read(watcher->reply()))
            apply(*known);
    });
}

void ScreenScales::apply(const GnomeScreens &known)
{
    std::vector<std::pair<qreal, QScreen *>> factors;
    for (QScreen *const screen : QGuiApplication::screens()) {
        // A screen's size in Qt's units depends on its factor, but its top left corner doesn't, so
        // that is what tells which is which.
        const auto found = std::find_if(known.screens.begin(), known.screens.end(), [&](const auto &each) { return each.place == screen->geometry().topLeft(); });
        if (found == known.screens.end())
            continue;
        // Larger text is part of what X11 programs are told.
        const QPlatformScreen &platform = *screen->handle();
        const qreal textScale = platform.logicalDpi().first / platform.logicalBaseDpi().first / known.x11Scale;
        // With 240 dpi on a base of 96 and an X11 scale of 2, text is 240 / 96 / 2 = 1.25 times as
        // large. On a screen of scale 1.5, that makes 1.875 if GNOME counts in pixels, else 1.25.
        factors.emplace_back((known.inPixels ? found->scale : 1) * textScale, screen);
    }
    std::sort(factors.rbegin(), factors.rend()); // Qt heeds a factor of 1 only after another one was set
    for (const auto &[factor, screen] : factors)
        scale(*screen, factor);
}
