/*
 * Runs the whole Application on a temporary folder and acts on it as a user, another program or
 * the system would. init makes a fresh folder, instance and program for each test; most tests then
 * pass a function to run, which carries it out once the window is active and returns when the
 * program quits. Keys go to whatever widget has the focus, so the tests also check where the
 * keyboard is. Changes on disk are made with plain file writes, and a second start of the program
 * is played by emitting startedAgain. Work that is done in the background is awaited with the QTRY
 * macros.
 */
#include "base/AppFolders.h"
#include "base/AppSettings.h"
#include "base/InterfaceText.h"
#include "base/SingleInstance.h"
#include "core/notes/AttachmentStore.h"
#include "core/notes/NotePaths.h"
#include "core/session/DocumentSession.h"
#include "tests/base/ScratchFile.h"
#include "ui/app/AlertDialog.h"
#include "ui/app/Application.h"
#include "ui/app/ExternalFileWindow.h"
#include "ui/inspector/InspectorPanel.h"
#include "ui/navigation/NoteListView.h"
#include "ui/text/TextSurface.h"

#include <QClipboard>
#include <QDirIterator>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QProcess>
#include <QPushButton>
#include <QTemporaryDir>
#include <QToolButton>
#include <QTest>

#include <atomic>
#include <csignal>
#include <unistd.h>

using namespace Qt::StringLiterals;

/// The whole program with a real folder, as somebody uses it, closes it and ends it.
class ApplicationTest : public QObject {
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<SingleInstance> m_instance;
    // Made with a reference to the instance above, so it has to go first. Members are destroyed in
    // reverse order, which keeps this true without cleanup as well.
    std::unique_ptr<Application> m_program;

    QString path(const QString &name) const { return m_folder->filePath(name); }
    // Replaces the contents in place and tells the program nothing, so tests also use it as the
    // other program that changes a note behind its back.
    void write(const QString &name, const QByteArray &text) const
    {
        QFile file(path(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(text);
    }
    // A missing file gives "(none)", so it can't be taken for an empty one.
    QString read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : u"(none)"_s;
    }
    // Dereferences the active note directly, so opening has to make the note active before the
    // call returns.
    DocumentSession &open(const QString &name) const
    {
        m_program->workspace().openNotes().open(path(name));
        return *m_program->workspace().openNotes().active();
    }
    /// As the user would at the end of the note.
    static void type(DocumentSession &note, const QString &text)
    {
        // The keys below go to the application's focus widget, not to this note. Without the focus
        // here they would land in some other part or, with no focus widget at all, nowhere.
        note.editor().focusEditor();
        note.editor().placeCaretAt(note.editor().displayedText().size());
        QTest::keyClicks(QApplication::focusWidget(), text);
    }
    static QList<ExternalFileWindow *> externalWindows()
    {
        QList<ExternalFileWindow *> windows;
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (auto *window = qobject_cast<ExternalFileWindow *>(widget))
                windows.append(window);
        }
        return windows;
    }
    // Gives the first visible dialog or null. Many tests use the null to show that no message has
    // come up yet.
    static AlertDialog *alert()
    {
        for (QWidget *window : QApplication::topLevelWidgets()) {
            if (auto *dialog = qobject_cast<AlertDialog *>(window); dialog && dialog->isVisible())
                return dialog;
        }
        return nullptr;
    }
    // Needs a visible dialog, since the result of alert is not checked. The loop is left with the
    // click, as that may close the dialog and take its buttons with it.
    static void press(const QString &button)
    {
        for (QPushButton *candidate : alert()->findChildren<QPushButton *>()) {
            if (candidate->text() == button)
                return candidate->click();
        }
        QFAIL(qPrintable(u"There is no button "_s + button));
    }
    // Looks through the buttons of the main window for the exact text. Hidden ones are passed
    // over, so a warning that is not shown can't be pressed.
    void pressWarning(const QString &text)
    {
        for (QAbstractButton *button : m_program->window().findChildren<QAbstractButton *>()) {
            if (button->text() == text && button->isVisible())
                return button->click();
        }
        QFAIL(qPrintable(u"Nothing says "_s + text));
    }
    int run(const std::function<void()> &meanwhile)
    {
        // The timer fires only once the program's event loop runs, so the function acts on a
        // program that is under way. It has to quit the program itself, or run would not return.
        // When the window never becomes active, the program is ended here instead of waiting for
        // good.
        QTimer::singleShot(0, m_program.get(), [&] {
            if (QTest::qWaitForWindowActive(&m_program->window()))
                meanwhile();
            else
                m_program->quit();
        });
        return m_program->run({u"vantu"_s});
    }

private slots:
    /// What a test that was ended had typed would come back into the next one's note, which says the same.
    void initTestCase() { QDir(AppFolders::state()).removeRecursively(); }
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        write(u"a.md"_s, "# a\nfirst\n");
        write(u"b.md"_s, "# b\nsecond\n");
        // The settings outlive each test. The last note would lie in a folder that is gone by now,
        // and the root has to be set before the Application is made.
        Settings::shared().remove(u"workspace.lastNote"_s);
        Settings::shared().set(u"workspace.rootPath"_s, m_folder->path());
        m_instance = std::make_unique<SingleInstance>(u"vantu-test"_s);
        m_program = std::make_unique<Application>(*m_instance);
        m_program->window().resize(1280, 800); // the screen of tests has no room for the sidebar
    }
    void cleanup()
    {
        // The program refers to the instance and must be gone before it.
        m_program.reset();
        m_instance.reset();
    }

    void savesHoweverItEnds_data()
    {
        QTest::addColumn<QString>("way");
        QTest::newRow("the user quits") << u"quit"_s;
        QTest::newRow("the system ends it") << u"SIGTERM"_s;
    }
    void savesHoweverItEnds()
    {
        QFETCH(QString, way);
        const int status = run([&] {
            type(open(u"a.md"_s), u"more"_s);
            // Text that an input method is still composing is not yet part of the note, but it
            // must be saved too: the file has to end in "moreかく".
            QInputMethodEvent composing(u"かく"_s, {});
            QApplication::sendEvent(QApplication::focusWidget(), &composing);
            // Both ways have to lead out of run with status 0. Left to itself, SIGTERM would kill
            // the whole test process, so the status also shows that the signal is turned into an
            // ordinary end.
            if (way == "quit"_L1)
                QVERIFY(Commands::send(Command::quit));
            else
                raise(SIGTERM);
        });
        QCOMPARE(status, 0);
        QCOMPARE(read(u"a.md"_s), u"# a\nfirst\nmoreかく"_s);
    }

    /// The window system's library ends the process in the middle of any call when the display goes.
    void savesTheLastWordsWhenTheProcessIsEnded()
    {
        constexpr auto folderName = "VANTU_TEST_FOLDER";
        // The test runs in two processes. The outer one starts this same executable again with
        // only this test and names its folder in the environment; the inner one finds the
        // variable, types into a note and into a file from elsewhere, and ends itself.
        if (const QString folder = qEnvironmentVariable(folderName); !folder.isEmpty()) { // the process that is ended
            m_program->workspace().openFolder(folder + u"/notes"_s);
            run([&] {
                m_program->workspace().openNotes().open(folder + u"/notes/note.md"_s);
                type(*m_program->workspace().openNotes().active(), u"more"_s);
                emit m_instance->startedAgain({u"vantu"_s, u"outside.md"_s}, folder);
                // The window opens after the signal has returned, so it is awaited before anything
                // is typed into it.
                const auto *window = QTest::qWaitFor([] { return externalWindows().size() == 1; }) ? externalWindows().first() : nullptr;
                type(window->session(), u"more"_s);
                ::_exit(7);
            });
        }
        QVERIFY(QDir(m_folder->path()).mkdir(u"notes"_s));
        write(u"notes/note.md"_s, "# note\n");
        write(u"outside.md"_s, "# outside\n");
        QProcess ended;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(QString::fromLatin1(folderName), m_folder->path());
        ended.setProcessEnvironment(environment);
        ended.start(QCoreApplication::applicationFilePath(), {QString::fromLatin1(QTest::currentTestFunction())});
        QVERIFY(ended.waitForFinished());
        // The status 7 shows that the inner process got as far as its abrupt end. _exit runs no
        // destructors and no exit handlers, yet both files must hold the typed words.
        QCOMPARE(ended.exitCode(), 7);
        QCOMPARE(read(u"notes/note.md"_s), u"# note\nmore"_s);
        QCOMPARE(read(u"outside.md"_s), u"# outside\nmore"_s);
    }

    void livesOnWithoutItsWindow()
    {
        run([&] {
            type(open(u"a.md"_s), u"more"_s);
            // Closing only hides the window. The program runs on, and the note is saved a little
            // later, hence the wait.
            m_program->window().close();
            QVERIFY(!m_program->window().isVisible());
            QTRY_COMPARE(read(u"a.md"_s), u"# a\nfirst\nmore"_s);
            // Somebody starts the program again, for another note.
            emit m_instance->startedAgain({u"vantu"_s, u"b.md"_s}, m_folder->path());
            QTRY_VERIFY(m_program->window().isVisible());
            QCOMPARE(m_program->workspace().openNotes().active()->file(), path(u"b.md"_s));
            QVERIFY(qobject_cast<TextSurface *>(m_program->window().focusWidget()));
            QVERIFY(QDir(m_folder->path()).mkpath(u"旅/京都"_s));
            emit m_instance->startedAgain({u"vantu"_s, u"旅/京都"_s}, m_folder->path());
            QTRY_COMPARE(m_program->workspace().list().place(), SidebarItem::folder(path(u"旅/京都"_s)));
            const QTemporaryDir other;
            const QString inside = other.filePath(u"c.md"_s);
            QVERIFY(QFile::copy(path(u"b.md"_s), inside));
            // A folder and a file in it come together. The folder has to become the root first, so
            // that the file opens as one of its notes and not in a window of its own.
            emit m_instance->startedAgain({u"vantu"_s, other.path(), inside}, m_folder->path());
            QTRY_COMPARE(m_program->workspace().root(), other.path());
            QTRY_VERIFY(m_program->workspace().openNotes().active());
            QCOMPARE(m_program->workspace().openNotes().active()->file(), inside);
            m_program->quit();
        });
    }

    /// Nobody knows when a silent disk answers, and people end a program that stands still.
    void wordsAreSafeBeforeTheFolderIsLeft()
    {
        const QTemporaryDir other;
        run([&] {
            DocumentSession &note = open(u"a.md"_s);
            const auto kept = [] { return QDir(AppFolders::state()).count(); };
            std::atomic<bool> isSafe = false;
            // Occupies the note's background work until a new entry appears in the state folder,
            // for up to 1200 times 50 ms, which is a minute. A save has to wait behind it, like
            // one on a disk that doesn't answer.
            note.work([&isSafe, kept, before = kept()] {
                for (int tries = 0; !isSafe && tries < 1200; ++tries) {
                    QThread::msleep(50);
                    isSafe = kept() > before;
                }
                return true;
            }, [](bool) {});
            type(note, u"more"_s);
            QVERIFY(m_program->workspace().openFolder(other.path()));
            // True only if a copy of the words was put into the state folder while the note's own
            // work was still stuck. The file is read next without waiting, so openFolder may
            // return only after the save.
            QVERIFY(isSafe);
            QCOMPARE(read(u"a.md"_s), u"# a\nfirst\nmore"_s);
            m_program->quit();
        });
    }

    void keysOfMenusAreNotTyped()
    {
        run([&] {
            DocumentSession &note = open(u"a.md"_s);
            note.editor().focusEditor();
            // As the X server tells Ctrl+Alt+1: with a text.
            QTest::sendKeyEvent(QTest::Click, QApplication::focusWidget(), Qt::Key_1, u"1"_s, Qt::ControlModifier | Qt::AltModifier);
            QCOMPARE(note.text(), u"# a\nfirst\n"_s);
            QCOMPARE(m_program->window().columns(), ColumnLayout::Columns::EditorOnly);
            m_program->workspace().showTemplates();
            QCOMPARE(m_program->window().columns(), ColumnLayout::Columns::ListAndEditor);
            m_program->window().setColumns(ColumnLayout::Columns::All);
            m_program->quit();
        });
    }

    /// Return is held a little too long when a note is opened.
    void heldKeysWriteNothingElsewhere()
    {
        run([&] {
            DocumentSession &note = open(u"a.md"_s);
            const auto repeat = [] {
                // The last argument marks the event as a repetition of a key held down. The first
                // one follows no key pressed in this note and must be dropped; after the "x" the
                // same event writes a line break.
                QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {}, u"\r"_s, true);
                QApplication::sendEvent(QApplication::focusWidget(), &key);
            };
            note.editor().focusEditor();
            repeat();
            QCOMPARE(note.text(), u"# a\nfirst\n"_s);
            type(note, u"x"_s);
            repeat();
            QCOMPARE(note.text(), u"# a\nfirst\nx\n"_s);
            m_program->quit();
        });
    }

    /// Nobody needs a mouse to get anywhere, and menus are for the part that had the keyboard.
    void keysLeadToEveryPart()
    {
        run([&] {
            DocumentSession &note = open(u"a.md"_s);
            note.editor().focusEditor();
            QWidget *const text = QApplication::focusWidget();
            // Going to the menus takes the focus from the text, but the command has to stay
            // enabled for the text that had it.
            m_program->window().menuBar()->setFocus();
            QVERIFY(Commands::state(Command::mdBold).enabled);
            text->setFocus();
            // The file changes on disk before the words typed here are saved, which makes the
            // conflict. Its warning is one of the parts that the keyboard has to reach.
            write(u"a.md"_s, "# a\ntheirs\n");
            type(note, u"mine"_s);
            note.saveNow();
            QTRY_VERIFY(note.conflict());
            QSet<QWidget *> parts;
            // Goes round with F6 until a widget comes up a second time. That has to be the text,
            // where it began; otherwise some part would be left out of the round.
            do {
                parts.insert(QApplication::focusWidget());
                QTest::keyClick(QApplication::focusWidget(), Qt::Key_F6);
            } while (!parts.contains(QApplication::focusWidget()));
            QCOMPARE(QApplication::focusWidget(), text);
            QCOMPARE(parts.size(), 5); // text, warning, places, notes, buttons
            QTest::keyClick(text, Qt::Key_S, Qt::ControlModifier);
            QVERIFY(alert());
            alert()->close();
            // Alt+Delete has to take the keyboard from the text to the list of notes.
            QTest::keyClick(text, Qt::Key_Delete, Qt::AltModifier);
            QVERIFY(m_program->window().focusWidget()->inherits("NoteListView"));
            m_program->quit();
        });
    }

    /// Two items with the same keys: neither would answer to them.
    void buttonsTakeNoKeysFromTheMenus()
    {
        open(u"a.md"_s);
        // Some menus may be filled only when they open, so each is told that it is about to, and
        // its items then count in the search for double keys.
        for (QToolButton *button : m_program->window().findChildren<QToolButton *>()) {
            if (button->menu())
                emit button->menu()->aboutToShow();
        }
        QSet<QKeySequence> taken;
        for (const QAction *item : m_program->window().findChildren<QAction *>()) {
            for (const QKeySequence &keys : item->shortcuts()) {
                QVERIFY2(!taken.contains(keys), qPrintable(item->text()));
                taken.insert(keys);
            }
        }
        QVERIFY(!taken.isEmpty());
    }

    void strayKeysDecideNoConflict()
    {
        run([&] {
            DocumentSession &note = open(u"a.md"_s);
            type(note, u"mine"_s);
            write(u"a.md"_s, "# a\ntheirs\n");
            note.saveNow();
            QTRY_VERIFY(note.conflict());
            // While somebody is typing, the conflict shows only as a warning in the window. The
            // question comes up when the warning is pressed.
            QVERIFY(!alert()); // not over somebody who types
            pressWarning(u"保存を止めています"_s);
            QVERIFY(alert());
            // Return presses whatever has the focus when the question opens, and that may decide
            // nothing: the file keeps their text and the conflict stands.
            QTest::keyClick(alert()->focusWidget(), Qt::Key_Return);
            QTRY_VERIFY(!alert());
            QCOMPARE(read(u"a.md"_s), u"# a\ntheirs\n"_s);
            QVERIFY(note.conflict());

            // Nobody has agreed to lose what is written while the question stands.
            pressWarning(u"保存を止めています"_s);
            // The file changes once more while the question is open. Agreeing to overwrite was
            // meant for "theirs", so the program has to ask again and leave "later" on disk.
            write(u"a.md"_s, "# a\nlater\n");
            press(interfaceText(u"この Mac の内容で上書きする"));
            QTRY_VERIFY(alert());
            QCOMPARE(read(u"a.md"_s), u"# a\nlater\n"_s);
            QTest::keyClick(alert(), Qt::Key_Escape);
            QTRY_VERIFY(!alert());
            write(u"a.md"_s, "# a\ntheirs\n");

            // It is still there to be decided from any other note.
            open(u"b.md"_s);
            // Seen from another note, the warning names the one concerned. Pressing it has to make
            // that note active and then ask.
            pressWarning(u"「a」の保存を止めています"_s);
            QCOMPARE(m_program->workspace().openNotes().active(), &note);
            QTRY_VERIFY(alert());
            // The conflict is settled without the dialog, which must then close by itself, as its
            // question no longer has a meaning.
            note.resolveConflictUsingDisk();
            QTRY_COMPARE(note.text(), u"# a\ntheirs\n"_s);
            QTRY_VERIFY(!alert());
            m_program->quit();
        });
    }

    /// A slow drive may fail long after somebody has gone on to write.
    void whoWritesOnWhenAMessageComesLosesNoWord()
    {
        const auto tell = [this] {
            // Nobody keeps the pointer, so the dialog deletes itself when closed. openInTurn may
            // show it later than this call, which the checks below rely on.
            auto *message = new AlertDialog({.message = u"x"_s, .detail = {}, .buttons = {u"OK"_s}}, &m_program->window());
            message->setAttribute(Qt::WA_DeleteOnClose);
            message->openInTurn();
        };
        run([&] {
            DocumentSession &note = open(u"a.md"_s);
            type(note, u"one"_s);
            tell();
            QVERIFY(!alert()); // in the middle of a word
            QTRY_VERIFY(alert());
            m_program->window().activateWindow(); // a click into the text
            QTRY_VERIFY(m_program->window().isActiveWindow());
            // The click has given the keyboard back to the text while the message stays open. The
            // blank goes into the note, and Escape from there closes the message.
            type(note, u" "_s);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Escape);
            QVERIFY(!alert());

            tell();
            QTRY_VERIFY(alert());
            // The keys are sent to the message itself, just after it has opened. The blank and
            // Return would press its button; instead they go on into the note, which ends in "one
            // two \nthree".
            QTest::keyClicks(alert()->focusWidget(), u"two \r"_s); // where it gets the keyboard all the same
            QTest::keyClicks(alert()->focusWidget(), u"three"_s);
            QVERIFY(note.text().endsWith(u"one two \nthree"_s));
            // After more than a second the message counts as read, and the same key now presses
            // its button.
            QTest::qWait(1100);
            QTest::keyClick(alert()->focusWidget(), Qt::Key_Space); // now it was read
            QTRY_VERIFY(!alert());

            const QTemporaryDir elsewhere;
            QVERIFY(QFile::copy(path(u"a.md"_s), elsewhere.filePath(u"a.md"_s)));
            // An a.md in another folder opens in a window of its own. The message belongs to the
            // main window, but keys typed into it have to reach the text that was written in last,
            // "four" and then "five", and leave the note alone.
            emit m_instance->startedAgain({u"vantu"_s, u"a.md"_s}, elsewhere.path());
            QTRY_COMPARE(externalWindows().size(), 1);
            DocumentSession &other = externalWindows().first()->session();
            type(other, u"four"_s);
            tell();
            QTRY_VERIFY(alert());
            QTest::keyClicks(alert()->focusWidget(), u"five"_s);
            QVERIFY(other.text().endsWith(u"fourfive"_s));
            QVERIFY(note.text().endsWith(u"three"_s));
            m_program->quit();
        });
    }

    /// Nobody has asked for them.
    void messagesGetInNobodysWay()
    {
        run([&] {
            const auto tell = [this] { WindowQuestions(&m_program->window()).tell(u"x"_s, {ENOENT, path(u"a.md"_s)}); };
            QMenu menu;
            menu.addAction(u"y"_s);
            menu.popup({});
            // The same message is told twice, with a menu open. It has to wait until the menu has
            // closed, and it may appear only once: after it is closed, nothing more comes up.
            tell();
            tell();
            QTest::qWait(300);
            QVERIFY(!alert());
            QVERIFY(menu.isVisible());
            menu.close();
            QTRY_VERIFY(alert());
            // Where it gets the keyboard all the same, Return isn't meant for it yet, and the window's shortcuts work.
            QTest::keyClick(alert()->focusWidget(), Qt::Key_Return);
            QVERIFY(alert());
            // The message has the keyboard, but Ctrl+N still reaches the window and makes a new
            // note.
            QTest::keyClick(alert()->focusWidget(), Qt::Key_N, Qt::ControlModifier);
            QVERIFY(m_program->workspace().openNotes().active()->isNew());
            alert()->close();
            QTest::qWait(300);
            QVERIFY(!alert()); // once is enough

            QLineEdit name(&m_program->window());
            name.show();
            name.setFocus();
            QTest::keyClicks(&name, u"c"_s);
            // Return ends the entry in the field, so the next message counts as its result. It is
            // shown at once, without the wait for a pause in typing, and Return closes it straight
            // away.
            QTest::keyClick(&name, Qt::Key_Return);
            tell(); // this one answers
            QVERIFY(alert());
            QTest::keyClick(alert()->focusWidget(), Qt::Key_Return);
            QTRY_VERIFY(!alert());
            m_program->quit();
        });
    }

    void aNoteThatCantBeSavedIsNamedInEveryOther()
    {
        QVERIFY(QFile::link(u"/proc/version"_s, path(u"c.md"_s))); // where nobody can write
        run([&] {
            DocumentSession &silent = open(u"a.md"_s);
            QSemaphore answer;
            // Holds up the note's background work until the semaphore is released, or for a minute
            // at most. The save of "mine" waits behind it, and the other note has to name the one
            // that is held up.
            silent.work([&answer] { return answer.tryAcquire(1, 60'000); }, [](bool) {});
            type(silent, u"mine"_s);
            open(u"b.md"_s);
            QTRY_VERIFY(silent.isHeldUp());
            pressWarning(u"「a」はまだ保存されていません"_s);
            QCOMPARE(m_program->workspace().openNotes().active(), &silent);
            // Lets the work end, so that the program can save the first note and quit.
            answer.release();

            DocumentSession &note = open(u"c.md"_s);
            type(note, u"mine"_s);
            open(u"b.md"_s);
            QTRY_VERIFY(note.saveFailed());
            // A save that has failed is named with its reason, unlike one that is merely waiting.
            pressWarning(u"「c」を保存できませんでした："_s + note.obstacle()->text());
            QCOMPARE(m_program->workspace().openNotes().active(), &note);
            m_program->quit();
        });
    }

    /// A busy machine gets several keys at once, and the first of them may open the note that the others are meant for.
    void keysThatWaitedGoIntoTheNoteThatWasOpened()
    {
        run([&] {
            Workspace &workspace = m_program->workspace();
            open(u"a.md"_s);
            m_program->window().findChild<NoteListView *>()->setFocus();
            workspace.newNote();
            // The keys are sent with no event loop in between, as when several wait in the queue.
            // The list had the focus until now, so opening the note must move it before newNote
            // returns.
            QTest::keyClicks(QApplication::focusWidget(), u"milk"_s);
            QCOMPARE(workspace.openNotes().active()->text(), u"# milk"_s);
            m_program->window().findChild<NoteListView *>()->setFocus();
            // Goes a different way to a note that exists already; the keyboard has to follow just
            // as promptly.
            workspace.openNotes().openFromQuickOpen(path(u"b.md"_s));
            QTest::keyClicks(QApplication::focusWidget(), u"x"_s);
            QVERIFY(workspace.openNotes().active()->text().contains(u'x'));
            m_program->quit();
        });
    }

    void bringsBackANoteWhoseFolderIsGone()
    {
        QVERIFY(QDir(m_folder->path()).mkdir(u"sub"_s));
        write(u"sub/c.md"_s, "# c\n");
        run([&] {
            DocumentSession &note = open(u"sub/c.md"_s);
            type(note, u"kept"_s);
            QVERIFY(QDir(path(u"sub"_s)).removeRecursively());
            // With its folder gone, the note can't simply be saved, and the loss is shown as a
            // conflict instead of the folder being made again unasked.
            note.saveNow();
            QTRY_VERIFY(note.conflict());
            pressWarning(u"保存を止めています"_s);
            // Now that somebody has agreed, the folder is made again with the note in it, and the
            // list has to select the note once more.
            press(u"この内容で保存し直す"_s);
            QTRY_COMPARE(read(u"sub/c.md"_s), u"# c\nkept"_s);
            QTRY_VERIFY(!note.conflict());
            QCOMPARE(m_program->workspace().list().selectedNote(), note.file());
            m_program->quit();
        });
    }

    /// "Don't quit" and "Quit without saving": whatever isn't the second button keeps the program.
    void onlyAButtonLosesText()
    {
        const Question question{.message = u"?"_s, .buttons = {u"stay"_s, u"lose"_s}, .destructive = 1, .onDismissal = 0};
        const auto answer = [&](const std::function<void()> &act) {
            // ask returns only when the question is answered, so the act is queued first and runs
            // while ask is waiting.
            QTimer::singleShot(0, this, act);
            return WindowQuestions().ask(question);
        };
        QCOMPARE(answer([] { QTest::keyClick(alert(), Qt::Key_Escape); }), 0);
        QCOMPARE(answer([] { alert()->close(); }), 0);
        QCOMPARE(answer([] { QTest::keyClick(alert()->focusWidget(), Qt::Key_Return); }), 0);
        QCOMPARE(answer([] { press(u"lose"_s); }), 1);
        const auto pressNext = [](bool isHeld) {
            QTest::keyClick(alert()->focusWidget(), Qt::Key_Tab);
            // The last argument tells a Return held down since earlier from one pressed on
            // purpose. Only the latter may press the button that Tab has led to.
            QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {}, {}, isHeld);
            QApplication::sendEvent(alert()->focusWidget(), &key);
        };
        QCOMPARE(answer([&] { pressNext(false); }), 1); // the one that has the keyboard
        QCOMPARE(answer([&] { // somebody still holds Return down elsewhere
            pressNext(true);
            alert()->close();
        }), 0);
    }

    void questionsComeOneAtATime()
    {
        QStringList answers;
        // Given a function for the answer, ask doesn't wait. The three questions and the one for a
        // name pile up, and each may open only after the one before it is answered.
        for (const QString &name : {u"first"_s, u"second"_s, u"third"_s})
            WindowQuestions().ask({.message = name, .buttons = {u"a"_s, name}}, [&answers, name](int answer) { answers.append(name + QString::number(answer)); });
        WindowQuestions().askName(u"name"_s, u"old"_s, [&answers](const QString &name) { answers.append(name); });
        for (const QString &name : {u"first"_s, u"second"_s, u"third"_s}) {
            QTRY_VERIFY(alert());
            press(name);
        }
        QTRY_VERIFY(alert() && qobject_cast<QLineEdit *>(alert()->focusWidget()));
        QTest::keyClicks(alert()->focusWidget(), u"new"_s); // in place of the old one
        QTest::keyClick(alert()->focusWidget(), Qt::Key_Return);
        // The digit is the index of the pressed button: each question has "a" at 0 and its own
        // name at 1, hence "first1".
        QCOMPARE(answers, (QStringList{u"first1"_s, u"second1"_s, u"third1"_s, u"new"_s}));
    }

    void questionsKeepTheKeyboardWhenTheProgramIsStartedAgain()
    {
        MainWindow &window = m_program->window();
        window.bringForward();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        AlertDialog question({.message = u"sure?"_s, .detail = u"「W.md」"_s, .buttons = {u"yes"_s, u"no"_s}}, &window);
        question.openInTurn();
        for (const QLabel *text : question.findChildren<QLabel *>())
            QVERIFY(text->width() > text->fontMetrics().horizontalAdvance(text->text())); // a single word can't go on below
        QTRY_VERIFY(question.isActiveWindow());
        // Bringing the window forward must not take the keyboard from the question that stands
        // over it, or keys would go to a window that can't be used.
        window.bringForward();
        QCoreApplication::processEvents();
        QVERIFY(question.isActiveWindow());
    }

    void aDoubleClickAnswersNoQuestionThatOpensBelowIt()
    {
        AlertDialog question({.message = u"sure?"_s, .detail = {}, .buttons = {u"delete"_s, u"cancel"_s}, .destructive = 0}, &m_program->window());
        question.openInTurn();
        QTRY_VERIFY(question.isVisible());
        const QList<QPushButton *> buttons = question.findChildren<QPushButton *>();
        const auto found = std::ranges::find(buttons, u"delete"_s, &QPushButton::text);
        QVERIFY(found != buttons.end());
        // The question may have opened right under a pointer that is double-clicking something
        // else. Its buttons ignore clicks at first, and the destructive one is not the default.
        QTest::mouseDClick(*found, Qt::LeftButton);
        QVERIFY(question.isVisible() && !(*found)->isDefault());
        // Clicks again and again until the buttons begin to answer. The comma makes the click part
        // of the condition that is retried.
        QTRY_VERIFY((QTest::mouseClick(*found, Qt::LeftButton), !question.isVisible()));
        // The answer is the button's place in the list, and "delete" is the first.
        QCOMPARE(question.answer(), 0);
    }

    /// It came by git or in an archive, and its links lead to whatever its reader has.
    void aFolderFromAStrangerStaysInItsBounds_data()
    {
        QTest::addColumn<QStringList>("links");
        QTest::newRow("in the place of its own folders") << QStringList{u".vantu"_s, u".trash"_s, u"_Archive"_s, u"_Attachments"_s, u"_Templates"_s, u"仕事"_s};
        QTest::newRow("where things were that it has put away") << QStringList{u"仕事"_s, u"旅/添付"_s, u"_Archive/旅"_s, u"_Attachments/内"_s};
    }
    void aFolderFromAStrangerStaysInItsBounds()
    {
        QFETCH(QStringList, links);
        const QTemporaryDir elsewhere;
        const auto outside = [&elsewhere] {
            // Lists each entry below the foreign folder with its path, its time of change in
            // milliseconds and, for files, its contents. Two such lists are equal only if nothing
            // was added, removed, renamed or written; sorting makes them independent of the order
            // in which the entries are found.
            QStringList all;
            for (QDirIterator items(elsewhere.path(), QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDirIterator::Subdirectories); items.hasNext();) {
                const QFileInfo item(items.next());
                QFile file(item.filePath());
                all.append(item.filePath() + u' ' + item.lastModified().toString(Qt::ISODateWithMs) + (item.isFile() && file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString()));
            }
            all.sort();
            return all;
        };
        const auto writeAll = [](const QString &folder, const QStringList &names) {
            QVERIFY(QDir().mkpath(folder));
            for (const QString &name : names) {
                QFile file(folder + u'/' + name);
                QVERIFY(file.open(QIODevice::WriteOnly) && file.write("# secret\n[[a]]\n") > 0);
            }
        };
        m_program.reset(); // it may have just made a folder of its own there
        for (const QString &link : std::as_const(links)) {
            // Each link gets a target of its own directly below the other folder: 旅/添付 leads to
            // "旅-添付".
            const QString place = elsewhere.filePath(QString(link).replace(u'/', u'-'));
            writeAll(place, {u"secret.md"_s, u"key.pem"_s, u"secret.png"_s, u"pins.json"_s, u"settings.json"_s});
            QVERIFY(QDir().mkpath(place + u"/empty"_s));
            QDir(path(link)).removeRecursively();
            QVERIFY(QDir().mkpath(QFileInfo(path(link)).path()) && QFile::link(place, path(link)));
        }
        for (const QString &folder : {u"旅"_s, u"_Attachments"_s, u".trash/仕事"_s, u".trash/旅/添付"_s, u"_Archive/仕事"_s, u"_Templates"_s}) {
            // Files of the folder's own go only where no link stands at or above the place;
            // otherwise they would be written through it. In the first row .trash is a link, so
            // .trash/仕事 is left out; in the second both are real.
            const bool isLinked = std::ranges::any_of(links, [&folder](const QString &link) { return NotePaths::isWithin(folder, link); });
            if (!isLinked)
                writeAll(path(folder), {u"own.md"_s, u"update.desktop"_s, u"own.png"_s});
        }
        // Taken before the program starts again, so that whatever it does while starting counts
        // too.
        const QStringList before = outside();
        m_program = std::make_unique<Application>(*m_instance);

        // Somebody agrees to everything, and chooses no other folder.
        QSet<QString> told;
        bool isLeaving = false;
        QTimer user;
        // Plays the user every millisecond, also while a question holds up the code that asked it.
        // It closes menus, rejects panels such as the choice of a folder, notes the text of the
        // alerts and then presses a button.
        connect(&user, &QTimer::timeout, &user, [&] {
            if (QWidget *menu = QApplication::activePopupWidget())
                menu->close();
            for (QWidget *window : QApplication::topLevelWidgets()) {
                auto *panel = qobject_cast<QDialog *>(window);
                for (const QLabel *text : qobject_cast<AlertDialog *>(window) ? window->findChildren<QLabel *>() : QList<QLabel *>())
                    told.insert(text->text());
                if (panel && panel->isVisible() && !qobject_cast<AlertDialog *>(window))
                    panel->reject();
            }
            if (!alert())
                return;
            // The last button agrees, which is what tries the bounds hardest. On leaving, the
            // first is pressed instead.
            const QList<QPushButton *> buttons = alert()->findChildren<QPushButton *>(); // the leading one comes last
            (isLeaving ? buttons.first() : buttons.last())->click();
        });
        user.start(1);

        run([&] {
            Workspace &workspace = m_program->workspace();
            FileOperations &files = workspace.files();
            // Waits for the work on files, links and notes, so that a write started in the
            // background can't come after the comparison.
            const auto finish = [&] {
                files.finish();
                workspace.openNotes().links().finish();
                workspace.openNotes().finishWork();
                QCoreApplication::processEvents();
            };
            // The canonical path has its links resolved, so a file reached through a link inside
            // the folder is recognised as lying outside.
            const auto isOutside = [&](const QString &file) { return QFileInfo(file).canonicalFilePath().startsWith(elsewhere.path()); };
            const auto showsNothingElse = [&] {
                const QList<AttachmentFile> shown = workspace.attachments().files() + workspace.attachments().trashed();
                return std::ranges::none_of(workspace.library().notes(), [&](const NoteSummary &note) { return isOutside(note->path); })
                    && std::ranges::none_of(shown, [&](const AttachmentFile &file) { return isOutside(file.path); });
            };
            QVERIFY(workspace.openFolder(m_folder->path()));
            QTRY_VERIFY(!workspace.library().isLoading() && !workspace.attachments().isLoading());
            QVERIFY(showsNothingElse());

            QImage picture(8, 8, QImage::Format_RGB32);
            picture.fill(Qt::red);
            // Sends each command there is but quit, which would end the run. Clipboard, note and
            // focus are set up anew each time, since the command before may have changed or
            // removed them.
            for (const Command command : CommandTable::all()) {
                if (command == Command::quit)
                    continue;
                QApplication::clipboard()->setImage(picture);
                write(u"a.md"_s, "# a\n[b](b.md)\n");
                DocumentSession &note = open(u"a.md"_s);
                note.editor().focusEditor();
                Commands::send(command);
                finish();
            }
            QVERIFY(showsNothingElse());
            QCOMPARE(outside(), before);

            const auto notes = [&] {
                QStringList paths;
                for (const NoteSummary &note : workspace.library().notes())
                    paths.append(note->path);
                return paths;
            };
            const auto attachments = [&] {
                QStringList paths;
                for (const AttachmentFile &file : workspace.attachments().files() + workspace.attachments().trashed())
                    paths.append(file.path);
                return paths;
            };
            const QString linked = path(u"仕事"_s);
            // The order matters, as each deed starts from what the ones before have left: undo
            // needs something done, and the trash is emptied after it was filled. The lists of
            // notes and attachments are asked for when a deed runs, not when this table is made.
            const std::pair<const char *, std::function<void()>> deeds[] = {
                {"restore folders", [&] { files.restore({path(u".trash/仕事"_s), path(u".trash/旅"_s), path(u"_Archive/仕事"_s), path(u"_Archive/旅"_s)}); }},
                {"undo", [&] { workspace.undoManager().undo(); }},
                {"restore", [&] { files.restore(notes() + attachments()); }},
                {"archive", [&] { files.archive(notes()); }},
                {"archive a folder", [&] { files.archive({path(u"旅"_s), linked}); }},
                {"undo", [&] { workspace.undoManager().undo(); }},
                {"redo", [&] { workspace.undoManager().redo(); }},
                {"move", [&] { files.move(notes() + QStringList{path(u"旅"_s)}, linked); }},
                {"import", [&] { workspace.imports().importItems({QFINDTESTDATA("ApplicationTest.cpp"), path(u"旅"_s)}, linked); }},
                {"paste a file", [&] { workspace.newNote(); workspace.openNotes().active()->sources().attachments().store.importFiles({QFINDTESTDATA("ApplicationTest.cpp")}); }},
                {"pin", [&] { workspace.setPinned(notes(), true); }},
                {"template", [&] { workspace.saveAsTemplate(path(u"b.md"_s)); }},
                {"new template", [&] { workspace.newTemplate(); }},
                {"new folder", [&] { workspace.naming().newFolder(linked); }},
                {"note in it", [&] { workspace.openNotes().open(linked + u"/secret.md"_s); }},
                {"new note in it", [&] { workspace.openNotes().create(linked + u"/new.md"_s, u"# new\n"_s); }},
                {"trash attachments", [&] { files.trashAttachments(attachments()); }},
                {"trash", [&] { files.trashNotes(notes()); }},
                {"trash what leads out", [&] { files.trash(linked + u"/secret.md"_s); }},
                {"discard", [&] { files.discardAttachments(attachments()); }},
                {"empty the trash", [&] { files.emptyTrash(); }},
                {"empty the gallery's trash", [&] { files.emptyAttachmentTrash(); }},
                {"look again", [&] { workspace.becameActive(); }},
            };
            for (const auto &[name, act] : deeds) {
                act();
                // Gives the user above time to answer what the deed asks before its work is waited
                // for.
                QTest::qWait(20);
                finish();
                QVERIFY2(showsNothingElse(), name);
                const QStringList now = outside();
                // Compared after each deed, so that a failure names the one that reached outside
                // and shows what is there now.
                QVERIFY2(now == before, qPrintable(QLatin1StringView(name) + u'\n' + now.join(u'\n')));
            }
            isLeaving = true;
            m_program->quit();
        });
        // Quitting saves and tidies as well, so the outside is compared once more.
        QCOMPARE(outside(), before);
        const QString all = told.values().join(u'\n');
        for (const QString &link : std::as_const(links)) {
            // Somebody has to be told of each folder that is left out because it is a link. Links
            // further down are not looked for in the messages.
            if (!link.contains(u'/'))
                QVERIFY2(all.contains(link), qPrintable(link + u'\n' + all));
        }
    }

    /// A file from elsewhere has a window of its own, and is as safe as a note.
    void opensFilesFromElsewhere()
    {
        QTemporaryDir elsewhere;
        const QString file = elsewhere.filePath(u"README.md"_s), link = elsewhere.filePath(u"link.md"_s);
        QFile made(file);
        QVERIFY(made.open(QIODevice::WriteOnly) && made.write("no title\n") > 0);
        made.close();
        QVERIFY(QFile::link(file, link));
        // The second name is a link to the first, and both have to end up in the same window.
        emit m_instance->startedAgain({u"vantu"_s, file, link}, elsewhere.path());
        QTRY_COMPARE(externalWindows().size(), 1); // one file, one window
        type(externalWindows().first()->session(), u"more"_s);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_0, Qt::ControlModifier | Qt::AltModifier);
        QVERIFY(externalWindows().first()->findChild<InspectorPanel *>());
        // Ctrl+Alt+0 has changed a stored setting; resetting it keeps it out of other tests.
        AppSettings::fileWindowShowsInspector.reset();
        // What is made from there is a note.
        QVERIFY(!m_program->window().isVisible());
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_N, Qt::ControlModifier);
        QVERIFY(m_program->window().isVisible());
        QCOMPARE(QFileInfo(m_program->workspace().openNotes().active()->file()).path(), m_folder->path());
        // A link leads to the file beside it.
        QVERIFY(QFile::copy(path(u"b.md"_s), elsewhere.filePath(u"b.md"_s)));
        // The name is looked up beside the file: the b.md copied there opens in a second window,
        // not the note of that name in the main folder.
        externalWindows().first()->session().requests().openWikiLink(u"b"_s);
        QTRY_COMPARE(externalWindows().size(), 2);
        for (ExternalFileWindow *window : externalWindows())
            window->close();
        QTRY_VERIFY(externalWindows().isEmpty());
        QVERIFY(made.open(QIODevice::ReadOnly));
        QCOMPARE(made.readAll(), "no title\nmore");
        QVERIFY(!QFile::exists(m_folder->filePath(u"README.md"_s)));
        bool isTold = false; // that a name was wrong
        QTimer reader;
        // Closes the message about the misspelt name as soon as it is there, and remembers that it
        // came.
        connect(&reader, &QTimer::timeout, &reader, [&isTold] { isTold |= alert() && alert()->close(); });
        reader.start(10);
        emit m_instance->startedAgain({u"vantu"_s, u"REDME.md"_s}, elsewhere.path());
        QTRY_VERIFY(isTold);
        QVERIFY(externalWindows().isEmpty());
    }

    /// Its window is gone at once, and its words are safe; whoever opens it again meanwhile finds them.
    void closesAFileWhoseDriveIsSilent()
    {
        const QTemporaryDir elsewhere;
        const QString file = elsewhere.filePath(u"a.md"_s);
        QVERIFY(QFile::copy(path(u"a.md"_s), file));
        const auto show = [&] { emit m_instance->startedAgain({u"vantu"_s, file}, elsewhere.path()); };
        show();
        QTRY_COMPARE(externalWindows().size(), 1);
        ExternalFileWindow *const window = externalWindows().first();
        type(window->session(), u"more"_s);
        QInputMethodEvent composing(u"かく"_s, {});
        QApplication::sendEvent(QApplication::focusWidget(), &composing);
        // Holding on to the file keeps the window's session from finishing, as a drive that
        // doesn't answer would.
        std::shared_ptr<void> silence = window->session().lendFile();
        QVERIFY(window->close());
        QVERIFY(!window->isVisible());
        show();
        // It has to be the same window that comes back, with the composed text in it. A new one
        // would read the file, which still lacks the words.
        QTRY_VERIFY(window->isVisible());
        QVERIFY(window->session().text().endsWith(u"moreかく"_s));
        QVERIFY(window->close());
        // With the file given back, the save can end, and only then may the hidden window go.
        silence.reset();
        QTRY_VERIFY(externalWindows().isEmpty());
        QFile saved(file);
        QVERIFY(saved.open(QIODevice::ReadOnly));
        QVERIFY(saved.readAll().endsWith("moreかく"));
    }

    void asksBeforeAFilesOnlyTextIsLost()
    {
        QTemporaryDir elsewhere;
        QVERIFY(QFile::copy(path(u"a.md"_s), elsewhere.filePath(u"a.md"_s)));
        emit m_instance->startedAgain({u"vantu"_s, elsewhere.filePath(u"a.md"_s)}, elsewhere.path());
        QTRY_COMPARE(externalWindows().size(), 1);
        ExternalFileWindow *const window = externalWindows().first();
        // Neither the file nor a rescue copy can be written now: the file's folder is gone, and a
        // plain file takes the place of the state folder. The text in the window is the only one
        // left.
        QVERIFY(elsewhere.remove() && QDir(AppFolders::state()).removeRecursively());
        writeScratchFile(AppFolders::state(), "in the way of rescue copies");
        // Takes the file away again even when a check fails, since the state folder could not be
        // made for later tests otherwise.
        const auto clearWay = qScopeGuard([] { QFile::remove(AppFolders::state()); });
        type(window->session(), u"more"_s);
        const auto closeAnd = [&](const QString &button) {
            // The timer presses the button whether close waits for the answer or returns at once.
            // It stops before pressing, and a stopped timer tells that the question came.
            QTimer reader;
            connect(&reader, &QTimer::timeout, this, [&] {
                if (!alert())
                    return;
                reader.stop();
                press(button);
            });
            reader.start(10);
            window->close();
            return QTest::qWaitFor([&] { return !reader.isActive(); });
        };
        QVERIFY(closeAnd(u"キャンセル"_s));
        QVERIFY(window->isVisible() && window->session().text().endsWith(u"more"_s));
        QVERIFY(closeAnd(u"保存せずに閉じる"_s));
        QTRY_VERIFY(externalWindows().isEmpty());
    }

    void showsWhatOthersWriteIntoAFile()
    {
        const QTemporaryDir elsewhere;
        const QString file = elsewhere.filePath(u"a.md"_s);
        const auto write = [](const QString &path, const QByteArray &text) {
            QFile written(path);
            QVERIFY(written.open(QIODevice::WriteOnly) && written.write(text) == text.size());
        };
        write(file, "first");
        emit m_instance->startedAgain({u"vantu"_s, file}, elsewhere.path());
        QTRY_COMPARE(externalWindows().size(), 1);
        DocumentSession &session = externalWindows().first()->session();
        type(session, u" words"_s);
        session.saveNow(); // puts another file in its place
        QTRY_VERIFY(!session.isDirty());
        // The save has put a new file under this name, so anything still watching the old one
        // would miss this write. The rename below replaces the file a second time.
        write(file, "in place");
        QTRY_COMPARE(session.text(), u"in place"_s);
        write(elsewhere.filePath(u"new"_s), "anew");
        QCOMPARE(std::rename(qPrintable(elsewhere.filePath(u"new"_s)), qPrintable(file)), 0);
        QTRY_COMPARE(session.text(), u"anew"_s);
    }

    /// A click on a link in the text leads to a note, where one writes on.
    void writesOnInTheNoteThatALinkOpens()
    {
        write(u"a.md"_s, "# a\n");
        write(u"b.md"_s, "# b\n");
        m_program->window().show();
        m_program->window().activateWindow();
        DocumentSession &first = open(u"a.md"_s);
        // Tries to set the focus until the application has a focus widget, which it lacks while no
        // window is active.
        QTRY_VERIFY((first.editor().focusEditor(), QApplication::focusWidget()));
        DocumentSession &other = open(u"b.md"_s);
        other.editor().placeCaretAt(other.editor().displayedText().size());
        // The second note is not given the focus by the test, so the words arrive only if opening
        // it has moved the keyboard there.
        QTest::keyClicks(QApplication::focusWidget(), u"more"_s);
        QVERIFY2(other.text().endsWith(u"more"_s), qPrintable(other.text()));
    }
};

QTEST_MAIN(ApplicationTest)
#include "ApplicationTest.moc"
