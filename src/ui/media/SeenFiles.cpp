#include "ui/media/SeenFiles.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QPointer>

#include <chrono>

using namespace std::chrono_literals;

SeenFiles &SeenFiles::shared()
{
    static QPointer<SeenFiles> files;
    if (!files)
        files = new SeenFiles(qApp);
    return *files;
}

SeenFiles::SeenFiles(QObject *parent) : QObject(parent)
{
    m_threads.setMaxThreadCount(8); // they mostly wait for the drive
    // One look serves all that is painted meanwhile.
    m_pause.setSingleShot(true);
    m_pause.setInterval(100ms);
    m_pause.callOnTimeout([this] { lookAtDue(); });
}

SeenFiles::~SeenFiles()
{
    m_threads.clear();
    m_threads.waitForDone();
}

std::optional<SeenFiles::File> SeenFiles::file(const QString &path)
{
    if (const auto known = m_known.constFind(path); known != m_known.constEnd()) {
        m_due.insert(path);
        if (!m_isLooking && !m_pause.isActive())
            m_pause.start();
        return *known;
    }
    if (!m_first.contains(path)) {
        m_first.insert(path, Answer([this](auto work) { m_threads.start(std::move(work), 1); }, [path] { return look(path); }, this, [this, path](const File &file) {
            const bool isLate = m_first.take(path).wasMissed();
            m_known.insert(path, file);
            if (isLate)
                emit changed(path);
        }));
    }
    const Answer first = m_first.value(path);
    return first.isThere() ? std::optional(m_known.value(path)) : std::nullopt;
}

bool SeenFiles::isMissing(const QString &path)
{
    const auto known = file(path);
    return known && !known->exists;
}

void SeenFiles::lookAgain()
{
    m_due = {m_known.keyBegin(), m_known.keyEnd()};
    if (!m_isLooking)
        lookAtDue();
}

void SeenFiles::tell(const QString &path, const File &file)
{
    const auto known = m_known.constFind(path);
    const bool isNews = known != m_known.constEnd() && *known != file;
    m_known.insert(path, file);
    if (isNews) // later: whoever tells may be painting
        QMetaObject::invokeMethod(this, [this, path] { emit changed(path); }, Qt::QueuedConnection);
}

SeenFiles::File SeenFiles::look(const QString &path) { return {QFileInfo::exists(path), ShownFile::version(path)}; }

void SeenFiles::lookAtDue()
{
    if (m_due.isEmpty())
        return;
    m_isLooking = true;
    const auto work = [files = std::exchange(m_due, {})] {
        QList<std::pair<QString, File>> seen;
        for (const QString &path : files)
            seen.append({path, look(path)});
        return seen;
    };
    Answer([this](auto work) { m_threads.start(std::move(work)); }, work, this, [this](const QList<std::pair<QString, File>> &seen) {
        m_isLooking = false;
        for (const auto &[path, file] : seen) {
            if (std::exchange(m_known[path], file) != file)
                emit changed(path);
        }
        if (!m_due.isEmpty())
            m_pause.start();
    });
}
