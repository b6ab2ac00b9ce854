/*
 * Puts a note and a neighbour named like a sync conflict into an open workspace, then checks which
 * text remains on disk and in the editor. The tests differ in what can be known about the pair:
 * little more than the two texts, the words saved in this session, or the text a new note began
 * with. The workspace acts in its own time, so results are polled, and rows in which both files
 * stay wait before the last look, since an untouched pair would pass at once. Files, workspace and
 * editor come from the base class.
 */
#include "core/workspace/SecondVersion.h"
#include "tests/core/workspace/OpenFolder.h"

/// Versions of a note that sync programs put beside it after a conflict.
class SecondVersionTest : public OpenFolder {
    Q_OBJECT

private slots:
    void init() { openFolder(); }
    void cleanup() { m_workspace.reset(); }

    /// Sync programs put one beside the other.
    void twoVersionsBecomeOneUnlessSomebodyHasToChoose_data()
    {
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("now"); // nothing when both stay
        const QString note = u"# b\n出席 ○\n[[新]] に続き"_s;
        QTest::newRow("older") << u"# b\n出席\n[[新]]"_s << note;
        QTest::newRow("another link") << u"# b\n出席 ○\n[[c]] に続き"_s << QString();
        // The test renames a.md to 新 beforehand, so [[a]] here and [[新]] in the note are one link
        // and the version has nothing of its own.
        QTest::newRow("before a move") << u"# b\n出席 ○\n[[a]]"_s << note;
        QTest::newRow("another answer") << u"# b\n出席 ×\n[[新]]"_s << QString();
        QTest::newRow("a picture more") << u"# b\n![](x.png)\n出席 ○\n[[新]]"_s << u"# b\n![](x.png)\n出席 ○\n[[新]] に続き"_s;
        QTest::newRow("more at the end of both") << u"# b\n出席 ○\n海へ行く"_s << u"# b\n出席 ○\n[[新]] に続き\n海へ行く"_s;
        // に and き both occur in the note's last line, but with 続 between them. The line にき must
        // still count as new and be kept.
        QTest::newRow("letters that stand there apart") << u"# b\n出席 ○\n[[新]] に続き\nにき"_s << u"# b\n出席 ○\n[[新]] に続き\nにき"_s;
        QTest::newRow("another title") << u"# ほか\n出席 ○\n"_s << QString();
        // The text is that of the row "older"; the date in the file name alone, nine days back,
        // makes both stay.
        QTest::newRow("long ago") << u"# b\n出席\n[[新]]"_s << QString();
    }
    void twoVersionsBecomeOneUnlessSomebodyHasToChoose()
    {
        QFETCH(QString, version);
        QFETCH(QString, now);
        const QString date = QDate::currentDate().addDays(QTest::currentDataTag() == "long ago"_L1 ? -9 : 0).toString(u"yyyyMMdd"_s);
        const QString second = u"b.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(date), note = u"# b\n出席 ○\n[[新]] に続き"_s;
        m_workspace->files().rename(path(u"a.md"_s), u"新"_s);
        QTRY_VERIFY(m_workspace->library().note(path(u"新.md"_s)));
        open(u"b.md"_s);
        write(second, version);
        write(u"b.md"_s, note);
        QTRY_VERIFY(m_workspace->library().note(path(second)) || !QFile::exists(path(second)));
        m_workspace->becameActive(); // it may have come while nobody looked
        if (now.isEmpty())
            QTest::qWait(600);
        QTRY_COMPARE(read(second), now.isEmpty() ? version : u"(none)"_s);
        QCOMPARE(read(u"b.md"_s), now.isEmpty() ? note : now);
        QTRY_COMPARE(m_editor->displayedText(), now.isEmpty() ? note : now);
    }

    /// It is known what that was made from, whichever version the sync program has put aside.
    void whatWasWrittenHereJoinsAnothersVersion_data()
    {
        QTest::addColumn<QString>("here");
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("note");
        QTest::addColumn<QString>("now");
        QTest::addColumn<bool>("staysTwo"); // until the other computer has done its part, or somebody chooses
        const auto add = [](const char *name, const QString &here, const QString &version, const QString &note, const QString &now, bool staysTwo = false) {
            QTest::newRow(name) << here << version << note << now << staysTwo;
        };
        // These grow from the text the test writes first, with the lines 犬と猫 and 計画: one adds が,
        // one drops the animals and adds を, one adds the line 朝.
        const QString on = u"# b\n犬と猫が\n計画\n"_s, less = u"# b\n計画を\n"_s, there = u"# b\n犬と猫\n計画\n朝"_s;
        add("both write on", on, on, there, u"# b\n犬と猫が\n計画\n朝"_s);
        add("another title", u"# 今週\n犬と猫\n計画\n"_s, there, u"# 今週\n犬と猫\n計画\n"_s, u"# 今週\n犬と猫\n計画\n朝"_s);
        add("deleted here", less, less, there, u"# b\n計画を\n朝"_s);
        // The note is already the join, while the version still has the line 犬と猫. That line was
        // deleted here and must not return from it.
        add("deleted here, and joined there", less, there, u"# b\n計画を\n朝"_s, u"# b\n計画を\n朝"_s);
        add("moved since", less, there, less, u"# b\n計画を\n朝"_s);
        // The note takes が and loses 計画, yet the version stays, as it is the last file in which 計画
        // stands.
        add("deleted there", on, on, u"# b\n犬と猫\n朝"_s, u"# b\n犬と猫が\n朝"_s, true);
        add("another word each", u"# b\n犬と鳥\n計画\n"_s, u"# b\n犬と鳥\n計画\n"_s, u"# b\n犬と魚\n計画\n"_s, u"# b\n犬と魚\n計画\n"_s, true);
    }
    void whatWasWrittenHereJoinsAnothersVersion()
    {
        QFETCH(QString, here);
        QFETCH(QString, version);
        QFETCH(QString, note);
        QFETCH(QString, now);
        QFETCH(bool, staysTwo);
        // The setting is shared by the whole program, so the guard below puts it back even when a
        // failed check leaves the function early.
        const auto patience = std::exchange(LateVersions::patience, std::chrono::hours(1)); // nobody guesses
        const auto end = qScopeGuard([patience] { LateVersions::patience = patience; });
        write(u"b.md"_s, u"# b\n犬と猫\n計画\n"_s);
        open(u"b.md"_s);
        // The row "another title" changes the heading, and the steps below look for the file under
        // the name b.md.
        notes().active()->setFollowsTitle(false);
        // Saves two states, the first without the final line break, so that the text both sides
        // grew from lies two saves back and not one.
        for (const QString &text : {here.chopped(1), here}) {
            notes().active()->resume(text);
            notes().active()->saveNow();
            QTRY_COMPARE(read(u"b.md"_s), text);
        }
        const QString folder = QTest::currentDataTag() == "moved since"_L1 ? u"資料/"_s : QString(), place = folder + u"b.md"_s;
        if (!folder.isEmpty())
            m_workspace->files().move({path(u"b.md"_s)}, path(folder).chopped(1));
        QTRY_COMPARE(active(), place);
        const QString second = folder + u"b.sync-conflict-%1-120000-ABCDEFG.md"_s.arg(QDate::currentDate().toString(u"yyyyMMdd"_s));
        write(second, version);
        write(place, note);
        QTRY_VERIFY(m_workspace->library().note(path(second)) || !QFile::exists(path(second)));
        m_workspace->becameActive();
        QTRY_COMPARE(read(place), now);
        QTRY_COMPARE(m_editor->displayedText(), now);
        if (staysTwo)
            QTest::qWait(600);
        QTRY_COMPARE(read(second), staysTwo ? version : u"(none)"_s);
    }

    /// Since the program began anew, nobody knows here that the other computer has never seen those words; there, they are known to be new.
    void wordsFromBeforeARestartComeBackFromThere()
    {
        const auto patience = std::exchange(LateVersions::patience, std::chrono::hours(1)); // nobody guesses
        const auto end = qScopeGuard([patience] { LateVersions::patience = patience; });
        // The first arg() fills %1 with the date and leaves %2, which is filled with a time
        // further down; so one pattern names two versions, 120000 and 120001.
        const QString second = u"b.sync-conflict-%1-%2-ABCDEFG.md"_s.arg(QDate::currentDate().toString(u"yyyyMMdd"_s)), mine = u"# b\n卵\n牛乳を二本\n米\n"_s;
        write(u"b.md"_s, u"# b\n卵\n牛乳を二本\n"_s);
        open(u"b.md"_s)->resume(mine);
        notes().active()->saveNow();
        QTRY_COMPARE(read(u"b.md"_s), mine);
        write(second.arg(120000), mine);
        // Compared with the text before 米 was added, this one lacks 牛乳を二本, which looks like a
        // deletion: the join keeps 米 and drops the milk until the second version brings it back.
        write(u"b.md"_s, u"# b\n海へ行く\n卵\n"_s);
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n海へ行く\n卵\n米\n"_s);
        write(second.arg(120001), u"# b\n海へ行く\n卵\n牛乳を二本\n米\n"_s); // joined there at the same time
        QTRY_COMPARE(read(u"b.md"_s), u"# b\n海へ行く\n卵\n牛乳を二本\n米\n"_s);
    }

    /// Both got the same name, and what both say is no more than what each new note says.
    void newNotesOfTwoComputersStayTwo_data()
    {
        QTest::addColumn<QString>("begun");
        QTest::addColumn<QString>("theirs");
        QTest::addColumn<QString>("joined"); // nothing when they stay two
        QTest::newRow("blank") << u"# \n"_s << u"# \n会議は三時から"_s << QString();
        QTest::newRow("from a template") << u"# \n出席者の名前\n\n"_s << u"# \n出席者の名前\n\n田中"_s << QString();
        QTest::newRow("nothing written there") << u"# \n"_s << u"# \n"_s << u"# \n牛乳を買う\n卵"_s;
        QTest::newRow("one, written on there") << u"# \n"_s << u"# \n米\n牛乳を買う"_s << u"# \n米\n牛乳を買う\n卵"_s;
    }
    void newNotesOfTwoComputersStayTwo()
    {
        QFETCH(QString, begun);
        QFETCH(QString, theirs);
        QFETCH(QString, joined);
        const QString date = QDate::currentDate().toString(u"yyyyMMdd"_s);
        // First 卵 is saved too and the pair lies on disk; then 卵 is still unsaved when the other
        // text replaces the file. Two names keep the rounds apart in one folder.
        for (const bool isSaved : {true, false}) {
            const QString name = isSaved ? u"無題のメモ 2"_s : u"無題のメモ 3"_s, file = name + u".md"_s, second = name + u".sync-conflict-%1-120000-ABCDEFG.md"_s.arg(date);
            notes().createEmpty(path(file), begun);
            DocumentSession *const mine = notes().active();
            QTRY_VERIFY(!mine->isNew());
            m_editor->typeAtEnd(u"牛乳を買う"_s);
            mine->saveNow();
            mine->finishWork();
            m_editor->typeAtEnd(u"\n卵"_s);
            const QString ours = mine->text();
            QVERIFY(!joined.isEmpty() || !SecondVersion::guessed(path(file), theirs, ours)); // nor does a computer join them that has seen neither before
            if (isSaved) {
                mine->saveNow();
                mine->finishWork();
                write(second, ours);
            }
            write(file, theirs);
            mine->saveNow();
            if (joined.isEmpty())
                QTest::qWait(1000);
            // When nothing joins, the saved round shows their text and leaves ours in the second
            // file; the unsaved round keeps ours in the editor and reports a conflict.
            QTRY_COMPARE(mine->text(), !joined.isEmpty() ? joined : isSaved ? theirs : ours);
            QTRY_COMPARE(read(second), isSaved && joined.isEmpty() ? ours : u"(none)"_s);
            QCOMPARE(mine->conflict().has_value(), joined.isEmpty() && !isSaved);
        }
    }
};

QTEST_GUILESS_MAIN(SecondVersionTest)
#include "SecondVersionTest.moc"
