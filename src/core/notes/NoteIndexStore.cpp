/*
 * Keeps the facts and texts of one workspace's notes in an SQLite file, and hands them back only
 * if the file's root and rules version match. Loading splits the row numbers into ranges, reads
 * these in several threads with a connection each, and joins them into one list whose texts are
 * read later. Saving runs in one transaction, either row by row or with all tables made anew; then
 * the creation dates of notes elsewhere are carried over in a table of their own. The public
 * methods that use the shared connection hold `m_lock`; the private ones count on it being held.
 * Both directions rely on the same column order and the same checksum order.
 */
#include "core/notes/NoteIndexStore.h"

#include "base/LargePages.h"
#include "base/Threads.h"
#include "core/notes/Checksum.h"
#include "core/notes/SearchableTextReader.h"

#include <QDir>
#include <QFileInfo>
#include <QMutexLocker>
#include <QtConcurrent>

using namespace Qt::StringLiterals;
using Sqlite::Statement;

namespace {

// Gives "rules:19" for version 19. `isFor` compares it byte for byte, so another version makes the
// whole file count as foreign, not just single rows.
QByteArray stamp() { return "rules:" + QByteArray::number(NoteIndexStore::rulesVersion); }

/// Lists don't wait for another process; saves may, as they run in the background.
constexpr int readingWait = 300;
constexpr int writingWait = 3000;

/// Rows carry checksums, and what is missing is read from the notes again. So nothing here waits for the disk.
/// They are read and written in their order, and hardly a page is wanted twice: few are kept in memory.
constexpr const char *settings = "PRAGMA page_size=16384; PRAGMA cache_size=-512; PRAGMA synchronous=OFF; PRAGMA journal_mode=WAL;"
                                 " PRAGMA journal_size_limit=1048576;";
/// For a connection that reads once, and all of it from the same moment.
constexpr const char *reading = "PRAGMA cache_size=-512; BEGIN";
/// When everything is written anew, a journal would only double the work. It stays while another process uses the file.
constexpr const char *withoutJournal = "PRAGMA journal_mode=DELETE; PRAGMA journal_mode=OFF;";

// TRUNCATE also cuts the journal file to no bytes. `NoteIndexer::saveAndWait` compares the length
// of that file before and after a save, so a checkpoint that left the length as it was would spoil
// the number.
constexpr const char *checkpointing = "PRAGMA wal_checkpoint(TRUNCATE)";

// `id` comes from `rowOf` and not from SQLite. As INTEGER PRIMARY KEY it is also the order in
// which the table is stored, so a range of numbers is read in one go. The same number joins a note
// to its row in `texts`.
constexpr const char *tables = R"(
CREATE TABLE IF NOT EXISTS meta (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS notes (
    id INTEGER PRIMARY KEY, path TEXT NOT NULL, modified INTEGER NOT NULL, created INTEGER NOT NULL,
    title TEXT NOT NULL, snippet BLOB NOT NULL, tags TEXT NOT NULL, link_keys TEXT NOT NULL,
    attachment_kind INTEGER NOT NULL, attachment_target TEXT NOT NULL, attachment_names TEXT NOT NULL,
    open_tasks INTEGER NOT NULL, task_snippet BLOB NOT NULL, checksum INTEGER NOT NULL,
    changed INTEGER NOT NULL, size INTEGER NOT NULL);
CREATE TABLE IF NOT EXISTS texts (
    id INTEGER PRIMARY KEY, search BLOB NOT NULL, plain BLOB NOT NULL, differences BLOB NOT NULL, checksum INTEGER NOT NULL);
)";

/// Of notes in other workspaces.
constexpr const char *datesTable = "CREATE TABLE IF NOT EXISTS dates (path TEXT PRIMARY KEY, created INTEGER NOT NULL, checksum INTEGER NOT NULL) WITHOUT ROWID";

// `dates` isn't among them: it must outlive the change from one workspace to another.
constexpr const char *removedTables = "DROP TABLE IF EXISTS meta; DROP TABLE IF EXISTS notes; DROP TABLE IF EXISTS texts;";

// Tags have no line feeds, and names no slashes.
constexpr QChar betweenTags = u'\n';
constexpr QChar betweenNames = u'/';

// Splitting an empty text would give a list with one empty string, so a note without tags would
// come back with a nameless one.
QStringList divided(const QString &text, QChar separator) { return text.isEmpty() ? QStringList() : text.split(separator); }

/// A row's number follows from the path: so no second index is needed. Should two paths ever share a number, one of the notes
/// is read again at the next start.
qint64 rowOf(QByteArrayView path) { return Checksum().add(path).value(); }

/// What the two rows of a note hold, ready to be bound.
struct Row {
    // The views here own nothing: the note must live longer than its `Row`. Members are
    // initialised in the order they are declared, so `path` has to stand before `id`, and all that
    // is summed before the checksums.
    QByteArray path, title;
    QByteArrayView snippet;
    QByteArray tags, linkKeys, attachmentTarget, attachmentNames;
    QByteArrayView taskSnippet;
    qint64 modified, created, attachmentKind, openTasks;
    FileDates::Stamp stamp;
    SearchableText::Content texts;
    qint64 id, checksum, textsChecksum;

    // A note without an attachment gets kind -1 and an empty target, which `readRow` turns back
    // into none. The checksum takes the values in the order of columns 0 to 11 of `selectNotes`;
    // `isWhole` adds them up in that order again, so a change to one needs the other.
    explicit Row(const NoteFacts &note)
        : path(note.path.toUtf8())
        , title(note.title.toUtf8())
        , snippet(note.snippet.bytes())
        , tags(note.tags.join(betweenTags).toUtf8())
        , linkKeys(note.linkKeys.join(betweenNames).toUtf8())
        , attachmentTarget(note.attachment ? note.attachment->target.toUtf8() : QByteArray())
        , attachmentNames(note.attachmentNames.join(betweenNames).toUtf8())
        , taskSnippet(note.taskSnippet.bytes())
        , modified(note.modified.nanoseconds)
        , created(note.created.nanoseconds)
        , attachmentKind(note.attachment ? int(note.attachment->kind) : -1)
        , openTasks(note.openTaskCount)
        , stamp(note.stamp)
        , texts(note.texts.content())
        , id(rowOf(path))
        , checksum(Checksum().add(path).add(modified).add(created).add(title).add(snippet).add(tags).add(linkKeys)
                       .add(attachmentKind).add(attachmentTarget).add(attachmentNames).add(openTasks).add(taskSnippet).value())
        , textsChecksum(SearchableTextReader::checksum(path, texts))
    {
    }

    bool write(Statement &toNotes, Statement &toTexts) const
    {
        // The numbers follow the column list of `insertNote`, counted from 1. `id` is the 14th
        // there, but the first in `texts`.
        toNotes.bindText(1, path).bind(2, modified).bind(3, created).bindText(4, title).bindBytes(5, snippet).bindText(6, tags)
            .bindText(7, linkKeys).bind(8, attachmentKind).bindText(9, attachmentTarget).bindText(10, attachmentNames)
            .bind(11, openTasks).bindBytes(12, taskSnippet).bind(13, checksum).bind(14, id).bind(15, stamp.changed.nanoseconds)
            .bind(16, stamp.size);
        toTexts.bind(1, id).bindBytes(2, texts.search()).bindBytes(3, texts.plain()).bindBytes(4, texts.differences()).bind(5, textsChecksum);
        return toNotes.run() && toTexts.run();
    }
};

constexpr const char *insertNote =
    "INSERT OR REPLACE INTO notes (path, modified, created, title, snippet, tags, link_keys, attachment_kind, attachment_target,"
    " attachment_names, open_tasks, task_snippet, checksum, id, changed, size) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)";

// Columns are counted from 0 when read, so `checksum` is 12 and `id` is 13. `isWhole`, `readRow`,
// `Part::read` and `dates` all use these positions: a new column in the middle would shift them.
constexpr const char *selectNotes =
    "SELECT path, modified, created, title, snippet, tags, link_keys, attachment_kind, attachment_target, attachment_names,"
    " open_tasks, task_snippet, checksum, id, changed, size FROM notes WHERE id BETWEEN ? AND ? ORDER BY id";

/// Whether the current row is the one that was written.
bool isWhole(const Statement &row)
{
    Checksum sum;
    for (int column = 0; column < 12; ++column) {
        // These four are modified, created, attachment_kind and open_tasks. They were added to the
        // sum as numbers, and must be added as numbers again to give the same value.
        if (column == 1 || column == 2 || column == 7 || column == 10)
            sum.add(row.number(column));
        else
            sum.add(row.bytes(column));
    }
    return sum.value() == row.number(12);
}

/// The current row, unless it isn't whole.
std::shared_ptr<NoteFacts> readRow(const Statement &row, const QString &root)
{
    if (!isWhole(row))
        return nullptr;
    // `texts` isn't filled here; `notes` sets it once the place of the note in the whole list is
    // known.
    auto note = std::make_shared<NoteFacts>();
    note->place(row.text(0), root);
    note->modified = {row.number(1)};
    note->created = {row.number(2)};
    // `NoteIndexer` compares this stamp with the file's present one. If they are equal, the note
    // isn't read from its file again.
    note->stamp = {note->modified, {row.number(14)}, row.number(15)};
    note->title = row.text(3);
    note->snippet = PackedText::fromBytes(row.bytes(4));
    note->tags = divided(row.text(5), betweenTags);
    note->linkKeys = divided(row.text(6), betweenNames);
    if (row.number(7) >= 0)
        note->attachment = AttachmentRef{AttachmentRef::Kind(row.number(7)), row.text(8)};
    note->attachmentNames = divided(row.text(9), betweenNames);
    note->openTaskCount = int(row.number(10));
    note->taskSnippet = PackedText::fromBytes(row.bytes(11));
    note->derive();
    return note;
}

/// The rows of a range of numbers. As these are spread evenly, several threads have as much to read each.
struct Part {
    qint64 first;
    qint64 last;
    std::vector<std::shared_ptr<NoteFacts>> notes = {};
    std::vector<qint64> rows = {}; ///< of the notes
    bool isWhole = false;

    void read(Sqlite::Database &database, const QString &root)
    {
        Statement row(database, selectNotes);
        row.bind(1, first).bind(2, last);
        while (row.next()) {
            auto note = readRow(row, root);
            // Leaves `isWhole` false, so one damaged row makes `notes` give up the stored list as
            // a whole.
            if (!note)
                return;
            rows.push_back(row.number(13));
            notes.push_back(std::move(note));
        }
        // The loop also ends when reading fails. Only a statement that came to its end makes the
        // part whole.
        isWhole = row.isDone();
    }
};

/// One more thread pays from so many bytes on.
constexpr qint64 bytesOfPart = 4 << 20;

// Cuts all 64-bit numbers into ranges without gap or overlap. A file of 10 MiB gives 10 / 4 = 2
// parts, if there are two threads or more: the step is 2^63 - 1, so the first part goes from -2^63
// to -2 and the second from -1 to the largest number.
std::vector<Part> parts(qint64 bytes)
{
    const auto count = quint64(std::clamp<qint64>(bytes / bytesOfPart, 1, QThread::idealThreadCount()));
    const quint64 step = std::numeric_limits<quint64>::max() / count;
    std::vector<Part> parts;
    qint64 first = std::numeric_limits<qint64>::min();
    for (quint64 index = 1; index < count; ++index, first += qint64(step))
        parts.push_back({first, first + qint64(step) - 1});
    // The last part takes what the division left over. With a count of 1 the loop above doesn't
    // run, and this part is everything.
    parts.push_back({first, std::numeric_limits<qint64>::max()});
    return parts;
}

} // namespace

NoteIndexStore::NoteIndexStore(const QString &file, std::unique_ptr<Sqlite::Database> database)
    : m_file(file)
    , m_database(std::move(database))
{
}

std::unique_ptr<NoteIndexStore> NoteIndexStore::open(const QString &file)
{
    // SQLite creates a missing file, but not the folders above it.
    QDir().mkpath(QFileInfo(file).path());
    for (const bool isSecondTry : {false, true}) {
        auto [database, outcome] = Sqlite::Database::open(file, readingWait);
        if (database)
            outcome = database->run(settings);
        if (outcome == Sqlite::Outcome::Done)
            return std::unique_ptr<NoteIndexStore>(new NoteIndexStore(file, std::move(database)));
        // A locked file is in use and stays; only a damaged one must go.
        if (outcome != Sqlite::Outcome::Damaged || isSecondTry)
            return nullptr;
        // The connection has to be closed before its files are removed; otherwise it would go on
        // with files that have no name any more.
        database.reset();
        discard(file);
    }
    // The second round returns in either case, so the loop never runs out.
    Q_UNREACHABLE();
}

void NoteIndexStore::discard(const QString &file)
{
    // The journal and its shared memory belong to the file. A journal left behind could be taken
    // for that of the new database.
    for (const auto ending : {""_L1, "-wal"_L1, "-shm"_L1})
        QFile::remove(file + ending);
}

bool NoteIndexStore::isFor(Sqlite::Database &database, const QString &root)
{
    // Two inner selects give one row even if a key is missing; its value is NULL then.
    Statement meta(database, "SELECT (SELECT value FROM meta WHERE key = 'root'), (SELECT value FROM meta WHERE key = 'stamp')");
    return meta.next() && meta.bytes(0) == QByteArrayView(root.toUtf8()) && meta.bytes(1) == QByteArrayView(stamp());
}

std::optional<NoteIndexStore::Stored> NoteIndexStore::notes(const QString &root)
{
    const QMutexLocker locked(&m_lock);
    if (!m_database || !isFor(root))
        return {};
    // The local variable hides the function of the same name, hence the `::`.
    std::vector<Part> parts = ::parts(QFileInfo(m_file).size());
    QtConcurrent::blockingMap(&Threads::prompt(), parts, [this, &root](Part &part) {
        LargePages::useInThread();
        // Each thread has its own connection. `isFor` is asked after the BEGIN of `reading`, so
        // the answer and the rows that follow come from the same state of the file.
        const auto [database, outcome] = Sqlite::Database::open(m_file, readingWait);
        // Another process may have put another workspace there meanwhile.
        if (database && database->run(reading) == Sqlite::Outcome::Done && isFor(*database, root))
            part.read(*database, root);
    });
    if (!std::ranges::all_of(parts, &Part::isWhole))
        return {};

    size_t count = 0;
    for (const Part &part : parts)
        count += part.notes.size();
    std::vector<SearchableTextReader::Note> texts;
    texts.reserve(count);
    for (const Part &part : parts) {
        for (size_t index = 0; index < part.notes.size(); ++index)
            texts.push_back({part.rows[index], part.notes[index]->path, part.notes[index]->title});
    }
    // The reader gets the notes in the order of the parts. The loop below goes the same way, so
    // `summaries.size()` before each append is the note's index in the reader.
    const auto later = std::make_shared<SearchableTextReader>(m_file, std::move(texts));
    QList<NoteSummary> summaries;
    summaries.reserve(qsizetype(count));
    for (Part &part : parts) {
        for (std::shared_ptr<NoteFacts> &note : part.notes) {
            note->texts = SearchableText(later, summaries.size());
            summaries.append(NoteSummary(std::move(note)));
        }
    }
    return Stored{summaries, later};
}

NoteIndexStore::Dates NoteIndexStore::dates(const QString &root)
{
    const QMutexLocker locked(&m_lock);
    // `this->` is needed because the variable being declared hides the method.
    Dates dates = m_database ? this->dates() : Dates();
    // The slash keeps neighbours apart: for the root "/n/a", "/n/a/x.md" stays and "/n/ab/y.md"
    // goes.
    dates.removeIf([&root](const std::pair<const QString &, FileTime &> &note) { return !note.first.startsWith(root + u'/'); });
    return dates;
}

/// All that are known.
NoteIndexStore::Dates NoteIndexStore::dates()
{
    Dates dates;
    Statement others(*m_database, "SELECT path, created, checksum FROM dates");
    while (others.next()) {
        if (Checksum().add(others.bytes(0)).add(others.number(1)).value() == others.number(2))
            dates.insert(others.text(0), {others.number(1)});
    }
    // Read after the `dates` table, so for a path in both the date from `notes` wins.
    Statement notes(*m_database, selectNotes);
    notes.bind(1, std::numeric_limits<qint64>::min()).bind(2, std::numeric_limits<qint64>::max());
    while (notes.next()) {
        if (isWhole(notes))
            dates.insert(notes.text(0), {notes.number(2)});
    }
    return dates;
}

NoteIndexStore::Outcome NoteIndexStore::apply(const Change &change)
{
    // Texts that are still to be read come from this very file: not in the middle of a transaction.
    for (const NoteSummary &note : change.notes)
        note->texts.content();
    const QMutexLocker locked(&m_lock);
    if (!m_database)
        return Outcome::Failed;
    if (!change.replacesAll)
        return attempt(change);

    // Must come before the old content goes: the workspace that is replaced has its dates only in
    // `notes`. Those below the new root are left out, as its own rows will carry them.
    Dates others = dates();
    others.removeIf([&change](const std::pair<const QString &, FileTime &> &note) { return note.first.startsWith(change.root + u'/'); });
    m_database->run(withoutJournal);
    m_database->clear();
    Outcome outcome = attempt(change);
    // A damaged file is replaced by an empty one and gets one more try. `NoteIndexer` therefore
    // doesn't repeat a full save that ends as damaged.
    if (outcome == Outcome::Damaged && reopen())
        outcome = attempt(change);
    // There is no connection after a save that was broken off or a reopening that failed.
    // Otherwise `settings` brings the usual journal back before the dates are written.
    if (m_database) {
        m_database->run(settings);
        write(others);
    }
    return outcome;
}

/// Begins with an empty file.
bool NoteIndexStore::reopen()
{
    m_database.reset();
    discard(m_file);
    m_database = Sqlite::Database::open(m_file, readingWait).first;
    return m_database && m_database->run(settings) == Sqlite::Outcome::Done;
}

NoteIndexStore::Outcome NoteIndexStore::attempt(const Change &change)
{
    m_database->setWait(writingWait);
    // IMMEDIATE takes the right to write at once. So no other process can put another workspace
    // there between the `isFor` below and the rows. Only this step has the longer wait.
    const Sqlite::Outcome begun = m_database->run("BEGIN IMMEDIATE");
    m_database->setWait(readingWait);
    if (begun != Sqlite::Outcome::Done)
        return failure();
    if (!change.replacesAll && !isFor(change.root)) {
        m_database->run("ROLLBACK");
        return Outcome::Foreign;
    }
    bool stopped = false;
    const bool written = write(change, stopped);
    if (stopped) {
        // The open transaction ends with the connection, as it would with the process.
        m_database.reset();
        return Outcome::Failed;
    }
    if (written && m_database->run("COMMIT") == Sqlite::Outcome::Done)
        return Outcome::Written;
    // Asked before the ROLLBACK, which is a call of its own and would become the last one.
    const Outcome outcome = failure();
    m_database->run("ROLLBACK");
    return outcome;
}

/// What the last call failed of.
NoteIndexStore::Outcome NoteIndexStore::failure() const
{
    switch (m_database->lastOutcome()) {
    case Sqlite::Outcome::Damaged: return Outcome::Damaged;
    case Sqlite::Outcome::Busy: return Outcome::Busy;
    default: return Outcome::Failed;
    }
}

bool NoteIndexStore::write(const Change &change, bool &stopped)
{
    if (change.replacesAll) {
        if (m_database->run(removedTables) != Sqlite::Outcome::Done || m_database->run(tables) != Sqlite::Outcome::Done)
            return false;
    }
    if (!remove(change.removed) || !writeNotes(change, stopped))
        return false;
    if (!change.replacesAll)
        return true;
    // Last, so that nobody takes half of the rows for all of them.
    Statement meta(*m_database, "INSERT INTO meta (key, value) VALUES ('root', ?), ('stamp', ?)");
    const QByteArray root = change.root.toUtf8();
    const QByteArray version = stamp();
    return meta.bindText(1, root).bindText(2, version).run();
}

void NoteIndexStore::write(const Dates &others)
{
    // Runs in a transaction of its own, after that of the notes. Whether it succeeds doesn't
    // change what `apply` answers.
    if (others.isEmpty() || m_database->run("BEGIN IMMEDIATE") != Sqlite::Outcome::Done)
        return;
    m_database->run(datesTable);
    {
        Statement row(*m_database, "INSERT OR REPLACE INTO dates (path, created, checksum) VALUES (?, ?, ?)");
        for (const auto &[file, created] : others.asKeyValueRange()) {
            const QByteArray path = file.toUtf8();
            row.bindText(1, path).bind(2, created.nanoseconds).bind(3, Checksum().add(path).add(created.nanoseconds).value()).run();
        }
    }
    m_database->run("COMMIT");
}

bool NoteIndexStore::remove(const QStringList &paths)
{
    Statement notes(*m_database, "DELETE FROM notes WHERE id = ?");
    Statement texts(*m_database, "DELETE FROM texts WHERE id = ?");
    // Stops at the first failure. A path without a row is no failure, since a DELETE that matches
    // nothing succeeds, and an empty list gives true.
    return std::all_of(paths.begin(), paths.end(), [&](const QString &path) {
        const qint64 row = rowOf(path.toUtf8());
        return notes.bind(1, row).run() && texts.bind(1, row).run();
    });
}

bool NoteIndexStore::writeNotes(const Change &change, bool &stopped)
{
    // In the order of the table each page is written once.
    std::vector<std::pair<qint64, const NoteFacts *>> rows;
    // The pointers lead into the notes of `change`, which has to stay as it is until the loop
    // below is done.
    for (const NoteSummary &note : change.notes)
        rows.emplace_back(rowOf(note->path.toUtf8()), &note.facts());
    std::sort(rows.begin(), rows.end());

    Statement notes(*m_database, insertNote);
    Statement texts(*m_database, "INSERT OR REPLACE INTO texts (id, search, plain, differences, checksum) VALUES (?, ?, ?, ?, ?)");
    int written = 0;
    for (const auto &[id, note] : rows) {
        // With 2 of 5 notes, two are written and the third round stops. If the number equals that
        // of the notes, the loop ends first and the save goes through.
        if (change.stoppingAfter && written == *change.stoppingAfter) {
            stopped = true;
            return false;
        }
        // The row lives for this one statement, so the encoded fields of just one note are held at
        // a time.
        if (!Row(*note).write(notes, texts))
            return false;
        ++written;
    }
    return true;
}

void NoteIndexStore::checkpoint()
{
    const QMutexLocker locked(&m_lock);
    if (m_database)
        m_database->run(checkpointing);
}
