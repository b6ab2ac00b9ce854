/*
 * Drives a NextEditorController in a real window and checks what it tells its session and where it
 * scrolls. OpenEditor shows and focuses the editor, and its event handlers write down what they
 * are told. The tests then type, replace or reveal text and compare these notes with the editor's
 * own state.
 */
#include "ui/editor-next/NextEditorController.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QScrollBar>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// An editor in a window of its own, and what it told its session.
struct OpenEditor {
    explicit OpenEditor(const QString &text)
        : editor({.text = text,
                  .titlePlaceholder = u"無題"_s,
                  .events = {.textChanged = [this] { ++changes; },
                             .selectionChanged = [this](qsizetype caret) { toldCaret = caret; },
                             .viewportChanged = [this](qsizetype top, qsizetype) { toldTop = top; },
                             .foldsChanged = [] {},
                             .movedToWindow = [this] { ++shown; }}})
    {
        editor.editorScrollView()->resize(600, 400);
        editor.editorScrollView()->show();
        editor.focusEditor();
    }

    int changes = 0;
    int shown = 0;
    qsizetype toldCaret = -1;
    qsizetype toldTop = -1;
    // Declared last, because its events write to the members above. Placed before them, it could
    // report during its construction, and their initial values would then wipe out what it said.
    NextEditorController editor;
};

} // namespace

class NextEditorControllerTest : public QObject {
    Q_OBJECT
private slots:
    void typingReachesTheSession()
    {
        OpenEditor open(u"# 題\n本文"_s);
        QCOMPARE(open.shown, 1);
        QVERIFY(open.editor.isInWindow());
        // Far past the six characters of the text, so the caret lands at the end. Three letters
        // later it's at 9.
        open.editor.placeCaretAt(100);
        QTest::keyClicks(open.editor.textSurface(), u"abc"_s);
        QCOMPARE(open.editor.markdownText(), u"# 題\n本文abc"_s);
        QCOMPARE(open.changes, 3);
        QCOMPARE(open.toldCaret, 9);
        open.editor.replaceWholeText(u"# 別\n"_s);
        // Still three: text put in from outside isn't reported back as a change, which a session
        // could take for typing.
        QCOMPARE(open.changes, 3);
        // The caret was at 9, but the new text has four characters, so it's drawn in to the end.
        QCOMPARE(open.editor.caretSelection(), (TextRange{4, 0}));
    }

    void aRevealedLineStandsAtTheTop()
    {
        // Enough lines on both sides: those above make scrolling necessary, and without those
        // below the heading couldn't get up to the top.
        OpenEditor open(u"# 題\n"_s + u"行\n"_s.repeated(200) + u"## 節\n"_s + u"行\n"_s.repeated(200));
        const qsizetype heading = open.editor.markdownText().indexOf(u"## 節"_s);
        open.editor.revealText({heading, 4});
        auto *bar = open.editor.editorScrollView()->verticalScrollBar();
        // The caret's place counts from the start of the text, so the scrolled distance is taken
        // off; 48 should be left, give or take less than 2. The first condition rules out a view
        // that hasn't moved, and the wait allows for scrolling that takes time.
        QTRY_COMPARE_WITH_TIMEOUT(bar->value() > 0 && qAbs(open.editor.textSurface()->caretRect().top() - bar->value() - 48) < 2, true, 2000);
        // The text has 809 characters, so this place doesn't exist, and the caret stays where the
        // first call put it.
        open.editor.revealText({100'000, 0});
        QCOMPARE(open.editor.caretSelection().location, heading + 3); // behind the hidden marker
    }
};

QTEST_MAIN(NextEditorControllerTest)
#include "NextEditorControllerTest.moc"
