#include "ui/theme/TitleBars.h"

#include "ui/theme/Appearance.h"

#include <QApplication>
#include <QEvent>
#include <QWidget>

#include <cstdlib>

void TitleBars::follow(QObject &application)
{
    const auto *x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    if (xcb_connection_t *const server = x11 ? x11->connection() : nullptr) // without a screen there is none
        application.installEventFilter(new TitleBars(server, &application));
}

TitleBars::TitleBars(xcb_connection_t *server, QObject *parent) : QObject(parent), m_server(server)
{
    const auto atom = [server](QByteArrayView name) {
        xcb_intern_atom_reply_t *const reply = xcb_intern_atom_reply(server, xcb_intern_atom(server, false, uint16_t(name.size()), name.data()), nullptr);
        const xcb_atom_t atom = reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
        std::free(reply);
        return atom;
    };
    m_variant = atom("_GTK_THEME_VARIANT");
    m_text = atom("UTF8_STRING");
    connect(&Appearance::shared(), &Appearance::changed, this, [this] {
        for (const QWidget *window : QApplication::topLevelWidgets())
            tell(*window);
    });
}

bool TitleBars::eventFilter(QObject *watched, QEvent *event)
{
    if (event->type() == QEvent::Show && watched->isWidgetType())
        tell(static_cast<QWidget &>(*watched));
    return false;
}

void TitleBars::tell(const QWidget &window) const
{
    if (!window.isWindow() || !window.testAttribute(Qt::WA_WState_Created))
        return;
    const QByteArrayView variant = Appearance::shared().look().dark ? "dark" : "light";
    xcb_change_property(m_server, XCB_PROP_MODE_REPLACE, xcb_window_t(window.internalWinId()), m_variant, m_text, 8, uint32_t(variant.size()), variant.data());
    xcb_flush(m_server);
}
