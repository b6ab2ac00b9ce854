/*
 * Keeps the waiting wishes as JSON in a state file that belongs to the workspace. set() only
 * starts a timer; when it fires, write() hands the newest list to a serial queue, which does the
 * writing and removing in order. flush() cuts the delay short and waits for the queue, whereas
 * open() reads at once on the calling thread.
 */
#include "core/workspace/WishRecord.h"

#include "core/notes/StateFile.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonObject>

#include <algorithm>
#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// The position of a name is the number of its kind, in both directions: the order has to be that
// of FileWish::Kind, and each kind needs a name here.
constexpr QLatin1StringView kindNames[] = {"move"_L1, "relocate"_L1, "rename"_L1, "discard"_L1, "takeBack"_L1, "followTitle"_L1};

QJsonObject written(const FileWish &wish)
{
    QJsonArray moves;
    for (const FileMover::Moved &move : wish.moved)
        moves.append(QJsonArray{move.from, move.to});
    return {{u"do"_s, kindNames[int(wish.kind)]},
            {u"items"_s, QJsonArray::fromStringList(wish.items)},
            {u"target"_s, wish.target},
            {u"isFolder"_s, wish.isFolder},
            {u"isNew"_s, wish.isNew},
            {u"title"_s, wish.title.text},
            {u"former"_s, wish.title.former ? QJsonValue(*wish.title.former) : QJsonValue()},
            {u"moved"_s, moves}};
}

/// Nothing for what only a later version of the program knows.
std::optional<FileWish> read(const QJsonObject &written)
{
    const auto name = std::ranges::find(kindNames, written.value("do"_L1).toString());
    if (name == std::end(kindNames))
        return {};
    const QJsonValue former = written.value("former"_L1);
    // What the file lacks becomes empty or false. isAskedAgain isn't stored; whatever is read back
    // gets it here.
    FileWish wish{.kind = FileWish::Kind(name - kindNames),
                  .items = written.value("items"_L1).toVariant().toStringList(),
                  .target = written.value("target"_L1).toString(),
                  .isFolder = written.value("isFolder"_L1).toBool(),
                  .isNew = written.value("isNew"_L1).toBool(),
                  .title = {written.value("title"_L1).toString(), former.isString() ? std::optional(former.toString()) : std::nullopt},
                  .isAskedAgain = true};
    for (const QJsonValue &move : written.value("moved"_L1).toArray())
        wish.moved.append({move[0].toString(), move[1].toString()});
    return wish;
}

QJsonDocument written(const QList<FileWish> &waiting)
{
    QJsonArray wishes;
    for (const FileWish &wish : waiting)
        wishes.append(written(wish));
    return QJsonDocument(wishes);
}

} // namespace

WishRecord::WishRecord()
{
    m_soon.setSingleShot(true);
    m_soon.callOnTimeout([this] { write(); });
}

QList<FileWish> WishRecord::open(const QString &root)
{
    // A timer left running would write into the file of the new root, as write() takes the members
    // as they are when it fires.
    m_soon.stop();
    m_root = root;
    m_waiting.clear();
    const QString file = StateFile::path(root);
    m_isWritten = QFile::exists(file);
    for (const QJsonValue &written : StateFile::read(file).array()) {
        if (const auto wish = read(written.toObject()))
            m_waiting.append(*wish);
    }
    return m_waiting;
}

void WishRecord::set(const QList<FileWish> &waiting)
{
    m_waiting = waiting;
    if (!waiting.isEmpty()) {
        // Starting it anew with each change could put off writing for as long as changes keep
        // coming.
        if (!m_soon.isActive())
            m_soon.start(1s);
        return;
    }
    m_soon.stop();
    // The removal takes the same queue as the writing, so it can't overtake a write that is still
    // waiting there.
    if (std::exchange(m_isWritten, false))
        m_queue.async([file = StateFile::path(m_root)] { QFile::remove(file); });
}

void WishRecord::flush()
{
    if (m_soon.isActive())
        write();
    m_queue.wait();
}

void WishRecord::write()
{
    m_soon.stop();
    m_isWritten = true;
    // The path and the list go along as copies, because open() and set() may change the members
    // before the queue gets to them.
    m_queue.async([file = StateFile::path(m_root), waiting = m_waiting] { StateFile::write(file, written(waiting)); });
}
