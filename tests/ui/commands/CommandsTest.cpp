/*
 * Checks how commands travel from keys and menu items to the widget that takes them, and the
 * helpers for double clicks, files that are programs and local addresses. Taker is a widget with a
 * list of the commands it accepts and a record of those it got, so a test can tell who was
 * reached. A command starts at the widget with the focus, climbs through its parents and ends at
 * the application target. Tests that depend on the focus therefore wait for an active window
 * before they send.
 */
#include "ui/commands/Commands.h"
#include "base/LocalFile.h"
#include "ui/commands/DoubleClicks.h"
#include "ui/desktop/OtherPrograms.h"

#include <QApplication>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

class Taker : public QWidget, public CommandTarget {
public:
    using QWidget::QWidget;
    // Only commands in mine are accepted. Returning false, or nullopt for the state, is what lets
    // the search go on to the next target. Of the accepted commands only mdBold is shown as
    // checked.
    QList<Command> mine, taken;
    bool performCommand(Command command) override
    {
        if (mine.contains(command))
            taken.append(command);
        return mine.contains(command);
    }
    std::optional<CommandState> commandState(Command command) const override
    {
        return mine.contains(command) ? std::optional(CommandState{true, command == Command::mdBold}) : std::nullopt;
    }
};

} // namespace

class CommandsTest : public QObject {
    Q_OBJECT

private slots:
    void twoClicksAreMeantOnce()
    {
        QObject owner;
        DoubleClicks::ignore(&owner);
        QPushButton making, stepping;
        QCheckBox box;
        DoubleClicks::countAll(stepping);
        const auto clicks = [](QAbstractButton &button) {
            int clicks = 0;
            connect(&button, &QAbstractButton::clicked, &button, [&clicks] { ++clicks; });
            button.resize(button.sizeHint());
            const QPoint place(8, button.height() / 2);
            QTest::mouseClick(&button, Qt::LeftButton, {}, place);
            // A double click reaches a widget as press, release, double-click event and release.
            // By default QWidget treats the third as another press, so a button would count two
            // clicks.
            QMouseEvent again(QEvent::MouseButtonDblClick, place, button.mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, {});
            QApplication::sendEvent(&button, &again);
            QTest::mouseRelease(&button, Qt::LeftButton, {}, place);
            // The connected lambda refers to the local counter and must not outlive it.
            button.disconnect();
            return clicks;
        };
        QCOMPARE(clicks(making), 1);
        QCOMPARE(clicks(stepping), 2);
        QCOMPARE(clicks(box), 2);
        QMenu menu; // the first click has opened it
        menu.addAction(u"a"_s);
        menu.popup({50, 50});
        // The menu's corner is at (50, 50), so -9 in the menu is 41 on the screen. A press out
        // there would close the menu; the second half of a double click must not.
        QMouseEvent outside(QEvent::MouseButtonDblClick, {-9, -9}, {41, 41}, Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(&menu, &outside);
        QVERIFY(menu.isVisible());
    }

    void noProgramIsStarted_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QByteArray>("content");
        QTest::addColumn<bool>("isRun");
        const QByteArray launcher = "[Desktop Entry]\nType=Application\nExec=true\n";
        QTest::newRow("a launcher") << u"Rechnung.desktop"_s << launcher << true;
        QTest::newRow("a launcher without an ending") << u"Rechnung"_s << launcher << true;
        QTest::newRow("a script") << u"a.sh"_s << QByteArray("#!/bin/sh\n") << true;
        QTest::newRow("a Windows program") << u"a.EXE"_s << QByteArray("MZ") << true;
        // Its first bytes are the same as those of the table below, so here the name has to
        // decide.
        QTest::newRow("a Java program") << u"a.jar"_s << QByteArray("PK\3\4") << true;
        QTest::newRow("data") << u"a.json"_s << QByteArray("{}") << false;
        QTest::newRow("a letter") << u"a.pdf"_s << QByteArray("%PDF-1.4") << false;
        QTest::newRow("a table") << u"a.xlsx"_s << QByteArray("PK\3\4") << false;
    }
    void noProgramIsStarted()
    {
        QFETCH(QString, name);
        QFETCH(QByteArray, content);
        const QTemporaryDir folder;
        QFile file(folder.filePath(name));
        QVERIFY(file.open(QFile::WriteOnly) && file.write(content) && file.flush());
        // Every file on a USB stick may look like a program.
        QVERIFY(file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
        QTEST(OtherPrograms::isRunByOpening(file.fileName()), "isRun");
        // The link is called link.pdf in every row, so the right answer can come only from the
        // file it leads to.
        QVERIFY(QFile::link(file.fileName(), folder.filePath(u"link.pdf"_s)));
        QTEST(OtherPrograms::isRunByOpening(folder.filePath(u"link.pdf"_s)), "isRun");
    }

    /// What gets the same care before it opens, and what is asked about.
    void filesOfThisComputer()
    {
        // No host, or localhost in upper or lower case, means this computer, and %20 becomes a
        // space. The second loop shows that another host or scheme gives nullopt.
        for (const QString &address : {u"file:///a%20b"_s, u"file://localhost/a%20b"_s, u"FILE://LocalHost/a%20b"_s})
            QCOMPARE(localFile(QUrl(address)), u"/a b"_s);
        for (const QString &address : {u"file://other/a"_s, u"smb://localhost/a"_s, u"https://localhost/a"_s})
            QCOMPARE(localFile(QUrl(address)), std::nullopt);
    }

    void aCommandGoesUpUntilSomebodyTakesIt()
    {
        // Locals are destroyed in reverse order, so inner is gone before its parent window could
        // delete it.
        Taker window, inner(&window), application;
        inner.setFocusPolicy(Qt::StrongFocus);
        QLineEdit line(&inner);
        window.mine = {Command::mdBold, Command::save};
        inner.mine = {Command::mdBold};
        application.mine = {Command::quit, Command::save, Command::undo};
        Commands::setApplicationTarget(&application);
        // Clears the target before application is destroyed, also when a check returns early.
        const auto release = qScopeGuard([] { Commands::setApplicationTarget(nullptr); });
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        inner.setFocus();

        // Both inner and window accept bold, and the inner one gets it. Save is refused by inner
        // and stops at window, though application would accept it too. Quit gets as far as
        // application, and italic finds nobody.
        QVERIFY(Commands::send(Command::mdBold));
        QVERIFY(Commands::send(Command::save));
        QVERIFY(Commands::send(Command::quit));
        QVERIFY(!Commands::send(Command::mdItalic));
        QCOMPARE(inner.taken, QList{Command::mdBold});
        QCOMPARE(window.taken, QList{Command::save});
        QCOMPARE(application.taken, QList{Command::quit});
        QCOMPARE(Commands::state(Command::mdBold), (CommandState{true, true}));
        QCOMPARE(Commands::state(Command::mdItalic), (CommandState{false, false}));

        // setText empties the undo history of the field, so undo is disabled here although
        // application would accept it.
        line.setText(u"x"_s);
        line.setFocus();
        QVERIFY(!Commands::state(Command::undo).enabled);
        QVERIFY(Commands::send(Command::selectAll));
        QCOMPARE(line.selectedText(), u"x"_s);
        QVERIFY(Commands::send(Command::undo)); // taken, though there is nothing to undo: never another text's undo
        QCOMPARE(application.taken.size(), 1);
    }

    void menuItemsSendAndShowTheState()
    {
        Taker window;
        window.mine = {Command::mdBold};
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QMenu menu;
        QAction *bold = Commands::addAction(&menu, Command::mdBold);
        QAction *italic = Commands::addAction(&menu, Command::mdItalic);
        QAction *row = Commands::addAction(&menu, Command::mdTableAddRowAbove);
        // The signals are emitted by hand, so no menu has to open. Showing fetches the state, and
        // hiding enables italic again: Qt ignores the shortcut of a disabled action.
        emit menu.aboutToShow();
        QVERIFY(bold->isEnabled() && bold->isChecked() && !italic->isEnabled());
        emit menu.aboutToHide();
        QVERIFY(italic->isEnabled());
        bold->trigger();
        QCOMPARE(window.taken, QList{Command::mdBold});
        QCOMPARE(bold->shortcut(), QKeySequence(u"Ctrl+B"_s));
        // This key stands only in the text behind the tab, where Qt menus draw shortcuts. The
        // action itself has none and does not react to it.
        QVERIFY(row->shortcut().isEmpty() && row->text().endsWith(u"\tAlt+PgUp"));
    }

    void openMenusAreForWhoeverHadTheKeyboardBefore()
    {
        Taker window, text(&window);
        text.mine = {Command::mdBold};
        text.setFocusPolicy(Qt::StrongFocus);
        QMenuBar bar(&window);
        QMenu *menu = bar.addMenu(u"a"_s), *deeper = menu->addMenu(u"b"_s);
        QAction *outer = Commands::addAction(menu, Command::mdBold), *inner = Commands::addAction(deeper, Command::mdBold);
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        text.setFocus();
        // Takes the focus away from text before the menu opens. Window accepts nothing itself, so
        // bold can be enabled only if text is still the one asked.
        bar.setFocus();
        menu->popup({});
        QVERIFY(outer->isEnabled());
        menu->setActiveAction(outer);
        QTest::keyClick(menu, Qt::Key_Up);
        QTest::keyClick(menu, Qt::Key_Right);
        QTRY_VERIFY(deeper->isVisible());
        QVERIFY(inner->isEnabled());
        inner->trigger();
        QCOMPARE(text.taken, QList{Command::mdBold});
    }

    void keysAreFreeAndUnique()
    {
        const QStringList kept{u"Ctrl+Alt+Backspace"_s, u"Ctrl+Alt+Del"_s, u"Ctrl+Alt+Up"_s, u"Ctrl+Alt+Down"_s, u"Ctrl+Alt+Left"_s,
                               u"Ctrl+Alt+Right"_s, u"Ctrl+Alt+T"_s, u"Ctrl+Alt+L"_s, u"Ctrl+Alt+F"_s, u"Ctrl+Shift+U"_s, u"Ctrl+Space"_s};
        // Keys of the scope Menu go into one table, those of all other scopes into the other, and
        // neither may hold a key twice. The loop at the end lets a key be in both only if the
        // text's command has the scope Cell or the menu's command is trashSelection.
        QHash<QKeySequence, Command> menu, text;
        for (const Command command : CommandTable::all()) {
            for (const QKeySequence &key : CommandTable::keys(command)) {
                const QString name = key.toString(QKeySequence::PortableText);
                QVERIFY2(!kept.contains(name) && !name.contains(u"Meta"), qPrintable(CommandTable::name(command)));
                auto &taken = CommandTable::scope(command) == KeyScope::Menu ? menu : text;
                QVERIFY2(!taken.contains(key), qPrintable(CommandTable::name(command)));
                taken.insert(key, command);
            }
        }
        // What a text takes first, no menu may need while the text has the focus.
        for (auto it = menu.cbegin(); it != menu.cend(); ++it)
            QVERIFY2(CommandTable::scope(text.value(it.key())) == KeyScope::Cell || !text.contains(it.key()) || it.value() == Command::trashSelection,
                     qPrintable(CommandTable::name(it.value())));
    }

    void whatIsLeftOfACommandWritesNothing()
    {
        QLineEdit field(u"words"_s);
        const auto press = [&field](Qt::KeyboardModifiers with, const QString &text, bool isHeld) {
            QKeyEvent event(QEvent::KeyPress, Qt::Key_A, with, text, isHeld);
            QCoreApplication::sendEvent(&field, &event);
        };
        // Ctrl+A selects the words. If the repeat of the held key wrote anything, it would replace
        // them. The fresh press does just that and its own repeat adds a letter, hence aa and not
        // wordsaa.
        press(Qt::ControlModifier, {}, false);
        press(Qt::NoModifier, u"a"_s, true); // Ctrl was let go first
        QCOMPARE(field.text(), u"words"_s);
        press(Qt::NoModifier, u"a"_s, false);
        press(Qt::NoModifier, u"a"_s, true);
        QCOMPARE(field.text(), u"aa"_s);
    }

    void keyEventsFindTheirCommand()
    {
        const auto command = [](int key, Qt::KeyboardModifiers modifiers) {
            return CommandTable::ofKey(QKeyEvent(QEvent::KeyPress, key, modifiers), KeyScope::Text);
        };
        QCOMPARE(command(Qt::Key_Left, Qt::ControlModifier | Qt::ShiftModifier), Command::moveWordLeftAndModifySelection);
        QCOMPARE(command(Qt::Key_Left, Qt::KeypadModifier), Command::moveLeft);
        // Qt reports Shift+Tab as Key_Backtab with Shift still set.
        QCOMPARE(command(Qt::Key_Backtab, Qt::ShiftModifier), Command::insertBacktab);
        QCOMPARE(command(Qt::Key_Enter, Qt::KeypadModifier), Command::insertNewline);
        // Ctrl+B is the shortcut of a menu item, so a search in the scope Text finds nothing.
        QVERIFY(!command(Qt::Key_B, Qt::ControlModifier));
        QCOMPARE(CommandTable::keyText(Command::newFolder), u"Ctrl+Shift+N"_s);
    }
};

QTEST_MAIN(CommandsTest)
#include "CommandsTest.moc"
