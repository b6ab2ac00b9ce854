/*
 * Switches the manner of an open editor back and forth through a setting and checks what must
 * survive and what must look different. Each test opens an EditorController with chosenManner,
 * works on it, calls choose(false) and compares. Settings::shared() is common to the whole
 * process, so a test that leaves a value there would change how the next one starts.
 */
#include "base/Settings.h"
#include "ui/editor-classic/ClassicManner.h"
#include "ui/note-editor/EditorController.h"
#include "ui/writing/MarkdownSurface.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/text/TextSurface.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QTest>

using namespace Qt::StringLiterals;

class ClassicMannerTest : public QObject {
    Q_OBJECT
private slots:
    // Runs after each test, even one that failed halfway, so that the next starts in the newer
    // manner again.
    void cleanup() { choose(true); }

    /// Changed in the middle of writing: text, caret, folds and undo stay, and lines show what each editor knows.
    void takesOverAnOpenNote()
    {
        const QString text = u"# 題\n> [!TIP] ヒント\n\n## 節\n中\n\n## 続き\n**太い** 字"_s;
        EditorController editor({.text = text}, chosenManner);
        editor.editorScrollView()->resize(600, 400);
        editor.editorScrollView()->show();
        TextSurface &surface = *editor.textSurface();
        // What a reader sees of the line in which the part begins: the paragraph's runs joined
        // without the hidden ones. The part is looked up in the full text, so it's given with its
        // markup.
        const auto line = [&](const QString &part) {
            const StyledParagraph paragraph = surface.flow().lineFor(editor.displayedText().indexOf(part))->layout->paragraph();
            QString shown;
            for (const StyledParagraph::Run &run : paragraph.runs())
                shown += run.style.hidden ? QString() : paragraph.text().sliced(run.range.location, run.range.length);
            return shown.trimmed();
        };
        editor.toggleFoldAtLine(text.indexOf(u"## 節"_s));
        // Away from the quote, whose markup is to be hidden, and on the last line, where the
        // letters are typed.
        editor.placeCaretAt(text.size());
        surface.type(u"あ"_s);
        QCOMPARE(line(u"> [!TIP]"_s), u"ヒント"_s);

        choose(false);
        QCOMPARE(editor.displayedText(), text + u"あ"_s);
        QCOMPARE(editor.caretSelection(), (TextRange{text.size() + 1, 0}));
        QCOMPARE(editor.foldedHeadings(), QSet<qsizetype>{text.indexOf(u"## 節"_s)});
        QCOMPARE(line(u"> [!TIP]"_s), u"[!TIP] ヒント"_s);
        QCOMPARE(line(u"**太い**"_s), u"太い 字あ"_s);
        // Typed in the other manner, so that the undoing below has to go back over edits from both
        // sides of a switch.
        surface.type(u"い"_s);

        choose(true);
        QCOMPARE(line(u"> [!TIP]"_s), u"ヒント"_s);
        while (surface.store().canUndo())
            surface.undo();
        QCOMPARE(editor.displayedText(), text);
    }

    /// Where all markup shows, only the newer one writes out a rule that the caret isn't on. Code begins further left.
    void looksOtherwise()
    {
        // Set before the editor is made, and taken back at the end because cleanup() doesn't touch
        // this one.
        Settings::shared().setForLaunch(u"editor.markdownSymbols"_s, u"always"_s);
        EditorController editor({.text = u"字\n---\n```\ncode\n```\n"_s}, chosenManner);
        editor.editorScrollView()->resize(800, 400);
        editor.editorScrollView()->show();
        TextFlow &flow = editor.textSurface()->flow();
        // Offset 2 is the first dash. A rule that is drawn has an object replacement character in
        // the place of its text.
        const auto showsRule = [&] { return flow.lineFor(2)->layout->paragraph().text()[0] == QChar::ObjectReplacementCharacter; };
        // Offset 10 is the c of "code": two characters for the first line, four for the rule and
        // four for the fence come before it.
        const auto codeLeft = [&] { return flow.caretRect({10}).x(); };
        QVERIFY(!showsRule());
        const qreal left = codeLeft();
        choose(false);
        QVERIFY(showsRule());
        QCOMPARE(codeLeft(), 16.0);
        choose(true);
        QVERIFY(!showsRule());
        QCOMPARE(codeLeft(), left);
        QVERIFY(left > 16);
        Settings::shared().setForLaunch(u"editor.markdownSymbols"_s, QJsonValue::Undefined);
    }

    void keepsTheOpenCell()
    {
        EditorController editor({.text = u"|a|b|\n|-|-|\n|c|d|\n"_s}, chosenManner);
        editor.editorScrollView()->resize(600, 400);
        editor.editorScrollView()->show();
        // Offset 13 is the c: two lines of six characters, then a bar.
        QVERIFY(editor.tables().select({13, 1}));
        editor.focusEditor();
        TextSurface &cell = *editor.tables().cellText();
        cell.setSelectedRange({1, 0});
        cell.type(u"x"_s);
        // Leaves a composition open across the switch. It lives in this surface, so the cell must
        // stay the very same object; a new one, even with equal text, would lose it.
        cell.setMarkedText(u"かな"_s, {2, 0});
        QCOMPARE(buttons(editor), (QStringList{u"行の操作"_s, u"列の操作"_s}));
        choose(false);
        QCOMPARE(editor.tables().cellText(), &cell);
        QVERIFY(editor.isComposingText());
        QTRY_COMPARE(buttons(editor), QStringList{u"表の行と列の操作"_s});
        cell.insertText(u"仮名"_s);
        // What is written in a cell reaches the note's text with this call at the latest, so it
        // comes before the comparison.
        editor.flushPendingEdits();
        QVERIFY2(editor.displayedText().contains(u"| cx仮名 |"_s), qPrintable(editor.displayedText()));
    }

private:
    /// Those beside the table that are seen.
    static QStringList buttons(const EditorController &editor)
    {
        QStringList names;
        // The search also returns hidden buttons, so those are dropped here. Buttons deeper down,
        // such as in a child's own children, aren't looked at.
        for (const QAbstractButton *button : editor.textSurface()->findChildren<QAbstractButton *>(Qt::FindDirectChildrenOnly))
            names += button->isVisible() ? QStringList{button->accessibleName()} : QStringList();
        return names;
    }
    // The newer manner is chosen with Undefined rather than true, so the tests see what applies
    // when no value is given.
    static void choose(bool next) { Settings::shared().setForLaunch(u"dev.nextEditor"_s, next ? QJsonValue(QJsonValue::Undefined) : false); }
};

QTEST_MAIN(ClassicMannerTest)
#include "ClassicMannerTest.moc"
