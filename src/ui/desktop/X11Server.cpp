/*
 * Asks the X server itself, over the connection that Qt already holds, and waits for each reply.
 * `workArea` falls back on Qt's figure when there is no connection, no reply or no area that fits.
 */
#include "ui/desktop/X11Server.h"

#include <QGuiApplication>
#include <QScreen>

#include <span>

xcb_connection_t *X11Server::connection()
{
    const auto *x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    return x11 ? x11->connection() : nullptr;
}

xcb_atom_t X11Server::atom(xcb_connection_t *server, QByteArrayView name)
{
    // The server makes the atom if it doesn't exist yet, so none comes back only where the request
    // fails. The length goes along, so the name needs no closing zero.
    const Owned<xcb_intern_atom_reply_t> reply(xcb_intern_atom_reply(server, xcb_intern_atom(server, false, uint16_t(name.size()), name.data()), nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

QRect X11Server::workArea(const QScreen &screen)
{
    const QRect whole = screen.geometry();
    // A free area as large as the screen means that Qt knows of no bars; any smaller one is taken
    // as it is.
    if (xcb_connection_t *const server = screen.availableGeometry() == whole ? connection() : nullptr) {
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
        const auto question = xcb_get_property(server, false, root, atom(server, "_GTK_WORKAREAS_D0"), XCB_ATOM_CARDINAL, 0, 4 * 16);
        const Owned<xcb_get_property_reply_t> reply(xcb_get_property_reply(server, question, nullptr));
        const std::span areas(static_cast<const int32_t *>(reply ? xcb_get_property_value(reply.get()) : nullptr),
                              reply ? xcb_get_property_value_length(reply.get()) / sizeof(int32_t) : 0);
        const qreal scale = screen.devicePixelRatio();
        // Four numbers make an area: left, top, width, height. An incomplete group at the end is
        // left out.
        for (size_t i = 0; i + 4 <= areas.size(); i += 4) {
            // Only the distance from the screen's corner is scaled, not the corner. At scale 2 on
            // a screen at (1920, 0), the numbers 1920, 64, 3840, 2096 give (1920, 32) with a size
            // of 1920 × 1048.
            const QRect area(whole.topLeft() + (QPoint(areas[i], areas[i + 1]) - whole.topLeft()) / scale, QSize(areas[i + 2], areas[i + 3]) / scale);
            if (whole.contains(area))
                return area;
        }
    }
    return screen.availableGeometry();
}
