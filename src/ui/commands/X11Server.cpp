/*
 * Hands out the X11 connection that Qt itself holds, and asks its server for the atom of a name,
 * waiting for the answer each time.
 */
#include "ui/commands/X11Server.h"

#include <QGuiApplication>

xcb_connection_t *X11Server::connection()
{
    const auto *x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t X11Server::atom(xcb_connection_t *server, QByteArrayView name)
{
    const Owned<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(server, xcb_intern_atom(server, false, uint16_t(name.size()), name.data()), nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}
