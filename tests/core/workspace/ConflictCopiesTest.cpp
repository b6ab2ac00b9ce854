/*
 * Puts second versions of b.md into an open folder and waits until their lines stand in b.md once
 * and the copies are gone. init() opens the folder and puts joining off by an hour, so a test
 * first arranges files and open notes and then calls joinNow(). The last test brings back words
 * from a rescue copy instead, which join by the same idea or end up in a copy of their own.
 * Results arrive in the background, hence the many QTRY_ macros.
 */
#include "base/AppFolders.h"
#include "base/FileDates.h"
#include "base/RescueCopy.h"
#include "core/workspace/RescuedTexts.h"
#include "tests/core/workspace/OpenFolder.h"

/// Second versions beside a note that somebody has open.
class ConflictCopiesTest : public OpenFolder {
    Q_OBJECT

    const QString m_copy = u"b.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(QDate::currentDate().toString(u"yyyyMMdd"_s));

    // Turns the library's pointer into yes or no: null means that the library hasn't taken the
    // file in, whatever is on the disk by then.
    bool isListed(const QString &name) const { return m_workspace->library().note(path(name)); }
    /// As if that time had passed.
    void joinNow() const
    {
        // Both values are static, so they stay short for the rest of the test, and further copies
        // join without another call.
        LateVersions::arrival = std::chrono::milliseconds(0);
        LateVersions::patience = std::chrono::milliseconds(100);
        m_workspace->becameActive();
    }

private slots:
    void init()
    {
        openFolder();
        // An hour is longer than a test lasts. It has to be set for each test anew, since
        // joinNow() changes the same static values.
        LateVersions::arrival = LateVersions::patience = std::chrono::hours(1);
    }
    void cleanup() { m_workspace.reset(); }

    /// Another computer has joined it with its note, while somebody has it open here.
    void whoeverIsInACopyThatGoesIsInItsNoteThen_data()
    {
        QTest::addColumn<bool>("isNoteOpen");
        QTest::addColumn<QString>("before"); // what is typed
        QTest::addColumn<QString>("after");
        QTest::newRow("reading") << false << u""_s << u""_s;
        QTest::newRow("writing") << false << u"と"_s << u"昼食"_s;
        QTest::newRow("reading, with the note behind it") << true << u""_s << u""_s;
        QTest::newRow("writing, with the note behind it") << true << u"と"_s << u"昼食"_s;
    }
    void whoeverIsInACopyThatGoesIsInItsNoteThen()
    {
        QFETCH(bool, isNoteOpen);
        QFETCH(QString, before);
        QFETCH(QString, after);
        if (isNoteOpen)
            open(u"b.md"_s);
        write(m_copy, u"# b\n本文\n海へ行く支度"_s);
        QTRY_VERIFY(isListed(m_copy));
        open(m_copy);
        if (!before.isEmpty())
            m_editor->typeAtEnd(before);
        QVERIFY(QFile::remove(path(m_copy))); // sync programs don't keep to any order
        // For this while the open copy has no file and b.md has no new text yet; what was typed
        // exists in the editor alone.
        QTest::qWait(300);
        write(u"b.md"_s, u"# b\n山\n本文\n海へ行く支度\n"_s);
        // 山 and the last line break come from the note, the typed word from the copy: with "と" the
        // last line becomes 海へ行く支度と, and 昼食 typed later follows after the line break.
        const QString joined = u"# b\n山\n本文\n海へ行く支度"_s + before + u'\n';
        QTRY_COMPARE(active(), u"b.md"_s);
        QTRY_COMPARE(notes().active()->text(), joined);
        if (!after.isEmpty())
            m_editor->typeAtEnd(after);
        notes().saveAll();
        QTRY_COMPARE(read(u"b.md"_s), joined + after);
        // One session is left even in the rows where b.md was open behind the copy: the two have
        // become one.
        QCOMPARE(notes().all().size(), 1);
        QCOMPARE(m_workspace->list().selectedNote(), path(u"b.md"_s));
        QTRY_VERIFY(!isListed(m_copy));
        QVERIFY(notes().saveOrPreserveAll().isEmpty());
        QCOMPARE(QDir(path({})).entryList({u"b*"_s}), QStringList(u"b.md"_s));
    }

    /// Another computer wrote in it meanwhile.
    void aCopyOfANoteThatWasThrownAwayIsThatNote()
    {
        write(u"b.md"_s, u"# b\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"b.md"_s), FileTime{1'500'000'000'000'000'000}));
        // 60'000'000'000 nanoseconds are a minute. Waiting for an old creation date makes sure
        // that the library knows the note as it was before it goes to the trash.
        QTRY_VERIFY(m_workspace->library().note(path(u"b.md"_s)) && (*m_workspace->library().note(path(u"b.md"_s)))->created.nanoseconds < FileTime::now().nanoseconds - 60'000'000'000);
        m_workspace->files().trashNotes({path(u"b.md"_s)});
        QTRY_VERIFY(QFile::exists(path(u".trash/b.md"_s)));
        write(m_copy, u"# b\n本文"_s);
        QTRY_VERIFY(isListed(m_copy));
        open(m_copy);
        joinNow();
        QTRY_COMPARE(active(), u"b.md"_s);
        // Gives a late step time to spoil the result, which would show in the two comparisons
        // below.
        QTest::qWait(500);
        QCOMPARE(read(u"b.md"_s), u"# b\n本文"_s);
        QCOMPARE(read(m_copy), u"(none)"_s);
    }

    void aCopyJoinsItsNoteAlsoWhenSomebodyLooksAtBoth_data()
    {
        QTest::addColumn<QString>("last");
        QTest::newRow("at the note last") << u"b.md"_s;
        QTest::newRow("at the copy last") << m_copy;
    }
    void aCopyJoinsItsNoteAlsoWhenSomebodyLooksAtBoth()
    {
        QFETCH(QString, last);
        write(m_copy, u"# b\n本文\n海へ"_s);
        QTRY_VERIFY(isListed(m_copy));
        // The third opening decides which of the two is active when they join: b.md comes to the
        // front again in the first row, and the copy simply stays there in the second.
        for (const QString &name : {u"b.md"_s, m_copy, last})
            open(name);
        joinNow();
        QTRY_COMPARE(read(m_copy), u"(none)"_s);
        QTRY_COMPARE(notes().all().size(), 1);
        QCOMPARE(active(), u"b.md"_s);
        QTRY_COMPARE(notes().active()->text(), u"# b\n本文\n海へ\n"_s);
        QCOMPARE(m_workspace->list().selectedNote(), path(u"b.md"_s));
    }

    /// Whoever else writes on from his own version hasn't seen yet what was joined here: that comes beside the note next.
    void whatWasJoinedHereJoinsAgain_data()
    {
        QTest::addColumn<QString>("typed"); // and not saved yet
        QTest::newRow("nobody writes") << u""_s;
        QTest::newRow("somebody writes on") << u"\n米を二キロ"_s;
    }
    void whatWasJoinedHereJoinsAgain()
    {
        QFETCH(QString, typed);
        DocumentSession *const b = open(u"b.md"_s);
        m_editor->typeAtEnd(u"海へ行く"_s);
        notes().saveAll();
        const QString here = u"# b\n本文\n海へ行く"_s, joined = u"# b\n牛乳と海苔\n本文\n海へ行く"_s;
        QTRY_COMPARE(read(u"b.md"_s), here);
        write(m_copy, here);
        // The other computer's version takes the place of the note and lacks 海へ行く, which by now is
        // only in the copy and in the editor.
        write(u"b.md"_s, u"# b\n牛乳と海苔\n本文\n"_s);
        QTRY_VERIFY(isListed(m_copy));
        joinNow();
        QTRY_COMPARE(b->text(), joined);
        QTRY_VERIFY(!QFile::exists(path(m_copy)));
        // The second round begins only when the session has nothing in hand, so that its own
        // saving doesn't mix with the versions written below.
        QTRY_VERIFY(!b->isAtWork());

        if (!typed.isEmpty())
            m_editor->typeAtEnd(typed);
        write(m_copy, joined);
        // This version adds と卵 to the line that was joined before and again lacks 海へ行く. The result
        // must have the longer line once, not 牛乳と海苔 beside 牛乳と海苔と卵, and keep 海へ行く along with what
        // was typed.
        write(u"b.md"_s, u"# b\n牛乳と海苔と卵\n本文\n"_s);
        b->saveNow();
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n牛乳と海苔と卵\n本文\n海へ行く"_s + typed);
        QTRY_VERIFY(!QFile::exists(path(m_copy)));
        QVERIFY(!b->conflict());
    }

    void nobodyHasToChooseAnyMoreWhenTheNextVersionJoins()
    {
        write(u"b.md"_s, u"# b\n会議は10時に駅前で\n"_s);
        DocumentSession *const b = open(u"b.md"_s);
        m_editor->setText(u"# b\n会議は11時に駅前で\n"_s);
        write(u"b.md"_s, u"# b\n会議は12時に駅前で\n"_s);
        // Both sides changed the same words, 10時 into 11時 here and into 12時 there, so saving ends
        // in a conflict.
        b->saveNow();
        QTRY_COMPARE(b->conflict(), DocumentSession::Conflict::ChangedElsewhere);
        // Now their text has 10時 again, as when the note was opened, and differs from that only by
        // the line 牛乳. Nothing contradicts 11時 any more, and both changes fit into one text.
        write(u"b.md"_s, u"# b\n会議は10時に駅前で\n牛乳\n"_s);
        QTRY_VERIFY(!b->conflict());
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n会議は11時に駅前で\n牛乳\n"_s);
        QCOMPARE(b->text(), read(u"b.md"_s));
    }

    /// Sync programs leave out the attribute that tells it.
    void aNoteAndItsVersionsAreAsOldAsTheOldest()
    {
        const FileTime oldest{1'400'000'000'000'000'000}, old{1'500'000'000'000'000'000};
        const auto created = [this](const QString &name) {
            const NoteSummary *const note = m_workspace->library().note(path(name));
            return note ? (*note)->created : FileTime();
        };
        // Gives the file its date under another name first, so that it appears under its real name
        // with the right date. std::rename() replaces a file that is there already, which
        // QFile::rename() refuses to do.
        const auto bring = [this](const QString &name, const QString &text, FileTime date) {
            write(u".new"_s, text);
            QVERIFY(FileDates::setModified(path(u".new"_s), date));
            QCOMPARE(std::rename(QFile::encodeName(path(u".new"_s)).constData(), QFile::encodeName(path(name)).constData()), 0);
        };
        bring(u"b.md"_s, u"# b\n本文\n"_s, old);
        QTRY_COMPARE(created(u"b.md"_s), old);
        // These are written just now, yet must show the date of b.md: a version takes over the age
        // of the note it belongs to.
        for (const QString &copy : {m_copy, u"b（この Mac の変更）.md"_s, u"b（この Mac の変更） 2.md"_s}) {
            bring(copy, u"# b\n本文\n海へ"_s, FileTime::now());
            QTRY_COMPARE(created(copy), old);
        }
        open(u"b.md"_s);
        m_editor->typeAtEnd(u"山"_s);
        notes().saveAll();
        QTRY_COMPARE(FileDates::created(path(u"b.md"_s)), old); // the file says so now
        // Now the copy is the older one. Joining has to carry its date over to the note, in the
        // library as well as in the file.
        bring(m_copy, u"# b\n本文\n"_s, oldest);
        QTRY_COMPARE(m_workspace->library().note(path(m_copy))->facts().modified, oldest);
        joinNow();
        QTRY_VERIFY(!QFile::exists(path(m_copy)));
        QTRY_COMPARE(created(u"b.md"_s), oldest);
        QCOMPARE(FileDates::created(path(u"b.md"_s)), oldest);
    }

    /// The program was killed, and another computer has written in the note since.
    void wordsThatWereNeverSavedJoinTheirNote_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("theirs");
        QTest::addColumn<QString>("now"); // nothing when somebody has to choose
        QTest::newRow("in other places") << u"# b\n本文\n海へ行く"_s << u"# b\n牛乳\n本文\n"_s << u"# b\n牛乳\n本文\n海へ行く\n"_s;
        QTest::newRow("in the same words") << u"# b\n会議は10時に駅前で\n"_s << u"# b\n会議は11時に駅前で\n"_s << QString();
    }
    void wordsThatWereNeverSavedJoinTheirNote()
    {
        QFETCH(QString, typed);
        QFETCH(QString, theirs);
        QFETCH(QString, now);
        for (const bool isOpen : {false, true}) {
            // Rescue copies of the round before would be brought back again and counted by
            // RescueCopy::left().
            QDir(AppFolders::state()).removeRecursively();
            write(u"b.md"_s, theirs);
            // The list holds the text from which the words were written. In the first row 海へ行く and
            // 牛乳 are additions at different places of it; in the second both sides have another
            // line in place of 本文.
            QCOMPARE(RescueCopy().keep(path(u"b.md"_s), typed.toUtf8(), {u"# b\n本文\n"_s}), 0);
            if (isOpen)
                open(u"b.md"_s);
            auto texts = std::make_unique<RescuedTexts>(m_nobody);
            texts->bringBack(*m_workspace);
            const QString copy = u"b（この Mac の変更）.md"_s;
            // Where somebody has to choose, the typed text gets a file of its own; otherwise b.md
            // holds both.
            QTRY_COMPARE(read(now.isEmpty() ? copy : u"b.md"_s), now.isEmpty() ? typed : now);
            texts.reset(); // waits for what it does
            QTRY_COMPARE(RescueCopy::left().size(), 0);
            QCOMPARE(QFile::exists(path(copy)), now.isEmpty());
            if (now.isEmpty())
                QCOMPARE(FileDates::created(path(copy)), FileDates::created(path(u"b.md"_s)));
            if (isOpen)
                QTRY_COMPARE(notes().active()->text(), now.isEmpty() ? theirs : now);
        }
    }
};

QTEST_GUILESS_MAIN(ConflictCopiesTest)
#include "ConflictCopiesTest.moc"
