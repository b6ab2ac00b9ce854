/*
 * Collects the words in pictures and PDFs, and answers where terms stand in them. A look compares
 * the files with what is known and with the stored results, and leaves a list of unread ones;
 * readNext() hands these to the reader one at a time, finished() has the result unpacked and
 * stored, and settle() spreads it and goes on to the next. Questions about a file that hasn't been
 * read go before that list. Lists and texts belong to the main thread, while m_memory is touched
 * only by jobs in m_queue, which work on copies of the rest.
 */
#include "core/notes/OCRStore.h"

#include "base/AppIdentity.h"
#include "base/AppSettings.h"
#include "core/markdown/FileExtensions.h"

#include <QCoreApplication>
#include <QFileInfo>

#include <algorithm>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// The processor rests as long as it has worked.
constexpr std::chrono::milliseconds longestPause = 3s;
/// Somebody may install what is missing, or end what needs all the memory.
constexpr std::chrono::milliseconds untilNextTry = 5min;
/// Each piece of news makes an open search look again.
constexpr std::chrono::milliseconds betweenNews = 2s;

bool mayHoldWords(const AttachmentFile &file)
{
    const QString extension = QFileInfo(file.name).suffix().toLower();
    return extension == u"pdf" || imageExtensions().contains(extension);
}

} // namespace

OCRStore &OCRStore::shared()
{
    // The application object owns the store and deletes it; the QPointer is null from then on
    // instead of dangling.
    static QPointer<OCRStore> store;
    if (!store)
        store = new OCRStore(QCoreApplication::applicationDirPath() + "/vantu-reader"_L1, AppIdentity::cachesFolder() + "/words-in-files.sqlite"_L1, qApp);
    return *store;
}

OCRStore::OCRStore(const QString &program, const QString &memory, QObject *parent)
    : QObject(parent)
    , m_reader(program)
    , m_memoryFile(memory)
{
    connect(&m_reader, &WordReader::finished, this, &OCRStore::finished);
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, &OCRStore::readNext);
    m_news.setSingleShot(true);
    connect(&m_news, &QTimer::timeout, this, &OCRStore::progressed);
    connect(&Settings::shared(), &Settings::changed, this, [this](const QString &key) {
        if (key == AppSettings::readsPictures.key)
            lookThrough();
    });
    // This has to be the first job, since the later ones use m_memory without looking whether it
    // is there.
    m_queue.async([this] { m_memory = std::make_unique<ReadFiles>(m_memoryFile); });
}

// m_queue is declared last and therefore destroyed first, while the m_memory that its jobs use
// still exists.
OCRStore::~OCRStore() = default;

// What is known

void OCRStore::update(const QList<AttachmentFile> &files)
{
    QList<AttachmentFile> readable;
    std::ranges::copy_if(files, std::back_inserter(readable), mayHoldWords);
    // lookUp() keeps this order, so the first unread file is the one changed last.
    std::ranges::stable_sort(readable, std::ranges::greater(), &AttachmentFile::modified);
    m_files.clear();
    for (const AttachmentFile &file : std::as_const(readable))
        m_files.append(file.path);
    lookThrough();
}

void OCRStore::filesMoved(const QList<FileMover::Moved> &items)
{
    // Searches find the texts under the new paths at once. m_known keeps the old paths, so the
    // next look takes the new ones for unknown and asks m_memory about them.
    for (const auto &[from, to] : items)
        m_texts.move(from, to);
    m_queue.async([this, items] {
        for (const auto &[from, to] : items) {
            // A file that only went to another folder keeps its name, and there is nothing to tell
            // m_memory.
            if (const QString before = QFileInfo(from).fileName(); before != QFileInfo(to).fileName())
                m_memory->renamed(before, to);
        }
    });
}

void OCRStore::lookThrough()
{
    // Looks can overtake each other, as when the setting is switched off while one is in the
    // queue. Only the answer with the latest number counts.
    const int number = ++m_looks;
    const auto take = [this, number](const Overview &overview) {
        if (number != m_looks)
            return;
        m_texts = overview.texts;
        m_known = overview.known;
        m_unread = overview.unread;
        // Files that failed are left out here but counted in the total, so they pass for done: of
        // 10 files with 3 unread, one of them failed, done() gives 8.
        m_unread.removeIf([this](const File &file) { return m_failed.contains(file.version); });
        m_total = int(overview.known.size() + overview.unread.size());
        // With questions open the reader goes on, since it may be reading for one of them.
        if (m_reader.isReading() && m_questions.isEmpty() && !std::ranges::count(m_unread, m_reading.version, &File::version))
            m_reader.stop(); // the file is gone
        emit progressed();
        readNext();
    };
    // An empty overview clears texts, counts and the unread list, and stops reading that nobody
    // has asked for.
    if (!AppSettings::readsPictures.value())
        return take({});
    m_queue.async([this, files = m_files, overview = Overview{m_texts, m_known, {}}]() mutable {
        lookUp(overview, files);
        return overview;
    }, this, take);
}

/// In the queue. What hasn't changed costs a look at its file.
void OCRStore::lookUp(Overview &overview, const QStringList &files)
{
    QHash<QString, ReadFiles::Version> before;
    std::swap(before, overview.known);
    for (const QString &path : files) {
        const auto version = ReadFiles::version(path);
        if (!version)
            continue;
        const auto known = before.constFind(path);
        // The same version under the same path means that the text is already in the overview.
        // Otherwise m_memory may have it from an earlier run; a text that is there but empty
        // counts as read.
        if (known == before.cend() || *known != *version) {
            const auto text = m_memory->text(*version);
            if (!text) {
                overview.unread.append({path, *version});
                continue;
            }
            overview.texts.insert(path, RecognisedTexts::Text(*text));
        }
        overview.known.insert(path, *version);
    }
    // Drops the texts of files that are gone or no longer listed, and of changed ones that have to
    // be read again: none of them got into `known`.
    for (auto file = before.cbegin(); file != before.cend(); ++file) {
        if (!overview.known.contains(file.key()))
            overview.texts.remove(file.key());
    }
}

void OCRStore::findHits(const QString &file, const QStringList &terms, QObject *context, Found then)
{
    struct Answer {
        std::optional<ReadFiles::Version> version;
        std::optional<QList<HitBox>> hits;
    };
    const auto lookUp = [this, file, terms] {
        Answer answer{ReadFiles::version(file), {}};
        if (const auto lines = answer.version ? m_memory->lines(*answer.version) : std::nullopt)
            answer.hits = RecognisedLines::hits(*lines, terms);
        return answer;
    };
    m_queue.async(lookUp, context, [store = QPointer(this), file, terms, context, then = std::move(then)](const Answer &answer) {
        // Answers at once, perhaps with no hits, when waiting would bring nothing more: the lines
        // are stored, or the file is gone or has failed. The store is held weakly because
        // `context` may outlive it.
        if (answer.hits || !answer.version || !store || store->m_failed.contains(*answer.version))
            return then(answer.hits.value_or(QList<HitBox>()));
        store->m_questions.append({{file, *answer.version}, terms, context, then});
        store->readNext();
    });
}

void OCRStore::findCoverHits(const QString &file, const QStringList &terms, QObject *context, Found then)
{
    findHits(file, terms, context, [then = std::move(then)](QList<HitBox> hits) {
        hits.removeIf([](const HitBox &hit) { return hit.page > 0; });
        then(hits);
    });
}

// Reading

void OCRStore::readNext()
{
    // Until settle() has run, the file just read is still in the lists and would be started again.
    if (m_isSettling)
        return;
    m_questions.removeIf([](const Question &question) { return !question.context; });
    if (!m_questions.isEmpty()) {
        // A question interrupts another file's reading and any pause. The interrupted file stays
        // in m_unread and gets its turn later.
        if (!m_reader.isReading() || m_reading.version != m_questions.first().file.version)
            read(m_questions.first().file); // somebody waits for it
    } else if (!m_unread.isEmpty() && !m_reader.isReading() && !m_pause.isActive()) {
        read(m_unread.first());
    }
}

void OCRStore::read(const File &file)
{
    m_pause.stop();
    m_reading = file;
    m_reader.start(file.path);
}

void OCRStore::finished(const WordReader::Result &result)
{
    // Only the first kill of a version postpones it; after a second one the result is treated like
    // any other.
    const bool isTriedAgain = result.isKilled && !m_killed.contains(m_reading.version);
    if (isTriedAgain)
        m_killed.insert(m_reading.version);
    // A file that took one second is followed by a pause of one second, one that took forty by
    // three seconds.
    m_pause.start(result.isEngineMissing || isTriedAgain ? untilNextTry : std::min(result.took, longestPause));
    // All who wait get an empty answer now rather than after minutes. The files stay in m_unread,
    // and the end of the pause calls readNext().
    if (result.isEngineMissing || isTriedAgain) {
        // Says nothing about this file, nor about the others.
        for (const Question &question : std::exchange(m_questions, {})) {
            if (question.context)
                question.then({});
        }
        return;
    }
    m_isSettling = true;
    struct Read {
        QList<RecognisedLine> lines;
        RecognisedTexts::Text text;
        bool isSound = false;
    };
    // The job gets a copy of the file, as do the steps after it, so they don't depend on
    // m_reading.
    m_queue.async([this, file = m_reading, packed = result.lines] {
        Read read;
        if (const auto lines = RecognisedLines::unpacked(packed)) {
            const QString text = RecognisedLines::text(*lines);
            if (ReadFiles::version(file.path) == file.version) // else nobody knows which one was read
                m_memory->keep(file.version, text, packed);
            read = {*lines, RecognisedTexts::Text(text), true};
        }
        return read;
    }, this, [this, file = m_reading](const Read &read) {
        // Later looks then skip this version. settle() still takes it off the lists, or readNext()
        // would choose it again and again.
        if (!read.isSound)
            m_failed.insert(file.version);
        m_isSettling = false;
        settle(file, read.text, read.lines);
    });
}

void OCRStore::settle(const File &file, const RecognisedTexts::Text &text, const QList<RecognisedLine> &lines)
{
    // Goes by version and not by path, so one reading serves all entries that have the same
    // version.
    const auto isRead = [&file](const File &other) { return other.version == file.version; };
    for (const File &other : std::as_const(m_unread)) {
        if (isRead(other)) {
            m_texts.insert(other.path, text);
            m_known.insert(other.path, other.version);
        }
    }
    // A file that was read only for a question may not be in the list; then there is no progress
    // to tell.
    if (m_unread.removeIf(isRead) > 0)
        tellProgress();
    for (const Question &question : std::as_const(m_questions)) {
        if (isRead(question.file) && question.context)
            m_queue.async([lines, terms = question.terms] { return RecognisedLines::hits(lines, terms); }, question.context, question.then);
    }
    m_questions.removeIf([&](const Question &question) { return isRead(question.file); });
    readNext();
}

void OCRStore::tellProgress()
{
    // The last file is announced without delay. Before that a running timer is left alone:
    // restarting it for each file would put the news off as long as files keep coming quickly.
    if (m_unread.isEmpty())
        m_news.start(0);
    else if (!m_news.isActive())
        m_news.start(betweenNews);
}
