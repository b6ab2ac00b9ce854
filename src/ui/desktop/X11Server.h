#pragma once

#include <QByteArrayView>
#include <QRect>

#include <cstdlib>
#include <memory>

#include <xcb/xcb.h>

class QScreen;

/// The X11 server that shows the windows, for what Qt doesn't say to it.
namespace X11Server {

struct Free {
    void operator()(void *reply) const { std::free(reply); }
};
template <typename Reply> using Owned = std::unique_ptr<Reply, Free>;

/// Null where windows aren't X11's, or nobody sees them.
xcb_connection_t *connection();
/// What the desktop's bars leave free. Qt doesn't know where there are several screens; GNOME tells it for each.
QRect workArea(const QScreen &screen);
/// The number that stands for a name there.
xcb_atom_t atom(xcb_connection_t *server, QByteArrayView name);

} // namespace X11Server
