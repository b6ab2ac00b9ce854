/*
 * Carries messages over a stream socket, which keeps no borders between them: a length goes first,
 * then that many bytes. send writes the length, head and body in turn, and receive reads the
 * length to know how much to wait for. Both loop, as one call may move only a part.
 */
#include "ui/media/DrawingTalk.h"

#include <cerrno>
#include <poll.h>
#include <sys/socket.h>

namespace {

bool sendAll(int socket, QByteArrayView bytes)
{
    while (!bytes.isEmpty()) {
        // Without MSG_NOSIGNAL, writing to a closed socket would raise SIGPIPE and end the
        // program.
        const ssize_t sent = ::send(socket, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL);
        if (sent < 0 && errno != EINTR)
            return false;
        // An interrupted call gives -1, which counts as 0 bytes and is tried again.
        bytes = bytes.sliced(std::max<ssize_t>(sent, 0));
    }
    return true;
}

bool receiveAll(int socket, char *bytes, qsizetype size, QDeadlineTimer deadline)
{
    while (size > 0) {
        pollfd waiting{socket, POLLIN, 0};
        // A deadline of Forever has -1 left, which poll takes as no limit. The deadline spans all
        // rounds, so slow pieces don't extend it.
        const int ready = ::poll(&waiting, 1, int(deadline.remainingTime()));
        if (ready == 0)
            return false;
        const ssize_t got = ready > 0 ? ::recv(socket, bytes, size_t(size), 0) : -1;
        if (got == 0 || (got < 0 && errno != EINTR))
            return false;
        bytes += std::max<ssize_t>(got, 0);
        size -= std::max<ssize_t>(got, 0);
    }
    return true;
}

} // namespace

bool DrawingTalk::send(int socket, const QByteArray &head, QByteArrayView body)
{
    const qsizetype size = head.size() + body.size();
    return sendAll(socket, {reinterpret_cast<const char *>(&size), sizeof size}) && sendAll(socket, head) && sendAll(socket, body);
}

std::optional<QByteArray> DrawingTalk::receive(int socket, QDeadlineTimer deadline)
{
    qsizetype size = 0;
    if (!receiveAll(socket, reinterpret_cast<char *>(&size), sizeof size, deadline))
        return {};
    QByteArray bytes(size, Qt::Uninitialized);
    return receiveAll(socket, bytes.data(), size, deadline) ? std::optional(bytes) : std::nullopt;
}
