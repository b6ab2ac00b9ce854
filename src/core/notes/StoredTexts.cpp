/*
 * Fills the search texts of all notes in one go, on the first call of `at` or `isDamaged`,
 * whichever comes first. `readFile` takes what it can from the index file and answers which notes
 * it found; `read` then makes the others from the notes themselves, in parallel. `call_once` lets
 * other threads wait until all of this is done, after which the contents no longer change.
 */
#include "core/notes/StoredTexts.h"

#include "core/notes/Checksum.h"
#include "core/notes/NoteFile.h"
#include "core/notes/Sqlite.h"
#include "core/notes/TextBlocks.h"

#include <QtConcurrent>

namespace {

constexpr int waitMilliseconds = 1000;

NoteTexts::Content fromNote(const StoredTexts::Note &note)
{
    const auto file = NoteFile::read(note.path);
    return file ? NoteTexts::read(note.title, file->text) : NoteTexts::Content{};
}

/// A copy that lasts.
NoteTexts::Content kept(const NoteTexts::Content &content, TextBlocks &blocks)
{
    // One piece of memory holds all three texts one after the other, and the content shares in
    // owning it, so its views outlive the statement's row.
    const std::shared_ptr<char> memory = blocks.allocate(content.source.size() + content.search.size() + content.plain.size());
    char *end = memory.get();
    const auto append = [&end](QByteArrayView text) {
        const char *start = end;
        end = std::copy(text.begin(), text.end(), end);
        return QByteArrayView(start, text.size());
    };
    const QByteArrayView source = append(content.source);
    const QByteArrayView search = append(content.search);
    return {source, search, append(content.plain), memory};
}

} // namespace

const NoteTexts::Content &StoredTexts::at(qsizetype index)
{
    std::call_once(m_once, [this] { read(); });
    return m_contents[size_t(index)];
}

bool StoredTexts::isDamaged()
{
    std::call_once(m_once, [this] { read(); });
    return m_isDamaged;
}

qint64 StoredTexts::checksum(QByteArrayView path, const NoteTexts::Content &content)
{
    return Checksum().add(path).add(content.source).add(content.search).add(content.plain).value();
}

void StoredTexts::read()
{
    m_contents.resize(m_notes.size());
    const std::vector<bool> found = readFile();
    std::vector<size_t> missing;
    for (size_t index = 0; index < m_notes.size(); ++index) {
        if (!found[index])
            missing.push_back(index);
    }
    // Each task writes only the element of its own index, and the vector has its full size by now,
    // so no lock is needed.
    QtConcurrent::blockingMap(missing, [this](size_t index) { m_contents[index] = fromNote(m_notes[index]); });
}

/// Which notes the file has. It has a connection of its own, so that it needn't wait for a save.
std::vector<bool> StoredTexts::readFile()
{
    std::vector<bool> found(m_notes.size());
    const auto [database, outcome] = Sqlite::Database::open(m_file, waitMilliseconds);
    if (!database)
        return found;
    Sqlite::Statement texts(*database, "SELECT id, source, search, plain, checksum FROM texts ORDER BY id");
    TextBlocks blocks;
    size_t index = 0;
    while (texts.next()) {
        const qint64 row = texts.number(0);
        // Both sides ascend by row, so one pass pairs them: with notes at rows 2 and 5 and texts
        // at 2, 3 and 5, row 3 is skipped while the index waits at 5.
        while (index < m_notes.size() && m_notes[index].row < row)
            ++index;
        if (index == m_notes.size() || m_notes[index].row != row)
            continue;
        NoteTexts::Content &content = m_contents[index];
        content = kept({texts.bytes(1), texts.bytes(2), texts.bytes(3), nullptr}, blocks);
        // The path goes into the checksum too, so a text whose row now belongs to another note
        // doesn't match. Such a text is made again by `read`.
        found[index] = checksum(m_notes[index].path.toUtf8(), content) == texts.number(4);
        m_isDamaged |= !found[index];
    }
    // Rows that end with a failure count as damage, whereas a note that merely has no row doesn't.
    m_isDamaged |= !texts.isDone();
    return found;
}
