/*
 * Answers from three places: the sizes that m_memo keeps, the facts measured so far in m_known,
 * and the work still under way in m_running. Known facts carry the version that SeenFiles gave for
 * the file, so those of a changed file no longer match and facts() has start() measure it again.
 * The work goes to the object's own threads; its callback stores the result and, when the answer
 * was missed or the memo reports news, emits `measured` in a later turn of the event loop.
 */
#include "ui/media/MediaFacts.h"

#include "base/AppIdentity.h"
#include "ui/media/SeenFiles.h"

#include <QCoreApplication>
#include <QPointer>

using namespace Qt::StringLiterals;

MediaFacts &MediaFacts::shared()
{
    // The application owns the object and deletes it; the QPointer then turns null instead of
    // dangling.
    static QPointer<MediaFacts> facts;
    if (!facts)
        facts = new MediaFacts(AppIdentity::cachesFolder() + "/image-sizes.json"_L1, qApp);
    return *facts;
}

MediaFacts::MediaFacts(const QString &memo, QObject *parent) : QObject(parent), m_memo(memo)
{
    m_threads.setMaxThreadCount(2);
    connect(&SeenFiles::shared(), &SeenFiles::changed, this, &MediaFacts::measured);
}

MediaFacts::~MediaFacts()
{
    // Drops what is still queued, so that only work already begun is waited for.
    m_threads.clear();
    m_threads.waitForDone();
}

std::optional<QSizeF> MediaFacts::size(const QString &file)
{
    const auto seen = SeenFiles::shared().file(file);
    if (!seen)
        return m_memo.size(file); // it keeps its place until the drive answers
    // SeenFiles has answered, but with no version: there is no file to measure, and a remembered
    // size no longer counts.
    if (!seen->version)
        return {};
    // A broken picture may have a sound size.
    if (const auto known = m_known.constFind(file); known == m_known.constEnd() || known->version != *seen->version)
        if (const auto remembered = m_memo.size(file, *seen->version))
            return remembered;
    // Reached when this version is already in m_known, or when the memo has no size for it. That
    // way an empty size from setUnreadable() wins over a remembered one.
    const ShownFile::Facts *facts = this->facts(file);
    return facts && !facts->size.isEmpty() ? std::optional(facts->size) : std::nullopt;
}

bool MediaFacts::isUnreadable(const QString &file)
{
    const auto seen = SeenFiles::shared().file(file);
    const auto known = m_known.constFind(file);
    // An empty size counts only for the present version; that of an earlier one says nothing about
    // the file as it is now.
    return seen && (!seen->version || (known != m_known.constEnd() && known->version == *seen->version && known->facts.size.isEmpty()));
}

std::optional<double> MediaFacts::duration(const QString &file)
{
    const ShownFile::Facts *facts = this->facts(file);
    return facts ? facts->seconds : std::nullopt;
}

std::optional<int> MediaFacts::pageCount(const QString &file)
{
    const ShownFile::Facts *facts = this->facts(file);
    return facts && facts->pages > 0 ? std::optional(facts->pages) : std::nullopt;
}

void MediaFacts::measure(const QStringList &files)
{
    for (const QString &file : files) {
        const auto version = SeenFiles::shared().version(file);
        const auto known = m_known.constFind(file);
        // A remembered size is enough to skip the file here; its duration or pages are then
        // measured when somebody asks for them.
        if (version && (known == m_known.constEnd() || known->version != *version) && !m_memo.size(file, *version))
            start(file, *version);
    }
}

void MediaFacts::setUnreadable(const QString &file, const ShownFile::Version &version)
{
    Known &known = m_known[file];
    // Facts of another version are dropped whole. For the same version only the size is emptied
    // below, so a duration or page count stays.
    if (known.version != version)
        known = {version, {}};
    known.facts.size = {};
    emit measured(file);
}

const ShownFile::Facts *MediaFacts::facts(const QString &file)
{
    const auto version = SeenFiles::shared().version(file);
    if (!version)
        return nullptr;
    auto known = m_known.constFind(file);
    if ((known == m_known.constEnd() || known->version != *version) && !SeenFiles::shared().isRefused(file)) {
        start(file, *version).isThere();
        // The callback of start() may have inserted into m_known meanwhile, which makes the
        // earlier iterator unusable.
        known = m_known.constFind(file);
    }
    return known == m_known.constEnd() ? nullptr : &known->facts;
}

Answer MediaFacts::start(const QString &file, const ShownFile::Version &version)
{
    // A file that changes while it is measured is measured again afterwards.
    if (const auto running = m_running.constFind(file); running != m_running.constEnd())
        return *running;
    const auto work = [file, version] { return ShownFile::ifThere(file, version, ShownFile::facts); };
    return *m_running.insert(file, Answer([this](auto work) { m_threads.start(std::move(work)); }, work, this, [this, file, version](const auto &facts) {
        // Taking the entry out lets the next start() measure the file again; until then all
        // callers share the one running Answer.
        bool isNews = m_running.take(file).wasMissed();
        if (facts) {
            m_known.insert(file, {version, *facts});
            if (!facts->size.isEmpty())
                isNews |= m_memo.remember(file, version, facts->size);
        } else {
            SeenFiles::shared().doubt(file);
        }
        // Later: whoever asks may only be painting, in a place that was made for the file as it was.
        if (isNews)
            QMetaObject::invokeMethod(this, [this, file] { emit measured(file); }, Qt::QueuedConnection);
    }));
}
