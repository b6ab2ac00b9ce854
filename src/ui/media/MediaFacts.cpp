#include "ui/media/MediaFacts.h"

#include "base/Answer.h"
#include "base/AppIdentity.h"

#include <QCoreApplication>
#include <QPointer>

using namespace Qt::StringLiterals;

struct MediaFacts::Measurement {
    Answer answer;
    bool isAwaited = false; ///< somebody got no answer yet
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
        if (!measurement->answer.isThere())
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
    running->answer = Answer([this](auto work) { m_threads.start(std::move(work)); }, [file] { return ShownFile::facts(file); }, this,
                             [this, file, version](const ShownFile::Facts &facts) { take(file, {version, facts}); });
    return running;
}

void MediaFacts::take(const QString &file, const Known &found)
{
    bool isNews = m_running.take(file)->isAwaited;
    // It may have gone away meanwhile, and may come back as it was.
    if (found.facts != ShownFile::Facts() || ShownFile::version(file) == found.version) {
        m_known.insert(file, found);
        if (!found.facts.size.isEmpty())
            isNews |= m_memo.remember(file, found.version, found.facts.size);
    }
    // Later: whoever asks may only be painting, in a place that was made for the file as it was.
    if (isNews)
        QMetaObject::invokeMethod(this, [this, file] { emit measured(file); }, Qt::QueuedConnection);
}
