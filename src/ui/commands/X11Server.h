#pragma once

#include <QByteArrayView>

#include <cstdlib>
#include <memory>

#include <xcb/xcb.h>

/// The X11 server that shows the windows, for what Qt doesn't say to it.
namespace X11Server {

struct Free {
    void operator()(void *reply) const { std::free(reply); }
};
template <typename Reply> using Owned = std::unique_ptr<Reply, Free>;

/// Null where windows aren't X11's, or nobody sees them.
xcb_connection_t *connection();
/// The number that stands for a name there.
xcb_atom_t atom(xcb_connection_t *server, QByteArrayView name);

} // namespace X11Server
