/*
 * Tests the sidebar from its model up to the view on a real workspace in a temporary folder. Model
 * tests write trees as short strings, which branches() reads and describe() writes back. View
 * tests click, type and drop, and compare the visible rows as one string, with the selected row in
 * brackets. Some system calls are replaced by functions that can block or fail on command, which
 * lets a test look at the sidebar between a request and its effect on disk. A test that silences
 * the drive has to end the silence again, or the blocked threads never go on.
 */
#include "base/Settings.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "tests/base/ScratchFile.h"
#include "ui/navigation/RowNameField.h"
#include "ui/navigation/SidebarView.h"

#include <QAbstractItemModelTester>
#include <QDir>
#include <QMimeData>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QtTest>

#include <atomic>
#include <cerrno>
#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

// While this is set, the replaced calls that make, rename or list folders block. The flags are
// atomic because the test sets them on its own thread while other threads read them.
static std::atomic<bool> isDriveSilent = false;
// Makes renames fail once they are no longer blocked.
static std::atomic<bool> isDriveFull = false;
// Set when the window's own thread asks for the status of a file below the temporary folder during
// the silence; on a slow drive the window would hang there.
static std::atomic<bool> isWindowWaiting = false;

// Blocks the calling thread until a test ends the silence. The tests do that on the window's
// thread, so a call from there would wait for itself forever.
static void waitForDrive()
{
    while (isDriveSilent)
        QThread::msleep(1);
}

// These take the place of the system library's.
extern "C" int mkdir(const char *path, mode_t mode) noexcept
{
    waitForDrive();
    // Calling mkdir() here would end up in this function again. mkdirat() isn't replaced, which
    // also lets the tests make folders during the silence.
    return ::mkdirat(AT_FDCWD, path, mode);
}
extern "C" int renameat2(int fromFolder, const char *from, int toFolder, const char *to, unsigned flags) noexcept
{
    waitForDrive();
    // Looked at after the wait, so a rename that is already blocked still fails if the flag is set
    // before the silence ends.
    if (isDriveFull) {
        // EDQUOT says that the quota is used up. Callers see it as they would from the system: -1
        // as the result and the reason in errno.
        errno = EDQUOT;
        return -1;
    }
    // Goes straight to the kernel, since the library's function has the same name as this one.
    // syscall() itself sets errno and returns -1 on failure.
    return int(::syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
}
extern "C" int statx(int folder, const char *path, int flags, unsigned mask, struct statx *status) noexcept
{
    // This call doesn't wait, it only takes a note. Paths outside the temporary folder and calls
    // from other threads don't count.
    if (isDriveSilent && QThread::currentThread() == qApp->thread() && QByteArrayView(path).startsWith(QDir::tempPath().toUtf8()))
        isWindowWaiting = true;
    return int(::syscall(SYS_statx, folder, path, flags, mask, status));
}
extern "C" DIR *opendir(const char *path)
{
    waitForDrive();
    // Opening and wrapping the descriptor does the work of the replaced function. The stream then
    // owns the descriptor, and closedir() closes it.
    const int folder = ::open(path, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    return folder < 0 ? nullptr : ::fdopendir(folder);
}

namespace {

/// "a(b c) d" are the tags a, a/b, a/c and d. A digit behind a name is its count.
QList<SidebarBranch> branches(QStringView &text, const QString &above = {})
{
    // The view is a reference shared by all levels: a nested call uses up the text of its branch,
    // and the caller goes on behind it.
    QList<SidebarBranch> level;
    for (; !text.isEmpty(); text = text.mid(1)) {
        const QChar letter = text.front();
        // The bracket is left in the text, and the loop of the caller steps over it. In "a(b c) d"
        // the inner call stops at ")", and the outer one continues with " d".
        if (letter == u')')
            break;
        if (letter.isDigit()) {
            // A count belongs to the name just read, so a digit can't come first on its level, and
            // counts have one digit.
            level.last().row.count = letter.digitValue();
        } else if (letter == u'(') {
            text = text.mid(1);
            // Tags hold their whole path, so "b" inside "a(...)" becomes "a/b", while its title
            // stays "b".
            level.last().children = branches(text, level.last().row.place.value + u'/');
        } else if (letter.isLetter()) {
            level.append({{.place = SidebarItem::tag(above + letter), .title = QString(letter)}, {}});
        }
    }
    return level;
}

QList<SidebarBranch> branches(const QString &text)
{
    // The other overload needs a variable that it can move forward.
    QStringView rest = text;
    return branches(rest);
}

QString describe(const SidebarModel &model, const QModelIndex &parent = {})
{
    // The opposite of branches(): a count of 0 is left out and children go in brackets, so a model
    // filled from "a2(b1 c3) d" gives the same string again.
    QStringList rows;
    for (int i = 0; i < model.rowCount(parent); ++i) {
        const QModelIndex index = model.index(i, 0, parent);
        const int count = model.row(index).count;
        const QString below = describe(model, index);
        rows.append(model.row(index).title + (count ? QString::number(count) : QString()) + (below.isEmpty() ? QString() : u'(' + below + u')'));
    }
    return rows.join(u' ');
}

} // namespace

// Each test gets a new folder, workspace and view from init(), with A, A/B and C as folders and
// x/y as the only tag. The helpers find rows by title among those not hidden in closed branches.
class SidebarTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    NoQuestions m_nobody;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    std::unique_ptr<SidebarView> m_view;

    QString path(const QString &name) const { return m_folder->filePath(name); }
    void write(const QString &name, const QString &text) const { writeScratchFile(path(name), text.toUtf8()); }
    NoteList &list() const { return m_workspace->list(); }

    void openView()
    {
        // The new view is built before the assignment destroys the old one, so for a moment both
        // exist on the same workspace.
        m_view = std::make_unique<SidebarView>(*m_workspace);
        m_view->resize(216, 700);
        m_view->show();
        // Keys and focus need an active window.
        QVERIFY(QTest::qWaitForWindowActive(m_view.get()));
        m_view->setFocus();
    }

    /// The rows that can be seen, the selected one in brackets.
    QString shown() const
    {
        QStringList rows;
        // indexBelow() passes over the children of closed rows but not over rows that are scrolled
        // out of sight.
        for (QModelIndex index = m_view->model()->index(0, 0); index.isValid(); index = m_view->indexBelow(index)) {
            const QString title = index.data().toString();
            rows.append(m_view->selectionModel()->isSelected(index) ? u'[' + title + u']' : title);
        }
        return rows.join(u' ');
    }
    // Gives the first row with this title from the top, or an invalid index if there is none or it
    // lies in a closed branch.
    QModelIndex row(const QString &title) const
    {
        for (QModelIndex index = m_view->model()->index(0, 0); index.isValid(); index = m_view->indexBelow(index)) {
            if (index.data() == title)
                return index;
        }
        return {};
    }
    // Clicks at x = 100 meet the title. The tests use 16 for the place at the left of a row that
    // opens and closes it without selecting it.
    void click(const QString &title, int x = 100) const
    {
        const QRect rect = m_view->visualRect(row(title));
        // A missing row has an empty rectangle; the test then fails with its title instead of
        // clicking somewhere else.
        QVERIFY2(!rect.isEmpty(), qPrintable(title));
        QTest::mouseClick(m_view->viewport(), Qt::LeftButton, {}, {x, rect.center().y()});
    }
    void press(const QList<Qt::Key> &keys) const
    {
        for (const Qt::Key key : keys)
            QTest::keyClick(m_view.get(), key);
    }

private slots:
    void init()
    {
        // Settings outlive a single test. They have to go before the workspace and the view are
        // made, or these would begin with the folder and the open rows of the test before.
        for (const QString &key : {u"workspace.rootPath"_s, u"sidebar.allNotesExpanded"_s, u"sidebar.rootExpanded"_s, u"sidebar.tagsExpanded"_s,
                                   u"sidebar.openFolders"_s, u"sidebar.openTags"_s})
            Settings::shared().remove(key);
        m_folder = std::make_unique<QTemporaryDir>();
        write(u"A/B/1.md"_s, u"# 1\n#x/y\n"_s);
        write(u"A/2.md"_s, u"# 2\n"_s);
        write(u"C/3.md"_s, u"# 3\n"_s);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        QVERIFY(m_workspace->openFolder(m_folder->path()));
        openView();
        // The tag comes from the text of a note, so once x is there, the notes have been read as
        // well as the folders. B and y stay hidden in their closed parents.
        QTRY_COMPARE(shown(), u"[すべてのメモ] 未分類 ピン留め 未完了 添付ファイル テンプレート アーカイブ ゴミ箱 フォルダ A C タグ x"_s);
    }
    void cleanup()
    {
        // The view was made with a reference to the workspace, so it goes first.
        m_view.reset();
        m_workspace.reset();
    }

    void modelTellsOnlyWhatDiffers_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("after");
        QTest::addColumn<int>("steps");
        QTest::newRow("nothing") << u"a(b) c"_s << u"a(b) c"_s << 0;
        // a and c get other counts, b keeps its own: two changes, on different levels.
        QTest::newRow("counts") << u"a1(b1 c) d"_s << u"a2(b1 c3) d"_s << 2;
        // a, c and e go one by one, x and y come together, and z comes alone: 3 + 1 + 1 = 5.
        QTest::newRow("several come and go") << u"a b c d e"_s << u"b x y d z"_s << 5;
        QTest::newRow("below others") << u"a(b(c) d) e"_s << u"a(b(c f) d) e"_s << 1;
        // The new row arrives with everything below it, so a single insertion tells of b, c and d.
        QTest::newRow("a whole branch") << u"a e"_s << u"a b(c(d)) e"_s << 1;
        // c goes and comes back in front, while a keeps its place in the model and its child.
        QTest::newRow("another order") << u"a(x) b c"_s << u"c a(x) b"_s << 2;
        QTest::newRow("all go") << u"a(b) c"_s << QString() << 1;
    }
    void modelTellsOnlyWhatDiffers()
    {
        QFETCH(QString, before);
        QFETCH(QString, after);
        SidebarModel model;
        // The tester follows the signals and checks that the model agrees with them, from the
        // first filling on.
        QAbstractItemModelTester tester(&model);
        model.show(branches(before));
        // Counting begins after the first filling, so steps holds only the signals of the second
        // one. A signal counts once however many rows it covers.
        int steps = 0;
        const auto count = [&steps] { ++steps; };
        connect(&model, &QAbstractItemModel::rowsInserted, this, count);
        connect(&model, &QAbstractItemModel::rowsRemoved, this, count);
        connect(&model, &QAbstractItemModel::dataChanged, this, count);
        model.show(branches(after));
        QCOMPARE(describe(model), after);
        QTEST(steps, "steps");
    }

    void manyScatteredChangesAreOne()
    {
        const auto tags = [](int step) {
            QList<SidebarBranch> tags;
            // Steps of 2 give 500 even numbers, and steps of 1 add the 500 odd ones between them.
            // Told one by one, these would be 500 insertions, each with work for the view.
            for (int i = 0; i < 1000; i += step)
                tags.append({{.place = SidebarItem::tag(QString::number(i)), .title = QString::number(i)}, {}});
            return tags;
        };
        SidebarModel model;
        model.show(tags(2));
        QSignalSpy inserted(&model, &QAbstractItemModel::rowsInserted);
        model.show(tags(1));
        QCOMPARE(inserted.size(), 1);
        QCOMPARE(model.rowCount(), 1000);
        // Finding a place has to work after the big change too, with the row numbers that hold
        // now.
        QCOMPARE(model.indexOf(SidebarItem::tag(u"501"_s)).row(), 501);
    }

    void countsNotes()
    {
        const auto count = [this](const QString &title) { return row(title).data(Qt::AccessibleDescriptionRole).toString(); };
        // A has 2.md itself and 1.md in A/B: two notes with subfolders and one without.
        QTRY_COMPARE(count(u"A"_s), u"2 件のメモ"_s);
        list().setIncludesSubfolders(false);
        QTRY_COMPARE(count(u"A"_s), u"1 件のメモ"_s);
        list().setIncludesSubfolders(true);
        write(u"A/5.md"_s, u"# 5\n#x\n- [ ] \n"_s);
        QTRY_COMPARE(count(u"A"_s), u"3 件のメモ"_s);
        // The note with x/y counts for x as well, next to the new one with x itself.
        QCOMPARE(count(u"x"_s), u"2 件のメモ"_s);
        // A count of zero isn't told at all.
        QCOMPARE(count(u"ピン留め"_s), QString());
        m_workspace->togglePin(path(u"A/5.md"_s));
        QTRY_COMPARE(count(u"ピン留め"_s), u"1 件のメモ"_s);
    }

    void selectsPlaces()
    {
        click(u"C"_s);
        QCOMPARE(*list().place(), SidebarItem::folder(path(u"C"_s)));
        click(u"フォルダ"_s); // closes the section
        // Closing a section hides the selected row, but the notes of C stay on show.
        QCOMPARE(*list().place(), SidebarItem::folder(path(u"C"_s)));
        QCOMPARE(shown(), u"すべてのメモ 未分類 ピン留め 未完了 添付ファイル テンプレート アーカイブ ゴミ箱 フォルダ タグ x"_s);
        click(u"フォルダ"_s);
        QTest::mouseClick(m_view->viewport(), Qt::LeftButton, {}, {100, 690}); // below the rows
        QVERIFY(shown().contains(u"[C]"_s));

        // The place is found although the tag is written in another case.
        list().showTag(u"X"_s);
        QVERIFY(shown().endsWith(u"[x]"_s));
        list().showTag(u"x/y"_s); // its row can't be seen, and no other one claims to be shown
        QVERIFY(!shown().contains(u'['));
        click(u"x"_s);
        QCOMPARE(*list().place(), SidebarItem::tag(u"x"_s));
    }

    void keys_data()
    {
        using Keys = QList<Qt::Key>;
        QTest::addColumn<Keys>("keys");
        QTest::addColumn<QString>("expected");
        // Seven steps lead to ゴミ箱 and the eighth to A, because the header フォルダ can't be selected.
        QTest::newRow("past a header") << Keys(8, Qt::Key_Down)
                                       << u"すべてのメモ 未分類 ピン留め 未完了 添付ファイル テンプレート アーカイブ ゴミ箱 フォルダ [A] C タグ x"_s;
        // Left closes the first row with the five below it; the four steps then are アーカイブ, ゴミ箱, A
        // and C.
        QTest::newRow("close and step") << Keys{Qt::Key_Left, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down} << u"すべてのメモ アーカイブ ゴミ箱 フォルダ A [C] タグ x"_s;
        QTest::newRow("open and go in") << Keys{Qt::Key_End, Qt::Key_Right, Qt::Key_Right}
                                        << u"すべてのメモ 未分類 ピン留め 未完了 添付ファイル テンプレート アーカイブ ゴミ箱 フォルダ A C タグ x [y]"_s;
        // The first Left goes from y to its parent x, the second closes x, and Up passes the
        // header タグ on its way to C.
        QTest::newRow("back out") << Keys{Qt::Key_End, Qt::Key_Right, Qt::Key_Right, Qt::Key_Left, Qt::Key_Left, Qt::Key_Up}
                                  << u"すべてのメモ 未分類 ピン留め 未完了 添付ファイル テンプレート アーカイブ ゴミ箱 フォルダ A [C] タグ x"_s;
        QTest::newRow("ends") << Keys{Qt::Key_End, Qt::Key_Down, Qt::Key_Home, Qt::Key_Up}
                              << u"[すべてのメモ] 未分類 ピン留め 未完了 添付ファイル テンプレート アーカイブ ゴミ箱 フォルダ A C タグ x"_s;
    }
    void keys()
    {
        QFETCH(QList<Qt::Key>, keys);
        press(keys);
        QTEST(shown(), "expected");
        // The current row is where the next key starts from, so it must not drift away from the
        // selected one.
        QCOMPARE(m_view->currentIndex(), m_view->selectionModel()->selectedIndexes().value(0));
    }

    /// Space for ten rows is missing: all of them can be reached, and the space above and below scrolls along.
    void scrolls()
    {
        m_view->resize(216, 100);
        QVERIFY(QDir().mkpath(path(u"New"_s)));
        QTRY_VERIFY(row(u"New"_s).isValid());
        QScrollBar *bar = m_view->verticalScrollBar();
        // One notch of a wheel is 120, and negative values scroll down.
        const auto wheel = [this](int steps) {
            QWheelEvent event({50, 50}, m_view->viewport()->mapToGlobal(QPointF(50, 50)), {}, {0, -120 * steps}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
            QCoreApplication::sendEvent(m_view->viewport(), &event);
        };
        const int first = m_view->visualRect(row(u"すべてのメモ"_s)).top();
        // Far more than there is to scroll: the bar has to stop at its end.
        for (int i = 0; i < 5; ++i)
            wheel(100);
        QCOMPARE(bar->value(), bar->maximum());
        // The view is 100 high, so its last line is 99. The space below the last row must equal
        // the space above the first.
        QCOMPARE(m_view->visualRect(row(u"x"_s)).bottom() + first, 99);
        // The first row is current already, so Down comes first and gives Home a way to go.
        press({Qt::Key_Down, Qt::Key_Home});
        QCOMPARE(bar->value(), 0);
        press({Qt::Key_End});
        QCOMPARE(bar->value(), bar->maximum());

        // What comes above the rows that somebody looks at doesn't move them.
        const int top = m_view->visualRect(row(u"x"_s)).top();
        QVERIFY(QDir().mkpath(path(u"0"_s)));
        QTRY_VERIFY(row(u"0"_s).isValid());
        QCOMPARE(m_view->visualRect(row(u"x"_s)).top(), top);
    }

    void remembersWhatIsOpen()
    {
        click(u"A"_s, 16);
        QVERIFY(shown().contains(u"A B C"_s));
        // Opening A by its left edge has not selected it.
        QCOMPARE(list().place()->kind, SidebarItem::Kind::AllNotes);
        click(u"タグ"_s);
        click(u"すべてのメモ"_s, 16);
        openView();
        QCOMPARE(shown(), u"[すべてのメモ] アーカイブ ゴミ箱 フォルダ A B C タグ"_s);

        // Folders that other programs make and rename leave the others as they are.
        click(u"B"_s);
        write(u"0/4.md"_s, u"# 4\n"_s);
        QVERIFY(QDir().rename(path(u"C"_s), path(u"D"_s)));
        // B stays selected and A open while 0 appears above them and C turns into D.
        QTRY_COMPARE(shown(), u"すべてのメモ アーカイブ ゴミ箱 フォルダ 0 A [B] D タグ"_s);
        // So does one that goes and comes back.
        QVERIFY(QDir().rename(path(u"A"_s), path(u".A"_s)));
        // A folder with a dot in front isn't listed. The selected B goes with it, so the selection
        // falls back to all notes.
        QTRY_COMPARE(shown(), u"[すべてのメモ] アーカイブ ゴミ箱 フォルダ 0 D タグ"_s);
        QVERIFY(QDir().rename(path(u".A"_s), path(u"A"_s)));
        QTRY_COMPARE(shown(), u"すべてのメモ アーカイブ ゴミ箱 フォルダ 0 A [B] D タグ"_s);
        // And so does one that gets another place.
        m_workspace->files().move({path(u"A"_s)}, path(u"D"_s));
        // D was closed and opens, because the selected folder now lies inside it.
        QTRY_COMPARE(shown(), u"すべてのメモ アーカイブ ゴミ箱 フォルダ 0 D A [B] タグ"_s);
    }

    void namesFoldersInPlace()
    {
        const auto field = [this] { return m_view->findChild<RowNameField *>(); };
        click(u"A"_s);
        // A has to open by itself, or the row to be named couldn't be seen.
        m_workspace->naming().newFolder(); // inside a closed one
        QTRY_VERIFY(field());
        QTest::keyClicks(field(), u"N"_s);
        QTest::keyClick(field(), Qt::Key_Return);
        QTRY_VERIFY(shown().contains(u"A B [N] C"_s));
        QTRY_VERIFY(QDir(path(u"A/N"_s)).exists()); // the row comes first

        press({Qt::Key_Return});
        QTRY_VERIFY(field());
        QTest::keyClicks(field(), u"x"_s);
        // Escape drops the "x", so the folder is still N in the last check.
        QTest::keyClick(field(), Qt::Key_Escape);
        press({Qt::Key_Up, Qt::Key_Return});
        QTest::keyClicks(QApplication::focusWidget(), u"M"_s);
        // A click elsewhere takes the typed name just as Return does: B becomes M, and C is
        // selected.
        click(u"C"_s);
        QTRY_VERIFY(shown().contains(u"A M N [C]"_s));
    }

    void namesFoldersThatTheDriveHasNotMadeYet()
    {
        const auto field = [this] { return m_view->findChild<RowNameField *>(); };
        // A failed check leaves the function at once. The guard ends the silence even then, so
        // that no thread stays blocked while the workspace is taken down.
        const auto silence = qScopeGuard([] { isDriveSilent = false; });
        click(u"A"_s);
        isDriveSilent = true;
        m_workspace->naming().newFolder();
        QTRY_VERIFY(field());
        QTest::keyClicks(field(), u"N"_s);
        QTest::keyClick(field(), Qt::Key_Return);
        m_workspace->library().refresh(); // the row stays, whatever the drive says meanwhile
        isDriveSilent = false;
        QTRY_VERIFY(shown().contains(u"A B [N] C"_s));

        // Another program makes the same one while its name is typed.
        isDriveSilent = true;
        m_workspace->naming().newFolder(m_folder->path());
        QTRY_VERIFY(field());
        QTest::keyClicks(field(), u"M"_s);
        // Made past the replaced mkdir(), which would block here. The workspace's own request for
        // the same name is still waiting.
        QCOMPARE(::mkdirat(AT_FDCWD, QFile::encodeName(path(u"新規フォルダ"_s)).constData(), 0777), 0);
        isDriveSilent = false;
        // The name is taken by the time the drive answers, so the folder gets the next free one
        // while its field is still open.
        QTRY_VERIFY(shown().contains(u"[新規フォルダ 2]"_s));
        // The "M" typed before must have survived the change of name below the field, so the
        // result is "Mx".
        QTest::keyClicks(field(), u"x"_s);
        QTest::keyClick(field(), Qt::Key_Return);
        QTRY_VERIFY(shown().contains(u"C [Mx] 新規フォルダ タグ"_s));
    }

    void showsNamesThatTheDriveHasNotGivenYet()
    {
        const auto silence = qScopeGuard([] { isDriveSilent = false; });
        const auto type = [this](const QString &name) {
            press({Qt::Key_Return});
            QTest::keyClicks(m_view->findChild<RowNameField *>(), name);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        };
        click(u"A"_s, 16);
        click(u"A"_s);
        isDriveSilent = true;
        type(u"D"_s);
        // The new name also decides the order at once: D comes after C, with its child B still
        // open below it.
        QTRY_VERIFY(shown().contains(u"フォルダ C [D] B タグ"_s));
        m_workspace->library().reloadFolders(); // the drive answers with the old name
        type(u"E"_s);
        QTRY_VERIFY(shown().contains(u"フォルダ C [E] B タグ"_s));

        // From now on neither another name nor another selection comes back, not even for a moment.
        QSet<QString> seen;
        // Keeps each different state of the rows behind the folder header. One that flashes up
        // between two signals would be a second entry in the set.
        const auto look = [&] { seen.insert(shown().section(u"フォルダ "_s, 1)); };
        connect(m_view->model(), &QAbstractItemModel::dataChanged, m_view.get(), look);
        connect(m_view->model(), &QAbstractItemModel::rowsInserted, m_view.get(), look);
        connect(m_view->model(), &QAbstractItemModel::rowsRemoved, m_view.get(), look);
        isDriveSilent = false;
        QTRY_VERIFY(QFileInfo::exists(path(u"E/B/1.md"_s)));
        m_workspace->files().finish();
        // Looks once by itself, so that the set isn't empty if no signal has come.
        look();
        QTRY_VERIFY(m_workspace->library().note(path(u"E/B/1.md"_s)));
        QCOMPARE(*list().place(), SidebarItem::folder(path(u"E"_s)));
        // Leaves time for late answers of the drive, which could bring an old name back.
        QTest::qWait(100);
        QCOMPARE(seen, QSet{u"C [E] B タグ x"_s});

        // Nothing comes of it: another program has the name.
        isDriveSilent = true;
        type(u"F"_s);
        QTRY_VERIFY(shown().contains(u"フォルダ C [F] B タグ"_s));
        QCOMPARE(::mkdirat(AT_FDCWD, QFile::encodeName(path(u".F"_s)).constData(), 0777), 0);
        // The replaced renameat2() would wait here for a silence that ends only after this line,
        // so the kernel is called directly.
        QCOMPARE(int(::syscall(SYS_renameat2, AT_FDCWD, QFile::encodeName(path(u".F"_s)).constData(), AT_FDCWD, QFile::encodeName(path(u"F"_s)).constData(), 0)), 0);
        isDriveSilent = false;
        // The rename is refused because F exists: the row returns to its last real name, E, and
        // the other program's F gets a row of its own.
        QTRY_VERIFY(shown().contains(u"フォルダ C [E] B F タグ"_s));
    }

    void showsWhereThingsGoBeforeTheDriveHasMovedThem()
    {
        const auto trouble = qScopeGuard([] { isDriveSilent = isDriveFull = false; });
        FileOperations &files = m_workspace->files();
        const auto undo = [this] { m_workspace->undoManager().undo(); };
        click(u"A"_s, 16);
        click(u"A"_s);
        const QString before = shown();
        isDriveSilent = true;
        // Cleared just before the drag, so that only what the drag and the drop do on the window's
        // thread can set it.
        isWindowWaiting = false;
        QMimeData folder;
        folder.setUrls({QUrl::fromLocalFile(path(u"A"_s))});
        const QPoint target = m_view->visualRect(row(u"C"_s)).center();
        QDragEnterEvent enter(target, Qt::CopyAction, &folder, Qt::LeftButton, {});
        QCoreApplication::sendEvent(m_view->viewport(), &enter);
        QDropEvent drop(target, Qt::CopyAction, &folder, Qt::LeftButton, {});
        QCoreApplication::sendEvent(m_view->viewport(), &drop);
        QVERIFY(!isWindowWaiting);
        QTRY_VERIFY(shown().contains(u"フォルダ C [A] B タグ"_s));
        // Undo comes while the move itself is still blocked, so the rows have to follow the wish
        // and not the disk.
        undo();
        QTRY_COMPARE(shown(), before);
        m_workspace->library().refresh(); // a look that begins now knows nothing of it
        m_workspace->undoManager().redo();
        QTRY_VERIFY(shown().contains(u"フォルダ C [A] B タグ"_s));
        isDriveSilent = false;
        QTRY_VERIFY(QFileInfo::exists(path(u"C/A/B/1.md"_s)));
        files.finish();
        QTRY_VERIFY(shown().contains(u"フォルダ C [A] B タグ"_s));

        // What is thrown away goes at once, and is back as soon as that is taken back.
        QTRY_VERIFY(m_workspace->library().note(path(u"C/A/B/1.md"_s)));
        const int count = m_workspace->library().activeCount();
        isDriveSilent = true;
        files.trash(path(u"C/A"_s));
        QTRY_VERIFY(shown().contains(u"フォルダ C タグ"_s));
        QVERIFY(m_workspace->library().activeCount() < count);
        isDriveSilent = false;
        QTRY_VERIFY(!QFileInfo::exists(path(u"C/A"_s)));
        files.finish();
        // Waits until the library knows the note at its place in the trash, before undo brings it
        // back.
        QTRY_VERIFY(m_workspace->library().note(path(u".trash/C/A/B/1.md"_s)));
        isDriveSilent = true;
        undo();
        // Rows and counts are back although the drive hasn't moved anything yet. The selection
        // doesn't return with them.
        QTRY_VERIFY(shown().contains(u"フォルダ C A B タグ"_s));
        QCOMPARE(m_workspace->library().activeCount(), count);
        isDriveSilent = false;
        QTRY_VERIFY(QFileInfo::exists(path(u"C/A/B/1.md"_s)));

        // The drive refuses.
        files.finish();
        QTRY_VERIFY(m_workspace->library().note(path(u"C/A/B/1.md"_s)));
        isDriveSilent = true;
        files.move({path(u"C/3.md"_s)}, m_folder->path());
        // During the move the note is still found by its old path, but its folder is already the
        // new one; the empty string is the top.
        const auto folderNow = [this] { return (*m_workspace->library().note(path(u"C/3.md"_s)))->folder; };
        QCOMPARE(folderNow(), QString());
        // The order matters: the blocked rename has to find the drive full when it wakes up, or it
        // would succeed.
        isDriveFull = true;
        isDriveSilent = false;
        QTRY_COMPARE(folderNow(), u"C"_s);
    }

    void takesWhatIsDropped_data()
    {
        QTest::addColumn<QStringList>("items");
        QTest::addColumn<QString>("row");
        // A path that must exist after the drop; empty where the row has to refuse it. "~" in the
        // items stands for a second folder outside the workspace.
        QTest::addColumn<QString>("moved");
        QTest::newRow("note into a folder") << QStringList{u"A/2.md"_s} << u"C"_s << u"C/2.md"_s;
        QTest::newRow("folder into a folder") << QStringList{u"A"_s} << u"C"_s << u"C/A/B/1.md"_s;
        QTest::newRow("several to the top") << QStringList{u"A/2.md"_s, u"C/3.md"_s} << u"フォルダ"_s << u"3.md"_s;
        // Archive and trash keep the path below them, so 2.md stays in a folder called A.
        QTest::newRow("to the archive") << QStringList{u"A/2.md"_s} << u"アーカイブ"_s << u"_Archive/A/2.md"_s;
        QTest::newRow("several to the trash") << QStringList{u"A/2.md"_s, u"C/3.md"_s} << u"ゴミ箱"_s << u".trash/C/3.md"_s;
        QTest::newRow("attachment to the trash") << QStringList{u"C/図.png"_s} << u"ゴミ箱"_s << u".trash/C/図.png"_s;
        QTest::newRow("attachment into a folder") << QStringList{u"C/図.png"_s} << u"A"_s << QString(); // where notes look for it, it stays
        QTest::newRow("from elsewhere") << QStringList{u"~/elsewhere.md"_s} << u"C"_s << u"C/elsewhere.md"_s;
        QTest::newRow("where it is") << QStringList{u"A/2.md"_s} << u"A"_s << QString();
        QTest::newRow("into itself") << QStringList{u"A"_s} << u"A"_s << QString();
        QTest::newRow("where nothing lies") << QStringList{u"A/2.md"_s} << u"ピン留め"_s << QString();
    }
    void takesWhatIsDropped()
    {
        QFETCH(QStringList, items);
        QFETCH(QString, row);
        QFETCH(QString, moved);
        const QTemporaryDir home;
        QVERIFY(QFile::copy(path(u"C/3.md"_s), home.filePath(u"elsewhere.md"_s)));
        QVERIFY(QFile::copy(path(u"C/3.md"_s), path(u"C/図.png"_s)));
        QMimeData data;
        QList<QUrl> urls;
        // The items are changed in place to full paths, which the last loop needs to look for them
        // again.
        for (QString &item : items) {
            item = item.startsWith(u'~') ? home.path() + item.mid(1) : path(item);
            urls.append(QUrl::fromLocalFile(item));
        }
        data.setUrls(urls);
        // In over a row that takes nothing, as often happens on the way.
        QDragEnterEvent enter(m_view->visualRect(this->row(u"ピン留め"_s)).center(), Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(m_view->viewport(), &enter);
        // The column called row hides the method, hence this->.
        const QPoint point = m_view->visualRect(this->row(row)).center();
        QDragMoveEvent move(point, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        // Begins as refused, so an accepted event afterwards is the view's own answer.
        move.ignore();
        QCoreApplication::sendEvent(m_view->viewport(), &move);
        QCOMPARE(move.isAccepted(), !moved.isEmpty());
        if (moved.isEmpty())
            return;
        QTRY_VERIFY(m_workspace->attachments().isEveryUseKnown()); // else there is a question first
        QDropEvent drop(point, Qt::CopyAction | Qt::MoveAction, &data, Qt::LeftButton, {});
        QCoreApplication::sendEvent(m_view->viewport(), &drop);
        QCOMPARE(drop.dropAction(), Qt::CopyAction); // who drags it must not remove it
        QTRY_VERIFY(QFileInfo::exists(path(moved)));
        m_workspace->files().finish();
        m_workspace->undoManager().undo(); // all at once
        m_workspace->files().finish();
        // One undo has to bring all items back to where they were, also the one from outside the
        // workspace.
        for (const QString &item : items)
            QVERIFY2(QFileInfo::exists(item), qPrintable(item));
    }
};

QTEST_MAIN(SidebarTest)
#include "SidebarTest.moc"
