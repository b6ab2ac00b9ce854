/*
 * Stores recognised text and its lines in an SQLite table, keyed by a checksum of a file's name,
 * modification time and size. The constructor opens the database and clears out old rows. If that
 * fails, `m_database` stays empty, and then the reading methods find nothing and the writing ones
 * do nothing. `keep` writes both parts in one row, which `text` and `lines` read separately.
 */
#include "core/notes/ReadFiles.h"

#include "base/FileDates.h"
#include "core/notes/Checksum.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>

using Sqlite::Statement;

namespace {

/// Raise it when files are read better than before: all are read again then.
constexpr const char *settings = "PRAGMA journal_mode=WAL; PRAGMA synchronous=NORMAL;";
// With a new number, the statements below must name the new table as well, and the old one joins
// those dropped here.
constexpr const char *tables = "DROP TABLE IF EXISTS files_1; DROP TABLE IF EXISTS files_2; CREATE TABLE IF NOT EXISTS files_3 (version INTEGER PRIMARY KEY, used INTEGER NOT NULL, text TEXT NOT NULL, lines BLOB NOT NULL);";
constexpr int patience = 3000;

/// Days after which nobody misses a file any more, and those after which it is noted that somebody still asks for it.
constexpr qint64 forgotten = 180, noted = 7;

// Whole days since 1970 in UTC, so a difference is a number of days.
qint64 today() { return QDateTime::currentSecsSinceEpoch() / (24 * 60 * 60); }

} // namespace

std::optional<ReadFiles::Version> ReadFiles::version(const QString &file) { return version(file, QFileInfo(file).fileName()); }

std::optional<ReadFiles::Version> ReadFiles::version(const QString &file, const QString &name)
{
    const QFileInfo info(file);
    const auto modified = FileDates::modified(file);
    if (!modified || !info.isFile())
        return {};
    // The folder isn't part of the sum: a file that is moved with its name, time and size keeps
    // its version.
    return Checksum().add(name.toUtf8()).add(modified->nanoseconds).add(info.size()).value();
}

ReadFiles::ReadFiles(const QString &file)
{
    QDir().mkpath(QFileInfo(file).path());
    // Only a damaged file is deleted and made anew. After other failures it stays on the disk, and
    // this object works without it.
    if (open(file))
        return;
    QFile::remove(file);
    open(file);
}

ReadFiles::~ReadFiles() = default;

/// False for a damaged file.
bool ReadFiles::open(const QString &file)
{
    auto [database, outcome] = Sqlite::Database::open(file, patience);
    if (database)
        outcome = database->run(settings);
    if (outcome == Sqlite::Outcome::Done)
        outcome = database->run(tables);
    // The member is set only once the settings and the tables are done, so the other methods can
    // rely on the table.
    if (outcome == Sqlite::Outcome::Done) {
        m_database = std::move(database);
        Statement(*m_database, "DELETE FROM files_3 WHERE used < ?").bind(1, today() - forgotten).run();
    }
    return outcome != Sqlite::Outcome::Damaged;
}

std::optional<QString> ReadFiles::text(Version version)
{
    if (!m_database)
        return {};
    Statement row(*m_database, "SELECT text, used FROM files_3 WHERE version = ?");
    if (!row.bind(1, version).next())
        return {};
    // Spares a write at each reading: a row noted on day 100 is noted again from day 108 on.
    if (row.number(1) < today() - noted)
        Statement(*m_database, "UPDATE files_3 SET used = ? WHERE version = ?").bind(1, today()).bind(2, version).run();
    return row.text(0);
}

std::optional<QList<RecognisedLine>> ReadFiles::lines(Version version)
{
    if (!m_database)
        return {};
    Statement row(*m_database, "SELECT lines FROM files_3 WHERE version = ?");
    return row.bind(1, version).next() ? RecognisedLines::unpacked(row.bytes(0).toByteArray()) : std::nullopt;
}

void ReadFiles::keep(Version version, const QString &text, const QByteArray &lines)
{
    if (!m_database)
        return;
    const QByteArray utf8 = text.toUtf8();
    Statement(*m_database, "INSERT OR REPLACE INTO files_3 (version, used, text, lines) VALUES (?, ?, ?, ?)")
        .bind(1, version).bind(2, today()).bindText(3, utf8).bindBytes(4, lines).run();
}

void ReadFiles::renamed(const QString &before, const QString &file)
{
    // The file already has its new name here. Its old version can still be worked out from the old
    // name, since renaming leaves time and size alone. The row is copied, not moved, and one that
    // the new version already has stays.
    const auto known = version(file, before), now = version(file);
    if (m_database && known && now)
        Statement(*m_database, "INSERT OR IGNORE INTO files_3 SELECT ?, used, text, lines FROM files_3 WHERE version = ?").bind(1, *now).bind(2, *known).run();
}
