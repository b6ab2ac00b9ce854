/*
 * Gets the search texts of a whole list of notes in one go, at the first call of `at` or
 * `isDamaged`; other threads that ask meanwhile wait for the same run. One pass over the index
 * file comes first. Texts that it lacks, or whose checksum differs, are then made from the note
 * files in parallel. After that the contents don't change any more, so what `at` answers stays
 * valid as long as the reader.
 */
#include "core/notes/SearchableTextReader.h"

#include "base/Threads.h"
#include "core/notes/Checksum.h"
#include "core/notes/MemoryBlocks.h"
#include "core/notes/NoteFile.h"
#include "core/notes/Sqlite.h"

#include <QtConcurrent>

namespace {

constexpr int waitMilliseconds = 1000;

SearchableText::Content fromNote(const SearchableTextReader::Note &note)
{
    const auto file = NoteFile::read(note.path);
    return file ? SearchableText::read(note.title, file->text) : SearchableText::Content{};
}

/// A copy that lasts.
SearchableText::Content kept(QByteArrayView search, QByteArrayView plain, QByteArrayView differences, MemoryBlocks &blocks)
{
    // SQLite's bytes last only until the next step. The three go into one piece of memory, in the
    // order in which `Content` divides it.
    const std::shared_ptr<char> memory = blocks.allocate(search.size() + plain.size() + differences.size());
    char *end = memory.get();
    for (const QByteArrayView text : {search, plain, differences})
        end = std::copy(text.begin(), text.end(), end);
    return {memory, search.size(), plain.size(), differences.size()};
}

} // namespace

const SearchableText::Content &SearchableTextReader::at(qsizetype index)
{
    std::call_once(m_once, [this] { read(); });
    return m_contents[size_t(index)];
}

bool SearchableTextReader::isDamaged()
{
    std::call_once(m_once, [this] { read(); });
    return m_isDamaged;
}

qint64 SearchableTextReader::checksum(QByteArrayView path, const SearchableText::Content &content)
{
    return Checksum().add(path).add(content.search()).add(content.plain()).add(content.differences()).value();
}

void SearchableTextReader::read()
{
    // Has its full size before the threads start: each of them writes to elements of its own, and
    // none moves.
    m_contents.resize(m_notes.size());
    const std::vector<bool> found = readFile();
    std::vector<size_t> missing;
    for (size_t index = 0; index < m_notes.size(); ++index) {
        if (!found[index])
            missing.push_back(index);
    }
    QtConcurrent::blockingMap(&Threads::prompt(), missing, [this](size_t index) { m_contents[index] = fromNote(m_notes[index]); });
    m_notes = {};
}

/// Which notes the file has. It has a connection of its own, so that it needn't wait for a save.
std::vector<bool> SearchableTextReader::readFile()
{
    std::vector<bool> found(m_notes.size());
    const auto [database, outcome] = Sqlite::Database::open(m_file, waitMilliseconds);
    if (!database || database->run("PRAGMA cache_size=-512") != Sqlite::Outcome::Done) // no page is wanted twice
        return found;
    Sqlite::Statement texts(*database, "SELECT id, search, plain, differences, checksum FROM texts ORDER BY id");
    MemoryBlocks blocks;
    size_t index = 0;
    while (texts.next()) {
        const qint64 row = texts.number(0);
        // Both sides ascend, so one pass is enough: with notes 3 and 7 and rows 3, 5 and 7, row 5
        // moves the index on to note 7 and is passed over.
        while (index < m_notes.size() && m_notes[index].row < row)
            ++index;
        if (index == m_notes.size() || m_notes[index].row != row)
            continue;
        SearchableText::Content &content = m_contents[index];
        content = kept(texts.bytes(1), texts.bytes(2), texts.bytes(3), blocks);
        found[index] = checksum(m_notes[index].path.toUtf8(), content) == texts.number(4);
        m_isDamaged |= !found[index];
    }
    // Rows that end with an error count as damage too. Notes that weren't reached stay unfound and
    // are made from their files.
    m_isDamaged |= !texts.isDone();
    return found;
}
