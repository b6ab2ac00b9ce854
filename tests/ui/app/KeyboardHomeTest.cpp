/*
 * Runs the real Application over a temporary folder and checks that the keyboard returns to the
 * text after something has opened over it. openings() and closings() give named actions, and
 * comesBack() tries their combinations through openAndClose(), which reports a fault as text. The
 * other two tests follow single paths in more detail: a note that can't be read, and a file name
 * typed into a panel. All of it happens inside the application's event loop, which run() starts
 * and ends.
 */
#include "base/AppSettings.h"
#include "base/SingleInstance.h"
#include "core/session/DocumentSession.h"
#include "ui/app/AlertDialog.h"
#include "ui/app/Application.h"
#include "ui/navigation/SearchField.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QToolButton>

#include <chrono>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

/// Whatever opens over a note and closes again, in whichever way: people type on where they did.
class KeyboardHomeTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;
    // The program is built on the instance, so it is declared after it and has to be destroyed
    // before it, as cleanup() does.
    std::unique_ptr<SingleInstance> m_instance;
    std::unique_ptr<Application> m_program;

    void write(const QString &name, const QByteArray &text) const
    {
        QFile file(m_folder.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(text);
    }
    MainWindow &window() const { return m_program->window(); }
    // Dereferences the active note, so one has to be open; run() sees to that before it calls the
    // test's own code.
    DocumentSession &note() const { return *m_program->workspace().openNotes().active(); }

    /// A menu, a panel or a window over the main one.
    QWidget *opened() const
    {
        // A popup comes first: it may stand over a panel that is visible as well, and it is the
        // one that gets the input.
        if (QWidget *const menu = QApplication::activePopupWidget())
            return menu;
        for (QWidget *other : QApplication::topLevelWidgets()) {
            if (other->isVisible() && other != &window() && other->windowType() != Qt::ToolTip)
                return other;
        }
        return nullptr;
    }

    static void click(QWidget &widget) { QTest::mouseClick(&widget, Qt::LeftButton); }
    // Finds the visible button that dismisses a panel, by its label in Japanese or English; null
    // if there is none, and the callers then close in another way.
    static QPushButton *cancelling(const QWidget &opened)
    {
        const auto buttons = opened.findChildren<QPushButton *>();
        const auto found = std::ranges::find_if(buttons, [](const QPushButton *button) {
            return button->isVisible() && (button->text() == u"キャンセル" || button->text() == u"OK" || button->text() == u"Cancel");
        });
        return found == buttons.end() ? nullptr : *found;
    }
    // Keys go to the widget with the focus inside the opened window, or to the window itself if
    // nothing in it has the focus, as may be so with a menu.
    static void press(QWidget &opened, Qt::Key key, Qt::KeyboardModifiers modifiers = {})
    {
        QTest::keyClick(opened.focusWidget() ? opened.focusWidget() : &opened, key, modifiers);
    }

    using Closing = std::function<void(QWidget &opened)>;
    static QMap<QString, Closing> closings()
    {
        const auto byMouse = [](QWidget &opened) {
            // A popup closes on a press outside of it, here 50 pixels beyond its lower right
            // corner.
            if (qobject_cast<QMenu *>(&opened))
                QTest::mouseClick(&opened, Qt::LeftButton, {}, QPoint(opened.width() + 50, opened.height() + 50));
            else if (QPushButton *const button = cancelling(opened))
                click(*button);
            else
                opened.close(); // the button of the desktop
        };
        const auto byKeys = [](QWidget &opened) {
            // The key is sent straight to the button, so it needn't be reached with Tab first.
            if (QPushButton *const button = cancelling(opened))
                QTest::keyClick(button, Qt::Key_Space);
            else if (qobject_cast<QMenu *>(&opened))
                press(opened, Qt::Key_Escape);
            else
                press(opened, Qt::Key_W, Qt::ControlModifier);
        };
        return {{u"Escape"_s, [](QWidget &opened) { press(opened, Qt::Key_Escape); }}, {u"mouse"_s, byMouse}, {u"keys"_s, byKeys}};
    }

    // Maps a readable name to what opens the thing. It looks at the buttons visible at that
    // moment, so the window has to be shown and the note open. Being a QMap, it is gone through in
    // the order of the names, not in the order of insertion.
    QMap<QString, std::function<void()>> openings() const
    {
        QMap<QString, std::function<void()>> openings;
        for (const Command command : {Command::quickOpen, Command::openFolder, Command::importItems, Command::mdAttachFile, Command::showSettings,
                                      Command::exportHTML})
            openings[CommandTable::name(command)] = [command] { Commands::send(command); };
        for (QAction *menu : window().menuBar()->actions()) {
            openings[menu->text()] = [bar = window().menuBar(), menu] {
                QTest::mouseClick(bar, Qt::LeftButton, {}, bar->actionGeometry(menu).center());
            };
        }
        for (QToolButton *button : window().findChildren<QToolButton *>()) {
            if (button->isVisible() && (button->menu() || button->accessibleName() == u"書式"))
                openings[u"button "_s + button->accessibleName()] = [button] {
                    // Four pixels from the right edge, where a split tool button has its arrow; a
                    // click in the middle could perform its default action instead.
                    QTest::mouseClick(button, Qt::LeftButton, {}, {button->width() - 4, button->height() / 2});
                };
        }
        const auto askForMenu = [](QWidget *widget) {
            // sendEvent() delivers at once, so the event can live on the stack.
            QContextMenuEvent asked(QContextMenuEvent::Mouse, {9, 9}, widget->mapToGlobal(QPoint(9, 9)));
            QApplication::sendEvent(widget, &asked);
        };
        openings[u"menu of the text"_s] = [askForMenu] { askForMenu(QApplication::focusWidget()); };
        openings[u"menu of a field"_s] = [this, askForMenu] { askForMenu(window().findChild<SearchField *>()); };
        openings[u"licences"_s] = [this] {
            const auto actions = window().menuBar()->actions().last()->menu()->actions();
            actions.last()->trigger();
        };
        openings[u"picture"_s] = [this] { note().requests().previewFile(m_folder.filePath(u"picture.png"_s)); };
        return openings;
    }

    /// What is wrong then; empty when all is well.
    QString openAndClose(const std::function<void()> &open, const Closing &close)
    {
        // The text has to have the keyboard in an active window to begin with, or the comparison
        // at the end would say nothing.
        note().editor().focusEditor();
        if (!QTest::qWaitFor([this] { return window().isActiveWindow(); }, 1000))
            return u"never begins"_s;
        const QWidget *const text = QApplication::focusWidget();
        bool isClosed = false;
        QTimer watch; // some panels are waited for
        connect(&watch, &QTimer::timeout, this, [&] {
            QWidget *const opened = this->opened();
            // Waits for a later tick until the panel is active, since keys sent earlier might not
            // reach it. Popups are exempt, as they needn't become the active window.
            if (!opened || (!opened->isActiveWindow() && opened->windowType() != Qt::Popup))
                return;
            // Stopped before closing: closing may run the event loop, and another tick would then
            // close a second time.
            watch.stop();
            // Read before close(), which may delete the widget.
            const bool isMenu = opened->windowType() == Qt::Popup;
            close(*opened);
            if (isMenu && QGuiApplication::platformName() == u"offscreen") // where menus take the keyboard from their windows
                QTimer::singleShot(50ms, &window(), &QWidget::activateWindow);
            // Says that the closing was carried out, not that it worked; whether the thing is gone
            // is checked separately below.
            isClosed = true;
        });
        // Has to run before open(): a modal dialog or a menu may keep open() from returning until
        // it is closed, and the timer still fires within that inner loop. Where open() returns at
        // once, the wait below gives the timer its time.
        watch.start(10ms);
        open();
        if (!QTest::qWaitFor([&] { return isClosed; }, 2000))
            return u"doesn't open"_s;
        if (!QTest::qWaitFor([this] { return !opened(); }, 2000))
            return u"stays open"_s;
        // The window has to be active too, and the focus has to be on the very widget that had it,
        // not merely on some other one in the same window.
        const auto isBack = [this, text] { return window().isActiveWindow() && QApplication::focusWidget() == text; };
        if (!QTest::qWaitFor(isBack, 1000))
            return u"gives the keyboard to "_s + (QApplication::focusWidget() ? QString::fromLatin1(QApplication::focusWidget()->metaObject()->className()) : u"nobody"_s);
        return {};
    }

    // Runs a test's code inside the application's event loop and returns once that has ended.
    // Capturing by reference works because run() of the program blocks meanwhile. A failed check
    // leaves just the lambda it stands in, so quit() is still reached.
    void run(const std::function<void()> &meanwhile)
    {
        QTimer::singleShot(0, m_program.get(), [&] {
            if (QTest::qWaitForWindowActive(&window())) {
                m_program->workspace().openNotes().open(m_folder.filePath(u"a.md"_s));
                meanwhile();
            }
            m_program->quit();
        });
        m_program->run({u"vantu"_s});
    }

private slots:
    void init()
    {
        // The folder is shared by the tests of this class, and they change these files, so they
        // are written afresh before each test.
        write(u"a.md"_s, "# a\nfirst\n");
        write(u"broken.md"_s, "# broken\n");
        QImage(20, 20, QImage::Format_RGB32).save(m_folder.filePath(u"picture.png"_s));
        // Set before the Application is made, so that it starts with this folder.
        Settings::shared().set(u"workspace.rootPath"_s, m_folder.path());
        m_instance = std::make_unique<SingleInstance>(u"vantu-keyboard-test"_s);
        m_program = std::make_unique<Application>(*m_instance);
    }
    void cleanup()
    {
        m_program.reset();
        m_instance.reset();
    }

    void comesBack()
    {
        QStringList wrong;
        run([&] {
            const auto openings = this->openings();
            const auto closings = KeyboardHomeTest::closings();
            for (const auto &[opened, open] : openings.asKeyValueRange()) {
                for (const auto &[closed, close] : closings.asKeyValueRange()) {
                    // An empty string means success. After the first fault nothing else is tried,
                    // and the message names the opening and the closing, for example "picture,
                    // closed by Escape: stays open".
                    if (const QString fault = openAndClose(open, close); !fault.isEmpty()) {
                        wrong.append(opened + u", closed by "_s + closed + u": "_s + fault);
                        return; // what is left would be in the way of the others
                    }
                }
            }
        });
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join(u'\n')));
    }

    /// What is typed on isn't meant for the note that was open before, but once the message is closed, it is.
    void comesBackFromANoteThatCannotBeRead()
    {
        run([&] {
            // The note has to be known to the library while it can still be read; its content is
            // replaced afterwards, so quick open finds it but opening fails.
            QTRY_VERIFY(m_program->workspace().library().note(m_folder.filePath(u"broken.md"_s)));
            QByteArray noText(3000, '\0');
            // Noise that is the same in each run: 41, then 41 * 73 + 41 = 3034, of which the low
            // byte 218 is kept, and so on. The unsigned counter may overflow without harm.
            std::ranges::generate(noText, [number = 0u]() mutable { return char(number = number * 73 + 41); });
            write(u"broken.md"_s, noText);
            const QString before = note().text();
            const QWidget *const text = QApplication::focusWidget();
            Commands::send(Command::quickOpen);
            // The field of quick open takes the focus a little later; typing before that would go
            // into the note.
            QTRY_VERIFY(qobject_cast<QLineEdit *>(QApplication::focusWidget()));
            QTest::keyClicks(QApplication::focusWidget(), u"broken"_s);
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
            QTRY_VERIFY(qobject_cast<AlertDialog *>(opened()));
            // The letter goes to the message, so the note that was open before has to keep its
            // text.
            QTest::keyClicks(opened()->focusWidget(), u"x"_s);
            QCOMPARE(note().text(), before);
            press(*opened(), Qt::Key_Escape);
            QTRY_VERIFY(!opened());
            QTRY_COMPARE(QApplication::focusWidget(), text);
        });
    }

    /// The list of names is open then.
    void comesBackFromATypedName()
    {
        run([&] {
            // Serves as the closing for openAndClose(): it ends the file panel by choosing a file
            // instead of cancelling.
            const auto choose = [this](QWidget &panel) {
                auto *const name = panel.findChild<QLineEdit *>();
                QTest::keyClicks(name, m_folder.filePath(u"pictur"_s));
                // "pictur" is enough for the completer to offer picture.png. Its list has to be
                // visible without being the active popup, and the "e" typed next still goes into
                // the field.
                QTRY_VERIFY(name->completer()->popup()->isVisible());
                QVERIFY(!QApplication::activePopupWidget()); // input methods hear of no key there
                QTest::keyClicks(name, u"e"_s);
                QTest::keyClick(name, Qt::Key_Down);
                QTest::keyClick(name, Qt::Key_Return);
                // The first Return may do no more than take the name from the list; a second one
                // then accepts the panel.
                if (panel.isVisible())
                    QTest::keyClick(name, Qt::Key_Return);
            };
            // An empty answer means that the panel opened, closed and gave the keyboard back; the
            // link in the note shows that the file was taken as well.
            QCOMPARE(openAndClose([] { Commands::send(Command::mdAttachFile); }, choose), QString());
            QTRY_VERIFY(note().text().contains(u"picture"));
        });
    }
};

QTEST_MAIN(KeyboardHomeTest)
#include "KeyboardHomeTest.moc"
