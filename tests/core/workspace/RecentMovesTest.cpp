/*
 * Checks the memory of where notes went and the joining of a note with a file that turns up again
 * in its old place. RecentMoves is fed with moves and a LibraryContents made in memory, so its two
 * tests need no files. ReturnedNote works on real files in a temporary folder, since its outcome
 * is what the disk holds afterwards. MountedDisks and SystemCalls::before keep state for the whole
 * process, so the tests that set them also put them back.
 */
#include "base/FileDates.h"
#include "base/MountedDisks.h"
#include "core/workspace/LibraryContents.h"
#include "core/workspace/MovedLinks.h"
#include "core/workspace/ReturnedNote.h"
#include "tests/base/ScratchFile.h"
#include "tests/base/SystemCalls.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// What is remembered of notes that were moved.
class RecentMovesTest : public QObject {
    Q_OBJECT

    static LibraryContents library(const QString &root, const QStringList &names, const std::function<QString(const QString &name)> &text)
    {
        LibraryContents library;
        // Nanoseconds since 1970, which is a day in July 2017: both dates of each note lie years
        // before the moves.
        const FileTime old{1'500'000'000'000'000'000};
        for (const QString &name : names)
            library.notes.append(NoteSummary::make(root + u'/' + name, text(name), old, old, root));
        library.derive();
        return library;
    }

private slots:
    void findsEachOfThousandsAtOnce()
    {
        constexpr int count = 5000;
        QStringList names;
        QList<FileMover::Moved> moved, again;
        for (int note = 0; note < count; ++note) {
            // Each note goes two steps: /notes/仕事/7.md to /notes/_Archive/仕事/7.md, and from there
            // to /notes/先/7.md.
            names.append(u"仕事/%1.md"_s.arg(note));
            moved.append({u"/notes/"_s + names.last(), u"/notes/_Archive/"_s + names.last()});
            again.append({moved.last().to, u"/notes/先/%1.md"_s.arg(note)});
        }
        const LibraryContents notes = library(u"/notes"_s, names, [](const QString &name) { return name; });
        QElapsedTimer timer;
        // Started once the lists and the library are made, so that the limit below measures the
        // remembering and not the preparations.
        timer.start();
        RecentMoves moves;
        moves.add(moved, notes);
        moves.add(again, notes);
        QString links;
        for (int note = 0; note < count; ++note) {
            // Asked by the first path, the memory answers with the place after both steps: the
            // second move continues the first instead of standing beside it.
            QCOMPARE(moves.note(moved[note].from)->place, again[note].to);
            links += u"[[%1]]\n"_s.arg(note);
        }
        // Turned round, the second step leads from 先 back into the archive. The empty library
        // passed along shows that a known note can go on without its text being handed over again.
        for (FileMover::Moved &item : again)
            std::swap(item.from, item.to);
        moves.add(again, {});
        // The text links to all 5000 notes, yet only three numbers come back, in falling order.
        QCOMPARE(moves.namedIn(links), (QList<qsizetype>{2, 1, 0}));
        QCOMPARE(moves.note(moved[0].from)->place, moved[0].to);
        // A move to an empty path means that the file is gone. Note 0 is named by where it is now,
        // the archive, and is then no longer found by its first path, while note 1 still is.
        moves.add({{moved[0].to, {}}}, {});
        QVERIFY(!moves.note(moved[0].from) && moves.note(moved[1].from));
        QVERIFY2(timer.elapsed() < 5000, qPrintable(QString::number(timer.elapsed()))); // were each compared with all others, it would be a minute
    }

    void writesDownNoMoreThanItMay()
    {
        const QString root = u"/notes"_s;
        const QStringList names{u"a.md"_s, u"deleted.md"_s, u"huge.md"_s, u"folder/in it.md"_s, u"folder/left it.md"_s, u"private/a.md"_s, u"secret.md"_s, u"z.md"_s};
        // Each note's text is its own name, which is how the end of the test can tell them apart.
        // The huge one is one character longer than a million.
        const LibraryContents notes = library(root, names, [](const QString &name) { return name.startsWith(u"huge") ? QString(1'000'001, u'x') : name; });
        QList<FileMover::Moved> moved;
        for (const QString &name : names)
            moved.append({root + u'/' + name, root + u"/new/"_s + name});
        MountedDisks::remember({root + u"/private"_s}, {root + u"/private"_s}); // encrypted
        RecentMoves moves;
        moves.add(moved, notes);
        // This has to come before the folder is dropped in the next step: the note that has left
        // it by then is kept, the one still in it is not.
        moves.add({{root + u"/new/folder/left it.md"_s, root + u"/z2.md"_s}}, {});
        moves.add({{root + u"/new/deleted.md"_s, {}}, {root + u"/new/folder"_s, {}}}, {}); // others may have their names by now
        // The secret note began in an ordinary folder, so it is the place it goes to that must
        // make it forgotten.
        moves.add({{root + u"/new/secret.md"_s, root + u"/private/secret.md"_s}}, {});
        // The private folder is no longer remembered when written() runs, so nothing but what was
        // settled as the moves were added can keep those two notes out.
        MountedDisks::forgetOthers({});
        const RecentMoves read = RecentMoves::read(moves.written(), root);
        QStringList known;
        for (const QString &name : names) {
            if (const auto note = read.note(root + u'/' + name))
                known.append(note->then->texts.content().note());
        }
        QCOMPARE(known, (QStringList{u"a.md"_s, u"folder/left it.md"_s, u"z.md"_s}));
    }

    /// Whoever wrote in its old place had it as it was a moment before, and went on.
    void aReturnedNoteIsKnownAgainWhateverWasChangedInIt_data()
    {
        QTest::addColumn<QString>("then");
        QTest::addColumn<QString>("returned");
        QTest::addColumn<QString>("now");
        // In each row the first text is the one remembered, the second lies in the old place, and
        // the third is expected in the new one. An empty third means that the two are not the same
        // note.
        const QString text = u"# n\n海へ行く支度をする\n山へ行く支度もする\n"_s;
        QTest::newRow("in the middle of a word") << text + u"read the sto"_s << text + u"read the story again"_s << text + u"read the story again"_s;
        QTest::newRow("a line deleted, and one written") << text << u"# n\n海へ行く支度をする\n朝に\n"_s << u"# n\n海へ行く支度をする\n山へ行く支度もする\n朝に\n"_s; // nobody knows whether it was seen there
        QTest::newRow("another note") << text << u"# n\n電話で切符を買う\n宿を探す\n"_s << QString();
    }
    void aReturnedNoteIsKnownAgainWhateverWasChangedInIt()
    {
        QFETCH(QString, then);
        QFETCH(QString, returned);
        QFETCH(QString, now);
        const QTemporaryDir folder;
        const QString file = folder.filePath(u"n.md"_s), place = folder.filePath(u"new/n.md"_s);
        writeScratchFile(place, then.toUtf8());
        const FileTime old{1'500'000'000'000'000'000};
        // The summary is made for the old path, while the place names the file that holds the text
        // now.
        const RecentMoves::Note known{place, NoteSummary::make(file, then, old, old, folder.path()), FileTime::now(), 0};
        writeScratchFile(file, returned.toUtf8());
        FileDates::setModified(file, FileTime::now());
        const auto united = ReturnedNote{file, known}.unite(MovedLinks(folder.path(), {}, {}));
        // An empty result of unite() says that they stay apart, and then the moved file must still
        // have its own text.
        QCOMPARE(united.has_value(), !now.isEmpty());
        QFile opened(place);
        QVERIFY(opened.open(QIODevice::ReadOnly));
        QCOMPARE(QString::fromUtf8(opened.readAll()), now.isEmpty() ? then : now);
    }

    /// Sync programs delete a file in the very moment in which it is looked at; only none that has changed.
    void aNoteOutOfTheTrashIsAlwaysSomewhere()
    {
        // Each round deletes the file before a later system call: round 0 before the first, round
        // 1 before the second. If unite() makes 12 calls, left ends below zero in rounds 0 to 11
        // and at zero in round 12, where nothing was deleted, and that ends the loop.
        for (int calls = 0, left = -1; left < 0; ++calls) {
            const QTemporaryDir folder;
            const QString file = folder.filePath(u"n.md"_s), trashed = folder.filePath(u".trash/n.md"_s), text = u"# n\n本文\n"_s;
            writeScratchFile(trashed, text.toUtf8());
            writeScratchFile(file, (text + u"まだ"_s).toUtf8());
            const FileTime old{1'500'000'000'000'000'000};
            const RecentMoves::Note known{trashed, NoteSummary::make(file, text, old, old, folder.path()), FileTime::now(), 0};
            left = calls;
            // The date is taken when the hook is made. A file written since then has another one
            // and is spared, as a sync program would spare it.
            SystemCalls::before = [&, date = FileDates::modified(file)] {
                if (left-- == 0 && FileDates::modified(file) == date)
                    QFile::remove(file);
            };
            const auto now = ReturnedNote{file, known}.unite(MovedLinks(folder.path(), {}, {}));
            // The hook refers to variables of this round, so it has to be gone before they are.
            SystemCalls::before = nullptr;
            QVERIFY2(QFile::exists(file) || QFile::exists(trashed), qPrintable(QString::number(calls)));
            // In the last round nobody interfered, so the outcome is fixed: the note is back in
            // its old place with its old date, and the trash no longer has it.
            QVERIFY(left < 0 || (now == file && !QFile::exists(trashed) && FileDates::created(file) == old));
        }
    }
};

QTEST_GUILESS_MAIN(RecentMovesTest)
#include "RecentMovesTest.moc"
