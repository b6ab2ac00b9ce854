/*
 * Drives the whole gallery with mouse, keys and menus, and compares the selection, the files
 * listed and what lies on disk. The test has a Workspace, a GalleryModel and a Gallery over a
 * fresh folder; input goes to the GalleryView inside, and the results are read from the model.
 * File names are single digits, so a selection reads as a short string such as "034". Moves to the
 * trash and reading the folder take time, hence the many waiting checks.
 */
#include "core/workspace/Workspace.h"
#include "tests/base/ScratchFile.h"
#include "tests/core/session/MemoryEditor.h"
#include "tests/core/workspace/Agreeing.h"
#include "ui/attachments/Gallery.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/attachments/GalleryView.h"
#include "ui/attachments/TilePainter.h"

#include <QClipboard>
#include <QMenu>
#include <QMimeData>
#include <QPushButton>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// The gallery as people use it: ten files "0" to "9" in rows of four.
class GalleryTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Keeps the questions it is asked and lets the work go ahead. It is handed to the workspace
    // and so has to outlive it.
    Agreeing m_user;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    std::unique_ptr<GalleryModel> m_model;
    std::unique_ptr<Gallery> m_gallery;

    GalleryView &view() const { return *m_gallery->findChild<GalleryView *>(); }
    // Just for the zip files; other names need the full path from the folder.
    QString path(const QString &name) const { return m_folder->filePath(u"_Attachments/"_s + name + u".zip"_s); }
    void write(const QString &name, const QByteArray &text) const { writeScratchFile(m_folder->filePath(name), text); }
    /// "034": what is selected.
    QString selected() const
    {
        // In the order of the list, not of the clicks: in mouse() 8 is selected before 3, 4 and 5
        // and still comes last in "23458".
        QString names;
        for (const AttachmentFile &file : m_model->selectedFiles())
            names += QFileInfo(file.name).completeBaseName();
        return names;
    }
    QString listed() const
    {
        QString names;
        for (const ListedAttachment &listed : m_model->files())
            names += QFileInfo(listed.file.name).completeBaseName();
        return names;
    }
    // In coordinates of the viewport, at the current scroll position; the gallery needs its size
    // and has to be laid out first.
    QPoint tile(int row) const { return view().visualRect(view().model()->index(row, 0)).center(); }
    void click(int row, Qt::KeyboardModifiers modifiers = {}) const { QTest::mouseClick(view().viewport(), Qt::LeftButton, modifiers, tile(row)); }
    void key(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const { QTest::keyClick(&view(), key, modifiers); }
    /// Opens the menu of a tile and chooses an item; answers all of them.
    QString menu(int row, const QString &choice = {}) const
    {
        QContextMenuEvent event(QContextMenuEvent::Mouse, tile(row), view().viewport()->mapToGlobal(tile(row)));
        QCoreApplication::sendEvent(view().viewport(), &event);
        // The event returns with the menu still open, so it can be found as a child of the view.
        QMenu *const menu = view().findChild<QMenu *>();
        QStringList titles;
        QAction *chosen = nullptr;
        for (QAction *action : menu->actions()) {
            titles.append(action->isSeparator() ? u"-"_s : action->text());
            chosen = action->text() == choice ? action : chosen;
        }
        if (chosen)
            chosen->trigger();
        // Deleted by hand, so that the next call finds its own menu and not this one.
        delete menu;
        return titles.join(u' ');
    }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        for (int number = 0; number < 10; ++number)
            write(u"_Attachments/%1.zip"_s.arg(number), "x");
        // File 2 is the one in use, which makes a difference when it is deleted or its notes are
        // looked for.
        write(u"メモ.md"_s, "# メモ\n[図](_Attachments/2.zip)\n");
        // The same object serves all the tests of the class, so earlier questions are removed.
        m_user.asked.clear();
        m_workspace = std::make_unique<Workspace>(m_user);
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        m_model = std::make_unique<GalleryModel>(*m_workspace);
        m_gallery = std::make_unique<Gallery>(*m_workspace, *m_model);
        QVERIFY(m_workspace->openFolder(m_folder->path()));
        m_workspace->list().setPlace(SidebarItem{SidebarItem::Kind::Files, {}});
        m_workspace->list().setSortKey(SortKey::Title);
        // Wide enough for four tiles in a row; the steps of the arrow keys and the selection frame
        // below count on that.
        m_gallery->resize(800, 700);
        m_gallery->show();
        QTRY_COMPARE(listed(), u"0123456789"_s);
    }
    void cleanup()
    {
        // From the outside in: the gallery uses the model, and both use the workspace.
        m_gallery.reset();
        m_model.reset();
        m_workspace->saveOrPreserveAll();
        m_workspace.reset();
    }

    void mouse()
    {
        QTest::mousePress(view().viewport(), Qt::LeftButton, {}, tile(2));
        QCOMPARE(selected(), u"2"_s); // before the button goes up
        QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, tile(2));
        click(8, Qt::ControlModifier);
        QCOMPARE(selected(), u"28"_s);
        // Taken out and put back in, which makes 2 the start of the range: Shift on 5 then adds 2
        // to 5, and 8 stays.
        click(2, Qt::ControlModifier);
        click(2, Qt::ControlModifier);
        click(5, Qt::ShiftModifier);
        QCOMPARE(selected(), u"23458"_s);
        // A further Shift click adds 1 and drops nothing of what was selected before.
        click(1, Qt::ShiftModifier);
        QCOMPARE(selected(), u"123458"_s);
        QTest::mousePress(view().viewport(), Qt::LeftButton, {}, tile(4));
        QCOMPARE(selected(), u"123458"_s); // all of them may be dragged
        QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, tile(4));
        // No drag followed, so letting go narrows the selection to the tile under the pointer.
        QCOMPARE(selected(), u"4"_s);

        // The margin beside the first tile: a press there clears the selection and starts a frame.
        QTest::mousePress(view().viewport(), Qt::LeftButton, {}, QPoint(5, 5));
        QVERIFY(selected().isEmpty());
        QTest::mouseMove(view().viewport(), tile(1));
        QTest::mouseMove(view().viewport(), tile(5));
        // Tile 5 is the second one in the second row, so the frame covers two columns and two
        // rows: 0, 1, 4 and 5.
        QCOMPARE(selected(), u"0145"_s);
        QTest::mouseRelease(view().viewport(), Qt::LeftButton, {}, tile(5));

        QSignalSpy opened(&view(), &GalleryView::openRequested);
        QTest::mouseDClick(view().viewport(), Qt::LeftButton, {}, tile(3));
        // value() gives an empty entry if no signal came, so the comparison fails instead of
        // reading past the end.
        QCOMPARE(opened.value(0).value(0).toString(), path(u"3"_s));
        QCOMPARE(selected(), u"3"_s);
    }

    void keys()
    {
        // Return with nothing selected must neither select nor upset anything; the next key starts
        // at the first file.
        key(Qt::Key_Return);
        key(Qt::Key_Down);
        QCOMPARE(selected(), u"0"_s); // the first key selects the first file
        // Left and Up have nowhere to go from 0; Right leads to 1, and Down adds a row of four: 5.
        for (const Qt::Key step : {Qt::Key_Left, Qt::Key_Up, Qt::Key_Right, Qt::Key_Down})
            key(step);
        QCOMPARE(selected(), u"5"_s);
        // From 5 to 6; Down would lead to 10, which doesn't exist, so the last file is taken.
        key(Qt::Key_Right);
        key(Qt::Key_Down);
        QCOMPARE(selected(), u"9"_s); // the last row is short
        key(Qt::Key_Down);
        QCOMPARE(selected(), u"9"_s);
        // One row up from 9 is 5, and the files between are selected with them.
        key(Qt::Key_Up, Qt::ShiftModifier);
        QCOMPARE(selected(), u"56789"_s);
        view().performCommand(Command::selectAll);
        QCOMPARE(selected(), u"0123456789"_s);
        key(Qt::Key_Home);
        view().performCommand(Command::copy);
        QCOMPARE(QGuiApplication::clipboard()->mimeData()->urls(), QList{QUrl::fromLocalFile(path(u"0"_s))});
    }

    void removeAndUndo()
    {
        click(3);
        click(4, Qt::ControlModifier);
        key(Qt::Key_Backspace, Qt::ControlModifier);
        QTRY_COMPARE(listed(), u"01256789"_s);
        // The file after the removed ones is selected, so that the keys can go on from there.
        QCOMPARE(selected(), u"5"_s);
        // No note uses 3 or 4, and they can be brought back, so nobody is asked.
        QVERIFY(m_user.asked.isEmpty());
        m_workspace->undoManager().undo();
        QTRY_COMPARE(listed(), u"0123456789"_s);
        QVERIFY(!m_workspace->openNotes().active()); // a file that came back is no note
        m_workspace->undoManager().redo();
        QTRY_COMPARE(listed(), u"01256789"_s);

        // Row 2 is file 2 here, which a note uses: this time there is a question. Its title and
        // its explanation are kept with a bar between them.
        menu(2, u"削除"_s);
        QCOMPARE(m_user.asked, QStringList(u"このファイルを削除してもよろしいですか？|1 件のメモで使われています。"_s));
        QTRY_COMPARE(listed(), u"0156789"_s);
        m_model->setFilter(AttachmentFilter::Trash);
        QTRY_COMPARE(listed(), u"234"_s);
        // What lies in the trash can't be copied, and its menu offers other items as well.
        QVERIFY(!view().commandState(Command::copy)->enabled);
        click(0);
        // Row 0 of the trash is file 2; putting it back leaves 3 and 4, the two files that the
        // next question counts.
        QCOMPARE(menu(0, u"戻す"_s), u"クイックルック ファイルマネージャーで表示 - 戻す 完全に削除…"_s);
        QTRY_COMPARE(listed(), u"34"_s);
        QTRY_VERIFY(QFileInfo::exists(path(u"2"_s)));
        m_user.asked.clear();
        m_gallery->findChild<QPushButton *>()->click();
        QCOMPARE(m_user.asked, QStringList(u"添付ファイルのゴミ箱を空にしますか？|ゴミ箱の 2 件のファイルをコンピュータのゴミ箱に移動します。"_s));
        QTRY_VERIFY(listed().isEmpty());
    }

    /// A drive may take its time.
    void whatIsThrownAwayLeavesTheListsAtOnce()
    {
        // Moves take turns. As long as this copy is held, the one started below has to wait, which
        // stands in for a slow drive.
        LinkRewriter::Turn other; // something else is being moved
        m_workspace->openNotes().links().whenReady([&other](const LinkRewriter::Turn &turn) { other = turn; });
        QTRY_VERIFY(other.use_count() > 0);
        click(3);
        key(Qt::Key_Backspace, Qt::ControlModifier);
        // The list lets go of the file although it is still in its old place, as the next line
        // shows.
        QTRY_COMPARE(listed(), u"012456789"_s);
        QVERIFY(QFileInfo::exists(path(u"3"_s)));
        // Gives up the turn, so the waiting move can happen; the file must not show up again in
        // between.
        other.reset();
        QTRY_COMPARE(m_model->count(AttachmentFilter::Trash), 1);
        QCOMPARE(listed(), u"012456789"_s);
    }

    void newFilesPushNothingAway()
    {
        // Too low for all the rows, so the view has to scroll.
        m_gallery->resize(800, 300);
        view().scrollTo(view().model()->index(9, 0));
        const int height = tile(9).y();
        // These four sort before 9 and make up a whole row, so 9 moves from row 9 to row 13. Its
        // height on the screen has to stay the same, which means that the view scrolls along.
        for (const QString &name : {u"00"_s, u"01"_s, u"02"_s, u"03"_s})
            write(u"_Attachments/%1.zip"_s.arg(name), "x");
        m_workspace->refresh();
        QTRY_COMPARE(view().model()->rowCount(), 14);
        QCOMPARE(tile(13).y(), height);
    }

    void aTextAmongTheFilesIsNoNote()
    {
        write(u"_Attachments/記録.md"_s, "# 記録");
        m_workspace->refresh();
        QTRY_COMPARE(listed(), u"0123456789記録"_s);
        m_model->select({m_folder->filePath(u"_Attachments/記録.md"_s)});
        // Deleting and undoing go the way of an attachment, although the suffix is that of a note.
        key(Qt::Key_Backspace, Qt::ControlModifier);
        QTRY_COMPARE(listed(), u"0123456789"_s);
        QTRY_COMPARE(m_model->count(AttachmentFilter::Trash), 1);
        m_workspace->refresh();
        QTRY_VERIFY(!m_workspace->library().isLoading());
        // That something doesn't happen can't be waited for, so a note wrongly added gets some
        // time to appear. The one note counted is メモ.md.
        QTest::qWait(200);
        QCOMPARE(m_workspace->library().notes().size(), 1);
        m_workspace->undoManager().undo();
        QTRY_COMPARE(listed(), u"0123456789記録"_s);
        QVERIFY(!m_workspace->openNotes().active());
        QTest::qWait(200);
        QCOMPARE(m_workspace->library().notes().size(), 1);
    }

    void aFileThatComesBackHasItsPicture()
    {
        const QString file = m_folder->filePath(u"a.png"_s), trashed = file + u".trashed"_s;
        QImage red(100, 100, QImage::Format_RGB32);
        red.fill(Qt::red);
        // The format is named because the suffix ".trashed" doesn't tell it.
        QVERIFY(red.save(trashed, "PNG"));
        TilePainter tiles;
        // Paints a single tile and answers the colour at a point within its picture: the middle
        // across, near the top.
        const auto shownColour = [&] {
            QImage canvas(160, 178, QImage::Format_RGB32);
            QPainter painter(&canvas);
            tiles.paint(painter, {}, {.attachment = {.file = {.path = file}}, .size = canvas.size(), .boxHeight = 136}, false);
            return canvas.pixelColor(80, 20);
        };
        // Asks for the picture while the file is missing. This failure must not be remembered once
        // the file is there.
        QVERIFY(shownColour() != Qt::red);
        QVERIFY(QFile::rename(trashed, file));
        // Paints again on each try, since the picture may be loaded in the background.
        QTRY_COMPARE(shownColour(), QColor(Qt::red));
    }

    void menus()
    {
        click(5);
        // Asking for the menu of a tile outside the selection selects that tile first: 5 gives way
        // to 2.
        QCOMPARE(menu(2, u"パス名をコピー"_s),
                 u"クイックルック 別のアプリで開く ファイルマネージャーで表示 コピー パス名をコピー 名前を変更… - このファイルを使っているメモを探す - 削除"_s);
        QCOMPARE(selected(), u"2"_s);
        QCOMPARE(QGuiApplication::clipboard()->text(), path(u"2"_s));
        // Leaves the files for a search among the notes, so the place and the search are both put
        // back before the files are listed again.
        menu(2, u"このファイルを使っているメモを探す"_s);
        QTRY_COMPARE(m_workspace->list().displayed().noteCount(), 1);
        m_workspace->list().setPlace(SidebarItem{SidebarItem::Kind::Files, {}});
        m_workspace->list().closeSearch();
        QTRY_COMPARE(listed(), u"0123456789"_s);
        click(2);
        click(4, Qt::ControlModifier);
        // With two files selected the items give their number, and those meant for a single file,
        // such as renaming, are left out.
        QCOMPARE(menu(4), u"クイックルック ファイルマネージャーで表示 2 件をコピー 2 件のパス名をコピー - 2 件を削除"_s);
    }

    void notesThatUseAFileWithAMinusInItsName()
    {
        // In a search, a word with a minus in front excludes. The name has to be looked for as it
        // is, or the note that uses the file would be shut out.
        write(u"_Attachments/x -1.zip"_s, "x");
        write(u"別.md"_s, "# 別\n[x](_Attachments/x%20-1.zip)\n");
        m_workspace->refresh();
        QTRY_COMPARE(listed(), u"0123456789x -1"_s);
        QTRY_COMPARE(m_workspace->library().notes().size(), 2);
        // The new file sorts after the digits, so it is at row 10.
        menu(10, u"このファイルを使っているメモを探す"_s);
        QTRY_COMPARE(m_workspace->list().displayed().noteCount(), 1);
        // The count alone could be right for the wrong note, as メモ.md uses a file too.
        QCOMPARE(m_workspace->list().displayed().others[0]->title, u"別"_s);
    }
};

QTEST_MAIN(GalleryTest)
#include "GalleryTest.moc"
