/*
 * Checks when the workspace may take a file that turns up in a note's old place for that same
 * note, and when it has to leave both alone. Each test moves or archives notes through the
 * workspace, then changes the folder behind its back, as another program would. What must not
 * happen can't be polled for, so the tests wait a fixed time and then look at the files. One test
 * also shows the opposite case, where the returned text is united with the moved note.
 */
#include "base/FileDates.h"
#include "base/FileDescriptor.h"
#include "tests/core/workspace/OpenFolder.h"

#include <climits>

#include <sys/inotify.h>
#include <unistd.h>

/// Files that look as if a note had come back where it lay, and haven't.
class NotesApartTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    // The workspace goes before its folder does: the next openFolder() replaces m_folder first,
    // which deletes the old directory, and a live workspace would still be using it.
    void cleanup() { m_workspace.reset(); }

    /// The old way there still leads to it, so that it seems to have come back.
    void aNoteIsNeverUnitedWithItself_data()
    {
        QTest::addColumn<QString>("name");
        QTest::newRow("a drive that ignores case") << u"Work"_s;
        QTest::newRow("a link in the old place") << u"other"_s;
    }
    void aNoteIsNeverUnitedWithItself()
    {
        QFETCH(QString, name);
        const QString note = name + u"/x.md"_s;
        write(u"work/x.md"_s, u"# x\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"work/x.md"_s), FileTime{1'500'000'000'000'000'000}));
        // The wait ends once the library has read the old date: 1.5e18 was just set, which lies
        // below the limit of 1.6e18.
        QTRY_VERIFY(m_workspace->library().note(path(u"work/x.md"_s)) && (*m_workspace->library().note(path(u"work/x.md"_s)))->created < FileTime{1'600'000'000'000'000'000});
        SystemCalls::isStick = name == u"Work"_s;
        const auto end = qScopeGuard([] { SystemCalls::isStick = false; });
        m_workspace->files().rename(path(u"work"_s), name);
        m_workspace->files().finish();
        notes().links().finish();
        // On the drive that ignores case, work/x.md already leads to Work/x.md. Otherwise a link
        // named work, pointing to other, makes the old path lead to the very same file.
        QVERIFY(SystemCalls::isStick || QFile::link(name, path(u"work"_s)));
        write(note, u"# x\n本文と続き\n"_s);
        for (int look = 0; look < 3; ++look) {
            m_workspace->becameActive();
            QTest::qWait(300);
        }
        QCOMPARE(read(note), u"# x\n本文と続き\n"_s);
    }

    void notesThatStayTwoAreReadAgainWhenOneHasChanged()
    {
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), FileTime{1'500'000'000'000'000'000}));
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)));
        write(u"n.md"_s, u"# ほか\n本文に続き\n"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        QTest::qWait(1500);

        // The watch reports every opening of n.md from here on. IN_NONBLOCK lets the later read()
        // fail at once if nothing was reported, where it would otherwise block. That failure is
        // what the test wants: a change to b.md gives no reason to read n.md again.
        const FileDescriptor events(::inotify_init1(IN_NONBLOCK | IN_CLOEXEC));
        QVERIFY(::inotify_add_watch(*events, QFile::encodeName(path(u"n.md"_s)).constData(), IN_OPEN) >= 0);
        write(u"b.md"_s, u"# b\nほか\n"_s);
        QTest::qWait(600);
        m_workspace->becameActive();
        QTest::qWait(600);
        char event[sizeof(inotify_event) + NAME_MAX + 1];
        QVERIFY2(::read(*events, event, sizeof event) < 0, "it was read");

        open(u"資料/n.md"_s);
        m_editor->composition = u"ほ"_s; // whoever composes a word isn't disturbed
        write(u"n.md"_s, u"# n\n本文に続き\n"_s);
        QTest::qWait(1000);
        QVERIFY(QFile::exists(path(u"n.md"_s)));
        m_editor->composition.clear();
        // Clearing the composition only changes a field, so a change to another file follows it,
        // after which n.md has to be gone and its text be in 資料/n.md.
        write(u"b.md"_s, u"# b\n"_s);
        QTRY_VERIFY(!QFile::exists(path(u"n.md"_s)));
        QCOMPARE(read(u"資料/n.md"_s), u"# n\n本文に続き\n"_s);
    }

    /// Only what comes from elsewhere has come back.
    void anotherNoteInThePlaceOfOneThatMovedStays()
    {
        const QString text = u"# n\n計画の本文\n"_s;
        const QString others = text + u"と続き\nほかで"_s;
        for (const QString &name : {u"n.md"_s, u"資料/n.md"_s, u"資料/内/n.md"_s, u"資料/外/n.md"_s}) {
            // The narrower prefix is tested first, because 資料/外 starts with 資料 too. Each longer
            // text begins with the whole of the shorter one and the dates are equal, so the files
            // look like later versions of one note.
            write(name, name.startsWith(u"資料/外") ? others : name.startsWith(u"資料") ? text + u"と続き\n"_s : text);
            const FileTime old{1'500'000'000'000'000'000};
            QVERIFY(FileDates::setModified(path(name), old));
            QTRY_VERIFY(m_workspace->library().note(path(name)) && (*m_workspace->library().note(path(name)))->created == old);
        }
        m_workspace->files().archive({path(u"n.md"_s)});
        QTRY_COMPARE(read(u"_Archive/n.md"_s), text);
        // path({}) ends in a slash, which chopped(1) removes to give the folder itself. The note
        // now lies where the archived one did and continues its text, yet both must stay.
        m_workspace->files().move({path(u"資料/n.md"_s)}, path({}).chopped(1));
        QTRY_VERIFY(QFile::exists(path(u"n.md"_s)));
        QTest::qWait(2000);
        QCOMPARE(read(u"n.md"_s), text + u"と続き\n"_s);
        QCOMPARE(read(u"_Archive/n.md"_s), text);

        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(m_workspace->library().note(path(u"資料/n.md"_s)) && !m_workspace->library().note(path(u"n.md"_s)));
        QVERIFY(QFile::rename(path(u"資料/外/n.md"_s), path(u"n.md"_s))); // by another program
        QTRY_VERIFY(m_workspace->library().note(path(u"n.md"_s)));
        QTest::qWait(1000);
        QCOMPARE(read(u"n.md"_s), others);

        m_workspace->files().archive({path(u"資料/内/n.md"_s)});
        QTRY_VERIFY(!m_workspace->library().note(path(u"資料/内/n.md"_s)) && !QFile::exists(path(u"資料/内/n.md"_s))); // until then, a new one gets another name
        notes().create(path(u"資料/内/n.md"_s), text + u"と続き\nまた"_s); // by hand, from the old one
        m_editor->typeAtEnd(u"書く"_s);
        notes().saveAll();
        QTRY_VERIFY(read(u"資料/内/n.md"_s).endsWith(u"また書く"_s));
        QTest::qWait(2000);
        QVERIFY(QFile::exists(path(u"資料/内/n.md"_s)));
    }
};

QTEST_GUILESS_MAIN(NotesApartTest)
#include "NotesApartTest.moc"
