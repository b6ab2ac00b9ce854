/*
 * Plays two computers that share notes through a sync program and checks that a note moved on both
 * ends up as one, with the words of both. A Computer is a folder with its own RecentMoves: move()
 * records what was done there, and look() lets MovedTwice unite what belongs together and records
 * that, too. synchronise() carries single files between the folders by comparing each with its
 * last common state, and settle() mixes both in an order given by a seed. The later tests put a
 * real Workspace in place of one computer, or leave the other one out.
 */
#include "base/FileDates.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/LibraryContents.h"
#include "core/workspace/MovedTwice.h"
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/core/session/MemoryEditor.h"

#include <QDirIterator>
#include <QTemporaryDir>
#include <QtTest>

#include <random>

using namespace Qt::StringLiterals;

namespace {

// The date of notes that are there from the start. Both computers must give a file the same one,
// because dates count in the comparison.
const FileTime old{1'500'000'000'123'456'789};

/// One of two, with what its program knows.
class Computer {
public:
    struct File {
        QByteArray text;
        FileTime modified;

        // The date counts as well as the text, so a file written again with the same words is a
        // change for synchronise().
        friend bool operator==(const File &, const File &) = default;
    };
    using Files = QMap<QString, File>;

    QString root() const { return m_folder.path(); }
    QString path(const QString &name) const { return m_folder.filePath(name); }
    Files files() const
    {
        Files files;
        // Hidden lets the iterator into .trash. Without it a trashed note would look deleted and
        // never reach the other computer.
        QDirIterator all(m_folder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (all.hasNext()) {
            const QString file = all.next();
            QFile opened(file);
            const auto modified = FileDates::modified(file);
            if (modified && opened.open(QIODevice::ReadOnly)) // else it has just gone
                files.insert(NotePaths::relative(file, m_folder.path()), {opened.readAll(), *modified});
        }
        return files;
    }
    QMap<QString, QString> texts() const
    {
        QMap<QString, QString> texts;
        for (const auto &[name, file] : files().asKeyValueRange()) {
            if (NotePaths::isNote(name))
                texts.insert(name, QString::fromUtf8(file.text));
        }
        return texts;
    }
    void write(const QString &name, const QString &text, FileTime date = FileTime::now()) { put(name, File{text.toUtf8(), date}); }
    // No value means that the file is deleted. The date is set after the text, since writing would
    // replace it with the present time.
    void put(const QString &name, const std::optional<File> &file)
    {
        if (!file) {
            QFile::remove(path(name));
            return;
        }
        writeScratchFile(path(name), file->text);
        FileDates::setModified(path(name), file->modified);
    }
    void move(const QString &from, const QString &to)
    {
        // Has to be read before the rename, because the record is made with the library as it was
        // before the move. QFile::rename makes no folders and replaces no file, so the folder
        // comes first and a taken name fails the test.
        const LibraryContents before = library();
        QDir().mkpath(QFileInfo(path(to)).path());
        QVERIFY(QFile::rename(path(from), path(to)));
        m_moves.add({{path(from), path(to)}}, before);
    }
    void look()
    {
        // The texts are those from before the loop, and an earlier step may have united a note
        // away since. That is why a missing stamp is replaced by an empty one and the library is
        // read again for each note.
        for (const auto &[name, text] : texts().asKeyValueRange()) {
            const LibraryContents all = library();
            for (MovedTwice note : MovedTwice::at(path(name), text, FileDates::stamp(path(name)).value_or(FileDates::Stamp()).changed, false, m_moves)) {
                note.templates = all.templates;
                // Uniting moves the note to the place returned, and that is recorded as a move of
                // this computer like one made by hand.
                if (const auto now = note.unite(m_moves, root(), all.notes))
                    m_moves.add({{note.here(), *now}}, all);
            }
        }
    }

private:
    LibraryContents library() const
    {
        LibraryContents library;
        for (const auto &[name, text] : texts().asKeyValueRange())
            library.notes.append(NoteSummary::make(path(name), text, old, old, root()));
        // Comes last, when all notes are in the list.
        library.derive();
        return library;
    }

    QTemporaryDir m_folder;
    RecentMoves m_moves;
};

/// As sync programs do it: one file after the other, and what somebody has written is never deleted.
void synchronise(const QString &name, Computer &one, Computer &other, Computer::Files &known)
{
    const auto in = [&name](const Computer::Files &files) { return files.contains(name) ? std::optional(files.value(name)) : std::nullopt; };
    const auto here = in(one.files()), there = in(other.files()), before = in(known);
    // Both sides differ from the last common state. A file that is gone then loses to one that was
    // written, and of two files the later one wins, with a tie going to the first computer.
    // Without a conflict the side that changed wins, even if its change was to delete the file.
    const bool isConflict = here != before && there != before;
    const bool takesOther = isConflict ? !here || (there && there->modified > here->modified) : here == before;
    const auto now = takesOther ? there : here;
    if (here != now)
        one.put(name, now);
    if (there != now)
        other.put(name, now);
    // The common state is noted even if nothing was copied, or the next call would take an old
    // change for a new one.
    if (now)
        known.insert(name, *now);
    else
        known.remove(name);
}

void synchronise(Computer &one, Computer &other, Computer::Files &known)
{
    // The known names are needed for files that have gone from both sides, which must be
    // forgotten. A name may come up to three times, but after the first time both sides and the
    // known state agree and nothing happens.
    for (const QString &name : QStringList(one.files().keys() + other.files().keys() + known.keys()))
        synchronise(name, one, other, known);
}

/// In any order, and in the end all.
void settle(Computer &one, Computer &other, Computer::Files &known, quint32 seed)
{
    // The engine's plain numbers are the same on every platform, so a failing seed can be run
    // again.
    std::mt19937 random(seed);
    for (int step = 0; step < 40; ++step) {
        // A name is in the list once for each place that has it, so a file in all three is picked
        // more often. The list mustn't be empty, as its size is the divisor below.
        const QStringList all = QStringList(one.files().keys() + other.files().keys() + known.keys());
        switch (random() % 4) {
        case 0: one.look(); break;
        case 1: other.look(); break;
        default: synchronise(all[random() % all.size()], one, other, known);
        }
    }
    // What look() unites reaches the other computer only with the next synchronise(), and may give
    // that one something to do in the round after.
    for (int round = 0; round < 3; ++round) {
        one.look();
        other.look();
        synchronise(one, other, known);
    }
}

} // namespace

/// Two computers that move the same note before either hears of the other.
class MovedTwiceTest : public QObject {
    Q_OBJECT

private slots:
    // Runs before all other tests. The wait of 1500 ms further down is longer than both times
    // together.
    void initTestCase() { LateVersions::arrival = std::chrono::milliseconds(200), LateVersions::patience = std::chrono::milliseconds(400); }
    void itIsOneNoteInTheEnd_data()
    {
        using Act = std::function<void(Computer &)>;
        using Texts = QMap<QString, QString>;
        QTest::addColumn<Act>("here");
        QTest::addColumn<Act>("there");
        QTest::addColumn<Texts>("now");
        const QString text = u"# 計画\n海へ行く\n山へ行く\n"_s;
        // Without a text the moved file keeps its words and date. With one it is written again at
        // the new place with the present date.
        const auto move = [](const QString &to, const QString &text = {}) {
            return Act([=](Computer &computer) {
                computer.move(u"計画.md"_s, to);
                if (!text.isEmpty())
                    computer.write(to, text);
            });
        };
        // Writes the file without recording a move, so to its computer it is just another note
        // with the same words.
        const auto copy = [text](const QString &to) { return Act([=](Computer &computer) { computer.write(to, text, old); }); };
        // The first act runs before the second one, and here the place given by the second stays.
        QTest::newRow("moved") << move(u"旅/計画.md"_s) << move(u"仕事/計画.md"_s) << Texts{{u"仕事/計画.md"_s, text}};
        QTest::newRow("renamed") << move(u"旅.md"_s, u"# 旅\n海へ行く\n山へ行く\n"_s) << move(u"予定.md"_s, u"# 予定\n海へ行く\n山へ行く\n"_s) << Texts{{u"予定.md"_s, u"# 予定\n海へ行く\n山へ行く\n"_s}};
        // Place and words are decided apart: the folder comes from there, the new title from here.
        QTest::newRow("renamed here, moved there") << move(u"旅.md"_s, u"# 旅\n海へ行く\n山へ行く\n"_s) << move(u"仕事/計画.md"_s) << Texts{{u"仕事/計画.md"_s, u"# 旅\n海へ行く\n山へ行く\n"_s}};
        QTest::newRow("archived here, moved there") << move(u"_Archive/計画.md"_s) << move(u"仕事.md"_s) << Texts{{u"仕事.md"_s, text}};
        // The changes of both sides are joined line by line: 朝 and the last line come from here,
        // and the line with 山 goes because it was deleted there.
        QTest::newRow("written on") << move(u"旅/計画.md"_s, u"# 計画\n海へ朝行く\n山へ行く\nここで"_s) << move(u"仕事/計画.md"_s, u"# 計画\n海へ行く\n"_s) << Texts{{u"仕事/計画.md"_s, u"# 計画\n海へ朝行く\nここで"_s}};
        // Now the first computer's place stays, although its last move is earlier than the other
        // one's.
        QTest::newRow("moved twice here") << Act([](Computer &computer) {
            computer.move(u"計画.md"_s, u"旅/計画.md"_s);
            computer.move(u"旅/計画.md"_s, u"旅/海/計画.md"_s);
        }) << move(u"仕事/計画.md"_s) << Texts{{u"旅/海/計画.md"_s, text}};
        QTest::newRow("its last words unknown there") << Act([text](Computer &computer) {
            computer.write(u"計画.md"_s, text + u"まだ\n"_s);
            computer.move(u"計画.md"_s, u"旅/計画.md"_s);
        }) << move(u"仕事/計画.md"_s) << Texts{{u"仕事/計画.md"_s, text + u"まだ\n"_s}};
        QTest::newRow("copied there") << move(u"旅/計画.md"_s) << copy(u"仕事/計画.md"_s) << Texts{{u"旅/計画.md"_s, text}, {u"仕事/計画.md"_s, text}};
        QTest::newRow("copied here") << copy(u"旅/計画.md"_s) << move(u"仕事/計画.md"_s) << Texts{{u"旅/計画.md"_s, text}, {u"仕事/計画.md"_s, text}};
        // Both notes have the same name and words but came from different places, so they must
        // stay two.
        QTest::newRow("other notes of that name") << move(u"旅/計画.md"_s) << Act([](Computer &computer) { computer.move(u"内/計画.md"_s, u"仕事/計画.md"_s); })
            << Texts{{u"旅/計画.md"_s, text}, {u"仕事/計画.md"_s, text}};
        QTest::newRow("trashed there") << move(u"旅/計画.md"_s) << move(u".trash/計画.md"_s) << Texts{{u"旅/計画.md"_s, text}};
        // Notes that say no more than their template are alike without being one note, so both
        // stay.
        QTest::newRow("as the template says") << move(u"旅/計画.md"_s) << move(u"仕事/計画.md"_s) << Texts{{u"旅/計画.md"_s, text}, {u"仕事/計画.md"_s, text}, {u"_Templates/計画.md"_s, text}};
    }
    void itIsOneNoteInTheEnd()
    {
        using Act = std::function<void(Computer &)>;
        using Texts = QMap<QString, QString>;
        QFETCH(Act, here);
        QFETCH(Act, there);
        QFETCH(Texts, now);
        for (quint32 seed = 0; seed < 10; ++seed) {
            Computer one, other;
            Computer::Files known;
            // The starting notes go through synchronise(), so both computers and the common state
            // know them before anybody moves anything.
            QStringList first{u"計画.md"_s};
            if (now.contains(u"_Templates/計画.md"_s))
                first.append(u"_Templates/計画.md"_s);
            if (QTest::currentDataTag() == "other notes of that name"_L1)
                first.append(u"内/計画.md"_s);
            for (const QString &name : std::as_const(first)) {
                one.write(name, u"# 計画\n海へ行く\n山へ行く\n"_s, old);
                synchronise(name, one, other, known);
            }
            // Both act before anything is synchronised, so neither can know of the other's move.
            here(one);
            there(other);
            settle(one, other, known, seed);
            QCOMPARE(one.texts(), other.texts());
            QVERIFY2(one.texts() == now, qPrintable(u"%1: %2"_s.arg(seed).arg(QStringList(one.texts().keys() + one.texts().values()).join(u'|'))));
        }
    }

    /// Its file may come long before the other one goes, which must go then.
    void aNoteThatMovesOnIsNotKept()
    {
        for (quint32 seed = 0; seed < 10; ++seed) {
            Computer one, other;
            Computer::Files known;
            one.write(u"計画.md"_s, u"# 計画\n海へ行く\n"_s, old);
            one.move(u"計画.md"_s, u"仕事/計画.md"_s);
            // Unlike above, the other computer gets the note at its new place and moves it on from
            // there. The file in 仕事 is then a leftover, not a second home.
            synchronise(one, other, known);
            other.move(u"仕事/計画.md"_s, u"旅/計画.md"_s);
            settle(one, other, known, seed);
            QCOMPARE(one.texts().keys(), QStringList{u"旅/計画.md"_s});
            QCOMPARE(other.texts(), one.texts());
        }
    }

    /// Somebody reads both, and wonders.
    void whatBelongsToItFollows_data()
    {
        QTest::addColumn<QString>("shown");
        QTest::newRow("the place that goes") << u"旅/計画.md"_s;
        QTest::newRow("the place that stays") << u"仕事/計画.md"_s;
    }
    void whatBelongsToItFollows()
    {
        QFETCH(QString, shown);
        Computer one, other;
        Computer::Files known;
        one.write(u"計画.md"_s, u"# 計画\n海へ行く\n[c](c.md)\n"_s, old);
        one.write(u"c.md"_s, u"# c\n[計画](計画.md)\n"_s, old);
        synchronise(one, other, known);
        NoQuestions nobody;
        Workspace workspace(nobody);
        MemoryEditor *editor = nullptr;
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        QVERIFY(workspace.openFolder(one.root()));
        QTRY_VERIFY(workspace.library().note(one.path(u"計画.md"_s)));
        workspace.togglePin(one.path(u"計画.md"_s));
        workspace.files().move({one.path(u"計画.md"_s)}, one.path(u"旅"_s));
        other.move(u"計画.md"_s, u"仕事/計画.md"_s);
        // Computer::move() only renames, so the note's own link is adapted by hand to its new
        // folder.
        other.write(u"仕事/計画.md"_s, u"# 計画\n海へ行く\n[c](../c.md)\n"_s, old);
        // The links follow a moment later. Synchronising before that would send the other computer
        // a c.md that still has the old link.
        QTRY_COMPARE(one.texts().value(u"c.md"_s), u"# c\n[計画](旅/計画.md)\n"_s);
        synchronise(one, other, known);
        // The note in question is opened again at the end, to be the active one when its place
        // goes or stays.
        for (const QString &name : {u"旅/計画.md"_s, u"仕事/計画.md"_s, shown})
            workspace.openNotes().open(one.path(name));
        // Only the other computer looks here, as the workspace does that for the first one. Each
        // try of QTRY_VERIFY runs another round.
        const auto isOne = [&] {
            other.look();
            synchronise(one, other, known);
            return !one.files().contains(u"旅/計画.md"_s) && !other.files().contains(u"旅/計画.md"_s);
        };
        QTRY_VERIFY(isOne());
        QTRY_COMPARE(one.texts().value(u"c.md"_s), u"# c\n[計画](仕事/計画.md)\n"_s);
        QCOMPARE(one.texts().value(u"仕事/計画.md"_s), u"# 計画\n海へ行く\n[c](../c.md)\n"_s);
        QTRY_COMPARE(workspace.openNotes().all().size(), 1);
        QCOMPARE(workspace.openNotes().active()->file(), one.path(u"仕事/計画.md"_s));
        // The pin was set under the first name, so it has come through two moves by now.
        QTRY_VERIFY(workspace.isPinned(one.path(u"仕事/計画.md"_s)) && !workspace.library().note(one.path(u"旅/計画.md"_s)));
    }

    /// Another computer wrote in it before it heard of the move, and somebody here goes on at once.
    void whoWritesInANoteThatHasComeBackWritesInTheNote_data()
    {
        QTest::addColumn<bool>("isNew");
        QTest::addColumn<QString>("now");
        QTest::newRow("come back") << false << u"# 計画\n海へ行く\n山へ行く\n朝に"_s;
        QTest::newRow("made anew here") << true << u"# 計画\n海へ行く\n"_s;
    }
    void whoWritesInANoteThatHasComeBackWritesInTheNote()
    {
        QFETCH(bool, isNew);
        QFETCH(QString, now);
        Computer one;
        one.write(u"計画.md"_s, u"# 計画\n海へ行く\n"_s, old);
        NoQuestions nobody;
        Workspace workspace(nobody);
        MemoryEditor *editor = nullptr;
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        QVERIFY(workspace.openFolder(one.root()));
        QTRY_VERIFY(workspace.library().note(one.path(u"計画.md"_s)));
        workspace.files().move({one.path(u"計画.md"_s)}, one.path(u"旅"_s));
        // The library has to have dropped the old name, or the check for it below could succeed
        // before the file has come back.
        QTRY_VERIFY(workspace.library().note(one.path(u"旅/計画.md"_s)) && !workspace.library().note(one.path(u"計画.md"_s)));
        workspace.openNotes().open(one.path(u"旅/計画.md"_s));
        const QString text = u"# 計画\n海へ行く\n山へ行く\n"_s;
        // A note that the program itself creates under the old name is a new one. A file that just
        // appears there comes from outside and belongs to the moved note.
        if (isNew) {
            workspace.openNotes().create(one.path(u"計画.md"_s), text);
        } else {
            one.write(u"計画.md"_s, text);
            QTRY_VERIFY(workspace.library().note(one.path(u"計画.md"_s)));
            workspace.openNotes().open(one.path(u"計画.md"_s));
        }
        // The factory sets editor when a note is opened, so it is null until then.
        editor->typeAtEnd(u"朝に"_s);
        workspace.openNotes().saveAll();
        // The words are first saved in the file they were typed into, and only then does that file
        // join the moved note.
        QTRY_COMPARE(one.texts().value(u"計画.md"_s), text + u"朝に"_s);
        // That nothing happens can't be waited for with a condition that holds already, so some
        // time has to pass first.
        if (isNew)
            QTest::qWait(1500);
        QTRY_COMPARE(one.texts().contains(u"計画.md"_s), isNew);
        QCOMPARE(one.texts().value(u"旅/計画.md"_s), now);
        QCOMPARE(workspace.openNotes().active()->file(), one.path(isNew ? u"計画.md"_s : u"旅/計画.md"_s));
        QTRY_COMPARE(workspace.openNotes().active()->text(), text + u"朝に"_s);
    }

    /// It came out of the trash while its old file was back.
    void linksFollowANoteThatHadToTakeAnotherName()
    {
        Computer one;
        one.write(u"計画.md"_s, u"# 計画\n海へ行く\n"_s, old);
        one.write(u"c.md"_s, u"# c\n[[計画]] [計画](計画.md)\n"_s, old);
        NoQuestions nobody;
        Workspace workspace(nobody);
        MemoryEditor *editor = nullptr;
        workspace.openNotes().editorFactory = MemoryEditor::factory(editor);
        QVERIFY(workspace.openFolder(one.root()));
        QTRY_VERIFY(workspace.library().note(one.path(u"計画.md"_s)));
        workspace.files().trashNotes({one.path(u"計画.md"_s)});
        QTRY_VERIFY(workspace.library().note(one.path(u".trash/計画.md"_s)));
        // The file is back with a line more while its note is in the trash, so the name is taken
        // when the note is restored.
        one.write(u"計画.md"_s, u"# 計画\n海へ行く\n山へ\n"_s);
        workspace.files().restore({one.path(u".trash/計画.md"_s)});
        // One note is left, with the added line and a number in its name. Its space stays in the
        // double brackets and becomes %20 in the Markdown link. The parentheses keep the commas of
        // the map from splitting the macro's arguments.
        QTRY_COMPARE(one.texts(), (QMap<QString, QString>{{u"計画 2.md"_s, u"# 計画\n海へ行く\n山へ\n"_s}, {u"c.md"_s, u"# c\n[[計画 2]] [計画](計画%202.md)\n"_s}}));
    }
};

QTEST_GUILESS_MAIN(MovedTwiceTest)
#include "MovedTwiceTest.moc"
