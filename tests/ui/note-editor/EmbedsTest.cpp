/*
 * Runs a real editor on a folder of small test files and checks how links to pictures, recordings
 * and other files are drawn, pasted, clicked and reported when nothing can be shown. A Note writes
 * its files, opens the editor on them and is then compared by its text, its selection or the sizes
 * of its drawn blocks. Files are read and copied in while the event loop runs, so checks on them
 * wait with the QTRY macros. Tests that need an exact order hold the disk back with a semaphore in
 * SystemCalls::onDisk and open it again later. In the rows, "‸" and "^" mark carets and selections
 * and are taken out before the editor gets the text.
 */
#include "core/session/NoteEditorFactory.h"
#include "core/markdown/InlineAnalyzer.h"
#include "ui/note-editor/EditorController.h"
#include "ui/media/LinkedFiles.h"
#include "ui/media/SeenFiles.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/writing/EditorHost.h"
#include "ui/writing/MissingFile.h"
#include "ui/writing/embeds/DrawnPictures.h"
#include "ui/text/TextSurface.h"
#include "tests/base/PowerCut.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QDir>
#include <QFileInfo>
#include <QImage>
#include <QMenu>
#include <QMimeData>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QScrollBar>
#include <QSemaphore>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

/// A note beside two pictures and another file, in a window.
struct Note {
    explicit Note(const QString &text)
    {
        // The shapes tell the pictures apart by size alone: a.png is twice as wide as it is high,
        // b.png is square. Many expected sizes and click points below rest on these numbers.
        for (const auto &[name, size] : {std::pair(u"a.png"_s, QSize(100, 50)), {u"b.png"_s, QSize(50, 50)}}) {
            QImage image(size, QImage::Format_RGB32);
            image.fill(Qt::red);
            image.save(folder.filePath(name));
        }
        write(u"c.zip"_s, "PK");
        write(u"ton.wav"_s, "RIFF");
        // This file exists but can't be decoded, which is another case than a name with no file
        // behind it.
        write(u"broken.png"_s, "no picture");
        // The editor gets pointers to sources and requests, so both must exist before it and
        // outlive it. They do because they are declared above it.
        editor = std::make_unique<EditorController>(NoteEditorSetup{
            .text = text,
            .folder = folder.path(),
            .sources = &sources,
            .requests = &requests,
        });
        // Scroll positions and click points in the tests are pixels, so the size of the view is
        // fixed.
        editor->editorScrollView()->resize(600, 400);
        editor->editorScrollView()->show();
        editor->focusEditor();
        // Showing and focusing leave events behind. They are handled now so that no test begins in
        // the middle of them.
        QCoreApplication::processEvents();
    }

    // The file is closed when the function returns, so the bytes are there for whoever reads it
    // next. A failing QVERIFY leaves only this function: the test is marked as failed, but the
    // caller goes on.
    void write(const QString &name, const QByteArray &bytes) const
    {
        QFile file(folder.filePath(name));
        QVERIFY(file.open(QFile::WriteOnly));
        file.write(bytes);
    }
    // Casting to a reference throws std::bad_cast if the surface is no EditorHost, so no caller
    // has to check for null.
    EditorHost &host() const { return dynamic_cast<EditorHost &>(*editor->textSurface()); }
    /// The sizes of what a line shows in place of its text.
    QList<QSize> shown(qsizetype offset) const
    {
        // A line shown as text has no placed block. The null pointer then ends the loop before its
        // first turn, and the list stays empty. The 500 is the width offered to each item: the
        // card of a web page fills it, while a picture 100 wide keeps its size.
        const PlacedBlock *placed = host().blocks().at(offset);
        QList<QSize> sizes;
        for (qsizetype i = 0; placed && i < placed->block->items().size(); ++i)
            sizes.append(placed->block->itemSize(i, 500).toSize());
        return sizes;
    }

    // Members are destroyed from the last to the first. The editor goes while its sources and
    // callbacks still exist, and the folder is deleted at the very end.
    QTemporaryDir folder;
    // Attached files go into the same folder the note reads from. No note.md is ever written
    // there; only its path is handed over.
    EditorSources sources{.attachments = [this] {
        return EditorSources::Attachments{AttachmentStore(folder.path()), folder.filePath(u"note.md"_s)};
    }};
    // The callbacks note down what the editor asks for, so a test can compare it. Of the file only
    // the name is kept, since the path of the temporary folder differs from run to run.
    EditorRequests requests{
        .previewFile = [this](const QString &file) { previewed = QFileInfo(file).fileName(); },
        .tellNotAttached = [this](const FileError &error) { untaken = error.code; },
    };
    QString previewed;
    int untaken = 0;
    std::unique_ptr<EditorController> editor;
};

} // namespace

// A slot ending in _data fills the table for the slot it is named after, which then runs once per
// row with a fresh Note. SystemCalls::onDisk and the static semaphores outlast a row, so a test
// that changes them has to put them back.
class EmbedsTest : public QObject {
    Q_OBJECT
private slots:
    // Sends the standard paths to test locations, so that a run leaves the user's own settings and
    // caches alone.
    void initTestCase() { QStandardPaths::setTestModeEnabled(true); }

    void linesShowWhatTheyName_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<QList<QSize>>("sizes");
        const QSize picture(100, 50), square(50, 50);
        QTest::newRow("one") << u"  ![](a.png)"_s << QList{picture};
        // As long as one picture in the row can be drawn, the missing one keeps a place, expected
        // at 100 by 50. Without any that can be drawn, as in "all missing", the line stays text.
        QTest::newRow("beside each other, and one is missing") << u"![](a.png) ![[b.png]] ![](weg.png)"_s << QList{picture, square, picture};
        QTest::newRow("one is broken") << u"![](a.png) ![](broken.png)"_s << QList{picture, picture};
        // The height follows the width: 40 of 100 wide makes 20 of 50 high.
        QTest::newRow("a fixed width") << u"![](a.png) <!-- vantu-width: 40 -->"_s << QList{QSize(40, 20)};
        QTest::newRow("all missing") << u"![](weg.png)"_s << QList<QSize>();
        QTest::newRow("broken") << u"![](broken.png)"_s << QList<QSize>();
        // Words beside the picture keep the whole line as text, though the file is there.
        QTest::newRow("in a sentence") << u"da ![](a.png)"_s << QList<QSize>();
        QTest::newRow("another file") << u"[Archiv](c.zip)"_s << QList{QSize(240, 64)};
        QTest::newRow("a missing file") << u"[Archiv](weg.zip)"_s << QList<QSize>();
        // Only the title "preview" turns a web link into a card; the last row has the same address
        // without it and shows nothing.
        QTest::newRow("a web page") << u"[Seite](https://example.invalid/ \"preview\")"_s << QList{QSize(500, 80)};
        QTest::newRow("a web link") << u"[Seite](https://example.invalid/)"_s << QList<QSize>();
    }
    void linesShowWhatTheyName()
    {
        QFETCH(QString, line);
        QFETCH(QList<QSize>, sizes);
        // The heading and its line break take up 4 characters, so the tested line begins at offset
        // 4.
        const Note note(u"# 題\n"_s + line + u"\n終"_s);
        QTRY_COMPARE(note.shown(4), sizes);
    }

    /// Somebody reads on while the pictures above get another size.
    void whatIsReadStaysWhereItIs()
    {
        // neu.png is missing at first, so both lines above the reader will grow: one from 50 to
        // 300 high, the other from a missing picture to one 300 high.
        const Note note(u"# 題\n![](a.png)\n![](neu.png)\n"_s + u"行\n"_s.repeated(80));
        TextSurface &surface = *note.editor->textSurface();
        QScrollBar *bar = note.editor->editorScrollView()->verticalScrollBar();
        QTRY_COMPARE(note.shown(4), QList{QSize(100, 50)});
        QCoreApplication::processEvents();
        bar->setValue(900);
        // With the bar at 900, a point at 1000 lies about 100 below the upper edge of the view, so
        // the line followed is one that can be seen.
        const qsizetype line = surface.caretAt(QPointF(60, 1000)).offset;
        // The place within the view, not within the text: the top of the line less what is
        // scrolled away. It only stays the same if the bar moves by as much as the pictures grow.
        const auto place = [&] { return surface.flow().caretRect({line}).top() - bar->value(); };
        const qreal before = place();
        const qreal height = surface.flow().height();

        QImage taller(100, 300, QImage::Format_RGB32);
        taller.fill(Qt::blue);
        taller.save(note.folder.filePath(u"a.png"_s));
        taller.save(note.folder.filePath(u"neu.png"_s));
        // Giving up the input and taking it back is what prompts the editor to look at the files
        // again.
        surface.dropInput();
        surface.takeInput();
        // The known picture adds 250 and the new one up to 300, less what its line took up before.
        // More than 450 is only reached once both are drawn.
        QTRY_VERIFY(surface.flow().height() > height + 450);
        QCoreApplication::processEvents();
        QCOMPARE(place(), before);
    }

    // The rows show where a file goes when the caret isn't on an empty line. Plain text is split
    // at the caret, a title stays whole with the file below it, and at the start of an item or
    // heading the file goes above, so the marker keeps its text. An empty item gives way to the
    // file. Beside a picture it joins the row with a space between.
    void filesComeInOnLinesOfTheirOwn_data()
    {
        QTest::addColumn<QString>("before");
        QTest::addColumn<QString>("after");
        QTest::newRow("in a line") << u"ab‸cd"_s << u"ab\n![](b.png)\n‸cd"_s;
        QTest::newRow("at its end") << u"ab‸\ncd"_s << u"ab\n![](b.png)\n‸cd"_s;
        QTest::newRow("below the title") << u"# a‸b\nc"_s << u"# ab\n![](b.png)\n‸c"_s;
        QTest::newRow("above an item") << u"- a\n- ‸b"_s << u"- a\n![](b.png)\n- ‸b"_s;
        QTest::newRow("above a heading") << u"a\n## ‸b"_s << u"a\n![](b.png)\n## ‸b"_s;
        QTest::newRow("in place of an empty item") << u"- a\n- ‸\nb"_s << u"- a\n![](b.png)\n‸b"_s;
        QTest::newRow("beside a picture") << u"![](a.png)‸"_s << u"![](a.png) ![](b.png)‸"_s;
        QTest::newRow("before a picture") << u"‸![](a.png)"_s << u"![](b.png)‸ ![](a.png)"_s;
    }
    void filesComeInOnLinesOfTheirOwn()
    {
        QFETCH(QString, before);
        const qsizetype caret = before.indexOf(u'‸');
        // Taking out the mark changes "before" itself. From here on it is the plain text, which
        // the undo at the end has to bring back.
        const Note note(before.remove(caret, 1));
        TextSurface &surface = *note.editor->textSurface();
        const auto isRow = [](const PlacedBlock &placed) { return placed.block->isRow(); }; // and not what stands there until the picture is read
        // No row has more than one picture, so the count of "!" is also the number of picture rows
        // to wait for.
        QTRY_COMPARE(std::ranges::count_if(note.host().blocks().all(), isRow), before.count(u'!'));
        surface.setSelectedRange({caret, 0});
        // Until the drive has answered, nobody knows that it can stand beside another picture.
        QTRY_VERIFY(LinkedFiles::shared().find(u"b.png"_s, LinkedFiles::Kind::Link, note.folder.path()));
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(note.folder.filePath(u"b.png"_s))});
        QVERIFY(surface.canRead(files) && surface.readSelection(files));
        QFETCH(QString, after);
        // The caret is put back into the text as a mark, so one comparison covers both the text
        // and the place where typing goes on.
        QTRY_COMPARE(QString(surface.text()).insert(surface.selectedRange().location, u'‸'), after);
        Commands::send(Command::undo, &surface);
        QCOMPARE(surface.text(), before);
    }

    void copiesAreDrawnAgain_data()
    {
        QTest::addColumn<TextRange>("copied");
        QTest::addColumn<TextRange>("replaced");
        QTest::addColumn<QString>("after");
        // In the text below, the pictures are at 0 and 11, "xyz" at 22 and the card at 26. The
        // range {10, 11} is thus the second picture with the space before it, and {24, 0} the
        // place before "z". That space is dropped where the picture gets a line of its own.
        QTest::newRow("a picture in a text") << TextRange{10, 11} << TextRange{24, 0} << u"![](a.png) ![](b.png)\nxy\n![](b.png)\n‸z\n[c](c.zip)"_s;
        QTest::newRow("a card in a text") << TextRange{26, 10} << TextRange{24, 1} << u"![](a.png) ![](b.png)\nxy\n[c](c.zip)\n‸[c](c.zip)"_s;
        QTest::newRow("a picture beside others") << TextRange{0, 10} << TextRange{21, 0} << u"![](a.png) ![](b.png) ![](a.png)‸\nxyz\n[c](c.zip)"_s;
        // The copy brings its space along, but at the start of the row none is left in front of
        // it.
        QTest::newRow("a picture for another") << TextRange{10, 11} << TextRange{0, 10} << u"![](b.png)‸ ![](b.png)\nxyz\n[c](c.zip)"_s;
        QTest::newRow("text") << TextRange{22, 2} << TextRange{24, 0} << u"![](a.png) ![](b.png)\nxyxy‸z\n[c](c.zip)"_s;
    }
    void copiesAreDrawnAgain()
    {
        const QString before = u"![](a.png) ![](b.png)\nxyz\n[c](c.zip)"_s;
        const Note note(before);
        TextSurface &surface = *note.editor->textSurface();
        // Both blocks, the row with its two pictures and the card, must be drawn before anything
        // is copied.
        QTRY_VERIFY(note.host().blocks().all().size() == 2 && note.shown(0).size() == 2);
        QFETCH(TextRange, copied);
        QFETCH(TextRange, replaced);
        surface.setSelectedRange(copied);
        // The copy is taken while the first range is still selected. Selecting the second range
        // only decides what gets replaced.
        const auto data = surface.writeSelection();
        surface.setSelectedRange(replaced);
        QVERIFY(surface.readSelection(*data));
        QTEST(QString(surface.text()).insert(surface.selectedRange().location, u'‸'), "after");
        Commands::send(Command::undo, &surface);
        QCOMPARE(surface.text(), before);
    }

    /// Nobody has to leave the window for it.
    void whatComesOrChangesIsShown()
    {
        const Note note(u"x\n![](a.png)\n![](neu.png)\n"_s);
        TextSurface &surface = *note.editor->textSurface();
        QTRY_COMPARE(note.shown(2), QList{QSize(100, 50)});
        QImage image(80, 160, QImage::Format_RGB32);
        image.fill(Qt::blue);
        image.save(note.folder.filePath(u"a.png"_s));
        // A repaint is the only prompt given after the file was changed.
        surface.update();
        QTRY_COMPARE(note.shown(2), QList{QSize(80, 160)});

        // Who writes a file may be seen at it.
        note.write(u"a.png"_s, "half a picture");
        SeenFiles::shared().lookAgain();
        QTRY_COMPARE(note.shown(2), QList<QSize>());
        image.save(note.folder.filePath(u"a.png"_s));
        SeenFiles::shared().lookAgain();
        QTRY_COMPARE(note.shown(2), QList{QSize(80, 160)});

        const QTemporaryDir elsewhere;
        image.save(elsewhere.filePath(u"neu.png"_s));
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(elsewhere.filePath(u"neu.png"_s))});
        surface.setSelectedRange({surface.text().size(), 0});
        static QSemaphore disk; // else the link is there before anything can be typed
        // The hook waits until the semaphore is released further down on this thread. So the
        // copying has to run on another thread, or readSelection would never return.
        SystemCalls::onDisk = [](int) { disk.acquire(); };
        QVERIFY(surface.readSelection(files));
        // Typing at the start moves the place where the link has to go. It must still arrive at
        // the end and not at the old offset.
        surface.setSelectedRange({0, 0});
        surface.insertText(u"more words than stand here so far "_s);
        disk.release(1000); // sizes of pictures may be noted down meanwhile
        // The text names two pictures, so a third block means the pasted link has arrived. The
        // comparison below ends at "![](" because the name of the copy is left open.
        QTRY_COMPARE(note.host().blocks().all().size(), 3);
        SystemCalls::onDisk = nullptr;
        QVERIFY(surface.text().startsWith(u"more words than stand here so far x\n![](a.png)\n![](neu.png)\n![]("_s));
    }

    void whatComesLateLeavesBlocksWhole_data()
    {
        QTest::addColumn<QString>("text"); // what stands between "^" was selected when it was pasted
        QTest::addColumn<QString>("result");
        // With both marks side by side the selection is empty. Pasted paragraphs stay outside
        // tables and get blank lines around them, a quote puts its sign before each new line, and
        // bold text is closed before them and opened again behind them.
        QTest::newRow("before a table") << u"x\n^^|a|b|\n|-|-|\n|1|2|\ny"_s << u"x\np\n\nq\n![]()\n\n|a|b|\n|-|-|\n|1|2|\ny"_s;
        QTest::newRow("in a cell") << u"x\n\n|a|b|\n|-|-|\n|1^^|2|\n\ny"_s << u"x\n\n|a|b|\n|-|-|\n|1|2|\n\np\n\nq\n![]()\n\ny"_s;
        QTest::newRow("behind a rule") << u"x\n\n---^^\ny"_s << u"x\n\n---\np\n\nq\n![]()\ny"_s;
        QTest::newRow("in a quote") << u"x\n> a^^b\ny"_s << u"x\n> ap\n> \n> q\n> ![]()b\ny"_s;
        QTest::newRow("in bold text") << u"a **b^^c** d"_s << u"a **b**p\n\nq\n![]()**c** d"_s;
        // The selection covers the line break and the opening fence. Removing it would leave the
        // code without its beginning, so the fence stays and the pasted text goes in before it.
        QTest::newRow("over half a code block") << u"ab^\n```^\nls\n```\n"_s << u"abp\n\nq\n![]()\n```\nls\n```\n"_s;
        QTest::newRow("a file over half a code block") << u"ab^\n```^\nls\n```\n"_s << u"ab\n![]()\n```\nls\n```\n"_s;
    }
    void whatComesLateLeavesBlocksWhole()
    {
        QFETCH(QString, text);
        QFETCH(QString, result);
        // Both places are counted before the marks are taken out. The last mark has the first one
        // in front of it, hence the 1 less: marks at 2 and 7 give the range from 2 to 6.
        const qsizetype start = text.indexOf(u'^'), end = text.lastIndexOf(u'^') - 1;
        const Note note(text.remove(u'^'));
        TextSurface &surface = *note.editor->textSurface();
        QMimeData data;
        QFile picture(note.folder.filePath(u"a.png"_s));
        QVERIFY(picture.open(QFile::ReadOnly));
        // The name of the row decides what is pasted: a file, or HTML with two paragraphs and the
        // picture inside it as data.
        if (QLatin1StringView(QTest::currentDataTag()).startsWith("a file"_L1))
            data.setUrls({QUrl::fromLocalFile(picture.fileName())});
        else
            data.setHtml(u"<p>p</p><p>q <img src='data:image/png;base64,%1'></p>"_s.arg(QLatin1StringView(picture.readAll().toBase64())));
        static QSemaphore disk;
        SystemCalls::onDisk = [](int) { disk.acquire(); };
        // Declared after the note, so it runs before the note is destroyed, also when a check
        // fails. The semaphore is static and must be empty again, or the next row would get past
        // the disk without waiting.
        const auto reset = qScopeGuard([] {
            disk.release(1000); // whoever still waits there would be waited for
            SystemCalls::onDisk = nullptr;
            disk.acquire(disk.available());
        });
        surface.setSelectedRange(TextRange::between(start, end));
        QVERIFY(surface.readSelection(data));
        surface.setSelectedRange({0, 0});
        surface.insertText(u"w"_s);
        // While the disk is held back, nothing may have been pasted and nothing of the selection
        // removed; only the typed letter is new.
        QCOMPARE(surface.text(), u'w' + text);
        disk.release(100);
        // Matches what stands between "](" and ")". File names are cut out this way, so the
        // results above can say "![]()".
        static const QRegularExpression name(u"(?<=\\]\\()[^)]+"_s);
        QTRY_COMPARE(QString(surface.text()).remove(name).sliced(1), result);
        // The caret stays behind the typed "w" and doesn't jump to what arrived late.
        QCOMPARE(surface.selectedRange(), (TextRange{1, 0}));
        disk.acquire(disk.available());
        // One step takes back the whole paste and leaves the letter that was typed before it
        // arrived.
        surface.undo();
        QCOMPARE(surface.text(), u'w' + text);
    }

    void filesStandApartFromTables_data()
    {
        QTest::addColumn<QString>("text"); // "^" is where the file goes
        QTest::addColumn<QString>("result");
        QTest::newRow("into it") << u"x\n\n|a|b|\n|-|-|\n|1^|2|\ny"_s << u"x\n\n|a|b|\n|-|-|\n|1|2|\n\n![](a.png)\ny"_s;
        QTest::newRow("before it") << u"x\n\n^|a|b|\n|-|-|\n|1|2|\n"_s << u"x\n\n![](a.png)\n\n|a|b|\n|-|-|\n|1|2|\n"_s;
        // Directly below a table, a line would count as one more row, so a blank line has to come
        // between. The next row already has one, and both end up the same.
        QTest::newRow("right below") << u"x\n\n|a|b|\n|-|-|\n|1|2|\n^\ny"_s << u"x\n\n|a|b|\n|-|-|\n|1|2|\n\n![](a.png)\ny"_s;
        QTest::newRow("further below") << u"x\n\n|a|b|\n|-|-|\n|1|2|\n\n^\ny"_s << u"x\n\n|a|b|\n|-|-|\n|1|2|\n\n![](a.png)\ny"_s;
    }
    void filesStandApartFromTables()
    {
        QFETCH(QString, text);
        const qsizetype place = text.indexOf(u'^');
        const Note note(text.remove(place, 1));
        // Only the edit is worked out and applied to a copy of the text. The note itself isn't
        // changed.
        QTEST(insertedBlock(note.host(), {place, 0}, u"![](a.png)"_s).edit->appliedTo(text), "result");
    }

    void theNearestPictureIsShown()
    {
        const Note note(u"x\n![[dup.png]]\n"_s);
        const QString near = note.folder.filePath(u"dup.png"_s), away = note.folder.filePath(u"away"_s);
        QVERIFY(QDir(note.folder.path()).mkdir(u"_Attachments"_s));
        QVERIFY(QFile::copy(note.folder.filePath(u"a.png"_s), note.folder.filePath(u"_Attachments/dup.png"_s)));
        QVERIFY(QFile::copy(note.folder.filePath(u"b.png"_s), near));
        // Returns whether the size shows up in time. QTRY_COMPARE can't be used for this, since it
        // returns without a value.
        const auto shows = [&note](const QSize &size) {
            LinkedFiles::shared().lookAgain();
            return QTest::qWaitFor([&] { return note.shown(2) == QList{size}; });
        };
        // The picture beside the note wins over the one of the same name in _Attachments. Once it
        // is renamed the other takes over, and it gives way again when the first is back.
        QVERIFY(shows({50, 50}));
        QVERIFY(QFile::rename(near, away));
        SeenFiles::shared().lookAgain();
        QVERIFY(shows({100, 50}));
        QVERIFY(QFile::rename(away, near));
        QVERIFY(shows({50, 50}));
    }

    void missingFilesAreNamed_data()
    {
        QTest::addColumn<QString>("symbol");
        QTest::addColumn<QString>("text");
        QTest::newRow("nai.png") << u"photo"_s << u"画像が見つかりません：nai.png"_s;
        QTest::newRow("nai.pdf") << u"doc.richtext"_s << u"PDF が見つかりません：nai.pdf"_s;
        QTest::newRow("Mein Bericht.pdf") << u"doc.richtext"_s << u"PDF が見つかりません：Mein Bericht.pdf"_s;
        QTest::newRow("nai.m4a") << u"music.note"_s << u"オーディオが見つかりません：nai.m4a"_s;
        QTest::newRow("wait.pdf") << u"icloud.and.arrow.down"_s << u"iCloud から読み込み中：wait.pdf"_s; // a stand-in is there
    }

    void missingFilesAreNamed()
    {
        QFETCH(QString, symbol);
        QFETCH(QString, text);
        const Note note(u"x"_s);
        // An empty hidden file of this name is enough to tell a file that is still in iCloud from
        // one that is missing.
        note.write(u".wait.pdf.icloud"_s, {});
        const QString path = note.folder.filePath(QString::fromUtf8(QTest::currentDataTag()));
        const std::optional<MissingFile> expected = MissingFile{symbol, text};
        QTRY_VERIFY(MissingFile::at(path, {}) == expected);
    }

    void aPowerCutLeavesAttachedFilesWhole()
    {
        const Note note(u"x"_s);
        const QTemporaryDir elsewhere;
        const QString file = elsewhere.filePath(u"film.zip"_s);
        const QByteArray contents(100'000, 'f');
        QFile film(file);
        // Flushed, so that all bytes are in the file before it is copied, though it is still open.
        QVERIFY(film.open(QFile::WriteOnly) && film.write(contents) == contents.size() && film.flush());
        const PowerCut cut;
        QByteArray left; // when the note names it
        // Looks at each change of the text at what a power cut would leave just then. The contents
        // must be there as soon as the note names the file, not some time later.
        connect(&note.editor->textSurface()->store(), &TextStore::moved, this, [&] { left = cut.leaves(note.folder.path()).value(u"film.zip"_s); });
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(file)});
        QVERIFY(note.editor->textSurface()->readSelection(files));
        QTRY_VERIFY(note.editor->textSurface()->text().contains("film.zip"_L1));
        QCOMPARE(left, contents);
    }

    void closingDoesntWaitUntilTheDiskHasAttachedFiles()
    {
        static QSemaphore disk, brought;
        SystemCalls::onDisk = [](int) {
            disk.acquire();
            brought.release();
        };
        // The hook is in place and the semaphore empty before the note exists, so nothing gets to
        // the disk unnoticed.
        const Note note(u"x"_s);
        const QTemporaryDir elsewhere;
        const QString file = elsewhere.filePath(u"film.zip"_s);
        QVERIFY(QFile::copy(note.folder.filePath(u"c.zip"_s), file));
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(file)});
        QVERIFY(note.editor->textSurface()->readSelection(files));
        // The disk is only let go further down. If this call waited for it, the test would hang.
        note.editor->finishFiles();
        const QString text = note.editor->textSurface()->text();
        constexpr int fileAndFolders = 3;
        disk.release(1000); // sizes of pictures may be noted down meanwhile
        // Waits up to 5 seconds until the file and its folders are through, so closing early
        // doesn't mean they are skipped.
        QVERIFY(brought.tryAcquire(fileAndFolders, 5000));
        SystemCalls::onDisk = nullptr;
        // Checked last, since a failure returns at once and would leave the disk held back and the
        // hook in place.
        QVERIFY2(text.contains("film.zip"_L1), qPrintable(text));
    }

    /// Where something else stands beside it, an embed shows as it is written.
    void whatHasALineForItselfTellsWhyItShowsNothing_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("![](nai.png)") << u"画像が見つかりません：nai.png"_s;
        QTest::newRow("![[nai.pdf|200]]") << u"PDF が見つかりません：nai.pdf"_s;
        QTest::newRow("![[broken.png]]") << u"表示できないファイルです：broken.png"_s;
        QTest::newRow("![](broken.png)") << u"表示できないファイルです：broken.png"_s;
        // Neither of the last two rows gets a message: one has a word beside the embed, the other
        // names no kind of file.
        QTest::newRow("![[nai.pdf]] a") << QString();
        QTest::newRow("![[nai]]") << QString();
    }

    void whatHasALineForItselfTellsWhyItShowsNothing()
    {
        QFETCH(QString, text);
        const QString line = QString::fromUtf8(QTest::currentDataTag());
        const Note note(u"x\n"_s + line);
        const InlineSpan span = InlineAnalyzer::spans(line, {0, line.size()}, true).first();
        // No message at all counts as an empty text, which is what those rows expect.
        QTRY_COMPARE(MissingFile::behind(span, line, note.folder.path()).value_or(MissingFile()).text, text);
    }

    void whatCantBeTakenIsTold()
    {
        const Note note(u"x"_s);
        QMimeData files;
        files.setUrls({QUrl::fromLocalFile(u"/weg.png"_s), QUrl::fromLocalFile(note.folder.filePath(u"a.png"_s))});
        // The text that comes with the files must not be pasted in their place.
        files.setText(u"weg.png"_s);
        QVERIFY(note.editor->textSurface()->readSelection(files));
        // One file fails and the other still goes in. By the time the error is told, the text must
        // already be complete.
        QTRY_COMPARE(note.untaken, ENOENT);
        QCOMPARE(note.editor->textSurface()->text(), u"![](a.png)\nx"_s);
    }

    /// The others go on being shown.
    void textThatReplacesAPictureGetsALineOfItsOwn_data()
    {
        QTest::addColumn<TextRange>("selected");
        QTest::addColumn<QString>("after");
        // The pictures are at 2, 13 and 24, with spaces at 12 and 23. Taking the first leaves a
        // space before the second; a row may begin with spaces and is still drawn.
        QTest::newRow("the first") << TextRange{2, 10} << u"x\n字‸\n ![](b.png) ![](a.png)\nyz"_s;
        QTest::newRow("one between others") << TextRange{12, 11} << u"x\n![](a.png)\n字‸\n![](a.png)\nyz"_s;
        QTest::newRow("the last") << TextRange{23, 11} << u"x\n![](a.png) ![](b.png)\n字‸\nyz"_s;
        QTest::newRow("with the text before") << TextRange{1, 11} << u"x字‸\n ![](b.png) ![](a.png)\nyz"_s;
        QTest::newRow("with some text behind") << TextRange{23, 13} << u"x\n![](a.png) ![](b.png)\n字‸z"_s;
        QTest::newRow("with all text behind") << TextRange{23, 14} << u"x\n![](a.png) ![](b.png)\n字‸"_s;
        QTest::newRow("all") << TextRange{2, 32} << u"x\n字‸\nyz"_s;
    }
    void textThatReplacesAPictureGetsALineOfItsOwn()
    {
        QFETCH(TextRange, selected);
        QFETCH(QString, after);
        const QString before = u"x\n![](a.png) ![](b.png) ![](a.png)\nyz"_s;
        const Note note(before);
        TextSurface &surface = *note.editor->textSurface();
        QMimeData pasted;
        pasted.setText(u"字"_s);
        // Typing, pasting and composing with an input method reach the text by different ways but
        // must end up the same.
        const QList<std::function<void()>> ways{
            [&] { surface.insertText(u"字"_s); },
            [&] { surface.readSelection(pasted); },
            [&] { surface.setMarkedText(u"じ"_s, {1, 0}); surface.insertText(u"字"_s); },
        };
        for (const auto &write : ways) {
            QTRY_COMPARE(note.shown(2).size(), 3);
            surface.setSelectedRange(selected);
            write();
            QCOMPARE(QString(surface.text()).insert(surface.selectedRange().location, u'‸'), after);
            // The ways may need different numbers of undo steps, so up to three are tried.
            for (int i = 0; i < 3 && surface.text() != before; ++i)
                Commands::send(Command::undo, &surface);
            QCOMPARE(surface.text(), before);
        }
    }

    void recordingsHaveAButton()
    {
        const Note note(u"x\n![](ton.wav)\ny"_s);
        TextSurface &surface = *note.editor->textSurface();
        QTRY_COMPARE(surface.findChildren<QAbstractButton *>(u"play"_s).size(), 1);
        auto *button = surface.findChild<QAbstractButton *>(u"play"_s);
        const auto card = DrawnBlocks::frame(surface.flow(), *note.host().blocks().at(2));
        // The card is measured in the text's coordinates, the button in those of the surface; the
        // origin of the text lies between them.
        QVERIFY(card->translated(surface.textOrigin()).contains(button->geometry()));
        QVERIFY(button->isVisible());
        button->click();
        QCOMPARE(button->accessibleName(), u"一時停止"_s);
        // Hiding the view has to stop the recording, which shows in the button's name changing
        // from pause back to play.
        note.editor->editorScrollView()->hide(); // whoever leaves the note
        QCOMPARE(button->accessibleName(), u"再生"_s);
        note.editor->editorScrollView()->show();
        surface.setSelectedRange({2, 0});
        Commands::send(Command::deleteForward, &surface);
        QTRY_VERIFY(surface.findChildren<QAbstractButton *>(u"play"_s).isEmpty());
    }

    void clicksSelectAndOpen()
    {
        Note note(u"x\n![](a.png) ![](b.png)\n[Archiv](c.zip)"_s);
        TextSurface &surface = *note.editor->textSurface();
        // The middle of one item in a block, in the coordinates of the surface, for clicks to aim
        // at.
        const auto centre = [&](qsizetype offset, qsizetype item) {
            const PlacedBlock *placed = note.host().blocks().at(offset);
            const auto line = surface.flow().lineFor(placed->range.location);
            return (placed->block->itemRects(*line->layout)[item].center() + QPointF(0, line->top) + surface.textOrigin()).toPoint();
        };
        QTRY_VERIFY(note.host().blocks().all().size() == 2 && note.shown(2) == (QList{QSize(100, 50), QSize(50, 50)}));
        QCoreApplication::processEvents();
        // Near an edge, the nearest place for the caret, wherever it was before.
        const QPoint first = centre(2, 0), second = centre(2, 1);
        // The first picture reaches 50 to each side of its middle, the second 25. So 48 and 23 are
        // just inside an edge and 54 is in the gap. Both sides of the gap give 12, the end of the
        // first picture, and not 13.
        for (const auto &[point, caret] : {std::pair(first - QPoint(48, 0), 2), {first + QPoint(48, 0), 12}, {first + QPoint(54, 0), 12},
                                           {second - QPoint(23, 0), 12}, {second + QPoint(23, 0), 23}, {second + QPoint(200, 0), 23}}) {
            surface.setSelectedRange({0, 0});
            QTest::mouseClick(&surface, Qt::LeftButton, {}, point);
            QCOMPARE(surface.selectedRange(), (TextRange{caret, 0}));
        }
        QCOMPARE_GT(surface.caretRect().left(), second.x() + 25 + 3); // not on the picture
        QTest::mouseClick(&surface, Qt::LeftButton, {}, second);
        // A click in the middle selects the picture with the space before it, so deleting it
        // leaves no double space.
        QCOMPARE(surface.selectedRange(), (TextRange{12, 11}));
        QTest::mouseDClick(&surface, Qt::LeftButton, {}, second);
        QTest::mouseRelease(&surface, Qt::LeftButton, {}, second);
        QCOMPARE(note.previewed, u"b.png"_s);
        QTest::mouseClick(&surface, Qt::LeftButton, {}, centre(24, 0));
        QCOMPARE(note.previewed, u"c.zip"_s);
        // Else the name from the last click would still be there and hide that nothing was opened.
        note.previewed.clear();
        const PlacedBlock *card = note.host().blocks().at(24);
        QTest::mouseClick(&surface, Qt::LeftButton, {}, centre(24, 0) + QPoint(int(card->block->itemSize(0, 500).width() / 2) + 20, 0));
        QCOMPARE(note.previewed, QString()); // beside it

        // This menu was made before the text changed, so its places are out of date. Its action
        // must then do nothing, while a new menu removes the picture.
        const auto late = surface.menuFor(second);
        surface.changeText({0, 1}, u"from elsewhere"_s);
        late->actions().value(5)->trigger();
        QCOMPARE(surface.text(), u"from elsewhere\n![](a.png) ![](b.png)\n[Archiv](c.zip)"_s);
        const auto menu = surface.menuFor(second);
        QCOMPARE(menu->actions().value(5)->text(), u"画像を削除"_s);
        menu->actions().value(5)->trigger();
        QCOMPARE(surface.text(), u"from elsewhere\n![](a.png)\n[Archiv](c.zip)"_s);
    }
};

QTEST_MAIN(EmbedsTest)
#include "EmbedsTest.moc"
