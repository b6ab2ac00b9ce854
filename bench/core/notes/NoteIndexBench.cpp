// How the note index does on ten thousand notes, against a plain `grep -r` over the same folder in the same minute.
// `NoteIndexBench 50000` takes as many notes, and `NoteIndexBench write 10000 FOLDER` only writes them there.
//
// Every figure comes from a process of its own, as after a start of the program; the medians of five rounds are printed.
#include "base/LargePages.h"
#include "bench/core/notes/NoteCorpus.h"
#include "core/notes/NoteIndexer.h"
#include "core/notes/SearchText.h"
#include "tools/Stopwatch.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <cstdio>

using namespace Qt::StringLiterals;
using Stopwatch::milliseconds;

namespace {

// The rounds that count; main() runs one more before them.
constexpr int rounds = 5;
// The corpus has no such word, so a search can't stop early at a hit.
const QString absentWord = u"存在しない言葉"_s;

/// The most memory that this process ever had, in bytes.
qint64 peakMemory()
{
    QFile status(u"/proc/self/status"_s);
    if (!status.open(QIODevice::ReadOnly))
        return 0;
    // The kernel gives this value in kB, with blanks in front and the unit behind, so only the
    // first word after the key is the number.
    for (const QByteArray &line : status.readAll().split('\n')) {
        if (line.startsWith("VmHWM:"))
            return line.sliced(6).simplified().split(' ').first().toLongLong() * 1024;
    }
    return 0;
}

int countHits(const QList<NoteSummary> &notes, const QString &word)
{
    const QStringList terms = SearchText::terms(word);
    return int(std::count_if(notes.begin(), notes.end(), [&terms](const NoteSummary &note) { return note.matches(terms); }));
}

/// One measurement in this process; prints its figures.
void measure(const QString &what, const QString &root, const QString &store)
{
    NoteIndexer indexer(store);
    // "first" prints two figures, any other name four. main() picks them by position, so their
    // order here and the indexes there belong together.
    if (what == "first"_L1) {
        const double time = milliseconds([&] { indexer.scanAndWait(root); });
        std::printf("%f %lld\n", time, static_cast<long long>(peakMemory()));
    } else {
        QList<NoteSummary> notes;
        const double list = milliseconds([&] { notes = indexer.scanFromStoreAndWait(root); });
        // The same search twice: once right after the list has come from the store, and once more
        // when a search has already gone over the notes.
        const double texts = milliseconds([&] { countHits(notes, absentWord); });
        const double search = milliseconds([&] { countHits(notes, absentWord); });
        std::printf("%f %f %f %lld\n", list, texts, search, static_cast<long long>(peakMemory()));
    }
}

// Waits without a time limit and ignores the exit code, as grep ends with 1 when it finds nothing.
QList<double> run(const QString &program, const QStringList &arguments)
{
    QProcess process;
    process.start(program, arguments);
    process.waitForFinished(-1);
    QList<double> figures;
    // simplified() removes the line break at the end, which would otherwise cling to the last
    // figure. Empty output, as from grep here, gives a single 0.
    for (const QByteArray &figure : process.readAllStandardOutput().simplified().split(' '))
        figures.append(figure.toDouble());
    return figures;
}

// Sorts its own copy, so the caller's list keeps the order of the rounds. The list must not be
// empty.
double median(QList<double> values)
{
    std::sort(values.begin(), values.end());
    return values[values.size() / 2];
}

// The unit is what the median is divided by: the time of grep, or the bytes of the corpus for
// memory. A median of 30 ms beside a grep of 100 ms prints 0.30. The limit is only printed beside
// it and doesn't change the exit code.
void compare(const char *what, const QList<double> &values, double unit, double limit, const char *unitName)
{
    std::printf("%-44s %9.2f %s   %6.2f of %.2f allowed\n", what, median(values), unitName, median(values) / unit, limit);
}

// Adds a line to a note of the corpus, so it has to run after all rounds, which need the same
// texts each time.
void reportOneSavedNote(const QString &root, const QString &store)
{
    NoteIndexer indexer(store);
    const QList<NoteSummary> notes = indexer.scanFromStoreAndWait(root);
    const QString note = notes.first()->path;
    QFile file(note);
    if (!file.open(QIODevice::Append))
        return;
    file.write("\nOne more line.\n");
    file.close();
    // Reading the changed note and writing the index are timed as one, since both follow a save.
    const double time = milliseconds([&] {
        indexer.updateAndWait({note}, root);
        indexer.saveAndWait(root);
    });
    // Without a save to tell of, the line shows zeros.
    const auto save = indexer.lastSave();
    std::printf("One note saved: %d written, %d removed%s, %.2f ms\n", save ? save->written : 0, save ? save->removed : 0,
                save && save->replacedAll ? ", everything replaced" : "", time);
}

} // namespace

int main(int argc, char **argv)
{
    LargePages::prepare(); // as the program does
    QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    // Has to come before the next branch, which takes any four arguments for a measurement and
    // would treat "write" as the name of one.
    if (arguments.size() == 4 && arguments[1] == "write"_L1) {
        NoteCorpus::of(arguments[2].toInt()).write(arguments[3]);
        return 0;
    }
    if (arguments.size() == 4) {
        measure(arguments[1], arguments[2], arguments[3]);
        return 0;
    }

    const QTemporaryDir folder;
    const QString root = folder.filePath(u"notes"_s);
    const QString empty = folder.filePath(u"empty"_s);
    const QString store = folder.filePath(u"index/notes.sqlite"_s);
    const NoteCorpus corpus = NoteCorpus::of(arguments.size() == 2 ? arguments[1].toInt() : 10'000);
    // write() changes the random generator, so a copy does the work and the constant corpus stays
    // for its size, the unit of the memory figures below.
    NoteCorpus(corpus).write(root);
    QDir().mkpath(empty);
    // The benchmark starts itself again for each measurement, which gives each a fresh process and
    // its own memory peak.
    const QString self = application.applicationFilePath();

    QList<double> grep, first, list, texts, search, memory, laterMemory;
    for (int round = 0; round <= rounds; ++round) {
        const double grepTime = milliseconds([&] { run(u"grep"_s, {u"-r"_s, absentWord, root}); });
        // The peak of a process that scans an empty folder, with a store of its own. It is taken
        // off the other peaks below, so what remains is due to the notes.
        const double nothing = run(self, {u"first"_s, empty, folder.filePath(u"index/empty.sqlite"_s)})[1];
        const QList<double> scan = run(self, {u"first"_s, root, store});
        // Has to follow the scan above, as it starts from the same store.
        const QList<double> next = run(self, {u"next"_s, root, store});
        if (round == 0)
            continue; // warms everything up
        grep.append(grepTime);
        first.append(scan[0]);
        memory.append(scan[1] - nothing);
        list.append(next[0]);
        texts.append(next[1]);
        search.append(next[2]);
        laterMemory.append(next[3] - nothing);
    }
    const double unit = median(grep);
    std::printf("%-44s %9.2f ms\n", "grep -r", unit);
    compare("First scan, read, parsed and stored", first, unit, 8, "ms");
    compare("List at the next start", list, unit, 3, "ms");
    compare("First search right after it", texts, unit, 3, "ms");
    // 3.0 keeps this from being an integer division, which would give 0.
    compare("One search", search, unit, 1 / 3.0, "ms");
    compare("Memory of the first scan", memory, double(corpus.bytes), 6, "B ");
    compare("Memory of a later start with a search", laterMemory, double(corpus.bytes), 6, "B ");
    reportOneSavedNote(root, store);
    return 0;
}
