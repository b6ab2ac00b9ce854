/*
 * Watches a folder tree through inotify on a thread of its own and reports changes to the owner in
 * batches. The loop in `run` sleeps in poll, reads events into a `Batch`, starts all watches anew
 * when `m_nextTry` is due, and posts the `changed` signal when the batch is due. What can't be
 * told path by path becomes an event on the root, such as `MustRescan`. The owner's thread reaches
 * in only through `stop`: by the owner pointer under its lock, the stop flag with its eventfd, and
 * a semaphore that tells of the end.
 */
#include "base/FolderEvents.h"

#include "base/FileTime.h"
#include "base/FolderWatches.h"
#include "base/MountedDisks.h"
#include "base/RightOfWay.h"
#include "base/TemporaryName.h"

#include <QFile>
#include <QFileInfo>
#include <QSemaphore>

#include <atomic>
#include <chrono>
#include <fcntl.h>
#include <mutex>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <thread>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto latency = 500ms;
constexpr auto missingRootInterval = 1s;
/// How often everything is read again while the user has no watches left.
constexpr auto unwatchedInterval = 30s;

/// What happened in half a second; each path once, in the order of its first change.
class Batch {
public:
    void add(const QString &path, quint32 flags)
    {
        // Only the first event sets the deadline. If later ones moved it, a steady stream would
        // never be delivered.
        if (m_events.isEmpty())
            m_due = Clock::now() + latency;
        const auto place = m_places.constFind(path);
        if (place != m_places.cend()) {
            // A file created and then written within the batch is one event with `Created |
            // Modified`.
            m_events[*place].flags |= flags;
            return;
        }
        m_places.insert(path, m_events.size());
        m_events.append({path, flags});
    }

    std::optional<Clock::time_point> due() const { return m_events.isEmpty() ? std::nullopt : std::optional(m_due); }

    QList<FolderEvents::Event> take()
    {
        m_places.clear();
        return std::exchange(m_events, {});
    }

private:
    QList<FolderEvents::Event> m_events;
    QHash<QString, qsizetype> m_places;
    Clock::time_point m_due;
};

/// The time as files get it, which lags by one tick of the system's clock.
FileTime fileClock()
{
    constexpr qint64 longestTick = 10'000'000;
    timespec now;
    ::clock_gettime(CLOCK_REALTIME_COARSE, &now);
    // Taking off a whole tick errs towards an earlier start: at worst something is read once too
    // often, but no change is missed.
    return {now.tv_sec * 1'000'000'000 + now.tv_nsec - longestTick};
}

bool hasChangedSince(const QString &path, FileTime time)
{
    giveWay();
    struct stat status;
    // The change date counts, because programs can put the modification date back. An equal date
    // passes as changed, a path that is gone as unchanged.
    return ::lstat(QFile::encodeName(path).constData(), &status) == 0
        && FileTime{status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec} >= time;
}

quint32 flagsOf(uint32_t mask)
{
    quint32 flags = 0;
    if (mask & IN_CREATE)
        flags |= FolderEvents::Created;
    if (mask & IN_DELETE)
        flags |= FolderEvents::Removed;
    // A rename between watched folders gives two events, one for the old path and one for the new.
    if (mask & (IN_MOVED_FROM | IN_MOVED_TO))
        flags |= FolderEvents::Renamed;
    if (mask & (IN_CLOSE_WRITE | IN_ATTRIB))
        flags |= FolderEvents::Modified;
    if (mask & IN_ISDIR)
        flags |= FolderEvents::IsFolder;
    return flags;
}

} // namespace

// Owns the thread and all that it uses. Call `stop` before destroying it: the destructor joins,
// and the loop ends only when the stop flag is set.
class FolderEvents::Watch {
public:
    Watch(FolderEvents *owner, const QString &folder, const QStringList &hiddenFolders)
        : m_owner(owner)
        , m_root(folder)
        , m_hiddenFolders(hiddenFolders)
        , m_begin(fileClock())
        , m_stopSignal(::eventfd(0, EFD_CLOEXEC))
        , m_thread([this] {
            run();
            m_end.release();
        })
    {
    }

    ~Watch() { m_thread.join(); }

    /// From now on, nobody hears anything. Answers whether the thread has ended: a slow or silent drive may still hold it.
    bool stop()
    {
        {
            // `deliver` holds this lock while it posts, so nothing more is queued for the owner
            // after this block. What was queued before, Qt drops when the owner is destroyed.
            const std::lock_guard guard(m_ownerLock);
            m_owner = nullptr;
        }
        // The flag must be set before the signal, or the woken thread could find it unset and go
        // on.
        m_isStopping = true;
        ::eventfd_write(*m_stopSignal, 1);
        return m_end.tryAcquire(1, 20ms);
    }

private:
    void run();
    void wait();
    void watchAll(const FolderWatches::Visit &visit);
    void readEvents();
    void handle(const inotify_event &event);
    void handleFolder(const QString &path, uint32_t mask);
    void deliver();

    std::mutex m_ownerLock;
    FolderEvents *m_owner;
    const QString m_root;
    const QStringList m_hiddenFolders;
    const FileTime m_begin;
    const FileDescriptor m_stopSignal;
    const FileDescriptor m_diskSignal{::open(MountedDisks::changesFile, O_RDONLY | O_CLOEXEC)};
    std::atomic<bool> m_isStopping = false;
    QSemaphore m_end;
    const std::function<bool()> m_goOn = [this] { return !m_isStopping; };

    // Of the thread alone:
    std::optional<FolderWatches> m_watches;
    std::optional<Clock::time_point> m_nextTry; ///< to watch all anew
    QList<MountedDisks::Mount> m_disks; ///< that are watched
    Batch m_batch;

    std::thread m_thread; // last, because it uses all others
};

void FolderEvents::Watch::run()
{
    MountedDisks::enter(m_root);
    // What changed before its watch stood may have been read before it changed.
    bool hasChanged = false;
    // Once a change is found or the thread shall stop, the short circuit spares the drive the
    // remaining calls.
    watchAll([&](const QString &path, const FolderEntry &) { hasChanged = hasChanged || m_isStopping || hasChangedSince(path, m_begin); });
    if (hasChanged || hasChangedSince(m_root, m_begin))
        m_batch.add(m_root, MustRescan);

    while (!m_isStopping) {
        wait();
        readEvents();
        // No dates are compared here: `watchAll` itself adds an event for the root, unless that is
        // missing still.
        if (m_nextTry && Clock::now() >= *m_nextTry)
            watchAll([](const QString &, const FolderEntry &) {});
        if (m_batch.due() && Clock::now() >= *m_batch.due())
            deliver();
    }
}

/// A disk tells that it goes, but not that it is back.
void FolderEvents::Watch::wait()
{
    // With nothing due, -1 lets poll sleep until a descriptor wakes it.
    int timeout = -1;
    for (const auto &moment : {m_batch.due(), m_nextTry}) {
        if (!moment)
            continue;
        // Rounded up, as 0.4 ms cut to 0 would keep the loop spinning until the moment comes. With
        // 300.2 ms and 1 s left, the timeout is 301.
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(*moment - Clock::now()).count();
        const int wanted = int(std::max<qint64>(left, 0));
        timeout = timeout < 0 ? wanted : std::min(timeout, wanted);
    }
    pollfd sources[] = {{*m_stopSignal, POLLIN, 0}, {m_watches->descriptor(), POLLIN, 0}, {*m_diskSignal, POLLPRI, 0}};
    ::poll(sources, std::size(sources), timeout);
    // The signal alone proves little; only when the root's disks differ from the watched ones does
    // all start anew.
    if (sources[2].revents != 0 && MountedDisks::of(m_root) != m_disks)
        m_nextTry = Clock::now();
}

/// Starts all watches anew. Unless all is well, says so at once and tries again later; and after a gap all must be read.
void FolderEvents::Watch::watchAll(const FolderWatches::Visit &visit)
{
    const bool isAgain = m_watches.has_value();
    const bool wasMissing = isAgain && m_watches->state() == FolderWatches::RootMissing;
    m_watches.reset(); // gives its watches back first
    MountedDisks::isAway(m_root); // mounts what is mounted on demand
    // Noted before the watches are set, so that a disk mounted meanwhile still makes a difference
    // in `wait`.
    m_disks = MountedDisks::of(m_root);
    MountedDisks::update(m_root);
    m_watches.emplace(m_root, m_hiddenFolders, visit, m_goOn);
    m_nextTry.reset();
    switch (m_watches->state()) {
    case FolderWatches::Complete:
        // The first start adds nothing, because `run` compares the dates itself.
        if (isAgain)
            m_batch.add(m_root, wasMissing ? RootChanged : MustRescan);
        break;
    case FolderWatches::Incomplete:
        m_batch.add(m_root, MustRescan);
        m_nextTry = Clock::now() + unwatchedInterval;
        break;
    case FolderWatches::RootMissing:
        // Told once, though the root is looked for every second.
        if (!wasMissing)
            m_batch.add(m_root, RootChanged);
        m_nextTry = Clock::now() + missingRootInterval;
        break;
    }
}

void FolderEvents::Watch::readEvents()
{
    alignas(inotify_event) char buffer[64 * 1024];
    for (;;) {
        // An empty queue must make this read fail, not wait: a blocking descriptor would hold up
        // delivery and stopping.
        const ssize_t length = ::read(m_watches->descriptor(), buffer, sizeof buffer);
        if (length <= 0)
            return;
        for (ssize_t offset = 0; offset < length;) {
            const auto *event = reinterpret_cast<const inotify_event *>(buffer + offset);
            handle(*event);
            // Records differ in length: `len` counts the bytes of the name behind the header,
            // padding included.
            offset += ssize_t(sizeof(inotify_event)) + event->len;
        }
        if (m_batch.due() && Clock::now() >= *m_batch.due())
            return; // a steady stream holds nothing up
    }
}

void FolderEvents::Watch::handle(const inotify_event &event)
{
    // Comes first, because an overflow belongs to no watch and has no folder to look up.
    if (event.mask & IN_Q_OVERFLOW) {
        m_batch.add(m_root, EventsDropped);
        m_nextTry = Clock::now(); // new folders may be among what was dropped
        return;
    }
    if (event.mask & (IN_DELETE_SELF | IN_MOVE_SELF | IN_UNMOUNT)) {
        const bool isRootLost = m_watches->isAtOrAboveRoot(event.wd);
        m_batch.add(m_root, isRootLost ? RootChanged : MustRescan);
        if (isRootLost)
            m_nextTry = Clock::now();
        return;
    }
    if (event.mask & IN_IGNORED) {
        m_watches->forget(event.wd);
        return;
    }
    const auto folder = m_watches->folder(event.wd);
    if (!folder || event.len == 0)
        return; // a late event of a folder that has moved on
    const QString name = QFile::decodeName(event.name);
    // The move to the final name still arrives as an event under that name.
    if (TemporaryName::isOne(name))
        return;
    const QString path = *folder + u'/' + name;
    m_batch.add(path, flagsOf(event.mask));
    if (event.mask & IN_ISDIR)
        handleFolder(path, event.mask);
}

void FolderEvents::Watch::handleFolder(const QString &path, uint32_t mask)
{
    // For a moved folder the first half drops the watches of the old path, and the second sets
    // them on the new one.
    if (mask & (IN_MOVED_FROM | IN_DELETE))
        m_watches->remove(path);
    if (!(mask & (IN_CREATE | IN_MOVED_TO)) || !m_watches->isWatched(QFileInfo(path).fileName()))
        return;
    // What was put into the folder before its watch stood gave no event, so whatever is found
    // there is reported as created.
    m_watches->add(path, [this](const QString &found, const FolderEntry &entry) {
        m_batch.add(found, Created | (entry.kind == FolderEntry::Folder ? quint32(IsFolder) : 0));
    }, m_goOn);
    // A try that is already planned stays as it is. Otherwise each new folder would restart
    // everything at once while watches are short.
    if (m_watches->state() == FolderWatches::Incomplete && !m_nextTry)
        m_nextTry = Clock::now();
}

void FolderEvents::Watch::deliver()
{
    const std::lock_guard guard(m_ownerLock);
    if (!m_owner)
        return;
    // `take` empties the batch, so nothing is due until the next event.
    QMetaObject::invokeMethod(m_owner, [owner = m_owner, events = m_batch.take()] { emit owner->changed(events); }, Qt::QueuedConnection);
}

FolderEvents::FolderEvents(const QString &folder, const QStringList &hiddenFolders, QObject *parent)
    : QObject(parent)
    , m_watch(std::make_unique<Watch>(this, folder, hiddenFolders))
{
}

FolderEvents::~FolderEvents()
{
    // The lambda owns the watch, so the join happens on the detached thread, and a drive that
    // hangs holds up the owner for only about 20 ms.
    if (!m_watch->stop())
        std::thread([watch = std::move(m_watch)] {}).detach(); // waits for it
}
