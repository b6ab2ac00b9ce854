/*
 * Moves, renames and rewrites notes, by the workspace itself or behind its back, and checks which
 * single note ends up pinned. Pins are looked at in two places, the running workspace and the set
 * of names relative to the root that PinStore keeps on disk. Writing that set directly plays the
 * part of another computer. Since a pin may be moved on with some delay, the checks wait before
 * they compare.
 */
#include "base/FileDates.h"
#include "core/notes/PinStore.h"
#include "tests/core/workspace/OpenFolder.h"

/// Pins go with their notes, and stay with them, whatever lay there before.
class PinsTest : public OpenFolder {
    Q_OBJECT

    bool isListed(const QString &name) const { return m_workspace->library().note(path(name)); }
    /// Also when nothing more is about to happen to it.
    void onlyPinIs(const QString &name) const
    {
        QTRY_VERIFY(isListed(name) && m_workspace->isPinned(path(name)));
        QTest::qWait(600);
        QTRY_COMPARE(PinStore::load(m_workspace->root()), QSet<QString>{name});
    }
    void retitle(const QString &name, const QString &title) const
    {
        open(name);
        m_editor->setText(u"# %1\n本文"_s.arg(title));
        // The caret leaves the title line, as it does when somebody has finished the title; the
        // callers then expect the file to be renamed after it.
        m_editor->moveCaret(m_editor->displayedText().size());
    }

private slots:
    void init()
    {
        openFolder();
        write(u"n.md"_s, u"# n\n本文\n"_s);
        QVERIFY(FileDates::setModified(path(u"n.md"_s), FileTime{1'500'000'000'000'000'000})); // else no other computer can know it
        QTRY_VERIFY(isListed(u"n.md"_s));
    }
    void cleanup() { m_workspace.reset(); }

    void aPinGoesThereAndBackWithItsNote()
    {
        m_workspace->setPinned({path(u"n.md"_s)}, true);
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        onlyPinIs(u"資料/n.md"_s);
        m_workspace->undoManager().undo();
        onlyPinIs(u"n.md"_s);
        retitle(u"n.md"_s, u"予算"_s);
        onlyPinIs(u"予算.md"_s);
        retitle(u"予算.md"_s, u"n"_s);
        onlyPinIs(u"n.md"_s);
    }

    void aPinStaysWithANoteThatHasTheNameOfOneThatMoved()
    {
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(isListed(u"資料/n.md"_s));
        // The pin names a file that is not there yet, while an earlier n.md has moved to 資料. Once
        // a new n.md with other text arrives, the pin must stay with it and not follow that move.
        PinStore::save({u"n.md"_s}, m_workspace->root()); // another computer has made a new one, whose pin comes first
        QTRY_VERIFY(m_workspace->isPinned(path(u"n.md"_s)));
        write(u"n.md"_s, u"# n\n今週すること\n"_s);
        onlyPinIs(u"n.md"_s);
    }

    /// Both happened on another computer while this one was away.
    void aPinFollowsItsNoteThatWasRenamedInARenamedFolder()
    {
        const QString text = u"# %1\n壁は白く塗り、床はそのまま使う。\n"_s;
        const FileTime old{1'500'000'000'000'000'000};
        write(u"家/壁.md"_s, text.arg(u"壁"_s));
        write(u"家/庭.md"_s, u"# 庭\n"_s);
        QVERIFY(FileDates::setModified(path(u"家/壁.md"_s), old));
        QTRY_VERIFY(isListed(u"家/壁.md"_s) && isListed(u"家/庭.md"_s));
        m_workspace->setPinned({path(u"家/壁.md"_s)}, true);
        // The pin must be stored under the old name before the folder changes, or there would be
        // nothing to carry over.
        onlyPinIs(u"家/壁.md"_s);
        QVERIFY(QDir().rename(path(u"家"_s), path(u"住まい"_s)));
        // Folder, file name and title are all new now: 家/壁.md has become 住まい/部屋.md. Only the line
        // below the title is the same, while 庭.md merely went along with its folder.
        QVERIFY(QFile::remove(path(u"住まい/壁.md"_s)));
        write(u"住まい/部屋.md"_s, text.arg(u"部屋"_s));
        onlyPinIs(u"住まい/部屋.md"_s);
        // The file was written just now, so the old date shows that it was recognised as the same
        // note and not only given the pin.
        QCOMPARE((*m_workspace->library().note(path(u"住まい/部屋.md"_s)))->created, old);
    }

    void aPinFollowsItsNoteThatMovedBeforeAnotherComputerHeardOfIt_data()
    {
        QTest::addColumn<bool>("isClosed");
        QTest::newRow("at once") << false;
        QTest::newRow("while the program was closed") << true;
    }
    void aPinFollowsItsNoteThatMovedBeforeAnotherComputerHeardOfIt()
    {
        QFETCH(bool, isClosed);
        m_workspace->files().move({path(u"n.md"_s)}, path(u"資料"_s));
        QTRY_VERIFY(isListed(u"資料/n.md"_s));
        const QString root = m_workspace->root();
        // From here to openFolder no workspace runs, so the move of n.md has to be known from what
        // was kept on disk. The root was copied before because it is asked of the workspace.
        if (isClosed)
            m_workspace.reset();
        PinStore::save({u"n.md"_s, u"b.md"_s}, root);
        if (isClosed) {
            m_workspace = std::make_unique<Workspace>(m_nobody);
            QVERIFY(m_workspace->openFolder(root));
        }
        // n.md is replaced by its new place, without a new file there to claim the pin, and the
        // pin of b.md, which never moved, is left alone.
        QTRY_COMPARE(PinStore::load(root), (QSet<QString>{u"資料/n.md"_s, u"b.md"_s}));
        QVERIFY(m_workspace->isPinned(path(u"資料/n.md"_s)));
    }
};

QTEST_GUILESS_MAIN(PinsTest)
#include "PinsTest.moc"
