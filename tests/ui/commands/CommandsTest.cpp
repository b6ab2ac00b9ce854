#include "ui/commands/Commands.h"
#include "ui/commands/OtherPrograms.h"

#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenu>
#include <QTemporaryDir>
#include <QTest>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

class Taker : public QWidget, public CommandTarget {
public:
    using QWidget::QWidget;
    QStringList mine, taken;
    bool performCommand(const QString &command) override
    {
        if (mine.contains(command))
            taken.append(command);
        return mine.contains(command);
    }
    std::optional<CommandState> commandState(const QString &command) const override
    {
        return mine.contains(command) ? std::optional(CommandState{true, command == u"mdBold"}) : std::nullopt;
    }
};

} // namespace

class CommandsTest : public QObject {
    Q_OBJECT

private slots:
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
        QVERIFY(QFile::link(file.fileName(), folder.filePath(u"link.pdf"_s)));
        QTEST(OtherPrograms::isRunByOpening(folder.filePath(u"link.pdf"_s)), "isRun");
    }

    void aCommandGoesUpUntilSomebodyTakesIt()
    {
        Taker window, inner(&window), application;
        inner.setFocusPolicy(Qt::StrongFocus);
        QLineEdit line(&inner);
        window.mine = {u"mdBold"_s, u"save"_s};
        inner.mine = {u"mdBold"_s};
        application.mine = {u"quit"_s, u"save"_s, u"undo"_s};
        Commands::setApplicationTarget(&application);
        const auto release = qScopeGuard([] { Commands::setApplicationTarget(nullptr); });
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        inner.setFocus();

        QVERIFY(Commands::send(u"mdBold"_s));
        QVERIFY(Commands::send(u"save"_s));
        QVERIFY(Commands::send(u"quit"_s));
        QVERIFY(!Commands::send(u"mdItalic"_s));
        QCOMPARE(inner.taken, QStringList{u"mdBold"_s});
        QCOMPARE(window.taken, QStringList{u"save"_s});
        QCOMPARE(application.taken, QStringList{u"quit"_s});
        QCOMPARE(Commands::state(u"mdBold"_s), (CommandState{true, true}));
        QCOMPARE(Commands::state(u"mdItalic"_s), (CommandState{false, false}));

        line.setText(u"x"_s);
        line.setFocus();
        QVERIFY(!Commands::state(u"undo"_s).enabled);
        QVERIFY(Commands::send(u"selectAll"_s));
        QCOMPARE(line.selectedText(), u"x"_s);
        QVERIFY(Commands::send(u"undo"_s)); // taken, though there is nothing to undo: never another text's undo
        QCOMPARE(application.taken.size(), 1);
    }

    void menuItemsSendAndShowTheState()
    {
        Taker window;
        window.mine = {u"mdBold"_s};
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QMenu menu;
        QAction *bold = Commands::addAction(&menu, u"mdBold"_s, u"太字"_s);
        QAction *italic = Commands::addAction(&menu, u"mdItalic"_s, u"斜体"_s);
        QAction *row = Commands::addAction(&menu, u"mdTableAddRowAbove"_s, u"行を上に追加"_s);
        emit menu.aboutToShow();
        QVERIFY(bold->isEnabled() && bold->isChecked() && !italic->isEnabled());
        emit menu.aboutToHide();
        QVERIFY(italic->isEnabled());
        bold->trigger();
        QCOMPARE(window.taken, QStringList{u"mdBold"_s});
        QCOMPARE(bold->shortcut(), QKeySequence(u"Ctrl+B"_s));
        QVERIFY(row->shortcut().isEmpty() && row->text().endsWith(u"\tAlt+Shift+Up"));
    }

    void keysAreFreeAndUnique()
    {
        const QStringList kept{u"Ctrl+Alt+Backspace"_s, u"Ctrl+Alt+Del"_s, u"Ctrl+Alt+Up"_s, u"Ctrl+Alt+Down"_s, u"Ctrl+Alt+Left"_s,
                               u"Ctrl+Alt+Right"_s, u"Ctrl+Alt+T"_s, u"Ctrl+Alt+L"_s, u"Ctrl+Alt+F"_s, u"Ctrl+Shift+U"_s, u"Ctrl+Space"_s};
        QHash<QKeySequence, QString> menu, text;
        for (const QString &command : CommandKeys::all()) {
            for (const QKeySequence &key : CommandKeys::keys(command)) {
                const QString name = key.toString(QKeySequence::PortableText);
                QVERIFY2(!kept.contains(name) && !name.contains(u"Meta"), qPrintable(command));
                auto &taken = CommandKeys::scope(command) == KeyScope::Menu ? menu : text;
                QVERIFY2(!taken.contains(key), qPrintable(command));
                taken.insert(key, command);
            }
        }
        // What a text takes first, no menu may need while the text has the focus.
        for (auto it = menu.cbegin(); it != menu.cend(); ++it)
            QVERIFY2(CommandKeys::scope(text.value(it.key())) == KeyScope::Cell || !text.contains(it.key()) || it.value() == u"trashSelection",
                     qPrintable(it.value()));
    }

    void keyEventsFindTheirCommand()
    {
        const auto command = [](int key, Qt::KeyboardModifiers modifiers) {
            return CommandKeys::command(QKeyEvent(QEvent::KeyPress, key, modifiers), KeyScope::Text);
        };
        QCOMPARE(command(Qt::Key_Left, Qt::ControlModifier | Qt::ShiftModifier), u"moveWordLeftAndModifySelection"_s);
        QCOMPARE(command(Qt::Key_Left, Qt::KeypadModifier), u"moveLeft"_s);
        QCOMPARE(command(Qt::Key_Backtab, Qt::ShiftModifier), u"insertBacktab"_s);
        QCOMPARE(command(Qt::Key_Enter, Qt::KeypadModifier), u"insertNewline"_s);
        QCOMPARE(command(Qt::Key_B, Qt::ControlModifier), QString());
        QCOMPARE(CommandKeys::text(u"newFolder"_s), u"Ctrl+Shift+N"_s);
    }
};

QTEST_MAIN(CommandsTest)
#include "CommandsTest.moc"
