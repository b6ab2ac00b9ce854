#include "ui/media/MediaFacts.h"

#include "base/AppIdentity.h"
#include "ui/media/Patience.h"

#include <QCoreApplication>
#include <QPointer>
#include <QSemaphore>

using namespace Qt::StringLiterals;

struct MediaFacts::Measurement {
    QString file;
    ShownFile::Version version;
    ShownFile::Facts facts; ///< there when `done` is released
    QSemaphore done;
    bool isTaken = false;
    bool isAwaited = false; ///< somebody got no answer yet, or another one
};

MediaFacts &MediaFacts::shared()
{
    static QPointer<MediaFacts> facts;
    if (!facts)
        facts = new MediaFacts(AppIdentity::cachesFolder() + "/image-sizes.json"_L1, qApp);
    return *facts;
}

MediaFacts::MediaFacts(const QString &memo, QObject *parent) : QObject(parent), m_memo(memo)
{
    m_threads.setMaxThreadCount(2);
}

MediaFacts::~MediaFacts()
{
    m_threads.clear();
    m_threads.waitForDone();
}

std::optional<QSizeF> MediaFacts::size(const QString &file)
{
    const auto version = ShownFile::version(file);
    if (!version)
        return {};
    // A broken picture may have a sound size.
    if (const auto known = m_known.constFind(file); known == m_known.constEnd() || known->version != *version)
        if (const auto remembered = m_memo.size(file, *version))
            return remembered;
    const ShownFile::Facts *facts = this->facts(file);
    return facts && !facts->size.isEmpty() ? std::optional(facts->size) : std::nullopt;
}

bool MediaFacts::isUnreadable(const QString &file)
{
    const auto version = ShownFile::version(file);
    const auto known = m_known.constFind(file);
    return !version || (known != m_known.constEnd() && known->version == *version && known->facts.size.isEmpty());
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
        const auto version = ShownFile::version(file);
        const auto known = m_known.constFind(file);
        if (version && (known == m_known.constEnd() || known->version != *version) && !m_memo.size(file, *version))
            start(file, *version);
    }
}

void MediaFacts::setUnreadable(const QString &file)
{
    const auto version = ShownFile::version(file);
    if (!version)
        return;
    Known &known = m_known[file];
    if (known.version != *version)
        known = {*version, {}};
    known.facts.size = {};
    emit measured(file);
}

const ShownFile::Facts *MediaFacts::facts(const QString &file)
{
    const auto version = ShownFile::version(file);
    if (!version)
        return nullptr;
    auto known = m_known.constFind(file);
    if (known == m_known.constEnd() || known->version != *version) {
        const auto measurement = start(file, *version);
        if (Patience::wait(measurement->done))
            take(*measurement);
        else
            measurement->isAwaited = true;
        known = m_known.constFind(file);
    }
    return known == m_known.constEnd() ? nullptr : &known->facts;
}

std::shared_ptr<MediaFacts::Measurement> MediaFacts::start(const QString &file, const ShownFile::Version &version)
{
    // A file that changes while it is measured is measured again afterwards.
    std::shared_ptr<Measurement> &running = m_running[file];
    if (running)
        return running;
    running = std::make_shared<Measurement>();
    running->file = file;
    running->version = version;
    m_threads.start([this, measurement = running] {
        measurement->facts = ShownFile::facts(measurement->file);
        measurement->done.release();
        QMetaObject::invokeMethod(this, [this, measurement] {
            take(*measurement);
            if (measurement->isAwaited)
                emit measured(measurement->file);
        }, Qt::QueuedConnection);
    });
    return running;
}

void MediaFacts::take(Measurement &measurement)
{
    if (measurement.isTaken)
        return;
    measurement.isTaken = true;
    if (measurement.facts == ShownFile::Facts() && ShownFile::version(measurement.file) != measurement.version) {
        m_running.remove(measurement.file); // it went away meanwhile, and may come back as it was
        return;
    }
    m_known.insert(measurement.file, {measurement.version, measurement.facts});
    // Whoever asks may only be painting, in a place that was made for the file as it was.
    if (!measurement.facts.size.isEmpty())
        measurement.isAwaited |= m_memo.remember(measurement.file, measurement.version, measurement.facts.size);
    m_running.remove(measurement.file); // may be the last to hold it
}
