/*
 * Wraps SQLite's C interface: a `Database` owns a connection, a `Statement` one prepared query on
 * it, and each frees its own when it goes. Values are bound first, then `next` steps from row to
 * row, and columns are read while it answers true. Statements have to go before their database,
 * because SQLite won't close a connection that still has some. Errors come as one of a few
 * outcomes, not as exceptions.
 */
#include "core/notes/Sqlite.h"

#include <QFile>
#include <QStringDecoder>
#include <QVarLengthArray>

#include <sqlite3.h>

namespace {

Sqlite::Outcome outcome(int code)
{
    // The low byte is the primary code, so extended codes fall into the same cases: 517, a kind of
    // busy, is 0x205 and leaves 5, `SQLITE_BUSY`.
    switch (code & 0xFF) {
    case SQLITE_OK:
    case SQLITE_ROW:
    case SQLITE_DONE:
        return Sqlite::Outcome::Done;
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        return Sqlite::Outcome::Busy;
    case SQLITE_CORRUPT:
    case SQLITE_NOTADB:
        return Sqlite::Outcome::Damaged;
    default:
        return Sqlite::Outcome::Failed;
    }
}

} // namespace

std::pair<std::unique_ptr<Sqlite::Database>, Sqlite::Outcome> Sqlite::Database::open(const QString &file, int waitMilliseconds)
{
    sqlite3 *handle = nullptr;
    const int code = sqlite3_open_v2(QFile::encodeName(file).constData(), &handle,
                                     SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX, nullptr);
    // SQLite mostly gives a handle even when opening fails, and that has to be closed too. So it
    // gets its owner before the code is looked at.
    std::unique_ptr<Database> database(new Database(handle));
    if (code != SQLITE_OK)
        return {nullptr, outcome(code)};
    database->setWait(waitMilliseconds);
    return {std::move(database), Outcome::Done};
}

Sqlite::Database::~Database()
{
    sqlite3_close(m_handle);
}

void Sqlite::Database::setWait(int milliseconds)
{
    sqlite3_busy_timeout(m_handle, milliseconds);
}

Sqlite::Outcome Sqlite::Database::run(const char *statements)
{
    return outcome(sqlite3_exec(m_handle, statements, nullptr, nullptr, nullptr));
}

Sqlite::Outcome Sqlite::Database::clear()
{
    // While this is set, `VACUUM` empties the whole database, even a damaged one. It has to be
    // taken back, or a later `VACUUM` would do the same.
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_RESET_DATABASE, 1, nullptr);
    const Outcome outcome = run("VACUUM");
    sqlite3_db_config(m_handle, SQLITE_DBCONFIG_RESET_DATABASE, 0, nullptr);
    return outcome;
}

Sqlite::Outcome Sqlite::Database::lastOutcome() const
{
    // SQLite keeps only the code of the latest call on the connection, so ask before making
    // another.
    return outcome(sqlite3_errcode(m_handle));
}

Sqlite::Statement::Statement(Database &database, const char *text)
{
    sqlite3_prepare_v2(database.m_handle, text, -1, &m_statement, nullptr);
}

Sqlite::Statement::~Statement()
{
    sqlite3_finalize(m_statement);
}

// A statement that couldn't be prepared is null. SQLite answers calls on it with an error, and so `next` has no row.

Sqlite::Statement &Sqlite::Statement::bindText(int parameter, QByteArrayView text)
{
    // A null pointer would bind NULL instead of an empty text. SQLite doesn't copy the bytes: they
    // have to last until the statement has run or is bound anew.
    sqlite3_bind_text64(m_statement, parameter, text.isNull() ? "" : text.data(), sqlite3_uint64(text.size()), SQLITE_STATIC, SQLITE_UTF8);
    return *this;
}

Sqlite::Statement &Sqlite::Statement::bindBytes(int parameter, QByteArrayView bytes)
{
    sqlite3_bind_blob64(m_statement, parameter, bytes.isNull() ? "" : bytes.data(), sqlite3_uint64(bytes.size()), SQLITE_STATIC);
    return *this;
}

Sqlite::Statement &Sqlite::Statement::bind(int parameter, qint64 number)
{
    sqlite3_bind_int64(m_statement, parameter, number);
    return *this;
}

bool Sqlite::Statement::next()
{
    const int code = m_statement ? sqlite3_step(m_statement) : SQLITE_MISUSE;
    // False after an error as well as after a row, which tells a complete read from one that broke
    // off.
    m_isDone = code == SQLITE_DONE;
    return code == SQLITE_ROW;
}

bool Sqlite::Statement::run()
{
    // The reset makes the statement ready for another run and leaves `m_isDone` as the last step
    // set it.
    while (next()) { }
    reset();
    return m_isDone;
}

void Sqlite::Statement::reset()
{
    sqlite3_reset(m_statement);
}

qint64 Sqlite::Statement::number(int column) const
{
    return sqlite3_column_int64(m_statement, column);
}

QByteArrayView Sqlite::Statement::bytes(int column) const
{
    // The bytes are asked for before their number, as fetching them may convert the value. The
    // view lasts until the next step or reset.
    const void *bytes = sqlite3_column_blob(m_statement, column);
    return {static_cast<const char *>(bytes), qsizetype(sqlite3_column_bytes(m_statement, column))};
}

QString Sqlite::Statement::text(int column) const
{
    // The ready-made conversion keeps room for as many units as there are bytes: three times too much for Japanese.
    const QByteArrayView utf8 = bytes(column);
    QStringDecoder decoder(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    // Short texts are decoded on the stack, and the string then gets just the length it needs:
    // three bytes of a kana make one unit.
    QVarLengthArray<QChar, 1024> units(decoder.requiredSpace(utf8.size()));
    return QString(units.constData(), decoder.appendToBuffer(units.data(), utf8) - units.constData());
}
