/*
 * Sends requests to a Wayland desktop that Qt leaves out. Talk shares Qt's connection but has an
 * event queue of its own, on which it finds the desktop's interfaces and hears answers, so waiting
 * here runs none of Qt's handlers. The functions below use what it has found, and do nothing where
 * an interface or a window's surface is absent. endLaunch() alone opens a separate connection,
 * since it also serves programs that run on X11.
 */
#include "ui/desktop/WaylandDesktop.h"

#include "base/SingleInstance.h"

#include <QGuiApplication>
#include <QHash>
#include <QTimer>
#include <QWindow>

#include <qpa/qplatformnativeinterface.h>

#include <wayland-client.h>

#include "gtk-shell.h"
#include "server-decoration-palette.h"
#include "xdg-activation-v1.h"
#include "xdg-shell.h"

#include <algorithm>
#include <chrono>
#include <unistd.h>
#include <utility>

namespace {

// Null if Qt isn't on Wayland, or if the window has no platform window yet. The cast checks
// nothing: the name must fit the type.
template <typename Resource> Resource *fromQt(const char *name, QWindow *window = nullptr)
{
    if (!WaylandDesktop::isHere() || (window && !window->handle()))
        return nullptr;
    QPlatformNativeInterface *const qt = QGuiApplication::platformNativeInterface();
    return static_cast<Resource *>(window ? qt->nativeResourceForWindow(name, window) : qt->nativeResourceForIntegration(name));
}

/// A talk with the desktop beside Qt's own: answers come here.
struct Talk {
    Talk()
    {
        if (!display)
            return;
        auto *const own = apart(display);
        // A new object takes over the queue of the one it is made from. Made from the display
        // itself, the registry would be on Qt's queue, and its events could be handled there
        // before it was moved.
        wl_registry *const registry = wl_display_get_registry(own);
        wl_proxy_wrapper_destroy(own);
        static constexpr wl_registry_listener listener{[](void *talk, wl_registry *registry, uint32_t name, const char *interface, uint32_t) {
                                                           static_cast<Talk *>(talk)->take(registry, name, interface);
                                                       },
                                                       [](void *, wl_registry *, uint32_t) {}};
        wl_registry_add_listener(registry, &listener, this);
        // The desktop names all that it offers before it answers the round trip. What is still
        // null afterwards isn't offered.
        hear();
    }

    /// What is asked of this one is answered here.
    template <typename Proxy> Proxy *apart(Proxy *proxy) const
    {
        auto *const own = static_cast<Proxy *>(wl_proxy_create_wrapper(proxy));
        wl_proxy_set_queue(reinterpret_cast<wl_proxy *>(own), queue);
        return own;
    }

    /// Waits until all that was said has been answered.
    void hear() const { wl_display_roundtrip_queue(display, queue); }

    void take(wl_registry *registry, uint32_t name, QByteArrayView interface)
    {
        // What is bound here is on the registry's queue, and so is what is made from it later:
        // that is how a token's answer arrives in hear().
        const auto bind = [&](auto *&member, const wl_interface &wanted, uint32_t version = 1) {
            if (interface == wanted.name)
                member = static_cast<std::remove_reference_t<decltype(member)>>(wl_registry_bind(registry, name, &wanted, version));
        };
        bind(gnome, gtk_shell1_interface, 4);
        bind(activation, xdg_activation_v1_interface);
        bind(titleBars, org_kde_kwin_server_decoration_palette_manager_interface);
    }

    // The order counts: the queue is made from the display, and both are there before the
    // constructor's body runs.
    wl_display *const display = fromQt<wl_display>("display");
    wl_event_queue *const queue = display ? wl_display_create_queue(display) : nullptr;
    gtk_shell1 *gnome = nullptr;
    xdg_activation_v1 *activation = nullptr;
    org_kde_kwin_server_decoration_palette_manager *titleBars = nullptr;
};

const Talk &talk()
{
    // What the first call finds holds until the program ends, so it must not come before Qt has
    // its platform.
    static const Talk talk;
    return talk;
}

/// Where the keyboard is in this program, and the number of the event that led it there, which proves it.
struct Focus {
    wl_surface *surface = nullptr;
    uint32_t event = 0;
};

/// A new listener to the keyboard is told at once.
Focus focus(wl_seat *seat)
{
    // The keymap comes as an open file descriptor that belongs to the receiver. Unless closed, one
    // would be left over from each call.
    static constexpr wl_keyboard_listener listener{
        [](void *, wl_keyboard *, uint32_t, int32_t keymap, uint32_t) { ::close(keymap); },
        [](void *focus, wl_keyboard *, uint32_t event, wl_surface *surface, wl_array *) { *static_cast<Focus *>(focus) = {surface, event}; },
        [](void *focus, wl_keyboard *, uint32_t, wl_surface *) { *static_cast<Focus *>(focus) = {}; },
        [](void *, wl_keyboard *, uint32_t, uint32_t, uint32_t, uint32_t) {},
        [](void *, wl_keyboard *, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t) {},
        [](void *, wl_keyboard *, int32_t, int32_t) {},
    };
    Focus focus;
    auto *const own = talk().apart(seat);
    wl_keyboard *const keyboard = wl_seat_get_keyboard(own);
    wl_proxy_wrapper_destroy(own);
    wl_keyboard_add_listener(keyboard, &listener, &focus);
    talk().hear();
    // The listener writes to the local variable above, so the keyboard has to go before the
    // function returns.
    wl_keyboard_release(keyboard);
    return focus;
}

} // namespace

// The name may have an ending, as in wayland-egl.
bool WaylandDesktop::isHere() { return QGuiApplication::platformName().startsWith(QLatin1String("wayland")); }

// The variable is a list: ubuntu:GNOME counts, too.
bool WaylandDesktop::isGnome() { return qgetenv("XDG_CURRENT_DESKTOP").split(':').contains("GNOME"); }

QByteArray WaylandDesktop::leaveToComeForward()
{
    if (!isHere() || !talk().activation)
        return {};
    auto *const seat = fromQt<wl_seat>("wl_seat");
    // To ask a seat for a keyboard that it never had is a protocol error, which ends the whole
    // connection. So Qt must have one first.
    const Focus focus = seat && fromQt<wl_keyboard>("wl_keyboard") ? ::focus(seat) : Focus();
    static constexpr xdg_activation_token_v1_listener listener{
        [](void *answer, xdg_activation_token_v1 *, const char *token) { *static_cast<QByteArray *>(answer) = token; }};
    QByteArray answer;
    xdg_activation_token_v1 *const token = xdg_activation_v1_get_activation_token(talk().activation);
    xdg_activation_token_v1_add_listener(token, &listener, &answer);
    // Without the focus, the token is asked for all the same, only with no proof of what the user
    // did. Both have to be set before the commit.
    if (focus.surface) {
        xdg_activation_token_v1_set_serial(token, focus.event, seat);
        xdg_activation_token_v1_set_surface(token, focus.surface);
    }
    xdg_activation_token_v1_commit(token);
    // The token is written into the answer during this wait; if none comes, the answer stays
    // empty.
    talk().hear();
    xdg_activation_token_v1_destroy(token);
    return answer;
}

void WaylandDesktop::askToComeForward()
{
    // Leave that is already there, such as from the program that started this one, isn't replaced.
    if (isHere() && qEnvironmentVariableIsEmpty(SingleInstance::mayComeForward))
        qputenv(SingleInstance::mayComeForward, leaveToComeForward()); // Qt takes it from there
}

void WaylandDesktop::endLaunch(const QByteArray &launch)
{
    // On X11, Qt has no connection to Wayland that could be used. Null stands for the display that
    // the environment names.
    wl_display *const display = wl_display_connect(nullptr);
    if (!display)
        return;
    static constexpr wl_registry_listener listener{[](void *gnome, wl_registry *registry, uint32_t name, const char *interface, uint32_t) {
                                                       if (QByteArrayView(interface) == gtk_shell1_interface.name)
                                                           *static_cast<void **>(gnome) = wl_registry_bind(registry, name, &gtk_shell1_interface, 1);
                                                   },
                                                   [](void *, wl_registry *, uint32_t) {}};
    void *gnome = nullptr;
    wl_registry *const registry = wl_display_get_registry(display);
    wl_registry_add_listener(registry, &listener, &gnome);
    wl_display_roundtrip(display);
    if (gnome) {
        gtk_shell1_set_startup_id(static_cast<gtk_shell1 *>(gnome), launch.constData());
        // Disconnecting doesn't send what is still in the buffer; the round trip makes sure that
        // the desktop has got it.
        wl_display_roundtrip(display);
        gtk_shell1_destroy(static_cast<gtk_shell1 *>(gnome));
    }
    wl_registry_destroy(registry);
    wl_display_disconnect(display);
}

void WaylandDesktop::setLeastSize(QWindow &window, QSize size)
{
    if (auto *const shown = fromQt<xdg_toplevel>("xdg_toplevel", &window))
        xdg_toplevel_set_min_size(shown, size.width(), size.height());
}

void WaylandDesktop::setTitleBarColours(QWindow &window, const QByteArray &file)
{
    static QHash<const QWindow *, org_kde_kwin_server_decoration_palette *> given; // the colours hold as long as these
    // The old colours go first in any case, so an empty file leaves the window with the desktop's
    // own.
    if (auto *const old = given.take(&window))
        org_kde_kwin_server_decoration_palette_release(old);
    auto *const surface = fromQt<wl_surface>("surface", &window);
    if (!surface || file.isEmpty() || !talk().titleBars)
        return;
    auto *const colours = org_kde_kwin_server_decoration_palette_manager_create(talk().titleBars, surface);
    org_kde_kwin_server_decoration_palette_set_palette(colours, file.constData());
    given.insert(&window, colours);
}

void WaylandDesktop::openOverParent(QWindow &window)
{
    auto *const surface = fromQt<wl_surface>("surface", &window);
    if (!surface || !talk().gnome)
        return;
    static gtk_surface1 *opening = nullptr;
    const auto end = [] {
        // The pointer is emptied before it is used, so a further call, such as the timer's after
        // the one below, does nothing.
        if (gtk_surface1 *const opened = std::exchange(opening, nullptr)) {
            gtk_surface1_unset_modal(opened);
            gtk_surface1_release(opened);
        }
    };
    end(); // GNOME ends a program that asks twice for the same window
    gtk_surface1 *const place = gtk_shell1_get_gtk_surface(talk().gnome, surface);
    gtk_surface1_set_modal(place);
    // A window that is modal in Qt, too, is to stay so: nothing has to be taken back later, and
    // only the handle is released.
    if (window.modality() != Qt::NonModal)
        return gtk_surface1_release(place);
    opening = place;
    constexpr auto itIsThere = std::chrono::milliseconds(200);
    QTimer::singleShot(itIsThere, end);
}
