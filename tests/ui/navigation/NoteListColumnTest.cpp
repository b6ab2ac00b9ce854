/*
 * Drives the note list column with clicks, keys, drops and file changes, and compares its rows and
 * selection with the workspace behind it. Before each case, init() opens a new folder of four
 * notes in a new workspace, with a memory editor, and shows the column over it. Steps go through
 * act() or straight to the list, and rows() and names() turn the outcome into short texts. Changes
 * to files and searches arrive later, so cases poll the rows before they look further. Date
 * headings are rows as well and count in row numbers.
 */
#include "base/FileError.h"
#include "base/Settings.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "ui/navigation/ListMessage.h"
#include "ui/navigation/NoteListColumn.h"
#include "ui/navigation/NoteListView.h"
#include "ui/navigation/NoteMenu.h"
#include "ui/navigation/RowNameField.h"
#include "ui/navigation/SearchField.h"
#include "ui/theme/SuggestionPanel.h"

#include <QAccessible>
#include <QClipboard>
#include <QMenu>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// The note list as people use it: rows "今日 a b 昨日 c d" over an open folder.
class NoteListColumnTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // The workspace is built on this object, so it is declared before it and outlives it.
    NoQuestions m_nobody;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    // Refers to the workspace and therefore comes after it: members are destroyed in reverse
    // order.
    std::unique_ptr<NoteListColumn> m_column;

    // The name may contain folders, as in "_Archive/仕事/x".
    QString path(const QString &name) const { return m_folder->filePath(name + u".md"_s); }
    // The title is the name. The day decides under which heading the note comes, and the minute
    // its place there: newer ones stand first, so a with minute 2 is above b with minute 1.
    void write(const QString &name, int daysAgo, int minute) const
    {
        QFile file(path(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(("# " + name + "\n").toUtf8());
        // Text still buffered would be written after the time is set, and the file would count as
        // changed just now.
        file.flush();
        const QDateTime noon(QDate::currentDate().addDays(-daysAgo), QTime(0, minute));
        QVERIFY(file.setFileTime(noon, QFileDevice::FileModificationTime));
    }

    NoteList &list() const { return m_workspace->list(); }
    NoteListView &view() const { return *m_column->findChild<NoteListView *>(); }
    SearchField &search() const { return *m_column->findChild<SearchField *>(); }
    /// What the rows say, without what they say of their notes.
    QString rows() const
    {
        QStringList texts;
        for (int row = 0; row < view().model()->rowCount(); ++row)
            texts.append(view().model()->index(row, 0).data().toString());
        return texts.join(u' ');
    }
    static QString names(const QStringList &paths)
    {
        QStringList names;
        for (const QString &path : paths)
            names.append(QFileInfo(path).completeBaseName());
        return names.join(u' ');
    }
    // In coordinates of the viewport, which is why the clicks are sent there and not to the view.
    // The text must match a row exactly, and without such a row the point is (0, 0).
    QPoint middle(const QString &text) const
    {
        const QModelIndexList found = view().model()->match(view().model()->index(0, 0), Qt::DisplayRole, text, 1, Qt::MatchExactly);
        return found.isEmpty() ? QPoint() : view().visualRect(found.first()).center();
    }

    /// "click a", "ctrl c", "shift d" and "empty" are clicks, "open a" is done elsewhere, all else is a key.
    void act(const QString &step)
    {
        // What has no space in it, such as "Shift+Down", leaves the target empty and ends up as a
        // key below.
        const QString verb = step.section(u' ', 0, 0), target = step.section(u' ', 1);
        QWidget *viewport = view().viewport();
        // Four pixels above the lower edge, which is beneath the last row while the column is 700
        // high.
        if (verb == u"empty")
            return QTest::mouseClick(viewport, Qt::LeftButton, {}, QPoint(60, viewport->height() - 4));
        if (verb == u"open")
            return list().selectNote(path(target));
        if (!target.isEmpty()) {
            const Qt::KeyboardModifier modifier = verb == u"ctrl" ? Qt::ControlModifier : verb == u"shift" ? Qt::ShiftModifier : Qt::NoModifier;
            return QTest::mouseClick(viewport, Qt::LeftButton, modifier, middle(target));
        }
        const QKeyCombination keys = QKeySequence(verb)[0];
        QTest::keyClick(&view(), keys.key(), keys.keyboardModifiers());
    }

private slots:
    void init()
    {
        // Settings outlast a case. They are removed before the workspace is made, so that neither
        // a folder nor a grouping is left over from the case before.
        for (const QString &key : {u"workspace.rootPath"_s, u"workspace.recentFolders"_s, u"list.groupByDate"_s})
            Settings::shared().remove(key);
        m_folder = std::make_unique<QTemporaryDir>();
        write(u"a"_s, 0, 2);
        write(u"b"_s, 0, 1);
        write(u"c"_s, 1, 2);
        write(u"d"_s, 1, 1);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        // Set before the folder is opened, so that notes opened from then on get the memory
        // editor.
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        m_column = std::make_unique<NoteListColumn>(*m_workspace);
        m_column->resize(288, 700);
        m_column->show();
        QVERIFY(m_workspace->openFolder(m_folder->path()));
        QTRY_COMPARE(rows(), u"今日 a b 昨日 c d"_s);
        // The rows can be complete before loading has ended. Waiting for both keeps the rest of
        // the loading out of the case.
        QTRY_VERIFY(!m_workspace->library().isLoading());
    }
    // The column goes first because it refers to the workspace. The folder stays until the next
    // init() replaces it.
    void cleanup()
    {
        m_column.reset();
        m_workspace.reset();
    }

    void saysWhereANoteGoesBeforeItsDriveHasMovedIt()
    {
        // No file is moved here: the row must name 資料 from this announcement alone. Row 1 is note
        // a, below the heading.
        const auto going = m_workspace->library().going({{path(u"a"_s), m_folder->filePath(u"資料/a.md"_s)}});
        QTRY_VERIFY(view().model()->index(1, 0).data(Qt::AccessibleTextRole).toString().endsWith(u"、資料"_s));
    }

    /// As the place's row in the sidebar does.
    void takesFilesFromOutside()
    {
        const QTemporaryDir elsewhere;
        QFile file(elsewhere.filePath(u"new.md"_s));
        QVERIFY(file.open(QIODevice::WriteOnly));
        QMimeData data;
        data.setUrls({QUrl::fromLocalFile(file.fileName())});
        // Sends the column what a drag would, and tells whether it was welcome on entering. The
        // drop follows even after a refusal.
        const auto drop = [&] {
            QDragEnterEvent enter(QPoint(9, 9), Qt::CopyAction, &data, Qt::LeftButton, {});
            QCoreApplication::sendEvent(m_column.get(), &enter);
            QDropEvent drop(QPoint(9, 9), Qt::CopyAction, &data, Qt::LeftButton, {});
            QCoreApplication::sendEvent(m_column.get(), &drop);
            return enter.isAccepted();
        };
        // The pinned notes take no files from outside. The default place does, and the file then
        // appears at the top of the open folder.
        list().setPlace(SidebarItem{SidebarItem::Kind::Pinned});
        QVERIFY(!drop());
        list().setPlace(SidebarItem{});
        QVERIFY(drop());
        QTRY_VERIFY(QFileInfo::exists(path(u"new"_s)));
    }

    void selects_data()
    {
        QTest::addColumn<QStringList>("steps");
        QTest::addColumn<QString>("selected");
        // The steps are the title of the row, so a failure tells at once what was clicked.
        const auto row = [](const QStringList &steps, const char *selected) {
            QTest::newRow(qPrintable(steps.join(u", "_s))) << steps << QString::fromLatin1(selected);
        };
        row({u"click b"_s}, "b");
        row({u"click b"_s, u"empty"_s}, "b");
        // A click on a heading changes nothing.
        row({u"click b"_s, u"click 昨日"_s}, "b");
        // Ctrl takes a note out of a selection of several, but not the last one.
        row({u"click b"_s, u"ctrl b"_s}, "b");
        row({u"click b"_s, u"ctrl d"_s}, "b d");
        row({u"click b"_s, u"ctrl d"_s, u"empty"_s}, "b d");
        row({u"click b"_s, u"ctrl d"_s, u"ctrl b"_s}, "d");
        // The range runs across the heading 昨日, which isn't among the selected notes.
        row({u"click b"_s, u"shift d"_s}, "b c d");
        row({u"click b"_s, u"shift d"_s, u"click c"_s}, "c");
        // The key skips the heading between b and c.
        row({u"click b"_s, u"Down"_s}, "c");
        row({u"click c"_s, u"Up"_s}, "b");
        // Above a there is just a heading, so the selection stays.
        row({u"click a"_s, u"Up"_s}, "a");
        row({u"click b"_s, u"End"_s}, "d");
        row({u"click d"_s, u"Home"_s}, "a");
        row({u"click a"_s, u"PgDown"_s}, "d");
        row({u"click b"_s, u"Shift+Down"_s}, "b c");
        // A note opened elsewhere becomes the start of the range: Shift goes on from c, not from
        // the a clicked before.
        row({u"click a"_s, u"open c"_s, u"Shift+Down"_s}, "c d");
        row({u"click a"_s, u"open c"_s, u"shift d"_s}, "c d");
        row({u"click b"_s, u"Ctrl+A"_s}, "a b c d");
        // Letters don't jump to the note they begin, or this would select d.
        row({u"click b"_s, u"d"_s}, "b");
    }
    /// The rows, the list and what commands will act on never differ.
    void selects()
    {
        QFETCH(QStringList, steps);
        QFETCH(QString, selected);
        for (const QString &step : steps)
            act(step);
        QCOMPARE(names(view().selectedNotes()), selected);
        // This list is empty while a single note is selected, and selectedNote() is asked instead.
        const QStringList several = list().selectedNotes();
        QCOMPARE(names(several.isEmpty() ? QStringList(list().selectedNote()) : several), selected);
    }

    /// A note may be dragged into the open one.
    void opensARowWhenTheMouseIsLetGo()
    {
        act(u"click a"_s);
        // Pressing selects the row but opens nothing yet, so a is still the open note. What the
        // program selects before the button is let go doesn't move the selection either, and the
        // release then opens c.
        QTest::mousePress(view().viewport(), Qt::LeftButton, {}, middle(u"c"_s));
        QCOMPARE(names(view().selectedNotes()), u"c"_s);
        list().selectNote(path(u"b"_s)); // meanwhile
        QCOMPARE(names(view().selectedNotes()), u"c"_s);
        QCOMPARE(m_workspace->openNotes().active()->file(), path(u"a"_s));
        QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, middle(u"c"_s));
        QCOMPARE(m_workspace->openNotes().active()->file(), path(u"c"_s));
    }

    void followsTheProgramsSelection()
    {
        list().selectNote(path(u"c"_s));
        QCOMPARE(names(view().selectedNotes()), u"c"_s);
        list().selectNotes({path(u"a"_s), path(u"d"_s)});
        QCOMPARE(names(view().selectedNotes()), u"a d"_s);
        // Another order, and a note that goes: the others stay selected.
        list().setSortAscending(true);
        QTRY_COMPARE(rows(), u"昨日 d c 今日 b a"_s);
        // The view gives the names in the order of its rows, so the new sorting turns "a d" into
        // "d a".
        QCOMPARE(names(view().selectedNotes()), u"d a"_s);
        list().selectNotes({path(u"a"_s), path(u"b"_s), path(u"d"_s)});
        QVERIFY(QFile::remove(path(u"d"_s)));
        QTRY_COMPARE(rows(), u"昨日 c 今日 b a"_s);
        QCOMPARE(names(view().selectedNotes()), u"b a"_s);
        // The list keeps the order in which the notes were selected, unlike the view, and the
        // removed d has gone from both.
        QCOMPARE(names(list().selectedNotes()), u"a b"_s);
        list().selectNote({});
        QVERIFY(view().selectedNotes().isEmpty());
    }

    void staysWhereSomebodyReads()
    {
        // Too low for six rows, so the list has to scroll.
        m_column->resize(288, 260);
        view().scrollTo(view().model()->index(4, 0));
        const int place = middle(u"c"_s).y();
        QVERIFY(view().verticalScrollBar()->value() > 0);
        // Minute 3 puts the new note above a, out of sight. The scroll position has to grow by the
        // height of a row so that c stays where it was.
        write(u"new"_s, 0, 3);
        QTRY_COMPARE(rows(), u"今日 new a b 昨日 c d"_s);
        QCOMPARE(middle(u"c"_s).y(), place);
    }

    /// More rows change than are moved one by one, and the selected note is far away.
    void staysWhenOthersWriteMuch()
    {
        // Names from 10 to 49, three days old, so they come under a heading below d.
        for (int i = 0; i < 40; ++i)
            write(u"%1"_s.arg(10 + i), 3, i);
        QTRY_VERIFY(rows().contains(u"49"_s));
        act(u"click a"_s);
        m_column->resize(288, 260);
        view().scrollTo(view().model()->index(30, 0));
        // Takes whatever row lies at this point and follows it by its text, as its number changes
        // with the rows added above.
        const QString read = view().indexAt({60, 40}).data().toString();
        const int place = middle(read).y();
        // Minutes 10 to 21 of today put all twelve above a, the selected note.
        for (int i = 0; i < 12; ++i)
            write(u"new%1"_s.arg(i), 0, 10 + i);
        QTRY_VERIFY(rows().contains(u"new11"_s));
        QCOMPARE(middle(read).y(), place);
    }

    void showsWhereTheOpenNoteGoes()
    {
        m_column->resize(288, 260);
        act(u"open a"_s);
        // Turning the order round moves a from the top to the last row, which is out of sight at
        // this height unless the view follows.
        list().setSortAscending(true);
        QTRY_COMPARE(rows(), u"昨日 d c 今日 b a"_s);
        QVERIFY(view().isInSight(path(u"a"_s)));
        // Sorted by title the list has no headings, and a is back at the top.
        list().setSortKey(SortKey::Title);
        QTRY_COMPARE(rows(), u"a b c d"_s);
        QVERIFY(view().isInSight(path(u"a"_s)));
        // Replaces the file as a whole. The title becomes z and the row moves to the end, while
        // the path is still that of a, so a is what the view is asked for.
        QSaveFile file(path(u"a"_s));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write("# z") && file.commit());
        QTRY_COMPARE(rows(), u"b c d z"_s);
        QVERIFY(view().isInSight(path(u"a"_s)));
    }

    void aFolderThatCantBeListedIsNotCalledEmpty()
    {
        const QString folder = m_folder->filePath(u"loop"_s);
        QVERIFY(QDir(m_folder->path()).mkdir(u"loop"_s));
        QVERIFY(m_workspace->openFolder(folder));
        const auto *const message = m_column->findChild<ListMessage *>();
        QTRY_COMPARE(message->text(), u"メモがありません"_s);
        // A link that points to itself can't be followed, and the system answers ELOOP. The folder
        // was listed as empty before, so the message has to change from that to the error.
        QVERIFY(QDir().rmdir(folder) && QFile::link(folder, folder));
        m_workspace->library().refresh();
        QTRY_COMPARE(message->text(), (FileError{ELOOP, folder}.text()));
    }

    /// The open note isn't among the hits.
    void opensTheOnlyHit_data()
    {
        QTest::addColumn<QString>("key");
        for (const char *key : {"Down", "Up", "Return"})
            QTest::newRow(key) << QString::fromLatin1(key);
    }
    void opensTheOnlyHit()
    {
        QFETCH(QString, key);
        act(u"click a"_s);
        search().setFocus();
        QTest::keyClicks(&search(), u"d"_s);
        QTRY_COMPARE(rows(), u"昨日 d"_s);
        // None of the rows belongs to the open note now, so the keys have no selected row to start
        // from. Each of the three must open the single hit.
        view().setFocus();
        act(key);
        QCOMPARE(list().selectedNote(), path(u"d"_s));
        QVERIFY(m_workspace->openNotes().active());
        QCOMPARE(m_workspace->openNotes().active()->file(), path(u"d"_s));
    }

    void searches()
    {
        search().setFocus();
        QTest::keyClicks(&search(), u"b"_s);
        QTRY_COMPARE(rows(), u"今日 b"_s);
        act(u"click b"_s);
        // Created after the click, so it counts what Return sends and nothing else.
        const QSignalSpy chosen(&view(), &NoteListView::notesSelected);
        QTest::keyClick(&search(), Qt::Key_Return);
        QCOMPARE(chosen.count(), 1); // the open note, too, shows what was found in it
        // None of the notes has a tag or an attachment, so nothing is found. Three tokens also
        // need space in the field, but they mustn't force the column to be wide.
        list().setSearchTokens({SearchToken::tag(u"a"_s, u"a"_s), {SearchToken::Kind::HasTag, {}, {}}, {SearchToken::Kind::HasAttachment, {}, {}}});
        QTRY_COMPARE(rows(), QString());
        QVERIFY(m_column->minimumSizeHint().width() <= 200);
        // The tokens stand before the text. From the start of the text each Backspace removes one
        // of them, and the b that was typed remains and finds its note again.
        QTest::keyClick(&search(), Qt::Key_Home);
        for (int token = 0; token < 3; ++token)
            QTest::keyClick(&search(), Qt::Key_Backspace);
        QTRY_COMPARE(rows(), u"今日 b"_s);
        QTest::keyClick(&search(), Qt::Key_Escape);
        QTRY_COMPARE(rows(), u"今日 a b 昨日 c d"_s);
        QVERIFY(!list().isSearching());
    }

    /// While text is composed, these keys are the input method's, even if it lets them through.
    void leavesKeysToTheInputMethod()
    {
        search().setFocus();
        // Text that is being composed, not yet committed. It already counts as a search.
        QInputMethodEvent composing(u"びー"_s, {});
        QCoreApplication::sendEvent(&search(), &composing);
        for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Return, Qt::Key_Escape})
            QTest::keyClick(&search(), key);
        // Escape would have ended the search and Return could have taken a suggestion. Neither
        // happened.
        QVERIFY(list().isSearching());
        QVERIFY(list().searchTokens().isEmpty());
        // Committing ends the composing, and from here on Escape belongs to the field again.
        QInputMethodEvent committed;
        committed.setCommitString(u"b"_s);
        QCoreApplication::sendEvent(&search(), &committed);
        QCOMPARE(list().searchText(), u"b"_s);
        QTest::keyClick(&search(), Qt::Key_Escape);
        QVERIFY(!list().isSearching());
    }

    void takesSuggestions()
    {
        search().setFocus();
        search().insert(u"未"_s);
        // Down goes to the first suggestion and Return takes it: the typed text turns into a token
        // and leaves the field empty.
        QTest::keyClick(&search(), Qt::Key_Down);
        QTest::keyClick(&search(), Qt::Key_Return);
        QCOMPARE(list().searchTokens(), (QList<SearchToken>{{SearchToken::Kind::HasOpenTasks, {}, {}}}));
        const auto *const next = m_column->findChild<SuggestionPanel *>();
        QTRY_VERIFY(next->isVisible() && view().y() > next->geometry().bottom()); // what it finds isn't behind them
        QCOMPARE(search().text(), QString());
    }

    void tellsScreenReaders()
    {
        const QString spoken = view().model()->index(1, 0).data(Qt::AccessibleTextRole).toString();
        QVERIFY2(spoken.startsWith(u"a、"_s), qPrintable(spoken));
        // A child has the number of its row, headings included. Asked for twice, it must be the
        // same object, and it must lead back to its number and its parent.
        QAccessibleInterface *seen = QAccessible::queryAccessibleInterface(&view()), *row = seen->child(1);
        QCOMPARE(row->text(QAccessible::Name), spoken);
        QVERIFY(seen->child(1) == row && seen->indexOfChild(row) == 1 && row->parent() == seen);
        QVERIFY(seen->role() != QAccessible::List); // or readers count all rows before they speak
        list().setSearchText(u"c"_s);
        QTRY_COMPARE(rows(), u"昨日 c"_s);
        // The same interface follows the search: a heading and one note are left, and there is no
        // child for a row that has gone.
        QVERIFY(seen->childCount() == 2 && seen->child(1)->text(QAccessible::Name).startsWith(u'c') && !seen->child(2));
    }

    void deletesOnlyWhatIsShownSelected()
    {
        // Waits for the file operations, so the folder can be compared without polling. Only its
        // top level is listed, which leaves out notes moved to the trash.
        const auto remaining = [this] {
            m_workspace->files().finish();
            return QDir(m_folder->path()).entryList({u"*.md"_s}, QDir::Files, QDir::Name).join(u' ').remove(u".md"_s);
        };
        act(u"click b"_s);
        act(u"ctrl d"_s);
        list().setSearchText(u"c"_s); // neither has a row now
        QTRY_COMPARE(rows(), u"昨日 c"_s);
        // The selection made before the search has no rows now, so the key must delete nothing.
        act(u"Ctrl+Backspace"_s);
        QCOMPARE(remaining(), u"a b c d"_s);
        act(u"click c"_s);
        list().setSearchText({});
        QTRY_COMPARE(rows(), u"今日 a b 昨日 c d"_s);
        // Starts from c, whose selection outlasted the search, and adds d. Both are deleted in one
        // step, and a single undo brings both back.
        act(u"Shift+Down"_s);
        act(u"Ctrl+Backspace"_s);
        QCOMPARE(remaining(), u"a b"_s);
        m_workspace->undoManager().undo();
        QCOMPARE(remaining(), u"a b c d"_s);
    }

    void namesNotesInPlace()
    {
        // Looked up again at each use, so that no pointer outlives its field.
        const auto field = [this] { return view().findChild<RowNameField *>(); };
        act(u"click b"_s);
        m_workspace->naming().editNote(path(u"b"_s));
        QTest::keyClick(field(), Qt::Key_PageDown); // the rows don't hear it
        // The result is B and not bB: the field begins with the old name selected, and typing
        // replaces it.
        QTest::keyClicks(field(), u"B"_s);
        write(u"e"_s, 0, 3); // what comes meanwhile takes nothing from who types
        QTRY_COMPARE(rows(), u"今日 e a b 昨日 c d"_s);
        // The new note pushes b down by a row, and the field must go with it. 50 pixels leave room
        // for the field's place within the row.
        QTRY_VERIFY(std::abs(field()->geometry().center().y() - middle(u"b"_s).y()) < 50);
        QTest::keyClick(field(), Qt::Key_Return);
        QTRY_COMPARE(rows(), u"今日 e a B 昨日 c d"_s);
        // The selection follows the note to its new path, and the keys belong to the rows again.
        QTRY_COMPARE(names(view().selectedNotes()), u"B"_s);
        QVERIFY(view().hasFocus());

        m_workspace->naming().editNote(path(u"c"_s));
        QTRY_VERIFY(field());
        QTest::keyClicks(field(), u"x"_s);
        // Escape gives up the x, so c keeps its name to the end of the case.
        QTest::keyClick(field(), Qt::Key_Escape);
        m_workspace->naming().editNote(path(u"d"_s));
        // Typed to whatever has the focus, which shows that the field for d took it without a
        // click.
        QTest::keyClicks(m_workspace->naming().note().isEmpty() ? nullptr : QApplication::focusWidget(), u"D"_s);
        // A click elsewhere keeps the typed name, unlike Escape, and d becomes D.
        act(u"click a"_s);
        QTRY_COMPARE(rows(), u"今日 e a B 昨日 c D"_s);
    }

    void menus_data()
    {
        QTest::addColumn<QStringList>("notes");
        QTest::addColumn<SidebarItem>("place");
        QTest::addColumn<QString>("titles");
        // In the expected titles a bar stands for a separator.
        const SidebarItem all, templates{SidebarItem::Kind::Templates, {}};
        QTest::newRow("note") << QStringList{u"a"_s} << all
                              << u"ピン留め|メモの名前を変更 移動 テンプレートにする ファイルマネージャーで表示 パス名をコピー|メモをアーカイブ メモを削除"_s;
        QTest::newRow("pinned") << QStringList{u"d"_s} << all
                                << u"ピンを外す|メモの名前を変更 移動 テンプレートにする ファイルマネージャーで表示 パス名をコピー|メモをアーカイブ メモを削除"_s;
        QTest::newRow("template") << QStringList{u"_Templates/t"_s} << templates
                                  << u"このテンプレートで新規メモ|ピン留め|メモの名前を変更 ファイルマネージャーで表示 パス名をコピー|メモをアーカイブ メモを削除"_s;
        // No files are written for the archived and trashed notes, their paths are enough. The
        // folder inside the archive names the place the note goes back to.
        QTest::newRow("archived") << QStringList{u"_Archive/仕事/x"_s} << all << u"仕事に戻す ファイルマネージャーで表示 パス名をコピー|メモを削除"_s;
        QTest::newRow("trashed") << QStringList{u".trash/y"_s} << all << u"未分類に戻す|完全に削除…"_s;
        QTest::newRow("several") << QStringList{u"a"_s, u"d"_s} << all << u"2 件をピン留め 2 件のパス名をコピー 2 件を移動|2 件をアーカイブ 2 件を削除"_s;
        QTest::newRow("several trashed") << QStringList{u".trash/y"_s, u".trash/z"_s} << all << u"2 件を未分類に戻す|2 件を完全に削除…"_s;
        // With one note outside the trash, the menu is that of ordinary notes.
        QTest::newRow("trashed and not") << QStringList{u".trash/y"_s, u"d"_s} << all << u"2 件をピン留め 2 件のパス名をコピー 2 件を移動|2 件をアーカイブ 2 件を削除"_s;
    }
    void menus()
    {
        QFETCH(QStringList, notes);
        QFETCH(SidebarItem, place);
        QVERIFY(QDir(m_folder->path()).mkpath(u"_Templates"_s));
        write(u"_Templates/t"_s, 0, 1);
        // The library must know the template before the menu is filled.
        QTRY_COMPARE(m_workspace->library().templates().size(), 1);
        // Pinned for each row of the table. A selection of a and d still offers to pin, because a
        // isn't pinned.
        m_workspace->togglePin(path(u"d"_s));
        list().setPlace(place);
        for (QString &note : notes)
            note = path(note);
        QMenu menu;
        fillNoteMenu(menu, *m_workspace, notes);
        QString titles;
        for (const QAction *action : menu.actions())
            titles += action->isSeparator() ? u"|"_s : action->text() + u' ';
        // A space follows each title, and the one before a bar is dropped here. "A B |C " becomes
        // "A B|C".
        QTEST(titles.replace(u" |"_s, u"|"_s).trimmed(), "titles");
        // Matches the entry for one note and that for several, whose text begins with the number.
        // The paths are copied in the order given, one to a line.
        for (QAction *action : menu.actions()) {
            if (!action->text().endsWith(u"パス名をコピー"_s))
                continue;
            action->trigger();
            QCOMPARE(QGuiApplication::clipboard()->text(), notes.join(u'\n'));
        }
    }

    void menusMeanTheNoteWhateverItsNameIsByThen()
    {
        QMenu menu;
        // Filled while the note is still called a. What the menu does later must reach this note
        // under its new name.
        fillNoteMenu(menu, *m_workspace, {path(u"a"_s)});
        m_workspace->files().rename(path(u"a"_s), u"e"_s);
        // The renaming has to be done on disk, or the next line would write into the old note
        // instead of making another.
        m_workspace->files().finish();
        write(u"a"_s, 0, 1); // another one
        menu.actions().last()->trigger(); // throws it away
        m_workspace->files().finish();
        // The renamed note is in the trash, and the new one that took its old name is untouched.
        QVERIFY(QFileInfo::exists(path(u".trash/e"_s)));
        QVERIFY(QFileInfo::exists(path(u"a"_s)));
    }
};

QTEST_MAIN(NoteListColumnTest)
#include "NoteListColumnTest.moc"
