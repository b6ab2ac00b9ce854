/*
 * Hands out scaled pictures from a cache and has those that it lacks made on a thread pool.
 * picture() and startPrepared() both go through start(), which allows one job for a file at a
 * time. Its result comes back to take(), which stores it with keep(), tells those who wait and
 * begins the next prepared one. SeenFiles supplies the version that a kept picture must match, and
 * its changed signal revives requests for files that nobody knew yet.
 */
#include "ui/media/Pictures.h"

#include "base/Answer.h"
#include "base/Threads.h"
#include "ui/media/MediaFacts.h"
#include "ui/media/SeenFiles.h"

#include <QCoreApplication>
#include <QPointer>
#include <QThread>

#include <algorithm>
#include <cstdlib>

namespace {

/// For all pictures that are kept, in kilobytes. Reading takes some more.
constexpr int roomForPictures = 160 * 1024;
/// Of one file: a window, a list and a gallery may show it at once.
constexpr int mostSizes = 3;
/// Pictures with fewer pixels are there before anybody would notice.
constexpr qreal smallPicture = 1'000'000;

// False as well while the size isn't known. 1200x800 has 960,000 pixels and is small.
bool isSmall(const QString &file)
{
    const auto size = MediaFacts::shared().size(file);
    return size && size->width() * size->height() < smallPicture;
}

} // namespace

struct Pictures::Work {
    // The size that this job makes, which may differ from what a later caller asks for.
    QSize pixels;
    Answer answer;
    bool isAwaited = false; ///< somebody got another picture, or none
};

Pictures &Pictures::shared()
{
    static QPointer<Pictures> pictures;
    if (!pictures) {
        pictures = new Pictures(qApp);
        // Qt scales with threads of the application's own, which go before its children do.
        qAddPostRoutine([] { delete pictures; });
    }
    return *pictures;
}

Pictures::Pictures(QObject *parent) : QObject(parent), m_kept(roomForPictures)
{
    // One thread is left to the others where possible: 8 give 4, 2 give 1, and 1 still gives 1.
    m_threads.setMaxThreadCount(std::clamp(QThread::idealThreadCount() - 1, 1, 4));
    connect(&SeenFiles::shared(), &SeenFiles::changed, this, [this](const QString &file) {
        const auto isSeen = [&file](const Wanted &wanted) { return wanted.file == file; };
        // Copied before they are removed below. At the end of the list they are the next to be
        // taken.
        std::ranges::copy_if(m_unseen, std::back_inserter(m_prepared), isSeen);
        if (m_unseen.removeIf(isSeen) > 0)
            startPrepared();
    });
}

Pictures::~Pictures()
{
    // Drops the jobs that haven't begun, so that only the running ones are waited for.
    m_threads.clear();
    m_threads.waitForDone();
}

QImage Pictures::picture(const QString &file, const QSize &pixels)
{
    const auto seen = SeenFiles::shared().file(file);
    // No job begins without a version to check against. An older picture is better than none
    // meanwhile.
    if (!seen || SeenFiles::shared().isRefused(file))
        return kept(file, pixels);
    const auto &version = seen->version;
    if (!version || pixels.isEmpty())
        return {};
    const auto find = [&]() -> const Made * {
        const Kept *kept = m_kept.object(file);
        if (!kept || kept->version != *version)
            return nullptr;
        const auto made = std::ranges::find(kept->pictures, pixels, &Made::asked);
        return made == kept->pictures.end() ? nullptr : &*made;
    };
    if (const Made *made = find())
        return made->image;

    // Whoever scrolls wants the latest first. While a window is resized, one size after the other is made, not all.
    const auto work = start({file, pixels}, *version, ++m_askedCount);
    // start() may have returned a job for another size, whose result wouldn't help here. The cache
    // is searched again because take() may have filled it by now.
    if (work->pixels == pixels && isSmall(file) && work->answer.isThere()) {
        if (const Made *made = find())
            return made->image;
    }
    work->isAwaited = true;
    return kept(file, pixels);
}

QImage Pictures::kept(const QString &file, const QSize &pixels) const
{
    const Kept *kept = m_kept.object(file);
    if (!kept)
        return {};
    const auto distance = [&](const Made &made) { return std::abs(made.asked.width() - pixels.width()); };
    // There is always one to choose from, since keep() appends a picture before it inserts the
    // entry.
    return std::ranges::min(kept->pictures, {}, distance).image;
}

void Pictures::prepare(const QList<Wanted> &pictures)
{
    // Reversed, because startPrepared() takes from the end: the caller's first picture is made
    // first.
    m_prepared = QList<Wanted>(pictures.rbegin(), pictures.rend());
    m_unseen.clear();
    startPrepared();
}

void Pictures::startPrepared()
{
    // Jobs for painted pictures count too, so prepared ones begin only while fewer jobs run than
    // there are threads.
    while (!m_prepared.isEmpty() && m_running.size() < m_threads.maxThreadCount()) {
        const Wanted wanted = m_prepared.takeLast();
        const auto seen = SeenFiles::shared().file(wanted.file);
        if (!seen || SeenFiles::shared().isRefused(wanted.file)) {
            m_unseen.append(wanted);
            continue;
        }
        const auto &version = seen->version;
        const Kept *kept = m_kept.object(wanted.file);
        const bool isThere = kept && version == kept->version
            && std::ranges::any_of(kept->pictures, [&](const Made &made) { return made.asked == wanted.pixels; });
        if (version && !isThere && !wanted.pixels.isEmpty())
            start(wanted, *version, 0);
    }
}

std::shared_ptr<Pictures::Work> Pictures::start(const Wanted &wanted, const ShownFile::Version &version, int priority)
{
    // A file that is in hand keeps its job, and the new size and priority are ignored. Whoever
    // asked for them asks again after `loaded`.
    std::shared_ptr<Work> &running = m_running[wanted.file];
    if (running)
        return running;
    running = std::make_shared<Work>();
    running->pixels = wanted.pixels;
    const auto work = [wanted, version] {
        Threads::goLast();
        return ShownFile::ifThere(wanted.file, version, [&wanted](const QString &file) { return ShownFile::picture(file, wanted.pixels); });
    };
    running->answer = Answer([&](auto work) { m_threads.start(std::move(work), priority); }, work, this,
                             [this, wanted, version](const auto &image) { take(wanted, version, image); });
    return running;
}

void Pictures::take(const Wanted &wanted, const ShownFile::Version &version, const std::optional<QImage> &image)
{
    const QString file = wanted.file;
    // Removed first, so that a request from now on can begin a new job. The queued call below
    // keeps the work alive and reads `isAwaited` only then, which still reaches those who ask in
    // between.
    const auto work = m_running.take(file);
    // A null image is a result and is kept; no image at all means that the file has to be looked
    // at again.
    if (image)
        keep(wanted, version, *image);
    else
        SeenFiles::shared().doubt(file);
    // Later: whoever asks just now may be painting.
    QMetaObject::invokeMethod(this, [this, work, file] {
        if (work->isAwaited)
            emit loaded(file);
        startPrepared();
    }, Qt::QueuedConnection);
}

void Pictures::keep(const Wanted &wanted, const ShownFile::Version &version, const QImage &image)
{
    // Taken out and inserted anew, because the cost changes with each size. Pictures of another
    // version are dropped together.
    auto kept = std::unique_ptr<Kept>(m_kept.take(wanted.file));
    if (!kept || kept->version != version)
        kept = std::make_unique<Kept>(version);
    kept->pictures.append({wanted.pixels, image});
    if (kept->pictures.size() > mostSizes)
        kept->pictures.removeFirst();
    qsizetype bytes = 0;
    for (const Made &made : std::as_const(kept->pictures))
        bytes += made.image.sizeInBytes();
    // In kilobytes, and at least 1 for a null image: 4,000,000 bytes cost 3907. The cache owns the
    // entry from here and may delete it at once if it is too large.
    m_kept.insert(wanted.file, kept.release(), int(bytes / 1024) + 1);
    if (image.isNull())
        MediaFacts::shared().setUnreadable(wanted.file, version);
}
