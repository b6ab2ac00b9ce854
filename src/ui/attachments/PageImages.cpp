/*
 * Draws the pages of one file on a background queue, one image at a time, and keeps the results in
 * a cache that counts kilobytes. The caller hands over its views with want(); drawNext() takes the
 * first, task() decides which image it still lacks, and take() stores what comes back, after which
 * the same view is asked again. All state but the opened file itself stays with the main thread.
 */
#include "ui/attachments/PageImages.h"

#include <algorithm>
#include <cmath>

namespace {

/// The largest page that is drawn as a whole, in pixels. Pictures come as a whole always, and no larger than this many.
constexpr double largestPage = 8'000'000;
constexpr double largestPicture = 4096.0 * 4096;
/// What stands in for a page until the seen part of it is sharp.
constexpr double coarsePage = 1'000'000;
/// Of more pixels than that nothing is drawn ahead: on the largest screens, the room around them wouldn't fit into the memory.
constexpr double mostWithRoom = 12'000'000;

// The share is a square root because it applies to both sides: 4000 × 8000 has four times the
// pixels of largestPage, so both sides are halved to 2000 × 4000.
QSize limited(const QSize &size, double pixels)
{
    const double share = std::sqrt(pixels / (double(size.width()) * size.height()));
    return share >= 1 ? size : (QSizeF(size) * share).toSize().expandedTo({1, 1});
}

int kilobytes(const QImage &image) { return int(image.sizeInBytes() / 1024) + 1; }

} // namespace

PageImages::~PageImages() { close(); }

void PageImages::close()
{
    m_generation.reset();
    m_queue.async([file = std::move(m_file)] {}); // it is closed where it is used
    m_pages.clear();
    m_kept.clear();
    m_wanted.clear();
    m_isOpen = m_isDrawing = false;
}

void PageImages::open(const QString &file)
{
    close();
    m_generation = std::make_unique<QObject>();
    // The outer pointer exists at once, for the queue's tasks to share. The file inside it is made
    // by the first of them.
    m_file = std::make_shared<std::unique_ptr<PagedFile>>();

    struct Opened {
        QList<QSizeF> pages;
        bool isPdf = false;
    };
    m_queue.async(
        [place = m_file, file] {
            *place = std::make_unique<PagedFile>(file);
            return Opened{(*place)->pages(), (*place)->isPdf()};
        },
        m_generation.get(), [this](const Opened &file) {
            m_pages = file.pages;
            m_isPdf = file.isPdf;
            m_isOpen = true;
            emit opened();
        });
}

std::optional<PageImages::Task> PageImages::task(const View &view) const
{
    const Kept *kept = m_kept.object(view.page);
    const auto whole = [&](const QSize &size) {
        const bool isThere = kept && kept->whole.whole == size;
        return isThere ? std::nullopt : std::optional(Task{view.page, size, QRect({}, size)});
    };
    if (!m_isPdf)
        return whole(limited(view.size.boundedTo(m_pages.at(view.page).toSize()), largestPicture));
    if (limited(view.size, largestPage) == view.size)
        return whole(view.size);
    // A large page first needs some whole image, of whatever size: after zooming, the old one
    // still serves. Only then is the seen part drawn.
    if (!kept || kept->whole.whole.isEmpty())
        return whole(limited(view.size, coarsePage));
    const auto shows = [&](const Image &image) { return image.whole == view.size && image.part.contains(view.seen); };
    if (view.seen.isEmpty() || shows(kept->whole) || shows(kept->part))
        return {};
    // With some room around it, for whoever scrolls on.
    const bool hasRoom = double(view.seen.width()) * view.seen.height() <= mostWithRoom;
    // A quarter on each side: 1600 × 1200 seen pixels become 2400 × 1800, which is 2.25 times as
    // many, unless the page ends before.
    const int across = hasRoom ? view.seen.width() / 4 : 0, down = hasRoom ? view.seen.height() / 4 : 0;
    return Task{view.page, view.size, view.seen.adjusted(-across, -down, across, down) & QRect({}, view.size)};
}

void PageImages::want(const QList<View> &views)
{
    m_wanted = views;
    drawNext();
}

void PageImages::drawNext()
{
    while (m_isOpen && !m_isDrawing && !m_wanted.isEmpty()) {
        // A view leaves the list only when task() finds nothing left to do, so a large page gets
        // its coarse image and then its sharp part.
        const auto task = this->task(m_wanted.first());
        if (!task) {
            m_wanted.removeFirst();
            continue;
        }
        m_isDrawing = true;
        m_queue.async([file = m_file, task = *task] { return (*file)->image(task.page, task.whole, task.part); }, m_generation.get(),
                      [this, task = *task](const QImage &image) {
                          m_isDrawing = false;
                          take(task, image);
                          drawNext();
                          emit drawn(task.page);
                      });
    }
}

void PageImages::take(const Task &task, const QImage &image)
{
    auto kept = std::unique_ptr<Kept>(m_kept.take(task.page));
    if (!kept)
        kept = std::make_unique<Kept>();
    // A new whole image drops the old part as well. A null image is stored with its size too,
    // which keeps task() from asking for the same one again and again.
    if (task.part == QRect({}, task.whole))
        *kept = {{task.whole, task.part, image}, {}};
    else
        kept->part = {task.whole, task.part, image};
    const int cost = kilobytes(kept->whole.pixels) + kilobytes(kept->part.pixels);
    m_kept.insert(task.page, kept.release(), cost);
}

QList<PageImages::Image> PageImages::images(int page) const
{
    QList<Image> images;
    const Kept *kept = m_kept.object(page);
    for (const Image *image : {kept ? &kept->whole : nullptr, kept ? &kept->part : nullptr}) {
        if (image && !image->pixels.isNull())
            images.append(*image);
    }
    return images;
}
