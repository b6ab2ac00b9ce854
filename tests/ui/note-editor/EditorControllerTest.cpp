/*
 * Runs a whole note editor in its scroll view and checks what its session hears and what stays in
 * place when the text is replaced from outside. OpenEditor shows and focuses the editor and keeps
 * what the callbacks report. The tests place a caret, a selection or a fold, bring in another
 * text, and then look up the same words in the new text to see whether caret, folds and scroll
 * position went along. Layout, search and scrolling may finish later, so several checks wait in
 * the event loop until the result is there.
 */
#include "ui/note-editor/EditorController.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QScrollBar>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// An editor in a window of its own, and what it told its session.
struct OpenEditor {
    // The callbacks hold this and write into the fields below, so an OpenEditor must stay where it
    // was built.
    explicit OpenEditor(const QString &text)
        : editor({.text = text,
                  .titlePlaceholder = u"無題"_s,
                  .events = {.textChanged = [this] { ++changes; },
                             .selectionChanged = [this](qsizetype caret) { toldCaret = caret; },
                             .viewportChanged = [this](qsizetype top, qsizetype) { toldTop = top; },
                             .movedToWindow = [this] { ++shown; }}})
    {
        editor.editorScrollView()->resize(600, 400);
        editor.editorScrollView()->show();
        editor.focusEditor();
    }

    // The fields stand before the editor, so they have their first values before its constructor
    // can call back, and they still exist while it is destroyed.
    int changes = 0;
    int shown = 0;
    qsizetype toldCaret = -1;
    qsizetype toldTop = -1;
    EditorController editor;
};

} // namespace

class EditorControllerTest : public QObject {
    Q_OBJECT
private slots:
    void typingReachesTheSession()
    {
        OpenEditor open(u"# 題\n本文"_s);
        QCOMPARE(open.shown, 1);
        QVERIFY(open.editor.isInWindow());
        // 100 is beyond the six characters of the text, so the caret goes to the end at 6. Three
        // typed letters bring it to 9 and count as three changes.
        open.editor.placeCaretAt(100);
        QTest::keyClicks(open.editor.textSurface(), u"abc"_s);
        QCOMPARE(open.editor.displayedText(), u"# 題\n本文abc"_s);
        QCOMPARE(open.changes, 3);
        QCOMPARE(open.toldCaret, 9);
        open.editor.replaceWholeText(u"# 別\n"_s);
        // Text set from outside isn't reported back as a change. The caret from 9 ends up at 4,
        // the end of the shorter text.
        QCOMPARE(open.changes, 3);
        QCOMPARE(open.editor.caretSelection(), (TextRange{4, 0}));

        OpenEditor withData(u"---\ntags: [a]\n---\n\n# 題\n"_s);
        // No caret was placed here: from the start it stands in the title, behind the data block
        // and the "# ".
        QTest::keyClicks(withData.editor.textSurface(), u"b"_s);
        QCOMPARE(withData.editor.displayedText(), u"---\ntags: [a]\n---\n\n# b題\n"_s);
    }

    /// Somebody else has written above and below.
    void anotherVersionLeavesCaretAndViewInPlace()
    {
        const QString mine = u"# 題\n| a |\n| - |\n| b |\n"_s + u"行\n"_s.repeated(200) + u"ここ\n"_s + u"行\n"_s.repeated(200);
        const QString theirs = u"# 題\n新しい行\n| a | c |\n| - | - |\n| b | d |\n"_s + u"行\n"_s.repeated(200) + u"ここ\n"_s + u"行\n"_s.repeated(200) + u"終わり\n"_s;
        OpenEditor open(mine);
        open.editor.placeCaretAt(mine.indexOf(u"ここ"_s) + 1);
        open.editor.textSurface()->scrollRangeToVisible(open.editor.caretSelection());
        // Measured against the scroll view and not the surface, so it stays equal only if
        // scrolling makes up for the lines added above.
        const auto caretTop = [&] {
            TextSurface &surface = *open.editor.textSurface();
            return surface.mapTo(open.editor.editorScrollView(), surface.caretRect().toRect().topLeft()).y();
        };
        const int before = caretTop();
        // One replacement of the whole text, so a single undo has to bring all of the old text
        // back.
        open.editor.replaceCharacters({0, mine.size()}, theirs);
        QCOMPARE(open.editor.displayedText(), theirs);
        QCOMPARE(open.editor.caretSelection().location, theirs.indexOf(u"ここ"_s) + 1);
        QTRY_COMPARE(caretTop(), before);
        open.editor.textSurface()->undo();
        QCOMPARE(open.editor.displayedText(), mine);
    }

    void whoWritesInTheLastLineStaysThereWhenOthersComeBehindIt()
    {
        // The caret moves from 9 to 12 in all three, behind the same words, though the texts are
        // 12, 13 and 15 long. Keeping it at the end of the text would pass for the first alone.
        // "を二" now also stands in the line above, so these two characters don't tell the place.
        for (const QString &theirs : {u"# 題\n卵を二つ\n米を二"_s, u"# 題\n卵を二つ\n米を二\n"_s, u"# 題\n卵を二つ\n米を二\n海苔"_s}) {
            OpenEditor open(u"# 題\n卵\n米を二"_s);
            open.editor.placeCaretAt(100);
            open.editor.replaceWholeText(theirs);
            QCOMPARE(open.editor.displayedText(), theirs);
            QCOMPARE(open.editor.caretSelection(), (TextRange{theirs.indexOf(u"米を二"_s) + 3, 0}));
        }
    }

    /// In a long note they are found only after somebody has typed on.
    void searchedWordsAreMarked()
    {
        OpenEditor open(u"# 題\n"_s + u"雪の日。\n"_s.repeated(5000) + u"雨"_s);
        TextSurface &surface = *open.editor.textSurface();
        const auto marked = [&surface] {
            QString words;
            for (const TextHighlight &mark : surface.flow().highlights({0, surface.text().size()}))
                words += surface.text().sliced(mark.range.location, mark.range.length);
            return words;
        };
        open.editor.setSearchTerms({u"雨"_s}, {});
        open.editor.placeCaretAt(5);
        // Typed while the search may still be running: the last "雨" moves from 25004 to 25006, and
        // a mark with the old offset would cover other text.
        surface.type(u"大雨"_s);
        bool isWrong = false;
        const auto isDone = [&] {
            // Kept once it is true, since isDone runs again and again and a wrong mark may be gone
            // by the next time.
            isWrong |= !marked().remove(u'雨').isEmpty();
            return marked() == u"雨雨";
        };
        QTRY_VERIFY(isDone());
        QVERIFY(!isWrong);
        open.editor.setSearchTerms({}, {});
        QCOMPARE(marked(), QString());
    }

    void anotherProgramsTextMovesNothing()
    {
        const QString sections = u"## 節\n行\n行\n"_s.repeated(80);
        OpenEditor open(u"# 題\n"_s + sections + u"## 畳む\n中\n## 続き\nここに書く\n"_s + sections);
        // Searches the text as it is at each call, so after the replacement the same words give
        // their new offsets.
        const auto place = [&](const QString &text) { return open.editor.displayedText().indexOf(text); };
        open.editor.toggleFoldAtLine(place(u"## 畳む"_s));
        open.editor.placeCaretAt(place(u"書く"_s));
        open.editor.textSurface()->setSelectedRange({place(u"書く"_s), 2});
        QTest::qWait(10);
        auto *bar = open.editor.editorScrollView()->verticalScrollBar();
        open.editor.textSurface()->scrollRangeToVisible(open.editor.caretSelection());
        const auto top = [&] { return open.editor.textSurface()->flow().caretRect({place(u"書く"_s)}).top() - bar->value(); };
        const qreal before = top();
        QVERIFY(bar->value() > 0);
        QString changed = open.editor.displayedText();
        // Nine paragraphs of ten characters go in before the first "## 節", so selection and fold
        // move on by 90. The line at the end must change nothing above it.
        changed.insert(place(u"## 節"_s), u"ほかのアプリの段落\n"_s.repeated(9)).append(u"終わり\n"_s);
        open.editor.replaceWholeText(changed);
        QCOMPARE(open.editor.displayedText(), changed);
        QCOMPARE(open.editor.caretSelection(), (TextRange{place(u"書く"_s), 2}));
        QCOMPARE(open.editor.foldedHeadings(), QSet<qsizetype>{place(u"## 畳む"_s)});
        QTest::qWait(10);
        QVERIFY2(qAbs(top() - before) < 2, qPrintable(u"%1 → %2"_s.arg(before).arg(top())));
    }

    void aRevealedLineStandsAtTheTop()
    {
        OpenEditor open(u"# 題\n"_s + u"行\n"_s.repeated(200) + u"## 節\n"_s + u"行\n"_s.repeated(200));
        const qsizetype heading = open.editor.displayedText().indexOf(u"## 節"_s);
        open.editor.revealText({heading, 4});
        auto *bar = open.editor.editorScrollView()->verticalScrollBar();
        // The line counts as being at the top when it stands 48 below the edge, give or take 2.
        QTRY_VERIFY(bar->value() > 0 && qAbs(open.editor.textSurface()->caretRect().top() - bar->value() - 48) < 2);
        // The text has 809 characters, so this range lies outside it and the caret keeps its
        // place.
        open.editor.revealText({100'000, 0});
        QCOMPARE(open.editor.caretSelection().location, heading + 3); // behind the hidden marker
    }

    void aLongNoteStaysWhereItIsReadWhileItIsLaidOut()
    {
        // Lines whose height nobody guesses.
        OpenEditor open(u"# 題\n"_s + (u"# 高い行\n\n- "_s + u"wide MMMM "_s.repeated(40) + u'\n').repeated(800));
        const qsizetype middle = open.editor.displayedText().indexOf(u"# 高"_s, open.editor.displayedText().size() / 2);
        TextFlow &flow = open.editor.textSurface()->flow();
        open.editor.revealText({middle, 5});
        // Layout must still be unfinished here, or the wait below would show nothing about lines
        // that get their height later.
        QVERIFY(flow.ensureSome(0)); // it goes there at once
        const auto top = [&] {
            return flow.caretRect({middle + 2}).top() + open.editor.textSurface()->textOrigin().y()
                - open.editor.editorScrollView()->verticalScrollBar()->value();
        };
        // However long a busy machine takes.
        QTRY_VERIFY2_WITH_TIMEOUT(!flow.ensureSome(0) && qAbs(top() - 48) < 2, qPrintable(QString::number(top())), 60'000);
    }
};

QTEST_MAIN(EditorControllerTest)
#include "EditorControllerTest.moc"
