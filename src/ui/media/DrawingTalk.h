#pragma once

#include <QByteArray>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QIODevice>
#include <QList>
#include <QRect>
#include <QString>

#include <chrono>
#include <optional>

/// What `VectorFile` and the program that draws for it say to each other, over a socket. Both are of one build.
namespace DrawingTalk {

/// A program that wasn't asked anything for so long ends.
constexpr std::chrono::seconds longestRest{60};

/// Without pixels it asks for the sizes of all pages. The answer is a `QList<QSizeF>`, or else a `Picture` and its lines, with 32
/// bits for each pixel. An empty answer: there is nothing to draw.
struct Question {
    QString file;
    int page = 0;
    QSize pixels;
    QRect part;

    friend QDataStream &operator<<(QDataStream &stream, const Question &question)
    {
        return stream << question.file << question.page << question.pixels << question.part;
    }
    friend QDataStream &operator>>(QDataStream &stream, Question &question)
    {
        return stream >> question.file >> question.page >> question.pixels >> question.part;
    }
};

struct Picture {
    QSize size;
    qint32 hasAlpha = 0;

    friend QDataStream &operator<<(QDataStream &stream, const Picture &picture) { return stream << picture.size << picture.hasAlpha; }
    friend QDataStream &operator>>(QDataStream &stream, Picture &picture) { return stream >> picture.size >> picture.hasAlpha; }
};

template <typename Value> QByteArray packed(const Value &value)
{
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << value;
    return bytes;
}

template <typename Value> Value unpacked(const QByteArray &bytes)
{
    Value value;
    QDataStream stream(bytes);
    stream >> value;
    return value;
}

/// The pieces arrive as one message. False when the other side has gone.
bool send(int socket, const QByteArray &head, QByteArrayView body = {});
/// Nothing when the other side goes before all has arrived, or takes too long.
std::optional<QByteArray> receive(int socket, QDeadlineTimer deadline = QDeadlineTimer(QDeadlineTimer::Forever));

} // namespace DrawingTalk
