/*
 * Tells an X11 desktop that a start has ended though no window came, by cutting one text into
 * client messages and sending them to the root window in the name of a window that is never
 * mapped.
 */
#include "ui/app/LaunchFeedback.h"

#include <QGuiApplication>

#include <algorithm>
#include <cstdlib>

#include <xcb/xcb.h>

void LaunchFeedback::endWithoutWindow(const QByteArray &launch)
{
    const auto *x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
    // On a platform other than X11, or for a start without a name, nothing is sent.
    if (launch.isEmpty() || !x11)
        return;
    xcb_connection_t *const server = x11->connection();
    const auto atom = [server](QByteArrayView name) {
        xcb_intern_atom_reply_t *const reply = xcb_intern_atom_reply(server, xcb_intern_atom(server, false, uint16_t(name.size()), name.data()), nullptr);
        const xcb_atom_t atom = reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
        free(reply);
        return atom;
    };
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root, sender = xcb_generate_id(server);
    xcb_create_window(server, 0, sender, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);

    // All desktops listen to this at the root window, in pieces of twenty bytes with a zero at the end.
    const QByteArray message = "remove: ID=" + launch + '\0';
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 8;
    event.window = sender;
    event.type = atom("_NET_STARTUP_INFO_BEGIN");
    const xcb_atom_t further = atom("_NET_STARTUP_INFO");
    // The type changes after the first piece. A message of 45 bytes goes out as 20, 20 and 5: one
    // beginning and two further ones.
    for (qsizetype sent = 0; sent < message.size(); sent += sizeof event.data, event.type = further) {
        // Cleared for each piece, so that a short last one ends in zeros and not in bytes of the
        // piece before.
        event.data = {};
        std::copy_n(message.data() + sent, std::min<qsizetype>(sizeof event.data, message.size() - sent), event.data.data8);
        xcb_send_event(server, false, root, XCB_EVENT_MASK_PROPERTY_CHANGE, reinterpret_cast<const char *>(&event));
    }
    // Waiting for a reply also sends what xcb still holds back; the answer itself is not used.
    free(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr)); // all of it has arrived
}
