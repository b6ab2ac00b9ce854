/*
 * Tells the desktop which colours suit the title bars of the program's windows. An event filter on
 * the application does so for a window when it is shown, and tellOfAll() repeats it for the
 * top-level windows when the look or the setting changes. Both end in tell(), which writes window
 * properties where there is an X11 connection and else goes through WaylandDesktop.
 */
#include "ui/theme/TitleBars.h"

#include "base/AppSettings.h"
#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/X11Server.h"
#include "ui/theme/Appearance.h"

#include <QApplication>
#include <QEvent>
#include <QFile>
#include <QStandardPaths>
#include <QTimer>
#include <QWidget>

using namespace Qt::StringLiterals;

/// Plasma wants the name of a file with colours, and has none outside Plasma. Nobody's own colours there give way unless Vantu shall look
/// other than the desktop.
static QByteArray plasmaColours()
{
    if (AppSettings::appearance.value() == AppearanceMode::System)
        return {};
    const QString name = Appearance::shared().look().dark ? u"color-schemes/BreezeDark.colors"_s : u"color-schemes/BreezeLight.colors"_s;
    return QFile::encodeName(QStandardPaths::locate(QStandardPaths::GenericDataLocation, name));
}

void TitleBars::follow(QObject &application)
{
    if (X11Server::connection() || WaylandDesktop::isHere())
        application.installEventFilter(new TitleBars(&application));
}

TitleBars::TitleBars(QObject *parent) : QObject(parent), m_server(X11Server::connection())
{
    if (m_server) {
        m_variant = X11Server::atom(m_server, "_GTK_THEME_VARIANT");
        m_text = X11Server::atom(m_server, "UTF8_STRING");
        m_plasmaColours = X11Server::atom(m_server, "_KDE_NET_WM_COLOR_SCHEME");
    }
    // Both signals are needed: going from System to a dark mode on a dark desktop changes no look,
    // yet plasmaColours() is no longer empty by rule.
    connect(&Appearance::shared(), &Appearance::changed, this, &TitleBars::tellOfAll);
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::appearance.key) // it may look the same for now
            tellOfAll();
    });
}

bool TitleBars::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() != QEvent::Show || !watched->isWidgetType())
        return false;
    auto *const window = static_cast<QWidget *>(watched);
    // The timer has the window as its context, so nothing runs if that is destroyed before its
    // turn.
    if (m_server)
        tell(*window);
    else if (window->isWindow())
        QTimer::singleShot(0, window, [this, window] { tell(*window); }); // Wayland knows it once it is shown
    // The event is only watched; the widget must still get it.
    return false;
}

void TitleBars::tellOfAll() const
{
    for (const QWidget *window : QApplication::topLevelWidgets())
        tell(*window);
}

void TitleBars::tell(const QWidget &window) const
{
    // Before its native window is created, a widget has no handle or id to use below. It gets its
    // turn when it is shown.
    if (!window.isWindow() || !window.testAttribute(Qt::WA_WState_Created))
        return;
    if (!m_server)
        return WaylandDesktop::setTitleBarColours(*window.windowHandle(), plasmaColours());
    // The format of 8 makes the size a count of bytes, so values go without a closing null.
    const auto say = [this, id = xcb_window_t(window.internalWinId())](xcb_atom_t property, xcb_atom_t type, QByteArrayView value) {
        xcb_change_property(m_server, XCB_PROP_MODE_REPLACE, id, property, type, 8, uint32_t(value.size()), value.data());
    };
    say(m_variant, m_text, Appearance::shared().look().dark ? "dark" : "light");
    say(m_plasmaColours, XCB_ATOM_STRING, plasmaColours());
    // xcb gathers requests in a buffer; without this they could wait there.
    xcb_flush(m_server);
}
