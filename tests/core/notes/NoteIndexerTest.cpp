#include "core/notes/NoteIndexer.h"

#include "base/FileDates.h"
#include "base/RightOfWay.h"
#include "core/notes/MovedPaths.h"
#include "core/notes/NoteFile.h"
#include "core/notes/NoteFolderWalk.h"
#include "core/notes/NoteIDs.h"
#include "core/notes/NoteIndexStore.h"
#include "core/notes/SearchBytes.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"

#include <QTemporaryDir>
#include <QtConcurrent>
#include <QtTest>

#include <cerrno>
#include <fstream>
#include <sys/stat.h>

using namespace Qt::StringLiterals;
using Save = NoteIndexer::Save;

namespace {

QString described(const QList<NoteSummary> &notes)
{
    QStringList texts;
    for (const NoteSummary &note : notes) {
        QStringList keys = note->linkKeys;
        keys.sort();
        const SearchableText::Content &content = note->texts.content();
        texts.append(QStringList{note->path, note->relativePath().toString(), note->folder, note->title, note->snippet, note->tags.join(u','),
                                 note->tagKeys.join(u','), keys.join(u','), note->attachment ? note->attachment->target : u"-"_s,
                                 note->attachmentNames.join(u','), QString::number(note->openTaskCount), note->taskSnippet,
                                 QString::number(note->modified.nanoseconds), QString::number(note->created.nanoseconds),
                                 content.written(), SearchBytes::text(content.search()), SearchBytes::text(content.plain())}
                         .join(u'|'));
    }
    texts.sort();
    return texts.join(u"\n----\n"_s);
}

} // namespace

class NoteIndexerTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    QString root() const { return m_folder->filePath(u"メモ"_s); }
    QString store() const { return m_folder->filePath(u"控え/index.sqlite"_s); }
    QString path(const QString &name) const { return root() + u'/' + name; }

    void write(const QString &name, const QByteArray &text) const { writeScratchFile(path(name), text); }
    static NoteFacts facts(const QList<NoteSummary> &notes, const QString &path)
    {
        const auto note = std::ranges::find(notes, path, [](const NoteSummary &note) { return note->path; });
        return note == notes.cend() ? NoteFacts() : note->facts();
    }
    static QString title(const QList<NoteSummary> &notes, const QString &path) { return facts(notes, path).title; }
    static FileTime created(const QList<NoteSummary> &notes, const QString &path) { return facts(notes, path).created; }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        for (int number = 1; number <= 8; ++number) {
            const QByteArray n = QByteArray::number(number);
            write((number % 2 ? u"メモ%1.md"_s : u"仕事/メモ%1.md"_s).arg(number),
                  "# 題" + n + "\n\n#仕事/議事録 #タグ" + n + "\n本文の**重要**な文と ｶﾀｶﾅ 😀。[[メモ1]] と [別](仕事/メモ2.md)\n![絵](attachments/a" + n
                      + ".png)\n- [ ] やること" + n + "\n");
        }
        write(u"空.md"_s, "");
        // Names that would tear a list of names apart.
        write(u"変な名前.md"_s, "# 変\n[別](仕事/a%0Ab%1Fc.md) と ![絵](attachments/x%0Ay%1Fz.png) と [[\"引用\"のメモ]]\n");
    }

    void rewrittenNoteWithItsOldDateIsSeen()
    {
        NoteIndexer indexer(store());
        indexer.scanAndWait(root());
        const QString note = path(u"メモ1.md"_s);
        const FileTime date = *FileDates::modified(note);
        write(u"メモ1.md"_s, "# 付け直した題\n");
        QVERIFY(FileDates::setModified(note, date));
        indexer.updateAndWait({note}, root());
        QCOMPARE(title(indexer.loadAndWait(root()), note), u"付け直した題"_s);

        write(u"メモ1.md"_s, "# 前の版\n");
        QVERIFY(FileDates::setModified(note, {date.nanoseconds - 1'000'000'000}));
        QCOMPARE(title(indexer.scanFromStoreAndWait(root()), note), u"前の版"_s);
        write(u"メモ1.md"_s, QByteArray("\xFF\x00\x81\xFF\xFE\x00\x80", 7)); // half of it has arrived
        QCOMPARE(title(indexer.scanFromStoreAndWait(root()), note), u"前の版"_s);
    }

    /// Sticks and sync programs drop the attribute that tells when a note was made.
    void creationDatesOutliveOtherFoldersAndNewFiles()
    {
        const QString note = path(u"メモ1.md"_s), other = m_folder->filePath(u"別"_s);
        writeScratchFile(other + u"/b.md"_s, "# b\n");
        const FileTime old{1'500'000'000'000'000'000}, later{1'600'000'000'000'000'000};
        QVERIFY(FileDates::setModified(note, old));
        {
            NoteIndexer indexer(store());
            QCOMPARE(created(indexer.scanAndWait(root()), note), old);
        }
        for (const QString &folder : {other, other, root()}) {
            NoteIndexer indexer(store());
            indexer.scanFromStoreAndWait(folder);
            indexer.saveAndWait(folder);
            write(u"メモ1.md"_s, "# 別のコンピュータで\n");
            QVERIFY(FileDates::setModified(note, later));
        }
        NoteIndexer indexer(store());
        QCOMPARE(created(indexer.scanFromStoreAndWait(root()), note), old);

        // Moved there, with links that have followed.
        write(u"仕事/新/メモ1.md"_s, "# 別のコンピュータで動かした [[メモ1]]\n");
        QVERIFY(FileDates::setModified(path(u"仕事/新/メモ1.md"_s), {later.nanoseconds + 2'000'000'000}));
        QVERIFY(QFile::remove(note));
        QCOMPARE(created(indexer.scanFromStoreAndWait(root()), path(u"仕事/新/メモ1.md"_s)), FileTime{later.nanoseconds + 2'000'000'000}); // it said nothing by which it could be known

        // Sync programs make the new file first, and delete the old one later; the title may have changed as well.
        const QString retitled = path(u"仕事/付け直した題.md"_s), before = path(u"仕事/メモ2.md"_s);
        QVERIFY(FileDates::setModified(before, old));
        indexer.updateAndWait({before}, root());
        QFile text(before);
        QVERIFY(text.open(QIODevice::ReadOnly));
        write(u"仕事/付け直した題.md"_s, text.readAll().replace("# 題2", "# 付け直した題"));
        indexer.updateAndWait({retitled}, root());
        QVERIFY(created(indexer.loadAndWait(root()), retitled) > later);
        QVERIFY(QFile::remove(before));
        indexer.updateAndWait({before}, root());
        QCOMPARE(created(indexer.loadAndWait(root()), retitled), old);

        // A short note in which somebody wrote on before it moved.
        const QString writtenOn = path(u"仕事/新/付け直した題.md"_s);
        QFile shortNote(retitled);
        QVERIFY(shortNote.open(QIODevice::ReadOnly));
        write(u"仕事/新/付け直した題.md"_s, shortNote.readAll().trimmed() + " と続き\n");
        QVERIFY(QFile::remove(retitled));
        indexer.updateAndWait({retitled, writtenOn}, root());
        QCOMPARE(created(indexer.loadAndWait(root()), writtenOn), old);

        // With another title, in another folder, and more words.
        const char *const many = "海へ行く支度をして朝早く出る";
        write(u"仕事/旅.md"_s, QByteArray("# 旅\n") + many);
        QVERIFY(FileDates::setModified(path(u"仕事/旅.md"_s), old));
        indexer.scanFromStoreAndWait(root());
        write(u"夏.md"_s, QByteArray("# 夏\nまず、") + many + "\n");
        QVERIFY(QFile::remove(path(u"仕事/旅.md"_s)));
        QCOMPARE(created(indexer.scanFromStoreAndWait(root()), path(u"夏.md"_s)), old);

        // With another title, and far more words, but in one place.
        const QString longer = path(u"秋.md"_s);
        write(u"秋.md"_s, QByteArray("# 秋\nまず、") + QByteArray(many).insert(9, "、船が出るのは十時なので、九時には港にいるようにしたい。切符は母が持っている。") + "\n");
        QVERIFY(QFile::remove(path(u"夏.md"_s)));
        QCOMPARE(created(indexer.scanFromStoreAndWait(root()), longer), old);

        // After a conflict, the old version is put aside before the other one comes.
        const QString aside = path(u"秋.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(QDate::currentDate().toString(u"yyyyMMdd"_s)));
        QVERIFY(QFile::rename(longer, aside));
        indexer.updateAndWait({longer, aside}, root());
        write(u"秋.md"_s, "# 秋\n山へ\n");
        indexer.updateAndWait({longer}, root());
        QCOMPARE(created(indexer.loadAndWait(root()), longer), old);

        // Another note of that name, made at the same moment, and one that only begins alike.
        write(u"甲/index.md"_s, "# index\n[[メモ3]] 甲の目次\n");
        write(u"甲/短い.md"_s, "# 短い\n予定\n");
        for (const QString &note : {path(u"甲/index.md"_s), path(u"甲/短い.md"_s)})
            QVERIFY(FileDates::setModified(note, old));
        indexer.scanFromStoreAndWait(root());
        write(u"乙/index.md"_s, "# index\n[[メモ3]] 乙の目次\n");
        write(u"甲/長い.md"_s, "# 長い\n予定は未定\n");
        for (const QString &note : {u"甲/index.md"_s, u"甲/短い.md"_s})
            QVERIFY(QFile::remove(path(note)));
        for (const QString &note : {path(u"乙/index.md"_s), path(u"甲/長い.md"_s)}) {
            QVERIFY(FileDates::setModified(note, {old.nanoseconds + 2'000'000'000}));
            QVERIFY(created(indexer.scanFromStoreAndWait(root()), note) > old);
        }

        const FileTime archives{315'532'800'000'000'000}; // what they write when they know no date
        write(u"zip.md"_s, "# zip\n");
        QVERIFY(FileDates::setModified(path(u"zip.md"_s), archives));
        QVERIFY(created(indexer.scanFromStoreAndWait(root()), path(u"zip.md"_s)) > later);
    }

    /// It comes as the other computer moved it, and only together with what was written since does the old file go.
    void aNoteThatMovedBeforeItsLastWordsCameIsAsOldAsItIs()
    {
        const FileTime old{1'500'000'000'000'000'000};
        const QString note = path(u"旅.md"_s), place = path(u"仕事/旅.md"_s);
        write(u"旅.md"_s, "# 旅\n海\n");
        QVERIFY(FileDates::setModified(note, old));
        NoteIndexer indexer(store());
        indexer.scanAndWait(root());
        write(u"仕事/旅.md"_s, "# 旅\n山\n");
        indexer.updateAndWait({place}, root());
        write(u"仕事/旅.md"_s, "# 旅\n海と山\n");
        QVERIFY(QFile::remove(note));
        indexer.updateAndWait({note, place}, root());
        QCOMPARE(created(indexer.loadAndWait(root()), place), old);
    }

    /// Its file doesn't say when it was made, and the old one is forgotten.
    void theDateOfANoteThatOthersMovedOutlivesAProgramThatEndsAtOnce()
    {
        const FileTime old{1'500'000'000'000'000'000};
        const QString note = path(u"旅.md"_s), place = path(u"海.md"_s);
        write(u"旅.md"_s, "# 旅\n船で島へ\n");
        QVERIFY(FileDates::setModified(note, old));
        {
            NoteIndexer indexer(store());
            indexer.scanAndWait(root());
            QVERIFY(QFile::remove(note));
            indexer.updateAndWait({note}, root());
            indexer.saveAndWait(root());
            write(u"海.md"_s, "# 海\n船で島へ\n");
            bool isDone = false;
            indexer.update({place}, root(), NoteIndexer::Reread::Changed, this, [&isDone](const NoteIndexer::Update &) { isDone = true; });
            QTRY_VERIFY(isDone);
        }
        QCOMPARE(created(NoteIndexer(store()).scanFromStoreAndWait(root()), place), old);
    }

    /// Another computer writes on in a note before it hears that this one has moved it; or somebody makes a new one of that name.
    void aNoteThatComesBackToWhereItLayIsAsOldAsItIs()
    {
        const FileTime old{1'500'000'000'000'000'000};
        const QByteArray text = "# 旅\n朝の船で島へ渡り、港の宿に泊まる。切符は母が持っている。\n";
        const QString note = path(u"旅.md"_s), place = path(u"仕事/旅.md"_s);
        write(u"旅.md"_s, text);
        QVERIFY(FileDates::setModified(note, old));
        NoteIndexer indexer(store());
        indexer.scanAndWait(root());
        QVERIFY(QFile::rename(note, place));
        indexer.move(MovedPaths({{note, place}}), root());
        for (const auto &[returned, isIt] : {std::pair(text + "帽子も。\n", true), std::pair(QByteArray("# 旅\n朝の船は混むので、昼の列車で山へ行く。\n"), false)}) {
            write(u"旅.md"_s, returned);
            QCOMPARE(created(indexer.scanFromStoreAndWait(root()), note) == old, isIt);
            indexer.move(MovedPaths({{note, {}}}), root());
            QVERIFY(QFile::remove(note));
        }
    }

    void savedTextIsTakenOverAndALaterOneIsSeen()
    {
        NoteIndexer indexer(store());
        indexer.scanAndWait(root());
        const QString note = path(u"メモ1.md"_s);
        write(u"メモ1.md"_s, "# 保存した題\n");
        const FileTime saved = *FileDates::modified(note);
        write(u"メモ1.md"_s, "# よそから来た題\n");
        QVERIFY(FileDates::setModified(note, {saved.nanoseconds + 1}));
        indexer.adopt(NoteSummary::make(note, u"# 保存した題\n"_s, saved, {}, root()), root());
        QCOMPARE(title(indexer.loadAndWait(root()), note), u"保存した題"_s);
        indexer.updateAndWait({note}, root());
        QCOMPARE(title(indexer.loadAndWait(root()), note), u"よそから来た題"_s);
    }

    void notesOfAFolderThatIsAwayStay()
    {
        NoteIndexer indexer(store());
        indexer.scanAndWait(root());
        QVERIFY(QDir().rename(root(), root() + u" away"_s));
        indexer.updateAndWait({path(u"メモ1.md"_s)}, root());
        QCOMPARE(indexer.scanFromStoreAndWait(root()).size(), 10);
        QVERIFY(QDir().rename(root() + u" away"_s, root()));
        QVERIFY(QFile::remove(path(u"メモ1.md"_s)));
        QCOMPARE(indexer.scanFromStoreAndWait(root()).size(), 9);
    }

    void workspaceWithinTheOneBeforeHasPlacesOfItsOwn()
    {
        NoteIndexer indexer(store());
        indexer.scanAndWait(root());
        const QString inner = path(u"仕事"_s);
        for (const NoteSummary &note : indexer.scanFromStoreAndWait(inner))
            QCOMPARE(note->folder, QString());
        QCOMPARE(indexer.scanFromStoreAndWait(root()).size(), 10);
    }

    void twoProcessesWithTwoWorkspacesDontMixRows()
    {
        const QString other = root() + u"/仕事"_s;
        NoteIndexer one(store());
        one.scanAndWait(root());
        NoteIndexer(store()).scanAndWait(other);

        write(u"メモ1.md"_s, "# 新しい題\n");
        one.updateAndWait({path(u"メモ1.md"_s)}, root());
        one.saveAndWait(root());
        QCOMPARE(NoteIndexer(store()).loadAndWait(other).size(), 4);
        one.saveAndWait(root());
        QCOMPARE(one.lastSave(), std::optional(Save{10, 0, true}));
        QCOMPARE(NoteIndexer(store()).loadAndWait(root()).size(), 10);
    }

    void damagedStoreIsNeverTrusted_data()
    {
        QTest::addColumn<int>("seed");
        for (int seed = 0; seed < 10; ++seed)
            QTest::addRow("%d", seed) << seed;
    }
    void damagedStoreIsNeverTrusted()
    {
        QFETCH(int, seed);
        const QString read = described(NoteIndexer(store()).scanAndWait(root()));
        QFile file(store());
        QVERIFY(file.open(QIODevice::ReadWrite));
        QRandomGenerator random{quint32(seed)};
        if (seed == 0) {
            file.write("これはデータベースではない");
        } else if (seed == 1) {
            file.resize(file.size() / 2);
        } else {
            for (int count = 0; count < 12; ++count) {
                file.seek(random.bounded(file.size() - 64));
                file.write(QByteArray(1 + int(random.bounded(40)), char(random.bounded(256))));
            }
        }
        file.close();
        NoteIndexer indexer(store());
        QCOMPARE(described(indexer.scanFromStoreAndWait(root())), read);
        // Whatever was damaged is whole again after the next save.
        QTRY_VERIFY(indexer.loadAndWait(root()).size() == 10);
        write(u"メモ1.md"_s, "# 変えた題\n");
        indexer.updateAndWait({path(u"メモ1.md"_s)}, root());
        indexer.saveAndWait(root());
        indexer.saveAndWait(root());
        const QString now = described(indexer.loadAndWait(root()));
        QCOMPARE(described(NoteIndexer(store()).scanFromStoreAndWait(root())), now);
    }

    void largeStoreGivesAllNotes()
    {
        // Several threads read it, each a part.
        for (int number = 0; number < 100; ++number)
            write(u"長い/%1.md"_s.arg(number), "# n\n" + QByteArray(200'000, 'x'));
        const QString read = described(NoteIndexer(store()).scanAndWait(root()));
        QVERIFY(QFileInfo(store()).size() > (16 << 20));
        QCOMPARE(described(NoteIndexer(store()).loadAndWait(root())), read);
    }

    void lockedStoreIsNotInTheWay()
    {
        NoteIndexer(store()).scanAndWait(root());
        auto [other, outcome] = Sqlite::Database::open(store(), 0);
        QVERIFY(other && other->run("PRAGMA locking_mode=EXCLUSIVE; BEGIN EXCLUSIVE; DELETE FROM notes WHERE path = ''") == Sqlite::Outcome::Done);
        NoteIndexer indexer(store());
        QElapsedTimer timer;
        timer.start();
        QCOMPARE(indexer.scanFromStoreAndWait(root()).size(), 10);
        QVERIFY(timer.elapsed() < 2900); // saves wait for three seconds
        other.reset();
        indexer.saveAndWait(root());
        QCOMPARE(NoteIndexer(store()).loadAndWait(root()).size(), 10);
    }

    void scanReportsFoldersNotesAndTheEnd()
    {
        write(u".trash/消した.md"_s, "# 消した\n");
        write(u".git/中.md"_s, "# 中\n");
        write(u"添付/説明.md"_s, "# 説明\n");
        write(u"読めない.md"_s, QByteArray("\xFF\x00\x81\xFF\xFE\x00\x80", 7));
        const QString nameless = path(u"caf\uFFFD.md"_s); // how a name that isn't UTF-8 is listed
        std::ofstream((root() + u"/caf"_s).toStdString() + "\xE9.md") << "# x\n";
        const QString pipe = path(u"管.md"_s);
        QCOMPARE(::mkfifo(QFile::encodeName(pipe).constData(), 0600), 0);
        QVERIFY(QFile::link(pipe, path(u"管への.md"_s)));
        NoteIndexer indexer(store());
        QStringList order;
        QStringList folders;
        QSet<QString> early;
        NoteIndexer::Result result;
        bool done = false;
        indexer.scan({.root = root(), .excluding = {path(u"添付"_s)}, .treeExcluding = {path(u"添付"_s)}, .alsoScanning = {path(u".trash"_s)}}, this,
                     {.onFolders = [&](const QList<FileNode> &nodes) {
                          for (const FileNode &node : nodes)
                              folders.append(node.name);
                          order.append(u"folders"_s);
                      },
                      .onAvailableNotes = [&](const QList<NoteSummary> &notes) {
                          for (const NoteSummary &note : notes)
                              early.insert(note->relativePath().toString());
                      },
                      .onDone = [&](const NoteIndexer::Result &all) {
                          result = all;
                          order.append(u"done"_s);
                          done = true;
                      }});
        QTRY_VERIFY(done);
        QCOMPARE(order, (QStringList{u"folders"_s, u"done"_s}));
        QCOMPARE(folders, QStringList{u"仕事"_s});
        QCOMPARE(result.notes.size(), 11);
        QCOMPARE(result.unreadable, (QHash<QString, int>{{path(u"読めない.md"_s), 0}, {nameless, 0}}));
        QVERIFY(result.changed);
        QTRY_COMPARE(early.size(), 11);
        QVERIFY(early.contains(u".trash/消した.md"_s));

        bool isLookedAt = false;
        indexer.update({pipe}, root(), NoteIndexer::Reread::Always, this, [&isLookedAt](const auto &update) { isLookedAt = !update.notes && update.refused.isEmpty(); });
        QTRY_VERIFY(isLookedAt); // nobody waits for somebody who writes into the pipe
    }

    void endlessFilesAreOnlyListed()
    {
        QFile file(path(u"果てしない.md"_s));
        QVERIFY(file.open(QFile::WriteOnly) && file.resize(200'000'000'000));
        NoteIndexer indexer(store());
        QCOMPARE(title(indexer.scanAndWait(root()), file.fileName()), u"果てしない"_s);
        QVERIFY(!NoteFile::read(file.fileName()));
        QCOMPARE(errno, EFBIG);
    }

    /// A drive that answers one question after the other about a folder would make him wait for all of them.
    void looksLetThroughWhoeverOpensANote()
    {
        const QStringList files = QStringList(40, u"/a/x"_s) + QStringList(5, u"/b/x"_s) + QStringList(200, u"/c/x"_s);
        struct Folder {
            std::atomic<int> asked = 0, most = 0;
        } inTurn, atOnce;
        std::vector<std::atomic<int>> looks(size_t(files.size()));
        std::atomic<int> turns = 0;
        QElapsedTimer clock;
        std::optional<RightOfWay> opening(std::in_place);
        QFuture<void> all = QtConcurrent::run([&] {
            NoteFolderWalk::lookAtEach(files.size(), [&files](qsizetype file) -> const QString & { return files[file]; }, [&](qsizetype file) {
                Folder &folder = files[file] == "/a/x"_L1 ? inTurn : atOnce;
                folder.most = std::max<int>(folder.most, ++folder.asked);
                constexpr int time = 12;
                QTest::qSleep(std::max(time, &folder == &inTurn ? ++turns * time - int(clock.elapsed()) : 0));
                --folder.asked;
                ++looks[size_t(file)];
            });
        });
        QTest::qSleep(50);
        QVERIFY(std::ranges::all_of(looks, [](int count) { return count == 0; }));
        clock.start();
        opening.reset();
        all.waitForFinished();
        QVERIFY(std::ranges::all_of(looks, [](int count) { return count == 1; }));
        QVERIFY2(2 * inTurn.most < atOnce.most, qPrintable(u"%1 %2"_s.arg(inTurn.most).arg(atOnce.most)));
    }

    void looksAtASilentDriveHoldUpNoOthers()
    {
        QSemaphore answers;
        const auto lookAt = [](const QStringList &files, const std::function<void(qsizetype)> &look) {
            return QtConcurrent::run([files, look] {
                NoteFolderWalk::lookAtEach(files.size(), [&files](qsizetype file) -> const QString & { return files[file]; }, look);
            });
        };
        QStringList silent;
        for (int folder = 0; folder < 100; ++folder)
            silent.append(u"/silent/%1/x"_s.arg(folder));
        QFuture<void> left = lookAt(silent, [&answers](qsizetype) { answers.acquire(); });
        QTest::qSleep(20);
        const QFuture<void> entered = lookAt({u"/local/x"_s}, [](qsizetype) {});
        const bool isSeen = QTest::qWaitFor([&entered] { return entered.isFinished(); }, 2000);
        answers.release(int(silent.size()));
        left.waitForFinished();
        QVERIFY(isSeen);
    }

    void aNoteThatGetsItsNameWhileItIsReadIsNotListedTwice()
    {
        const QString file = path(u"空.md"_s);
        SystemCalls::before = [&] { NoteIDs::carry({{file, path(u"題.md"_s)}}); };
        const QList<NoteSummary> notes = NoteIndexer(store()).scanAndWait(root());
        SystemCalls::before = nullptr;
        QCOMPARE(notes.size(), 9);
        QVERIFY(std::ranges::none_of(notes, [&](const NoteSummary &note) { return note->path == file; }));
    }

    void idFollowsTheNote()
    {
        const qint64 id = NoteIDs::id(u"/a/無題のメモ.md"_s);
        NoteIDs::carry({{u"/a/無題のメモ.md"_s, u"/a/題.md"_s}});
        QCOMPARE(NoteIDs::id(u"/a/題.md"_s), id);
        // Who asks for it by the old name before the program has heard of the move means the same note.
        const qint64 other = NoteIDs::id(u"/a/無題のメモ.md"_s);
        QVERIFY(other != id);
        NoteIDs::carry({{u"/a/無題のメモ.md"_s, u"/a/題.md"_s}});
        QCOMPARE(NoteIDs::id(u"/a/題.md"_s), id);
        QCOMPARE(NoteIDs::path(id), u"/a/題.md"_s);
        QCOMPARE(NoteIDs::path(other), u"/a/題.md"_s);
    }
};

QTEST_GUILESS_MAIN(NoteIndexerTest)
#include "NoteIndexerTest.moc"
