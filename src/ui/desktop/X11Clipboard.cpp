#include "ui/desktop/X11Clipboard.h"

#include "ui/desktop/X11Server.h"

#include <QGuiApplication>
#include <QWindow>

#include <algorithm>

using namespace X11Server;

namespace {

/// The server's clock, in milliseconds; it goes round every 50 days. The server tells it with every change of a window.
xcb_timestamp_t serverTime()
{
    const std::unique_ptr<xcb_connection_t, decltype(&xcb_disconnect)> own(xcb_connect(nullptr, nullptr), xcb_disconnect);
    if (xcb_connection_has_error(own.get()))
        return XCB_CURRENT_TIME;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(own.get())).data->root, window = xcb_generate_id(own.get());
    const uint32_t changes = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(own.get(), 0, window, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, XCB_CW_EVENT_MASK,
                      &changes);
    xcb_change_property(own.get(), XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0, nullptr);
    xcb_flush(own.get());
    const Owned<xcb_generic_event_t> event(xcb_wait_for_event(own.get()));
    return event ? reinterpret_cast<const xcb_property_notify_event_t *>(event.get())->time : XCB_CURRENT_TIME;
}

} // namespace

bool X11Clipboard::isOurs()
{
    xcb_connection_t *const server = connection();
    if (!server)
        return true;
    const xcb_atom_t clipboard = atom(server, "CLIPBOARD");
    if (clipboard == XCB_ATOM_NONE)
        return false;
    const Owned<xcb_get_selection_owner_reply_t> owner(
        xcb_get_selection_owner_reply(server, xcb_get_selection_owner(server, clipboard), nullptr));
    // All that a program makes has numbers of its own range.
    const xcb_setup_t *const setup = xcb_get_setup(server);
    return owner && (owner->owner & ~setup->resource_id_mask) == setup->resource_id_base;
}

void X11Clipboard::correctTime()
{
    xcb_connection_t *const server = connection();
    // Any of them will do: while a menu closes, none has the keyboard.
    const QWindowList windows = QGuiApplication::topLevelWindows();
    const auto window = std::ranges::find_if(windows, [](const QWindow *window) { return window->handle() != nullptr; });
    const xcb_timestamp_t now = server && window != windows.end() ? serverTime() : XCB_CURRENT_TIME;
    if (now == XCB_CURRENT_TIME)
        return;
    // Only a later time counts, and what lies less than half the clock ahead is later: four steps lead once round it.
    for (const xcb_timestamp_t ahead : {0x40000000u, 0x80000000u, 0xc0000000u, 0u}) {
        xcb_selection_notify_event_t event = {};
        event.response_type = XCB_SELECTION_NOTIFY;
        event.requestor = xcb_window_t((*window)->winId());
        event.time = now + ahead;
        xcb_send_event(server, false, event.requestor, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char *>(&event));
    }
    xcb_flush(server);
}
