/*
 * Announces to an X11 desktop that a program starts and that its start is over, and asks for
 * windows to be brought to the front. begin() makes an id that ends in the time when this program
 * was last used. The ending functions take that id to withdraw the announcement, and activate()
 * reads the time back out of such an id. An empty id means that nothing was announced, and the
 * ending functions then do nothing.
 */
#include "ui/desktop/LaunchFeedback.h"

#include "ui/desktop/WaylandDesktop.h"
#include "ui/desktop/X11Server.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QTimer>
#include <QWindow>

#include <algorithm>
#include <chrono>

using namespace X11Server;

namespace {

constexpr char timeMark[] = "_TIME";

/// All desktops listen to this at the root window, in pieces of twenty bytes with a zero at the end.
void tell(xcb_connection_t *server, const QByteArray &message)
{
    // The invisible window only serves as the sender, by which the pieces of one message are known
    // to belong together.
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root, sender = xcb_generate_id(server);
    xcb_create_window(server, 0, sender, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT, 0, nullptr);
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 8;
    event.window = sender;
    event.type = atom(server, "_NET_STARTUP_INFO_BEGIN");
    const xcb_atom_t further = atom(server, "_NET_STARTUP_INFO");
    // The closing zero counts as well: a text of 45 bytes makes 46, sent as 20, 20 and 6. A text
    // of exactly 20 bytes needs a second piece for the zero alone.
    const qsizetype size = message.size() + 1;
    // Only the first piece has the type that begins a message; the step to the next one changes it
    // for those that follow.
    for (qsizetype sent = 0; sent < size; sent += sizeof event.data, event.type = further) {
        event.data = {};
        std::copy_n(message.constData() + sent, std::min<qsizetype>(sizeof event.data, size - sent), event.data.data8);
        xcb_send_event(server, false, root, XCB_EVENT_MASK_PROPERTY_CHANGE, reinterpret_cast<const char *>(&event));
    }
    xcb_destroy_window(server, sender);
    // The server handles requests in order, so waiting for this answer means that it has handled
    // those before it.
    free(xcb_get_input_focus_reply(server, xcb_get_input_focus(server), nullptr)); // all of it has arrived
}

// Zero stands for a property that is missing or isn't four bytes long, as well as for a real zero.
uint32_t number(xcb_connection_t *server, xcb_window_t window, QByteArrayView property)
{
    const auto question = xcb_get_property(server, false, window, atom(server, property), XCB_ATOM_ANY, 0, 1);
    const Owned<xcb_get_property_reply_t> reply(xcb_get_property_reply(server, question, nullptr));
    return reply && xcb_get_property_value_length(reply.get()) == 4 ? *static_cast<const uint32_t *>(xcb_get_property_value(reply.get())) : 0;
}

/// When a key or the mouse was last pressed in a window of this program, as Qt notes it there for the desktop. None may have the keyboard
/// while a menu closes.
uint32_t lastUsed(xcb_connection_t *server)
{
    uint32_t latest = 0;
    for (const QWindow *window : QGuiApplication::topLevelWindows()) {
        if (!window->handle()) // never shown
            continue;
        const auto id = xcb_window_t(window->winId());
        // The time may be kept on a separate window that this property names; without one it is
        // read from the window itself.
        const xcb_window_t noted = number(server, id, "_NET_WM_USER_TIME_WINDOW");
        latest = std::max(latest, number(server, noted ? noted : id, "_NET_WM_USER_TIME"));
    }
    return latest;
}

} // namespace

void LaunchFeedback::endWithoutWindow(const QByteArray &launch)
{
    if (xcb_connection_t *const server = launch.isEmpty() ? nullptr : connection())
        tell(server, "remove: ID=" + launch);
}

QByteArray LaunchFeedback::begin(const QByteArray &program)
{
    if (WaylandDesktop::isHere())
        return WaylandDesktop::leaveToComeForward();
    xcb_connection_t *const server = connection();
    const uint32_t time = server ? lastUsed(server) : 0;
    // No connection and no noted time end alike: without a time there is no id, and nothing is
    // announced.
    if (time == 0)
        return {};
    static int count = 0;
    // Process 4242 with its first start at time 98765 gets "vantu-4242-1_TIME98765"; the count
    // keeps several starts of one process apart.
    const QByteArray launch = "vantu-" + QByteArray::number(QCoreApplication::applicationPid()) + '-' + QByteArray::number(++count) + timeMark + QByteArray::number(time);
    tell(server, "new: ID=" + launch + " NAME=" + program + " SCREEN=0");
    return launch;
}

void LaunchFeedback::endSoon(const QByteArray &launch)
{
    constexpr auto untilItIsForward = std::chrono::seconds(3);
    QTimer::singleShot(untilItIsForward, qApp, [launch] { endWithoutWindow(launch); });
}

void LaunchFeedback::activate(quintptr window, const QByteArray &launch)
{
    xcb_connection_t *const server = connection();
    // The last mark is the one that counts, as the text before it may contain the same letters. An
    // id without a mark is ignored.
    const qsizetype mark = launch.lastIndexOf(timeMark);
    if (!server || mark < 0)
        return;
    // sizeof counts the closing zero of the mark, hence the 1 taken off: the digits begin five
    // bytes after the mark. Digits that can't be read give 0, too.
    const uint32_t time = launch.sliced(mark + qsizetype(sizeof timeMark) - 1).toUInt(); // when the user asked for it
    if (time == 0) { // GNOME's file manager says no time, but GNOME remembers it
        xcb_change_property(server, XCB_PROP_MODE_REPLACE, xcb_window_t(window), atom(server, "_NET_STARTUP_ID"), atom(server, "UTF8_STRING"), 8,
                            uint32_t(launch.size()), launch.constData());
        // No answer is awaited here, so the request might otherwise stay in the buffer.
        xcb_flush(server);
        constexpr auto isInFront = std::chrono::seconds(1);
        QTimer::singleShot(isInFront, [launch] { WaylandDesktop::endLaunch(launch); });
        return;
    }
    xcb_client_message_event_t event = {};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = xcb_window_t(window);
    event.type = atom(server, "_NET_ACTIVE_WINDOW");
    event.data.data32[0] = 1; // asked for by a program
    event.data.data32[1] = time;
    // The request goes to the root window with these two masks, because that is where a window
    // manager listens for it.
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    xcb_send_event(server, false, root, XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT, reinterpret_cast<const char *>(&event));
    xcb_flush(server);
}
