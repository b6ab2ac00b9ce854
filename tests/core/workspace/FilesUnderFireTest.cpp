#include "base/FileWriter.h"
#include "base/FolderListing.h"
#include "base/TemporaryName.h"
#include "core/markdown/LinkPath.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/MoveRecord.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ChildProcess.h"
#include "tests/core/session/MemoryEditor.h"

#include <QDir>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QProcess>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QtTest>

#include <cstdio>
#include <random>

using namespace Qt::StringLiterals;

namespace {

/// Every note holds a word of its own, and links whose text is the word of the note that they lead to.
constexpr int noteCount = 24;
constexpr int linkingCount = 12; ///< when only some have links
const QStringList names{u"甲"_s, u"乙"_s, u"丙 丁"_s, u"D(1)"_s, u"資料"_s};

QString word(int note) { return u"<%1>"_s.arg(note); }

QString read(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}
bool write(const QString &path, const QString &text)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    return file.open(QIODevice::WriteOnly | QIODevice::NewOnly) && file.write(text.toUtf8()) > 0;
}

class Agreeing : public NoQuestions {
public:
    int ask(const Question &) override { return 0; }
    void ask(const Question &question, std::function<void(int)> then) override { then(ask(question)); }
};

/// Somebody who does one thing after the other with his files, in a process that may be killed at any time.
class User {
public:
    User(const QString &root, quint64 seed, const QString &kind)
        : m_random(seed), m_kinds(kind == u"all" ? 16 : kind == u"moves" ? 9 : 3), m_half(kind == u"odd" ? 1 : kind == u"even" ? 0 : -1)
    {
        m_workspace.openNotes().editorFactory = MemoryEditor::factory(m_editor);
        m_workspace.openFolder(root);
        while (m_workspace.library().isLoading())
            wait();
    }
    void run(int steps)
    {
        for (int step = 0; step < steps; ++step) {
            act();
            if (chance(3))
                m_workspace.files().finish();
            for (quint64 turns = m_random() % 4; turns > 0; --turns)
                wait();
        }
        while (steps == 0 && MoveRecord::isAnyLeft(m_workspace.root())) // he only looks on while the last one's work is finished
            wait();
        m_workspace.saveOrPreserveAll();
    }

private:
    bool chance(int outOf) { return m_random() % quint64(outOf) == 0; }
    static void wait() { QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 2); }

    QString any(QDir::Filters kind)
    {
        QStringList items;
        QDirIterator all(m_workspace.root(), kind | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (all.hasNext()) {
            const QString item = all.next();
            if (!item.contains("/.vantu"_L1) && !TemporaryName::isOne(all.fileName()) && (kind == QDir::Dirs || (NotePaths::isNote(item) && isMine(item))))
                items.append(item);
        }
        return items.isEmpty() ? m_workspace.root() : items[qsizetype(m_random() % quint64(items.size()))];
    }
    /// Two programs that move the same notes at once, or a note and one that links to it, can't know where those end up. So each
    /// has notes of its own, and the links are in others.
    bool isMine(const QString &note) const
    {
        static const QRegularExpression word(u"<(\\d+)>"_s);
        const int number = word.match(read(note)).captured(1).toInt();
        return m_half < 0 || (number >= linkingCount && number % 2 == m_half);
    }
    QString name() { return names[qsizetype(m_random() % quint64(names.size()))]; }

    void act()
    {
        FileOperations &files = m_workspace.files();
        const QString note = any(QDir::Files);
        const QString folder = any(QDir::Dirs);
        const quint64 action = m_random() % quint64(m_kinds);
        std::fprintf(stderr, "%llu %s | %s\n", static_cast<unsigned long long>(action), qPrintable(note), qPrintable(folder));
        switch (action) {
        case 0: case 1: return files.move({note, any(QDir::Files)}, folder);
        case 2: return m_workspace.naming().finishNote(note, name(), {});
        case 3: return files.move({any(QDir::Dirs)}, chance(2) ? folder : m_workspace.root());
        case 4: return m_workspace.naming().finishFolder(folder, name());
        case 5: return m_workspace.naming().newFolder(folder);
        case 6: return m_workspace.undoManager().undo();
        case 7: return m_workspace.undoManager().redo();
        case 8: return type(note);
        case 9: return files.archive({note, any(QDir::Files)});
        case 10: return files.archive({folder});
        case 11: return files.trashNotes({note, any(QDir::Files)});
        case 12: return files.trashFolder(folder);
        case 13: return files.restore({chance(2) ? note : folder});
        case 14: return files.restore({any(QDir::Files), any(QDir::Dirs)});
        case 15: return chance(10) ? files.emptyTrash() : files.restore({folder});
        }
    }
    /// Tells of a word once it is saved: from then on it may not be lost.
    void type(const QString &note)
    {
        m_workspace.openNotes().open(note);
        DocumentSession *const session = m_workspace.openNotes().active();
        if (!session || !m_editor)
            return;
        const QString typed = u"{%1}"_s.arg(m_random());
        session->editor().replaceCharacters({session->editor().displayedText().size(), 0}, typed);
        if (m_kinds == 16 && chance(3)) { // somebody else writes into it, too, and nobody ever decides between the two
            const QString other = u"{%1}"_s.arg(m_random());
            const QByteArray before = read(session->file()).toUtf8();
            if (FileWriter::write(session->file(), before + other.toUtf8(), {}, before))
                tell(other);
        }
        session->saveNow();
        session->finishWork();
        if (session->conflict() || (!session->isDirty() && !session->saveFailed()))
            tell(typed);
    }
    static void tell(const QString &word)
    {
        std::puts(qPrintable(word));
        std::fflush(stdout);
    }

    std::mt19937_64 m_random;
    const int m_kinds; ///< of actions
    const int m_half;
    Agreeing m_questions;
    MemoryEditor *m_editor = nullptr;
    Workspace m_workspace{m_questions};
};

/// How many of 300 notes follow a note to its new name on a full disk, at first and when there is room again.
QString renameOnFullDisk(const QString &root)
{
    constexpr int count = 300;
    const auto following = [&root] {
        int notes = 0;
        for (int i = 0; i < count; ++i)
            notes += read(root + u"/n%1.md"_s.arg(i)) == u"# n%1\n[[新]] [a](新.md)\n"_s.arg(i);
        return notes;
    };
    write(root + u"/a.md"_s, u"# a\n"_s);
    for (int i = 0; i < count; ++i)
        write(root + u"/n%1.md"_s.arg(i), u"# n%1\n[[a]] [a](a.md)\n"_s.arg(i));
    Agreeing user;
    Workspace workspace(user);
    MemoryEditor *editor = nullptr;
    workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
    workspace.openFolder(root);
    while (workspace.library().isLoading())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    workspace.openNotes().open(root + u"/n0.md"_s);
    QFile filler(root + u"/filler"_s);
    if (filler.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
        while (filler.write(QByteArray(4096, 'x')) > 0) {}
    }
    workspace.naming().finishNote(root + u"/a.md"_s, u"新"_s, u"a"_s);
    workspace.files().finish();
    workspace.openNotes().links().finish();
    const int before = following();
    workspace.openNotes().links().resume();
    workspace.openNotes().links().finish();
    DocumentSession *const open = workspace.openNotes().active();
    open->saveNow();
    open->finishWork();
    if (!open->saveFailed() || open->conflict())
        return u"The open note seems to be somebody else's"_s;
    filler.remove();
    workspace.refresh();
    QElapsedTimer timer;
    timer.start();
    while (following() < count && timer.elapsed() < 30'000) // it looks for unfinished moves in the background
        QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
    return u"%1 %2"_s.arg(before).arg(following());
}

} // namespace

/// Whatever the user does with his files, another program does at the same time and a crash interrupts: each file is there,
/// once and whole, and links lead where they led. VANTU_SEED repeats one run (but not its timing), VANTU_SECONDS makes it longer.
class FilesUnderFireTest : public QObject {
    Q_OBJECT

    std::mt19937_64 m_random;
    std::unique_ptr<QTemporaryDir> m_home;
    QSet<QString> m_words;

    QString root() const { return m_home->filePath(u"notes"_s); }
    quint64 any(int outOf) { return m_random() % quint64(outOf); }

    void makeNotes(bool onlySomeLink)
    {
        QStringList paths;
        for (int i = 0; i < noteCount; ++i) {
            const QString folder = QStringList{u""_s, u"仕事/"_s, u"仕事/会議/"_s, u"家/"_s}[qsizetype(any(4))];
            paths.append(root() + u'/' + folder + u"n%1.md"_s.arg(i));
        }
        for (int i = 0; i < noteCount; ++i) {
            const QString folder = QFileInfo(paths[i]).path();
            QString text = u"# n%1\n%2\n"_s.arg(i).arg(word(i));
            for (int links = 0; links < (onlySomeLink && i >= linkingCount ? 0 : 3); ++links) {
                const int target = onlySomeLink ? linkingCount + int(any(noteCount - linkingCount)) : int(any(noteCount));
                text += u"[%1](%2)\n"_s.arg(word(target).sliced(1).chopped(1), LinkPath::relative(folder, paths[target]));
            }
            write(paths[i], text);
            m_words.insert(word(i));
        }
    }

    /// A process with settings, caches and a trash that aren't those of whoever runs the test.
    std::unique_ptr<QProcess> start(const QString &kind)
    {
        auto process = std::make_unique<QProcess>();
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        const QString home = m_home->filePath(u"home"_s);
        environment.insert(u"HOME"_s, m_home->path()); // the desktop's trash is on the disk of the home folder
        for (const QString &folder : {u"CONFIG"_s, u"CACHE"_s, u"DATA"_s, u"STATE"_s})
            environment.insert(u"XDG_%1_HOME"_s.arg(folder), home + u'/' + folder);
        process->setProcessEnvironment(environment);
        process->setStandardErrorFile(m_home->filePath(u"history"_s), QIODevice::Append); // for who looks for a fault
        process->start(QCoreApplication::applicationFilePath(), {u"--user"_s, root(), QString::number(m_random()), kind});
        return process;
    }

    /// Processes on the same folder, some of which are killed.
    void runUsers(const QStringList &kinds)
    {
        std::vector<std::unique_ptr<QProcess>> users;
        for (const QString &kind : kinds)
            users.push_back(start(kind));
        for (const auto &user : users) {
            if (any(3) != 0 && !user->waitForFinished(int(any(250)))) {
                for (int files = 0; kinds.first() == u"all" && files < 3; ++files) {
                    const int note = int(m_words.size());
                    if (write(root() + u'/' + names[qsizetype(any(int(names.size())))] + u".md"_s, u"# x\n"_s + word(note)))
                        m_words.insert(word(note));
                }
                user->kill();
            }
            user->waitForFinished(60000);
            for (const QByteArray &typed : user->readAllStandardOutput().split('\n')) {
                if (typed.endsWith('}'))
                    m_words.insert(QString::fromUtf8(typed));
            }
        }
    }

    /// What each file says, wherever it is: in the workspace or in a desktop's trash.
    QHash<QString, QString> texts() const
    {
        QHash<QString, QString> texts;
        QDirIterator files(m_home->path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (files.hasNext()) {
            const QString file = files.next();
            // Those in the trash are numbered behind the extension. What a killed save left is no version of anything.
            if ((NotePaths::isNote(file) || file.contains("/Trash/files/"_L1) || file.contains("/STATE/"_L1)) && !TemporaryName::isOne(files.fileName()))
                texts.insert(file, read(file));
        }
        return texts;
    }
    QString lost() const
    {
        QHash<QString, int> places;
        for (const auto &[file, text] : texts().asKeyValueRange()) {
            for (const QString &word : m_words) {
                // What couldn't be saved any more is kept in a copy, beside the note or for the next start.
                const bool isCopy = file.contains(u"（この Mac の変更）"_s) || file.contains("/STATE/"_L1);
                const bool isMeant = text.contains(word) && (word.startsWith(u'{') || !isCopy);
                places[word] += isMeant;
            }
        }
        const bool isCopyRenamed = read(m_home->filePath(u"history"_s)).contains(u"（この Mac の変更）"_s);
        for (const QString &word : m_words) {
            if (places[word] < 1 || (places[word] > 1 && word.startsWith(u'<') && !isCopyRenamed))
                return u"%1 is in %2 files"_s.arg(word).arg(places[word]);
        }
        return {};
    }
    QString deadLink() const
    {
        static const QRegularExpression link(u"\\[(\\d+)\\]\\(([^)]*(?:\\(1\\))?[^)]*)\\)"_s);
        const QHash<QString, QString> all = texts();
        for (const auto &[file, text] : all.asKeyValueRange()) {
            if (file.contains("/STATE/"_L1))
                continue; // whose links begin at the note
            for (const QRegularExpressionMatch &match : link.globalMatch(text)) {
                const auto target = LinkPath::resolve(match.captured(2), QFileInfo(file).path());
                if (!target || !all.value(*target).contains(word(match.captured(1).toInt())))
                    return file + u": "_s + match.captured();
            }
        }
        return {};
    }

private slots:
    void linksWaitForRoomOnTheDisk()
    {
        m_home = std::make_unique<QTemporaryDir>();
        QDir().mkpath(root());
        const auto user = start(u"full"_s);
        user->waitForFinished(60000);
        const QString answer = QString::fromUtf8(user->readAllStandardOutput());
        if (answer == u"no disk")
            QSKIP("No small disk can be mounted here");
        QCOMPARE(answer, u"0 300"_s);
    }

    void everythingIsAccountedFor()
    {
        const bool isOne = qEnvironmentVariableIsSet("VANTU_SEED");
        const qint64 duration = 1000 * std::max(2, qEnvironmentVariableIntValue("VANTU_SECONDS"));
        quint64 seed = isOne ? qEnvironmentVariable("VANTU_SEED").toULongLong() : std::random_device()();
        QElapsedTimer timer;
        timer.start();
        int runs = 0;
        do {
            m_random.seed(++runs == 1 ? seed : ++seed);
            m_words.clear();
            m_home = std::make_unique<QTemporaryDir>((QFileInfo(u"/dev/shm"_s).isWritable() ? u"/dev/shm"_s : QDir::tempPath()) + u"/vantu-XXXXXX"_s);
            const QStringList kinds = QList<QStringList>{{u"all"_s}, {u"all"_s, u"all"_s}, {u"moves"_s}, {u"odd"_s, u"even"_s}}[qsizetype(any(4))];
            makeNotes(kinds.first() == u"odd");
            QString fault;
            for (int round = 0; round < 4 && fault.isEmpty(); ++round) {
                runUsers(kinds);
                fault = lost();
                if (kinds.first() != u"all" && fault.isEmpty()) {
                    // The next start finishes what the last one left.
                    start(u"none"_s)->waitForFinished(60000);
                    fault = deadLink();
                }
            }
            if (!fault.isEmpty()) {
                m_home->setAutoRemove(false);
                QFAIL(qPrintable(u"VANTU_SEED=%1 %2 %3: %4"_s.arg(seed).arg(kinds.join(u'+'), m_home->path(), fault)));
            }
        } while (!isOne && timer.elapsed() < duration);
        qInfo("%d runs, the last with VANTU_SEED=%llu", runs, seed);
    }
};

int main(int argc, char **argv)
{
    const bool isFull = argc > 4 && qstrcmp(argv[4], "full") == 0;
    if (isFull && !ChildProcess::mountSmallDisk(QString::fromLocal8Bit(argv[2]), "size=4m")) {
        std::fputs("no disk", stdout);
        return 0;
    }
    QCoreApplication application(argc, argv);
    if (isFull) {
        std::fputs(qPrintable(renameOnFullDisk(QString::fromLocal8Bit(argv[2]))), stdout);
        return 0;
    }
    const QStringList arguments = application.arguments();
    if (arguments.value(1) == u"--user") {
        const QString kind = arguments.value(4);
        User(arguments.value(2), arguments.value(3).toULongLong(), kind).run(kind == u"none" ? 0 : 20);
        return 0;
    }
    FilesUnderFireTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "FilesUnderFireTest.moc"
