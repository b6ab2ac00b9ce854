/*
 * Opens the quick open panel over a plain window and drives it with keys, against a real workspace
 * on a temporary folder. The folder, the workspace and the window are made once and shared by all
 * tests, so notes written by one test are there for those after it. Each test opens the panel with
 * toggle(), finds it again among the top-level widgets and leaves it closed, because toggle()
 * would otherwise close it for the next one. Lists and opened notes are waited for, as the answers
 * come later.
 */
#include "base/Settings.h"
#include "core/session/DocumentSession.h"
#include "core/workspace/Workspace.h"
#include "diagnostics/MemoryEditor.h"
#include "ui/navigation/ListField.h"
#include "ui/navigation/QuickOpenPanel.h"

#include <QLineEdit>
#include <QListView>
#include <QTemporaryDir>
#include <QtTest>

using namespace Qt::StringLiterals;

/// A folder with "みかん.md" (newest), "りんご.md" and, in a text only, "りんご" once more.
class QuickOpenPanelTest : public QObject {
    Q_OBJECT

    QTemporaryDir m_folder;
    NoQuestions m_nobody;
    MemoryEditor *m_editor = nullptr;
    std::unique_ptr<Workspace> m_workspace;
    QWidget m_window;

    void write(const QString &name, const QByteArray &text, int minutesAgo)
    {
        QFile file(m_folder.filePath(name + u".md"_s));
        QVERIFY(file.open(QIODevice::WriteOnly));
        file.write(text);
        // Bytes still in the buffer would be written on closing and give the file the current time
        // again, and the order by age would be lost.
        file.flush();
        QVERIFY(file.setFileTime(QDateTime::currentDateTime().addSecs(-60 * minutesAgo), QFileDevice::FileModificationTime));
    }
    static QuickOpenPanel *panel()
    {
        // A panel that exists but is hidden counts as closed, so the tests can wait for null after
        // a key that closes it.
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (auto *panel = qobject_cast<QuickOpenPanel *>(widget); panel && panel->isVisible())
                return panel;
        }
        return nullptr;
    }
    static QString rows()
    {
        QStringList texts;
        const QAbstractItemModel *model = panel()->findChild<QListView *>()->model();
        for (int row = 0; row < model->rowCount(); ++row)
            texts.append(model->index(row, 0).data().toString());
        return texts.join(u' ');
    }

private slots:
    void initTestCase()
    {
        // A folder remembered from an earlier run could open by itself, and the check without a
        // folder needs a workspace that has none.
        Settings::shared().remove(u"workspace.rootPath"_s);
        write(u"みかん"_s, "# みかん\nりんごではない", 1);
        write(u"りんご"_s, "# りんご\n赤い", 2);
        write(u"バナナ"_s, "# バナナ\n黄色い", 3);
        m_workspace = std::make_unique<Workspace>(m_nobody);
        m_workspace->openNotes().editorFactory = MemoryEditor::factory(m_editor);
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        QVERIFY(!panel()); // without a folder there is nothing to open
        QVERIFY(m_workspace->openFolder(m_folder.path()));
        QTRY_COMPARE(m_workspace->library().activeCount(), 3);
        m_window.show();
    }
    void cleanupTestCase() { m_workspace.reset(); }

    void opensWhatIsTyped_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<int>("steps");
        QTest::addColumn<QString>("rows");
        QTest::addColumn<QString>("opened");
        QTest::newRow("the newest") << QString() << 0 << u"みかん りんご バナナ"_s << u"みかん"_s;
        QTest::newRow("the second") << QString() << 1 << u"みかん りんご バナナ"_s << u"りんご"_s;
        // Nine steps down in three rows have to stop at the last one and not start again at the
        // top.
        QTest::newRow("no further than the last") << QString() << 9 << u"みかん りんご バナナ"_s << u"バナナ"_s;
        // "みかん.md" is newer and has the word in its text, yet the note with the word in its title
        // comes first.
        QTest::newRow("titles before texts") << u"りんご"_s << 0 << u"りんご みかん"_s << u"りんご"_s;
        QTest::newRow("a word of a text") << u"黄色"_s << 0 << u"バナナ"_s << u"バナナ"_s;
    }
    void opensWhatIsTyped()
    {
        QFETCH(QString, typed);
        QFETCH(int, steps);
        QFETCH(QString, opened);
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        QVERIFY(panel());
        auto *field = panel()->findChild<ListField *>();
        field->setText(typed);
        // The column is read by hand because QFETCH would declare a variable called rows, which
        // hides the function that is called here.
        QTRY_COMPARE(rows(), *static_cast<QString *>(QTest::qData("rows", QMetaType::QString)));
        for (int step = 0; step < steps; ++step)
            QTest::keyClick(field, Qt::Key_Down);
        QVERIFY(field->accessibleDescription().startsWith(opened)); // what a screen reader says
        QTest::keyClick(field, Qt::Key_Return);
        QTRY_VERIFY(!panel());
        QCOMPARE(m_workspace->openNotes().active()->file(), m_folder.filePath(opened + u".md"_s));
    }

    /// Who knows what to type doesn't wait for the list: what follows is meant for the note.
    void opensBeforeTheAnswer()
    {
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        auto *field = panel()->findChild<ListField *>();
        field->setText(u"黄色"_s);
        // The list may still show the newest notes, with みかん on top. Return has to open what the
        // typed text finds, which is バナナ.
        QTest::keyClick(field, Qt::Key_Return);
        QTRY_VERIFY(!panel());
        QCOMPARE(m_workspace->openNotes().active()->file(), m_folder.filePath(u"バナナ.md"_s));
    }

    /// Daily notes have one title.
    void tellsNotesWithTheSameTitleApart()
    {
        write(u"2025-01-29"_s, "# Todo", 4);
        write(u"2025-01-30"_s, "# Todo", 5);
        m_workspace->library().refresh();
        QTRY_COMPARE(m_workspace->library().activeCount(), 5);
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        auto *field = panel()->findChild<ListField *>();
        for (const auto &[typed, told] : {std::pair(u"todo"_s, u"Todo、2025-01-29、"_s), {u"01-30"_s, u"Todo、2025-01-30、"_s}, {u"赤い"_s, u"りんご、"_s}}) {
            field->setText(typed);
            QTRY_VERIFY2(field->accessibleDescription().startsWith(told), qPrintable(field->accessibleDescription()));
        }
        QTest::keyClick(field, Qt::Key_Escape);
    }

    void closesAgain()
    {
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        QTest::keyClick(panel()->findChild<ListField *>(), Qt::Key_Escape);
        QTRY_VERIFY(!panel());
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        QTest::keyClick(panel()->findChild<ListField *>(), Qt::Key_O, Qt::ControlModifier);
        QTRY_VERIFY(!panel());
    }

    /// Input methods hold a key for a moment, and then bring it to the window where it was pressed.
    void takesKeysThatComeLate()
    {
        QLineEdit writing(&m_window);
        writing.setFocus();
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        auto *field = panel()->findChild<ListField *>();
        // The panel is open already, but this key still goes to the field in the window behind it.
        QTest::keyClicks(&writing, u"a"_s);
        // The second key follows when the panel's window gets the focus. The line edit is the
        // context of the connection, which therefore ends before the captured reference does.
        connect(qApp, &QGuiApplication::focusWindowChanged, &writing, [&writing, window = panel()->windowHandle()](const QWindow *now) {
            if (now == window)
                QTest::keyClicks(&writing, u"b"_s);
        });
        // Both keys must arrive in the order they were typed, and neither may stay in the field
        // behind.
        QTRY_COMPARE(field->text(), u"ab"_s);
        QCOMPARE(writing.text(), QString());
        QTest::keyClick(field, Qt::Key_Escape);
    }

    /// Another computer may have moved the note. What is typed next isn't meant for the one that stays open.
    void nobodyWritesIntoAnotherNoteThanTheChosenOne()
    {
        write(u"梨"_s, "# 梨", 6);
        m_workspace->library().refresh();
        QTRY_VERIFY(m_workspace->library().note(m_folder.filePath(u"梨.md"_s)));
        QLineEdit writing(&m_window);
        writing.setFocus();
        QuickOpenPanel::toggle(*m_workspace, &m_window);
        auto *field = panel()->findChild<ListField *>();
        field->setText(u"梨"_s);
        QTRY_COMPARE(rows(), u"梨"_s);
        // The list still shows the note when its file goes, so Return chooses something that can't
        // be opened.
        QVERIFY(QFile::remove(m_folder.filePath(u"梨.md"_s)));
        QTest::keyClick(field, Qt::Key_Return);
        QVERIFY(m_window.focusWidget() != &writing);
    }

    void standsInTheUpperPartOfTheWindow()
    {
        // The left edge is 280 to the left of the middle both times: 100 + 500 - 280 = 320 and 450
        // - 280 = 170. The distance from the top is 120 for a height of 1000 and 80 for 500, so it
        // doesn't shrink as fast as the window.
        QCOMPARE(QuickOpenPanel::placeOver({100, 50, 1000, 1000}), QPoint(320, 170));
        QCOMPARE(QuickOpenPanel::placeOver({0, 0, 900, 500}), QPoint(170, 80));
    }
};

QTEST_MAIN(QuickOpenPanelTest)
#include "QuickOpenPanelTest.moc"
