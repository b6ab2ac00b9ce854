/*
 * Presses keys, composes words, moves the mouse and copies text in a note editor's view, then
 * compares the text, the selection and the caret's place. Each test builds a Bench, which ties an
 * editor to a view in a scroll area and chooses how markup is shown before it loads the text. Most
 * tests follow a fixed path with counted offsets, while one takes seeded random steps through a
 * sample note and checks the caret on the way. Offsets count markup even where it is hidden, so a
 * place in the text and a place on the screen are checked separately.
 */
#include "ui/note-editor/EditorTextView.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/EditorTools.h"
#include "ui/text/TextScrollArea.h"

#include <QApplication>
#include <QMimeData>
#include <QMouseEvent>
#include <QRandomGenerator>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Mixes nested, broken and neighbouring markup for the tests that walk or type through it. It has
// to begin with "# ", as the walk back to the left ends at offset 2. The family near the end is
// one sign made of eight UTF-16 units, which a caret step has to cross as a whole.
const QString sample = uR"(# 題

本文に**太字**と*斜体*、`code` と [[リンク]] と [名](https://a.b)。
続く*行を
またぐ*斜体。

## 節
- 一つ
	- **二つ**
- [ ] 三つ[^n]

1. 一
2. 二
---
> [!TIP] 題
> > 引用

```c
int a;
```
| a | b |
|---|---|
| 1 | 2 |
### 小節
終わり。👩‍👩‍👧 が

[^n]: 注
)"_s;

struct Bench {
    explicit Bench(const QString &text, SyntaxReveal::Mode mode = SyntaxReveal::Mode::Hidden)
    {
        editor.setHasTitleLine(true);
        // The mode is set before the text, so the first layout already hides or shows the markup
        // as the test wants it.
        editor.setSyntaxMode(mode);
        area.setSurface(view);
        // The area counts as shown and gets its layout and events, but no window appears.
        area.setAttribute(Qt::WA_DontShowOnScreen);
        area.resize(500, 300);
        area.show();
        editor.replaceWholeText(text);
        view->takeInput();
    }

    MarkdownEditor editor{EditorStyle()};
    TextScrollArea area;
    EditorTextView *view = new EditorTextView(editor);
};

// Each name must be known to CommandTable, since the result of named() is dereferenced unchecked.
// Undo and redo are among them, which matters for the last check in anyKeys.
const QStringList commands = {
    u"moveLeft"_s, u"moveRight"_s, u"moveUp"_s, u"moveDown"_s, u"moveWordLeft"_s, u"moveWordRight"_s,
    u"moveToBeginningOfLine"_s, u"moveToEndOfLine"_s, u"moveLeftAndModifySelection"_s, u"moveRightAndModifySelection"_s,
    u"moveDownAndModifySelection"_s, u"moveWordRightAndModifySelection"_s,
    u"deleteBackward"_s, u"deleteForward"_s, u"deleteWordBackward"_s, u"deleteToBeginningOfLine"_s, u"deleteToEndOfLine"_s, u"transpose"_s,
    u"insertNewline"_s, u"insertTab"_s, u"insertBacktab"_s, u"undo"_s, u"redo"_s,
    u"mdBold"_s, u"mdItalic"_s, u"mdInlineCode"_s, u"mdHeading2"_s, u"mdBulletList"_s, u"mdNumberedList"_s, u"mdTaskList"_s, u"mdQuote"_s,
    u"mdCodeBlock"_s, u"mdCalloutTip"_s, u"mdHorizontalRule"_s, u"mdMoveLineUp"_s, u"mdMoveLineDown"_s, u"mdInsertFootnote"_s, u"mdWikiLink"_s,
};

} // namespace

class EditorTextViewTest : public QObject {
    Q_OBJECT
private slots:
    void marksAndFootnotesAnswerTheMouse()
    {
        Bench bench(u"# 題\n- [ ] 三つ[^n]\n## 節\n中\n\n[^n]: 注の**字** <b>"_s);
        addEditorTools(*bench.view);
        // A negative x counts from the start of the part, so -3 is three pixels to the right of
        // it. Otherwise x counts from the left edge of the text, which reaches marks that stand
        // before the words: 8 is on the box of the task.
        const auto at = [&](const QString &part, qreal x) {
            const QRectF caret = bench.view->flow().caretRect({bench.view->text().indexOf(part)});
            return (QPointF(x < 0 ? caret.left() - x : x, caret.center().y()) + bench.view->textOrigin()).toPoint();
        };
        const auto hover = [&](QPoint place) {
            QMouseEvent move(QEvent::MouseMove, place, bench.view->mapToGlobal(place), Qt::NoButton, Qt::NoButton, {});
            QApplication::sendEvent(bench.view, &move);
        };
        const QPoint box = at(u"三つ"_s, 8);
        hover(box);
        QCOMPARE(bench.view->cursor().shape(), Qt::ArrowCursor);
        QTest::mouseClick(bench.view, Qt::LeftButton, {}, box);
        QVERIFY(bench.view->text().contains(u"- [x] 三つ"_s));
        hover(at(u"[^n]"_s, -3));
        // The tooltip is rich text, so the note loses its own markup and its "<b>" is escaped.
        // Otherwise that would act as a tag and not be seen.
        QCOMPARE(bench.view->toolTip(), u"<span>注の字 &lt;b&gt;</span>"_s);
        // Leaving the footnote has to clear the tooltip and bring the text cursor back.
        hover(at(u"中"_s, 3));
        QCOMPARE(bench.view->toolTip(), QString());
        QCOMPARE(bench.view->cursor().shape(), Qt::IBeamCursor);
    }

    void composedWordsTakeTheirStyle()
    {
        Bench bench(u"# 題\n"_s);
        // The first string is still being composed, the second is final. An empty first string
        // with a second one ends the composition and puts that text in.
        const auto compose = [&bench](const QString &composed, const QString &committed = {}) {
            QInputMethodEvent event(composed, {});
            event.setCommitString(committed);
            QApplication::sendEvent(bench.view, &event);
        };
        const auto begin = [&bench](const QString &text) {
            bench.editor.replaceWholeText(u"# 題\n"_s + text);
            bench.view->setSelectedRange({bench.view->text().size(), 0});
        };
        // Vietnamese words come with their blank.
        begin({});
        bench.view->performCommand(Command::mdBold);
        for (const QString &word : {u"Việt"_s, u"Nam"_s, u"đẹp"_s}) {
            compose(word);
            compose({}, word + u' ');
        }
        // Switches bold off after the blank that came with the last word. The closing marker has
        // to stand before that blank, as "**" behind a blank wouldn't close.
        bench.view->performCommand(Command::mdBold);
        compose(u"lắm"_s);
        compose({}, u"lắm "_s);
        QCOMPARE(bench.view->text(), u"# 題\n**Việt Nam đẹp** lắm "_s);
        // One undo takes back one committed word with its blank, and the bold words stay.
        bench.view->undo();
        QCOMPARE(bench.view->text(), u"# 題\n**Việt Nam đẹp** "_s);

        begin(u"가"_s);
        bench.view->performCommand(Command::mdBold);
        compose(u"녕"_s);
        // The syllable isn't committed yet when the click comes. It has to stay in the text and
        // keep its bold markers.
        QTest::mouseClick(bench.view, Qt::LeftButton, {}, {60, 10});
        QCOMPARE(bench.view->text(), u"# 題\n가**녕**"_s);

        begin(u"今日は**天気**がいい"_s);
        // The twelve characters are the whole line with its four asterisks. The input method gets
        // the eight that can be read.
        bench.view->setSelectedRange({4, 12});
        QCOMPARE(bench.view->inputMethodQuery(Qt::ImCurrentSelection).toString(), u"今日は天気がいい"_s);
    }

    /// Whatever is pressed: the caret stands where it may and can be seen, and undo leads back to the very first text.
    void anyKeys_data()
    {
        QTest::addColumn<int>("mode");
        QTest::newRow("markup hidden") << int(SyntaxReveal::Mode::Hidden);
        QTest::newRow("markup at the caret") << int(SyntaxReveal::Mode::Editing);
        QTest::newRow("markup shown") << int(SyntaxReveal::Mode::Always);
    }
    void anyKeys()
    {
        QFETCH(int, mode);
        // Only whether the variable is set counts, not its value.
        const int rounds = qEnvironmentVariableIsSet("VANTU_FUZZ_SECONDS") ? 500 : 12;
        for (int seed = 1; seed <= rounds; ++seed) {
            // The seed alone decides the steps, so the number in a failure message is enough to
            // run the same ones again.
            QRandomGenerator random(seed);
            Bench bench(sample, SyntaxReveal::Mode(mode));
            EditorTextView &view = *bench.view;
            view.setSelectedRange({random.bounded(int(sample.size())), 0});
            view.scrollRangeToVisible(view.selectedRange());
            QStringList done;
            for (int step = 0; step < 150; ++step) {
                const QString typed[] = {u"a"_s, u" "_s, u"*"_s, u"`"_s, u"]"_s, u">"_s, u"あ"_s, u"#"_s, u"-"_s};
                // Of ten draws, three type a character and one composes. A third of the draws of 4
                // fold, and the rest run a command.
                const int kind = random.bounded(10);
                if (kind < 3) {
                    done += typed[random.bounded(int(std::size(typed)))];
                    view.insertText(done.last());
                } else if (kind == 3) {
                    done += u"composing"_s;
                    view.setMarkedText(u"か"_s, {1, 0});
                    view.setMarkedText(u"かん"_s, {2, 0});
                    // The composition ends either with a final sign or with nothing, and both ways
                    // have to leave a state that undo can take back.
                    random.bounded(2) ? view.insertText(u"漢"_s) : view.setMarkedText({}, {});
                } else if (kind == 4 && random.bounded(3) == 0) {
                    done += u"fold"_s;
                    bench.editor.folds().toggleAbove(view.selectedRange().location);
                    // Folding changes the height of the text without moving the caret to a new
                    // place, so the view has to be scrolled to it before the check below.
                    view.scrollRangeToVisible({view.caret().offset, 0});
                } else {
                    done += commands[random.bounded(int(commands.size()))];
                    // A command has to report that it was handled even where it has nothing to do,
                    // such as undo on an untouched text.
                    QVERIFY(view.performCommand(*CommandTable::named(done.last())));
                }
                // The seed and the last six steps at most, since the end of the list shows best
                // what led to the failure.
                const QByteArray told = (u"seed %1: "_s.arg(seed) + done.mid(std::max<qsizetype>(0, done.size() - 6)).join(u", "_s)).toUtf8();
                const TextRange selection = view.selectedRange();
                if (!selection.isEmpty())
                    continue;
                // The rules leave a permitted caret as it is, so a changed result means that it
                // stands where it may not, for example inside hidden markup.
                QVERIFY2(SelectionRules::adjusted(view.context(), selection, selection) == selection, told);
                const QRectF caret = view.caretRect();
                QVERIFY2(caret.top() >= view.visiblePart().top() - 1 && caret.bottom() <= view.visiblePart().bottom() + 1, told);
            }
            const QString last = view.text();
            while (view.store().canUndo())
                view.undo();
            QCOMPARE(view.text(), sample);
            while (view.store().canRedo())
                view.redo();
            // An undo among the steps may leave changes that can be redone. If it was the last
            // step, last lacks the change that redoing everything brings back, so the two texts
            // would rightly differ.
            if (!done.contains(u"undo"))
                QCOMPARE(view.text(), last);
        }
    }

    /// With markup out of sight, no press of an arrow key seems to do nothing, and every place is passed once.
    void everyArrowKeyMovesTheCaret()
    {
        Bench bench(sample);
        EditorTextView &view = *bench.view;
        QList<qsizetype> stuck;
        const auto walk = [&](Motion::Way way, qsizetype end) {
            int steps = 0;
            // The limit on steps ends the loop if the caret gets stuck, so the test fails with a
            // list of places and doesn't hang.
            for (; view.selectedRange().location != end && steps < sample.size(); ++steps) {
                const QRectF before = view.caretRect();
                const qsizetype place = view.selectedRange().location;
                view.moveCaret({Motion::Character, way});
                // Compares what is seen and not the offset: a step from one side of a hidden
                // marker to the other changes the offset while the caret seems to stand still.
                if (view.caretRect() == before)
                    stuck.append(place);
            }
            return steps;
        };
        view.setSelectedRange({0, 0});
        const int there = walk(Motion::Right, sample.size());
        // The title's text begins at 2, behind its hidden "# ", so the way back ends there.
        const int back = walk(Motion::Left, 2);
        QCOMPARE(stuck, QList<qsizetype>());
        QCOMPARE(view.selectedRange().location, 2);
        QVERIFY2(qAbs(there - back) <= 1, qPrintable(u"%1 / %2"_s.arg(there).arg(back)));
    }

    /// Markup that shows at the caret pushes the text along: neither the column nor a click may suffer from it.
    void textThatMovesWithTheCaret()
    {
        Bench bench(u"# 題\nああああああ\n### いいいいいい\nうううううう"_s, SyntaxReveal::Mode::Editing);
        EditorTextView &view = *bench.view;
        // Offset 8 is behind the fourth sign of its line, which starts at 4. Two lines down that
        // is 22 + 4 = 26, although the heading between them shows its "### " while the caret is in
        // it.
        view.setSelectedRange({8, 0});
        const qreal column = view.caretRect().x();
        view.moveCaret({Motion::Line, Motion::Forward});
        QVERIFY2(qAbs(view.caretRect().x() - column) < 12, qPrintable(QString::number(view.selectedRange().location)));
        view.moveCaret({Motion::Line, Motion::Forward});
        QCOMPARE(view.selectedRange(), (TextRange{26, 0}));

        const auto place = [&view](qsizetype offset) { return view.flow().caretRect({offset}).center() + view.textOrigin(); };
        // Both places are taken while the caret is in the last line, so the heading's markup is
        // hidden. The clicks below aim at these fixed points.
        const QPointF third = place(18), fifth = place(20);
        const auto send = [&view](QEvent::Type type, QPointF at, Qt::MouseButton button) {
            // Qt reports the buttons that are down after the event: none on release, but the left
            // one during a move, which makes that move a drag.
            const Qt::MouseButtons down = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
            QMouseEvent event(type, at, view.mapToGlobal(at), button, down, {});
            QApplication::sendEvent(&view, &event);
        };
        send(QEvent::MouseButtonPress, third, Qt::LeftButton);
        send(QEvent::MouseMove, third + QPointF(1, 0), Qt::NoButton);
        // One pixel of movement selects nothing. If the markup came out on the press, the text
        // would slide under the pointer and the drag would select signs nobody meant.
        QCOMPARE(view.selectedRange(), (TextRange{18, 0}));
        send(QEvent::MouseMove, fifth, Qt::NoButton);
        QCOMPARE(view.selectedRange(), (TextRange{18, 2}));
        send(QEvent::MouseMove, third, Qt::NoButton);
        // The pointer is back at its start with the button still down, and the line still hasn't
        // moved.
        QCOMPARE(place(18), third);
        send(QEvent::MouseButtonRelease, third, Qt::LeftButton);
        QVERIFY(place(18).x() > third.x() + 10); // now the line shows its markup
        send(QEvent::MouseButtonDblClick, third, Qt::LeftButton);
        send(QEvent::MouseButtonRelease, third, Qt::LeftButton);
        // A press right after a double click is the third click. It takes the six signs from 15 to
        // 21 and leaves out the marker in front.
        send(QEvent::MouseButtonPress, third, Qt::LeftButton);
        QCOMPARE(view.selectedRange(), (TextRange{15, 6})); // the whole heading's text
    }

    void draggedTextLeavesNoMarkersBehind()
    {
        Bench bench(u"# 題\nあ**太字**い"_s);
        // The range covers the two bold signs alone. Without the markers around them going too,
        // "****" would stay between "あ" and "い".
        bench.view->takeAway({7, 2});
        QCOMPARE(bench.view->text(), u"# 題\nあい"_s);
    }

    void footnotesGoAlongToOtherNotes()
    {
        Bench one(u"# a\n## b\nc[^1]\n\n[^1]: one\n"_s);
        const QString before = u"# d\ne[^1]\nf\n\n[^1]: other\n"_s;
        Bench other(before);
        // Selects "c[^1]" without the line that defines the footnote, so the copied data has to
        // bring the definition along.
        one.view->setSelectedRange(TextRange::between(one.view->text().indexOf(u"c["), one.view->text().indexOf(u"\n\n[")));
        const auto data = one.view->writeSelection();
        other.view->setSelectedRange({other.view->text().indexOf(u"f"), 1});
        QVERIFY(other.view->readSelection(*data));
        // The label 1 is taken in the other note, so the pasted footnote becomes 2 in the text and
        // in its definition, which goes behind the existing one. The caret stands behind the new
        // reference, and a single undo takes both parts back.
        QCOMPARE(other.view->text(), u"# d\ne[^1]\nc[^2]\n\n[^1]: other\n[^2]: one\n"_s);
        QCOMPARE(other.view->selectedRange(), (TextRange{other.view->text().indexOf(u"[^2]") + 4, 0}));
        QVERIFY(other.view->performCommand(Command::undo));
        QCOMPARE(other.view->text(), before);
    }

    void aWholeTitleIsCopiedAsAHeading()
    {
        Bench bench(u"# 題\n本文"_s);
        // From 2 to the end the selection holds the whole title and the text below, so the "# " in
        // front of it is copied too. The title's sign alone, with {2, 1}, is copied as plain text.
        bench.view->setSelectedRange({2, 4});
        QCOMPARE(bench.view->writeSelection()->text(), u"# 題\n本文"_s);
        bench.view->setSelectedRange({2, 1});
        QCOMPARE(bench.view->writeSelection()->text(), u"題"_s);
        QMimeData files;
        files.setUrls({QUrl(u"file:///a"_s)});
        // The view leaves a file without text to others and says so with false.
        QVERIFY(!bench.view->readSelection(files));
    }
};

QTEST_MAIN(EditorTextViewTest)
#include "EditorTextViewTest.moc"
