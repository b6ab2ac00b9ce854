/*
 * Builds the format menu and its buttons over a real EditorController and checks both directions:
 * the marks follow the text at the caret, and chosen formats change the text. The buttons stay
 * usable after a choice, so bold and italic can be applied in a row, by click or by key.
 */
#include "ui/note-editor/EditorController.h"
#include "ui/commands/Commands.h"
#include "ui/format/FormatButtons.h"
#include "ui/format/FormatMenu.h"
#include "ui/text/TextSurface.h"

#include <QAbstractButton>
#include <QtTest>

using namespace Qt::StringLiterals;

/// The format menu over a real note.
class FormatMenuTest : public QObject {
    Q_OBJECT

    std::unique_ptr<EditorController> edit(const QString &text, qsizetype caret)
    {
        auto editor = std::make_unique<EditorController>(NoteEditorSetup{.text = text});
        editor->placeCaretAt(caret);
        return editor;
    }
    // Joins the checked titles, those of a checked submenu after its own. If nothing inside that
    // submenu is checked, the recursion adds an empty string, which leaves a trailing space: hence
    // "コールアウト " for the unknown kind [!idea].
    static QString marked(const QMenu &menu)
    {
        QStringList titles;
        for (const QAction *action : menu.actions()) {
            if (action->isChecked())
                titles.append(action->text().section(u'\t', 0, 0));
            if (action->menu() && action->isChecked())
                titles.append(marked(*action->menu()));
        }
        return titles.join(u' ');
    }

private slots:
    void marksWhatHolds_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("marked");
        QTest::newRow("heading") << u"# t\n\n## a"_s << u"見出し2"_s;
        QTest::newRow("code") << u"# t\n\n```\na"_s << u"コードブロック"_s;
        QTest::newRow("callout") << u"# t\n\n> [!warning]\n> a"_s << u"コールアウト 警告"_s;
        QTest::newRow("callout of one's own") << u"# t\n\n> [!idea]\n> a"_s << u"コールアウト "_s;
    }
    void marksWhatHolds()
    {
        QFETCH(QString, text);
        // The caret goes to the very end, so the last line decides what is marked.
        const auto editor = edit(text, text.size());
        QTEST(marked(FormatMenu(*editor, nullptr)), "marked");
    }

    /// Several formats in a row, without opening the menu again.
    void buttonsFollowTheText()
    {
        // Five characters come before the word, so it starts at 5 and is 4 long.
        const auto editor = edit(u"# t\n\nword"_s, 5);
        editor->textSurface()->setSelectedRange({5, 4});
        FormatButtons buttons(*editor);
        // The buttons merely announce a command; this connection is what applies it to the text.
        connect(&buttons, &FormatButtons::chosen, this, [&](Command command) { Commands::sendTo(*editor->textSurface(), command); });
        for (QAbstractButton *button : buttons.findChildren<QAbstractButton *>()) {
            if (button->accessibleName() == u"太字" || button->accessibleName() == u"斜体") {
                button->click();
                QVERIFY(button->isChecked());
            }
        }
        QCOMPARE(editor->displayedText(), u"# t\n\n***word***"_s);
    }

    void keysReachTheButtons()
    {
        const auto editor = edit(u"# t\n\nword"_s, 5);
        editor->textSurface()->setSelectedRange({5, 4});
        FormatMenu menu(*editor, nullptr);
        menu.popup({});
        QTest::keyClick(&menu, Qt::Key_Up); // the last row
        // Return presses the focused button, Right moves on to its neighbour and Space presses
        // that one. The focus widget is looked up anew for each key because it changes on the way.
        for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Right, Qt::Key_Space})
            QTest::keyClick(QApplication::focusWidget(), key);
        QVERIFY(menu.isVisible());
        QCOMPARE(editor->displayedText(), u"# t\n\n***word***"_s);
    }
};

QTEST_MAIN(FormatMenuTest)
#include "FormatMenuTest.moc"
