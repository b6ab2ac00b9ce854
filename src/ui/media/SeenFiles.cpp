/*
 * Remembers whether files exist and in which version, so that callers get an answer without
 * waiting for a drive. The first question about a path starts a look of its own; later ones answer
 * from memory and put the path on a list. After a short pause lookAtDue() splits that list by
 * folder, and lookInto() checks each folder in the background. Results pass through take(), which
 * decides whether they are news worth a `changed`.
 */
#include "ui/media/SeenFiles.h"

#include "base/AskDrive.h"
#include "base/Presence.h"
#include "base/RightOfWay.h"

#include <QCoreApplication>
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
    // One look serves all that is painted meanwhile.
    m_pause.setSingleShot(true);
    m_pause.setInterval(100ms);
    m_pause.callOnTimeout([this] { lookAtDue(); });
    m_nextLook.callOnTimeout([this] {
        for (const QString &path : std::as_const(m_refused))
            lookLater(path);
    });
}

std::optional<SeenFiles::File> SeenFiles::file(const QString &path)
{
    // The remembered state is returned even for a refused path, so callers who care ask
    // isRefused() too. Refused paths wait for `m_nextLook` instead of being looked at after each
    // painting.
    if (const auto known = m_known.constFind(path); known != m_known.constEnd()) {
        if (!isRefused(path))
            lookLater(path);
        return *known;
    }
    if (isRefused(path))
        return {};
    if (!m_first.contains(path)) {
        m_first.insert(path, askDrive([path] { return look(path); }, this, [this, path](const auto &file) {
            const bool isLate = m_first.take(path).wasMissed();
            take(path, file);
            if (isLate)
                emit changed(path);
        }, path));
    }
    // A copy, because the callback removes the entry from `m_first`. The same callback fills
    // `m_known`, which is why that is searched again.
    const Answer first = m_first.value(path);
    const auto known = first.isThere() ? m_known.constFind(path) : m_known.constEnd();
    return known != m_known.constEnd() ? std::optional(*known) : std::nullopt;
}

bool SeenFiles::isMissing(const QString &path)
{
    const auto known = file(path);
    // A path that isn't known yet doesn't count as missing.
    return known && !known->exists;
}

void SeenFiles::lookAgain()
{
    m_due = QSet(m_known.keyBegin(), m_known.keyEnd()) + m_refused;
    lookAtDue();
}

// Without a version the file may still be there, or be known to be gone. If even that can't be
// told, the result is empty, which take() treats as refused.
std::optional<SeenFiles::File> SeenFiles::look(const QString &path)
{
    if (const auto version = ShownFile::version(path))
        return File{true, version};
    const Presence presence = presenceOf(path);
    return presence == Presence::Unknown ? std::nullopt : std::optional(File{presence == Presence::There, {}});
}

void SeenFiles::tell(const QString &path, const std::optional<File> &file)
{
    // Asked before take(), which changes both sets.
    const bool isKnown = m_known.contains(path) || isRefused(path);
    if (take(path, file) && isKnown) // later: whoever tells may be painting
        QMetaObject::invokeMethod(this, [this, path] { emit changed(path); }, Qt::QueuedConnection);
}

void SeenFiles::doubt(const QString &path)
{
    m_doubted.insert(path);
    lookLater(path);
}

void SeenFiles::lookLater(const QString &path)
{
    m_due.insert(path);
    // A running pause isn't started anew, or constant painting would put off the look forever.
    if (!m_pause.isActive())
        m_pause.start();
}

void SeenFiles::lookAtDue()
{
    QHash<QString, QStringList> due;
    for (const QString &path : std::as_const(m_due))
        due[path.first(path.lastIndexOf(u'/') + 1)].append(path);
    // Emptied before the loop, which puts back the paths of folders that are still being looked
    // into. They get their turn when that look ends.
    m_due.clear();
    for (const auto &[folder, files] : due.asKeyValueRange()) {
        if (m_foldersInHand.contains(folder))
            m_due.unite({files.begin(), files.end()});
        else
            lookInto(folder, files);
    }
}

void SeenFiles::lookInto(const QString &folder, const QStringList &files)
{
    // A refused file may well have a version, so it must pass the check of isRefused() again
    // before it counts as readable. A doubt raised by doubt() is used up by one look.
    QSet<QString> doubted = m_refused;
    for (const QString &path : files) {
        if (m_doubted.remove(path))
            doubted.insert(path);
    }
    const auto work = [files, doubted] {
        QList<std::pair<QString, std::optional<File>>> seen;
        for (const QString &path : files) {
            giveWay();
            const auto file = look(path);
            const bool isRefused = file && file->version && doubted.contains(path) && ShownFile::isRefused(path);
            seen.append({path, isRefused ? std::nullopt : file});
        }
        return seen;
    };
    m_foldersInHand.insert(folder);
    askDrive(work, this, [this, folder](const auto &seen) {
        m_foldersInHand.remove(folder);
        for (const auto &[path, file] : seen) {
            if (take(path, file))
                emit changed(path);
        }
        if (m_refused.isEmpty())
            m_nextLook.settled();
        if (!m_due.isEmpty())
            m_pause.start();
    }, folder);
}

// Returns whether something changed for those who listen. A refusal leaves the known state in
// place and is news only once; the first success after it is news even if the file is the same.
bool SeenFiles::take(const QString &path, const std::optional<File> &file)
{
    const bool wasRefused = isRefused(path);
    if (!file) {
        m_refused.insert(path);
        m_nextLook.refused();
        return !wasRefused;
    }
    m_refused.remove(path);
    const auto known = m_known.constFind(path);
    const bool isNews = wasRefused || known == m_known.constEnd() || *known != *file;
    m_known.insert(path, *file);
    return isNews;
}
