/*
 * Keeps measured sizes in memory and mirrors them in a JSON file, as width, height, seconds and
 * bytes under each path. Loading starts on another thread at construction, and `entries()`
 * collects the result at first use. Saving gets a copy of the entries and runs on another thread,
 * two seconds after the first unsaved change.
 */
#include "ui/media/SizeMemo.h"

#include "base/FileWriter.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <chrono>

using namespace std::chrono_literals;

namespace {

// Stored and asked times both pass through here, so equal nanoseconds give equal doubles and
// `size` can compare them exactly.
double seconds(FileTime time) { return double(time.nanoseconds) / 1e9; }

} // namespace

SizeMemo::SizeMemo(const QString &file) : m_file(file), m_reading(std::async(std::launch::async, read, file))
{
    m_writeTimer.setSingleShot(true);
    m_writeTimer.setInterval(2s);
    m_writeTimer.callOnTimeout([this] {
        if (m_writing.valid())
            m_writing.wait();
        m_writing = std::async(std::launch::async, write, m_file, m_entries);
    });
}

SizeMemo::~SizeMemo()
{
    // The earlier write has to end first, or its older entries could land last.
    if (m_writing.valid())
        m_writing.wait();
    if (m_writeTimer.isActive())
        write(m_file, m_entries);
}

std::optional<QSizeF> SizeMemo::size(const QString &file, const std::optional<ShownFile::Version> &version)
{
    // `entries()` has to run before `m_entries` is touched, as its first call replaces the whole
    // map.
    const auto found = entries().constFind(file);
    if (found == m_entries.constEnd() || (version && (found->modified != seconds(version->modified) || found->bytes != double(version->bytes))))
        return {};
    return found->size;
}

bool SizeMemo::remember(const QString &file, const ShownFile::Version &version, const QSizeF &size)
{
    // An unknown file falls back to the new size and so is no news: false at the first measuring,
    // true when 10×10 becomes 20×10.
    const QSizeF before = entries().value(file, {size}).size;
    m_entries.insert(file, {size, seconds(version.modified), double(version.bytes)});
    // A running timer isn't restarted, so steady changes can't put off the write.
    if (!m_writeTimer.isActive())
        m_writeTimer.start();
    return before != size;
}

SizeMemo::Entries &SizeMemo::entries()
{
    // `get()` waits for the reading and leaves the future invalid, so this happens once.
    if (m_reading.valid())
        m_entries = m_reading.get();
    return m_entries;
}

SizeMemo::Entries SizeMemo::read(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QJsonObject object = QJsonDocument::fromJson(file.readAll()).object();
    Entries entries;
    for (auto entry = object.begin(); entry != object.end(); ++entry) {
        const QJsonArray numbers = entry->toArray();
        const QSizeF size(numbers[0].toDouble(), numbers[1].toDouble());
        // Entries of another shape or with an empty size are dropped, as if never measured.
        if (numbers.size() == 4 && !size.isEmpty())
            entries.insert(entry.key(), {size, numbers[2].toDouble(), numbers[3].toDouble()});
    }
    return entries;
}

void SizeMemo::write(const QString &file, const Entries &entries)
{
    QJsonObject object;
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        object.insert(entry.key(), QJsonArray{entry->size.width(), entry->size.height(), entry->modified, entry->bytes});
    QDir().mkpath(QFileInfo(file).path());
    // Without the file, the next run measures again.
    (void)FileWriter::write(file, QJsonDocument(object).toJson(QJsonDocument::Compact));
}
