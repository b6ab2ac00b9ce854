#pragma once

#include <QByteArrayView>
#include <QString>

#include <memory>
#include <optional>

struct sqlite3;
struct sqlite3_stmt;

/// A thin layer over SQLite's own functions: closes what it opened, and nothing more.
namespace Sqlite {

/// What an operation came to. Only `Damaged` says something about the file.
enum class Outcome { Done, Busy, Damaged, Failed };

/// For one thread at a time.
class Database {
public:
    /// Opens or creates the file; waits that long when another process has locked it.
    static std::pair<std::unique_ptr<Database>, Outcome> open(const QString &file, int waitMilliseconds);
    ~Database();
    Q_DISABLE_COPY_MOVE(Database)

    void setWait(int milliseconds);
    Outcome run(const char *statements);
    /// Leaves a file as if it were new, without reading what it held.
    Outcome clear();
    /// Of the last call that failed.
    Outcome lastOutcome() const;

private:
    friend class Statement;
    explicit Database(sqlite3 *handle) : m_handle(handle) {}
    sqlite3 *m_handle;
};

/// A statement with its parameters, numbered from 1, and the columns of its current row, numbered from 0.
class Statement {
public:
    Statement(Database &database, const char *text);
    ~Statement();
    Q_DISABLE_COPY_MOVE(Statement)

    /// The bytes must stay until the next `reset`.
    Statement &bindText(int parameter, QByteArrayView text);
    Statement &bindBytes(int parameter, QByteArrayView bytes);
    Statement &bind(int parameter, qint64 number);

    /// Whether there is a row. After the last one, or after a failure, there is none.
    bool next();
    /// Runs a statement without rows and makes it ready for the next parameters.
    bool run();
    void reset();
    /// After `next` answered false: whether that was the end and no failure.
    bool isDone() const { return m_isDone; }

    qint64 number(int column) const;
    /// Valid until the next row.
    QByteArrayView bytes(int column) const;
    QString text(int column) const;

private:
    sqlite3_stmt *m_statement = nullptr;
    bool m_isDone = false;
};

} // namespace Sqlite
