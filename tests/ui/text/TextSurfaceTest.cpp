/*
 * Drives a text surface through its public calls and through real Qt events, and compares the text
 * and selection that result with what is expected. A text marked with "‸" goes into a bench, which
 * sets up store, flow, scroll area and surface; commands, typing, input method events or mouse
 * events then act on it, and the outcome is read back in the same marked form. The table-driven
 * part covers motion, deletion and undo, and the other tests cover scrolling, composing, dropping,
 * tools, focus and accessibility. Offsets count UTF-16 units, and pixel values rest on the fixed
 * font size and line height of the test client.
 */
#include "base/Characters.h"
#include "ui/text/DraggedText.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QAccessible>
#include <QApplication>
#include <QClipboard>
#include <QDropEvent>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QRandomGenerator>
#include <QScrollBar>
#include <QTest>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace {

/// Every line alike; wide enough for ten full-width characters in `window(200)`.
class PlainClient : public FlowClient {
public:
    StyledParagraph paragraph(TextRange line) override
    {
        QFont font(u"Noto Sans CJK JP"_s);
        font.setPixelSize(20);
        StyledParagraph paragraph(store->view(line).toString(), {font, Qt::black});
        paragraph.style.font = font;
        paragraph.style.lineHeight = 30;
        return paragraph;
    }
    // Has to be set before the flow asks for its first paragraph, since paragraph() reads through
    // it unchecked.
    TextStore *store = nullptr;
};

/// A surface in a window that counts as focused, and a text whose "‸" marks the caret, or the ends of a selection.
class Bench {
public:
    // The client gets its store first, because showing and resizing may already lay out text. The
    // vertical bar stays hidden so that it takes no width from the ten characters of a line; its
    // value can still be read and set. The text comes last, when the surface already has the
    // input.
    explicit Bench(const QString &marked = {}, QSize size = {200, 300})
    {
        client.store = &store;
        area.setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        area.setSurface(surface);
        area.resize(size);
        area.setAttribute(Qt::WA_DontShowOnScreen);
        area.show();
        surface->takeInput();
        set(marked);
    }

    // The offsets are taken while the marks are still in the text, so the second one is reduced by
    // the first mark: in "一‸二‸三" the marks stand at 1 and 3, which gives the range 1 to 2. Without
    // a mark indexOf() returns -1, and the caret goes to 0.
    void set(QString marked)
    {
        const qsizetype first = std::max<qsizetype>(0, marked.indexOf(u'‸'));
        const qsizetype last = marked.count(u'‸') > 1 ? marked.lastIndexOf(u'‸') - 1 : first;
        store.setText(marked.remove(u'‸'));
        flow.ensureAll();
        surface->setSelectedRange(TextRange::between(first, last));
    }

    // The reverse of set(). The mark at the end goes in first, as one at the start would shift the
    // end by a unit. An empty selection gets a single mark, and which end the caret is on does not
    // show.
    QString shown() const
    {
        QString text = store.text();
        const TextRange range = surface->selectedRange();
        if (!range.isEmpty())
            text.insert(range.end(), u'‸');
        return text.insert(range.location, u'‸');
    }

    /// Commands by name, and what is typed in quotes, parted by blanks.
    void run(const QString &steps)
    {
        // Blanks part the steps, so quoted text can hold none. A step without quotes has to be a
        // name the table knows, for the result of named() is dereferenced at once. A failed
        // QVERIFY2 leaves only this function: the test is marked as failed, but its caller goes
        // on.
        for (const QString &step : steps.split(u' ', Qt::SkipEmptyParts)) {
            if (step.startsWith(u'"'))
                QTest::keyClicks(surface, step.mid(1, step.size() - 2));
            else
                QVERIFY2(Commands::send(*CommandTable::named(step), surface), qPrintable(step));
        }
    }

    // Sends what is being composed and what is committed in one event, as Qt does. With neither,
    // the event empties the composition and commits nothing, which is how the tests below play an
    // input method that gives up.
    void compose(const QString &composed, const QString &committed = {}, QList<QInputMethodEvent::Attribute> attributes = {})
    {
        QInputMethodEvent event(composed, attributes);
        event.setCommitString(committed);
        QApplication::sendEvent(surface, &event);
    }

    // A point in the surface's own coordinates, just right of the caret at this offset. The two
    // pixels keep it on the character that follows, yet well within the left half of a full-width
    // one, so a click there gives the same offset back.
    QPoint place(qsizetype offset) const
    {
        return surface->flow().caretRect({offset}).center().toPoint() + surface->textOrigin().toPoint() + QPoint(2, 0);
    }

    // The order of these members counts: the flow is built from store and client, and the surface
    // from store and flow. On the way out the area goes first, while flow, client and store still
    // stand.
    TextStore store;
    PlainClient client;
    TextFlow flow{store, client};
    TextScrollArea area;
    TextSurface *surface = new TextSurface(store, flow);
};

} // namespace

// Qt Test runs each private slot as a test of its own, except that commands_data() fills the table
// from which commands() is called once a row. Nearly every test builds its own Bench, but the
// clipboard belongs to the application and carries over between tests.
class TextSurfaceTest : public QObject {
    Q_OBJECT

private slots:
    void commands_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("steps");
        QTest::addColumn<QString>("expected");
        const auto row = [](const char *name, const QString &text, const QString &steps, const QString &expected) {
            QTest::newRow(name) << text << steps << expected;
        };
        // A line holds ten full-width characters.
        row("up and down keep the x", u"一二三四‸五\n一\n一二三四五"_s, u"moveDown moveDown"_s, u"一二三四五\n一\n一二三四‸五"_s);
        // Here moveLeft takes the caret to the start of the short line, and the next moveDown
        // begins from that x instead of the old one.
        row("another motion forgets it", u"一二三四‸五\n一\n一二三四五"_s, u"moveDown moveLeft moveDown"_s, u"一二三四五\n一\n‸一二三四五"_s);
        row("up from the first line", u"一二‸三"_s, u"moveUp"_s, u"‸一二三"_s);
        row("down from the last line", u"一二‸三"_s, u"moveDown"_s, u"一二三‸"_s);
        row("an arrow collapses a selection", u"一‸二三‸四"_s, u"moveLeft"_s, u"一‸二三四"_s);
        row("and so does the other", u"一‸二三‸四"_s, u"moveRight"_s, u"一二三‸四"_s);
        // Offset 10 is both the end of the first visual line and the start of the second. Typing
        // there inserts at 10 in either case, and the caret follows the new letter to 11.
        row("end of a wrapped line, then type", u"一二‸三四五六七八九十甲乙"_s, u"moveToEndOfLine \"x\""_s, u"一二三四五六七八九十x‸甲乙"_s);
        // Tells the two places of offset 10 apart. Were the caret taken to stand on the second
        // line, the second moveToEndOfLine would run on to 12, and moveToBeginningOfLine would end
        // at 10 instead of 0.
        row("end twice stays on the line", u"一二‸三四五六七八九十甲乙"_s, u"moveToEndOfLine moveToEndOfLine moveToBeginningOfLine"_s,
            u"‸一二三四五六七八九十甲乙"_s);
        // No mark, so the caret begins at 0. It goes to 10 at the right edge of the first line,
        // and down from there to the end of the three characters below, offset 13.
        row("down from the end of a wrapped line", u"一二三四五六七八九十甲乙丙"_s, u"moveToEndOfLine moveDown"_s, u"一二三四五六七八九十甲乙丙‸"_s);
        // The paragraph is twelve characters long and wraps after ten, so both motions have to
        // cross the wrap and stop at the line breaks.
        row("a paragraph's ends", u"a\n一二三四五六七八九十甲‸乙\nb"_s, u"moveToBeginningOfParagraph moveToEndOfParagraphAndModifySelection"_s,
            u"a\n‸一二三四五六七八九十甲乙‸\nb"_s);
        row("words, Japanese ones too", u"‸今日は朝から雨"_s, u"moveWordRight moveWordRight"_s, u"今日は‸朝から雨"_s);
        row("words backwards", u"one two, three‸"_s, u"moveWordLeft moveWordLeft"_s, u"one ‸two, three"_s);
        // The moving end passes over the anchor at 2: the selection is 2 to 3, then empty, then 1
        // to 2.
        row("the anchor stays", u"一二‸三四"_s, u"moveRightAndModifySelection moveLeftAndModifySelection moveLeftAndModifySelection"_s, u"一‸二‸三四"_s);
        row("select down, shrink", u"一‸二\n三四\n五六"_s, u"moveDownAndModifySelection moveDownAndModifySelection moveUpAndModifySelection"_s,
            u"一‸二\n三‸四\n五六"_s);
        row("Hebrew: left is onwards", u"‸שלום"_s, u"moveLeft moveLeft moveRight"_s, u"ש‸לום"_s);
        const QString right = u"moveRight "_s, left = u"moveLeft "_s;
        // Right enters the Hebrew line at its left edge, which is the end of the word in the text:
        // the offsets go 2, 7, 6, 5. The next row goes on with 4 and 3, then leaves for the "c" at
        // 8.
        row("a Hebrew line among others is gone through as it is seen", u"ab‸\nשלום\ncd"_s, right.repeated(3), u"ab\nשל‸ום\ncd"_s);
        row("and then comes the next one", u"ab‸\nשלום\ncd"_s, right.repeated(6), u"ab\nשלום\n‸cd"_s);
        // The mirror of the row before: from 8 left enters the Hebrew line at its right edge,
        // offset 3, goes on to 7, and the sixth step reaches 2.
        row("and back", u"ab\nשלום\n‸cd"_s, left.repeated(6), u"ab‸\nשלום\ncd"_s);
        row("also by words", u"ab‸\nשלום עולם\ncd"_s, u"moveWordRight "_s.repeated(5), u"ab\nשלום עולם\ncd‸"_s);
        row("and in a selection", u"a‸b\nש\ncd"_s, u"moveRightAndModifySelection "_s.repeated(4), u"a‸b\nש\n‸cd"_s);
        row("Hebrew around an empty line and a Latin one", u"שלום‸\n\nab\nש"_s, left.repeated(5), u"שלום\n\nab\n‸ש"_s);
        // At the start of a Hebrew line right would lead to the line after it. There is none, so
        // the caret stays, and does not fall back to the line before either.
        row("nothing beyond the last line", u"ab\n‸שלום"_s, right.repeated(2), u"ab\n‸שלום"_s);
        row("select all, type", u"一\n‸二"_s, u"selectAll \"x\""_s, u"x‸"_s);

        // The family is several emoji held together by zero-width joiners, and one deletion takes
        // the whole of it. The rows below are the opposite case, where deleteBackward takes a
        // single sign off a syllable.
        row("emoji family", u"a👨‍👩‍👧‸b"_s, u"deleteBackward"_s, u"a‸b"_s);
        // Three units, a consonant, a vowel sign and a tone mark. Two deletions take the tone mark
        // and the vowel and leave the consonant.
        row("Thai goes sign by sign", u"ที่‸"_s, u"deleteBackward deleteBackward"_s, u"ท‸"_s);
        row("so does Hindi", u"क्षि‸"_s, u"deleteBackward"_s, u"क्ष‸"_s);
        row("and pointed Hebrew", u"ב\u05BC\u05B0‸"_s, u"deleteBackward"_s, u"ב\u05BC‸"_s);
        // Motion and forward deletion go by the whole syllable, even where deleteBackward goes by
        // its signs.
        row("an arrow passes the syllable", u"กที่‸"_s, u"moveLeft"_s, u"ก‸ที่"_s);
        row("and Delete takes it", u"‸ที่ก"_s, u"deleteForward"_s, u"‸ก"_s);
        row("a Vietnamese letter goes with its accents", u"vie\u0302\u0323‸"_s, u"deleteBackward"_s, u"vi‸"_s);
        row("combining kana", u"か\u3099‸x"_s, u"moveLeft deleteForward"_s, u"‸x"_s);
        // The emoji is three units, a surrogate pair and U+FE0F. Starting from 0, the second
        // moveRight has to go from 1 to 4, and the deletion takes all three.
        row("a caret inside a character", u"a\U0001F600\uFE0Fb"_s, u"moveRight moveRight deleteBackward"_s, u"a‸b"_s);
        row("CR LF is one", u"a\r\n‸b"_s, u"deleteBackward"_s, u"a‸b"_s);
        row("word deletions", u"one two‸ three four"_s, u"deleteWordBackward deleteWordForward"_s, u"one ‸ four"_s);
        // The line meant is the visual one: only the two characters after the wrap go, not the ten
        // before it.
        row("to the beginning of the wrapped line", u"一二三四五六七八九十甲乙‸丙"_s, u"deleteToBeginningOfLine"_s, u"一二三四五六七八九十‸丙"_s);
        row("at the beginning, the line break", u"a\n‸b"_s, u"deleteToBeginningOfLine"_s, u"a‸b"_s);
        // The first step deletes up to the line break, and the second, with nothing left before
        // it, the break itself.
        row("to the end of the paragraph", u"a‸bc\nd"_s, u"deleteToEndOfParagraph deleteToEndOfParagraph"_s, u"a‸d"_s);
        // With a selection a deletion takes just that and does not look at its own motion; the "d"
        // would go otherwise.
        row("a selection first", u"a‸bc‸d e"_s, u"deleteWordForward"_s, u"a‸d e"_s);
        row("delete without a selection", u"a‸b"_s, u"deleteSelection"_s, u"a‸b"_s);
        // Swaps the characters on both sides of the caret and leaves the caret behind them. At the
        // end of a line there is none after it, so the next row swaps the two before, the kana
        // with its combining mark as one.
        row("transpose", u"a‸bc"_s, u"transpose"_s, u"ba‸c"_s);
        row("transpose at the end", u"か\u3099う‸\nx"_s, u"transpose"_s, u"うか\u3099‸\nx"_s);
        // At the start of a line there is nothing to swap with; the line break does not count as a
        // character here.
        row("transpose at the start", u"a\n‸bc"_s, u"transpose"_s, u"a\n‸bc"_s);

        row("undo takes back a run of typing", u"a‸"_s, u"\"xyz\" undo"_s, u"a‸"_s);
        // Undo takes back the "z" only. The two motions bring the caret to where it was, so it is
        // the moving and not the place that ends the run.
        row("a motion ends the run", u"a‸"_s, u"\"xy\" moveLeft moveRight \"z\" undo"_s, u"axy‸"_s);
        row("undo brings the selection back", u"a‸bc‸d"_s, u"\"x\" undo"_s, u"a‸bc‸d"_s);
        row("redo", u"a‸bc‸d"_s, u"\"x\" undo redo"_s, u"ax‸d"_s);
        // After the cut the text is "c" with the caret before it; moveRight passes it, and each
        // paste puts "ab" behind what is there.
        row("cut and paste", u"‸ab‸c"_s, u"cut moveRight paste paste"_s, u"cabab‸"_s);
    }

    void commands()
    {
        QFETCH(QString, text);
        QFETCH(QString, steps);
        QFETCH(QString, expected);
        Bench bench(text);
        bench.run(steps);
        QCOMPARE(bench.shown(), expected);
    }

    /// Half a million lines are taller than any widget.
    void everyLineOfAVeryLongTextCanBeSeen()
    {
        // 800,000 lines of 30 pixels make 24 million, well over QWIDGETSIZE_MAX, which is
        // 16,777,215. The places are therefore asked of visiblePart() and not of the widget's own
        // position.
        Bench bench;
        bench.store.setText(u"a\n"_s.repeated(800'000));
        QVERIFY(bench.flow.height() > 1.2 * QWIDGETSIZE_MAX);
        QScrollBar *const bar = bench.area.verticalScrollBar();
        const auto top = [&] { return bench.surface->caretAt(bench.surface->visiblePart().topLeft()).offset; };
        bench.run(u"moveToEndOfDocument"_s);
        QVERIFY(bench.surface->visiblePart().contains(bench.surface->caretRect().center()));
        QVERIFY(bar->maximum() - bar->value() < 30);
        bench.run(u"moveToBeginningOfDocument"_s);
        QCOMPARE(bar->value(), 0);
        QCOMPARE(top(), 0);
        bench.surface->scrollRangeToVisible({1'000'000, 0});
        const qsizetype before = top();
        bar->setValue(bar->value() + 260); // by the wheel: ten lines
        // Twenty units are ten lines, or 300 pixels, while 260 pixels could pass nine line tops at
        // the most. So a step of the bar has to stand for more than a pixel in a text this tall.
        QCOMPARE(top(), before + 20);
        // The same with the handle held, as when someone drags it. Once it is let go at the
        // maximum, fewer than 30 units, or 15 lines, may remain from the top of the view to the
        // end.
        bar->setSliderDown(true);
        bar->setValue(bar->maximum());
        bar->setSliderDown(false);
        QVERIFY(bench.store.length() - top() < 30);
    }

    // Return and Tab arrive as commands that insert, and the first of them replaces the selected
    // "two". Control+B is no command of the text, so it must neither act nor leave a "b" behind.
    void keysGoThroughTheTable()
    {
        Bench bench(u"one two‸"_s);
        QTest::keyClick(bench.surface, Qt::Key_Left, Qt::ControlModifier | Qt::ShiftModifier);
        QCOMPARE(bench.shown(), u"one ‸two‸"_s);
        QTest::keyClick(bench.surface, Qt::Key_Return);
        QTest::keyClick(bench.surface, Qt::Key_Tab);
        QCOMPARE(bench.shown(), u"one \n\t‸"_s);
        QTest::keyClick(bench.surface, Qt::Key_B, Qt::ControlModifier); // a menu's
        QCOMPARE(bench.shown(), u"one \n\t‸"_s);
    }

    // Goes by the table and not by a list, so a command added to it with the scope Text fails here
    // until the surface answers for it.
    void everyTextCommandIsTaken()
    {
        Bench bench;
        for (const Command command : CommandTable::all()) {
            if (CommandTable::scope(command) == KeyScope::Text && command != Command::cancelOperation)
                QVERIFY2(bench.surface->commandState(command), qPrintable(CommandTable::name(command)));
        }
    }

    void composing()
    {
        Bench bench(u"一‸二‸三"_s);
        using Attribute = QInputMethodEvent::Attribute;
        // The first composition takes the place of the selected "二", and the second takes the
        // place of the first.
        bench.compose(u"kan"_s);
        // The cursor is counted within the composed text: 1 behind its start at 1 gives offset 2.
        // The last argument only says that it is shown.
        bench.compose(u"漢字"_s, {}, {Attribute(QInputMethodEvent::Cursor, 1, 1)});
        QCOMPARE(bench.shown(), u"一漢‸字三"_s);
        QCOMPARE(bench.surface->markedRange(), std::optional(TextRange{1, 2}));
        // The input method gets the text without what it is composing, and a cursor at the spot
        // where that stands. Were the composition included, it would be told its own characters as
        // surrounding text.
        QCOMPARE(bench.store.committedText(), u"一三"_s);
        QCOMPARE(bench.surface->inputMethodQuery(Qt::ImSurroundingText).toString(), u"一三"_s);
        QCOMPARE(bench.surface->inputMethodQuery(Qt::ImCursorPosition).toInt(), 1);
        QTest::keyClick(bench.surface, Qt::Key_Return); // the input method has had it
        QCOMPARE(bench.shown(), u"一漢‸字三"_s);

        bench.compose({}, u"感じ"_s);
        QCOMPARE(bench.shown(), u"一感じ‸三"_s);
        QVERIFY(!bench.surface->hasMarkedText());
        // Replacing the selection, composing and committing are one step of undo, which also
        // brings the selection back.
        bench.run(u"undo"_s);
        QCOMPARE(bench.shown(), u"一‸二‸三"_s);

        bench.set(u"一‸三"_s);
        bench.compose(u"kan"_s);
        bench.compose({});
        QCOMPARE(bench.shown(), u"一‸三"_s);

        // A composition that is given up does not bring back the selection it replaced, but undo
        // does.
        bench.set(u"一‸二‸三"_s);
        bench.compose(u"kan"_s);
        bench.compose({});
        QCOMPARE(bench.shown(), u"一‸三"_s);
        bench.run(u"undo"_s);
        QCOMPARE(bench.shown(), u"一‸二‸三"_s);

        // An input method may take back what stands before the caret.
        QInputMethodEvent again;
        // The place to replace is counted from the caret: from -1, one unit long, which is the "二"
        // at offset 1.
        again.setCommitString(u"弐"_s, -1, 1);
        bench.set(u"一二‸三"_s);
        QApplication::sendEvent(bench.surface, &again);
        QCOMPARE(bench.shown(), u"一弐‸三"_s);

        // What a key writes by itself is no text while it gives a command.
        bench.set(u"قال‸"_s);
        // The same commit comes twice, first with Control held, when it has to be dropped, and
        // then after its release, when it goes in.
        QTest::keyPress(bench.surface->window()->windowHandle(), Qt::Key_Control, Qt::ControlModifier);
        bench.compose({}, u"لا"_s);
        QCOMPARE(bench.shown(), u"قال‸"_s);
        QTest::keyRelease(bench.surface->window()->windowHandle(), Qt::Key_Control);
        bench.compose({}, u"لا"_s);
        QCOMPARE(bench.shown(), u"قاللا‸"_s);

        // Whoever ends it from outside, the writer goes on behind the text.
        const QList<Attribute> atStart{Attribute(QInputMethodEvent::Cursor, 0, 1)};
        // The composing cursor stands at the start of the composed text each time, so a caret left
        // where it was would end up before the text. All three ways out, unmarkText(), a change of
        // the store and dropInput(), have to put it behind.
        bench.set(u"一‸三"_s);
        bench.compose(u"漢字"_s, {}, atStart);
        bench.surface->unmarkText();
        QCOMPARE(bench.shown(), u"一漢字‸三"_s);
        bench.compose(u"感じ"_s, {}, atStart);
        bench.store.changeTo(u"零一漢字感じ三"_s);
        QCOMPARE(bench.shown(), u"零一漢字感じ‸三"_s);
        bench.compose(u"かん"_s, {}, atStart);
        bench.surface->dropInput();
        QCOMPARE(bench.shown(), u"零一漢字感じかん‸三"_s);
    }

    /// Each is what an input method tells when people click while they compose, or convert anew what they have selected.
    void inputMethodsLoseAndRepeatNothing()
    {
        // The input method empties its composition without a commit, and then the window is left.
        // The syllable has to stay, and just once, however often the emptying is told.
        Bench bench(u"한‸\n글"_s);
        const auto leaveWindow = [&bench] {
            QEvent event(QEvent::WindowDeactivate);
            QApplication::sendEvent(bench.surface, &event);
        };
        bench.compose(u"녕"_s);
        bench.compose({});
        bench.compose({}); // some say it several times
        leaveWindow();
        QCOMPARE(bench.shown(), u"한녕‸\n글"_s);
        leaveWindow();
        bench.compose(u"녕"_s);
        bench.compose({});
        // A key event after the emptying shows that the writer took the syllable back, so leaving
        // the window must not restore it this time.
        QTest::keyRelease(bench.surface, Qt::Key_Escape);
        leaveWindow();
        QCOMPARE(bench.shown(), u"한녕‸\n글"_s);

        bench.set(u"한‸\n글"_s);
        QLineEdit field;
        // After a commit the caret is moved, as by a click, and the input method commits the same
        // syllable again, once to the surface and once to another field. Both echoes have to be
        // swallowed. Each round adds one "녕", the first behind "한" and the second behind "글".
        for (QWidget *const clicked : {static_cast<QWidget *>(bench.surface), static_cast<QWidget *>(&field)}) {
            bench.compose(u"녕"_s);
            bench.compose({}, u"녕"_s);
            bench.surface->setSelectedRange({bench.store.length(), 0});
            QInputMethodEvent echo;
            echo.setCommitString(u"녕"_s);
            QApplication::sendEvent(clicked, &echo);
        }
        QCOMPARE(field.text(), QString());
        QCOMPARE(bench.shown(), u"한녕\n글녕‸"_s);
        // Only an echo is dropped. The same syllable composed anew is text and goes in a second
        // time.
        bench.compose(u"녕"_s);
        bench.compose({}, u"녕"_s);
        QCOMPARE(bench.shown(), u"한녕\n글녕녕‸"_s);

        for (const bool isBackward : {false, true}) {
            bench.set(u"今日は天気がいい\n次"_s);
            bench.surface->select(isBackward ? 5 : 3, {isBackward ? 3 : 5});
            QCOMPARE(bench.surface->inputMethodQuery(Qt::ImCurrentSelection).toString(), u"天気"_s);
            QCOMPARE(bench.surface->inputMethodQuery(Qt::ImCursorPosition).toInt(), isBackward ? 3 : 5);
            QCOMPARE(bench.surface->inputMethodQuery(Qt::ImAnchorPosition).toInt(), isBackward ? 5 : 3);
            QInputMethodEvent taken;
            // The selection is 3 to 5, and the replacement counts from the caret: with the caret
            // at 5 it begins 2 before it, with the caret at 3 right there. Either way the same two
            // characters are taken before the new ones are composed.
            taken.setCommitString({}, isBackward ? 0 : -2, 2);
            QApplication::sendEvent(bench.surface, &taken);
            bench.compose(u"転機"_s);
            bench.compose({}, u"転機"_s);
            QCOMPARE(bench.shown(), u"今日は転機‸がいい\n次"_s);
        }
        // It would convert one line, and replace both.
        bench.set(u"今日‸は\n次‸の"_s);
        QCOMPARE(bench.surface->inputMethodQuery(Qt::ImCursorPosition), bench.surface->inputMethodQuery(Qt::ImAnchorPosition));
    }

    void committingMovesNoLine()
    {
        Bench bench(u"一二三四五六七八九‸\n次"_s);
        bench.compose(u"十甲乙"_s);
        // Nine characters and three composed ones wrap after ten, which pushes "次" to the third
        // line, 60 pixels down; unwrapped it would stand at 30. Offset 14 is the caret behind it,
        // and it has to be at the same place after the commit.
        const QRectF composed = bench.flow.caretRect({14});
        QVERIFY(composed.top() > 30);
        bench.compose({}, u"十甲乙"_s);
        QCOMPARE(bench.flow.caretRect({14}), composed);
    }

    /// Whatever is done in whatever order: no character is cut, and undo leads back to the first unit.
    void anythingGoesAndComesBack()
    {
        const QString start = u"今日は👨‍👩‍👧‍👦か\u3099雨\r\nשלום עולם e\u0301\n\u2028\uFFFC\u00A0x\r\n\n二つ目の行は長くて折り返す🇯🇵🇫🇷"_s;
        const QStringList typed{u"a"_s, u" "_s, u"漢"_s, u"\u3099"_s, u"\u200D"_s, u"👍🏽"_s, u"\n"_s, u"ש"_s};
        QList<Command> commands;
        for (const Command command : CommandTable::all()) {
            if (CommandTable::scope(command) == KeyScope::Text && command != Command::cancelOperation)
                commands.append(command);
        }
        // The fixed seed makes every run take the same path, so a failure can be repeated.
        QRandomGenerator random(20);
        for (int round = 0; round < 20; ++round) {
            Bench bench(start);
            for (int i = 0; i < 300; ++i) {
                // Of ten cases six are commands, two insert text and two compose. The last of
                // them, 9, composes nothing, which ends a composition if one is open; in both
                // composing cases about half the events also commit.
                const int kind = random.bounded(10);
                if (kind < 6)
                    Commands::send(commands[random.bounded(commands.size())], bench.surface);
                else if (kind < 8)
                    bench.surface->insertText(typed[random.bounded(typed.size())]);
                else
                    bench.compose(kind == 8 ? typed[random.bounded(typed.size())] : QString(), random.bounded(2) ? u"確"_s : QString());
                const QString &text = bench.store.text();
                const TextRange selected = bench.surface->selectedRange();
                QVERIFY(selected.location >= 0 && selected.end() <= text.size());
                // Both ends of the selection have to stand where a character begins. The end of
                // the text is asked for separately, as no character begins there.
                for (const qsizetype end : {selected.location, selected.end()})
                    QVERIFY(end == text.size() || Characters::range(text, end).location == end);
            }
            // Ends an open composition first, so that what is undone is finished text. The history
            // has to hold all 300 steps of a round, and setting the text at the beginning must not
            // be a step itself, or the loop would go on past it.
            bench.surface->unmarkText();
            while (bench.store.canUndo())
                bench.surface->undo();
            QCOMPARE(bench.store.text(), start);
        }
    }

    // The tool allows changes from offset 2 on. With "b" selected, inserting, deleting,
    // transposing and composing all begin too early and must leave text and selection alone; at 2
    // the same insertion goes through.
    void refusedChangesLeaveEverything()
    {
        struct Refusing : TextTool {
            bool allowsChange(TextRange range, const QString &) const override { return range.location > 1; }
        };
        Bench bench(u"abcd"_s);
        TextSurface &surface = *bench.surface;
        surface.addTool(std::make_unique<Refusing>());
        surface.setSelectedRange({1, 1});
        surface.insertText(u"x"_s);
        surface.deleteTo({Motion::Character, Motion::Backward});
        surface.transpose();
        surface.setMarkedText(u"x"_s, {1, 0});
        QCOMPARE(bench.store.text(), u"abcd"_s);
        QCOMPARE(surface.selectedRange(), (TextRange{1, 1}));
        surface.setSelectedRange({2, 0});
        surface.insertText(u"x"_s);
        QCOMPARE(bench.store.text(), u"abxcd"_s);
    }

    void theSelectionFollowsOtherEdits()
    {
        Bench bench(u"ab‸cd‸ef"_s);
        // One unit becomes three before the selection, so it moves from 2 to 4 and keeps its
        // length. The next change removes "bc" and with it the first selected character: the start
        // goes to the edge of the change, and only "d" stays selected.
        bench.store.replace({0, 1}, u"xyz");
        QCOMPARE(bench.shown(), u"xyzb‸cd‸ef"_s);
        bench.store.replace({3, 2}, u"");
        QCOMPARE(bench.shown(), u"xyz‸d‸ef"_s);
    }

    void mouse()
    {
        Bench bench(u"今日は朝から雨\nsecond line here\n三"_s);
        QTest::mouseClick(bench.surface, Qt::LeftButton, {}, bench.place(10));
        QCOMPARE(bench.surface->selectedRange(), (TextRange{10, 0}));
        // The click before left the anchor at 10, and with Shift only the other end moves, to 4.
        QTest::mouseClick(bench.surface, Qt::LeftButton, Qt::ShiftModifier, bench.place(4));
        QCOMPARE(bench.surface->selectedRange(), (TextRange{4, 6}));

        QTest::mouseDClick(bench.surface, Qt::LeftButton, {}, bench.place(0) + QPoint(8, 0));
        QCOMPARE(bench.surface->selectedRange(), (TextRange{0, 2}));

        // A click on the selection waits for a drag; without one it places the caret.
        QTest::mousePress(bench.surface, Qt::LeftButton, {}, bench.place(1));
        QCOMPARE(bench.surface->selectedRange(), (TextRange{0, 2}));
        QTest::mouseRelease(bench.surface, Qt::LeftButton, {}, bench.place(1));
        QCOMPARE(bench.surface->selectedRange(), (TextRange{1, 0}));

        // Double click, then drag on by words.
        const QPoint from = bench.place(17), to = bench.place(10);
        QTest::mouseClick(bench.surface, Qt::LeftButton, {}, from);
        // Made by hand, as QTest::mouseDClick() would let the button go again, and the drag needs
        // it held. In the move it is the set of held buttons, the last but one argument, that
        // tells a drag from mere hovering.
        QMouseEvent again(QEvent::MouseButtonDblClick, from, bench.surface->mapToGlobal(from), Qt::LeftButton, Qt::LeftButton, {});
        QApplication::sendEvent(bench.surface, &again);
        QMouseEvent move(QEvent::MouseMove, to, bench.surface->mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(bench.surface, &move);
        // The double click took "line", 15 to 19, and the drag goes back into "second". The far
        // end of the first word stays as the anchor, and the caret goes to the start of the word
        // reached.
        QCOMPARE(bench.surface->selectedRange(), TextRange::between(8, 19));
        QCOMPARE(bench.surface->caret().offset, 8);
        QTest::mouseRelease(bench.surface, Qt::LeftButton, {}, to);
    }

    void draggingOutOfSightScrolls()
    {
        Bench bench(u"行\n"_s.repeated(100));
        const QPoint from(5, 5), below(5, 400);
        QTest::mousePress(bench.surface, Qt::LeftButton, {}, from);
        QMouseEvent move(QEvent::MouseMove, below, bench.surface->mapToGlobal(below), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(bench.surface, &move);
        // There is only one move event, so the scrolling has to go on by itself while the pointer
        // rests below the 300 pixels of the window. QTRY_VERIFY runs the event loop until it has.
        QTRY_VERIFY(bench.area.verticalScrollBar()->value() > 200);
        QVERIFY(bench.surface->selectedRange().length > 30);
        QTest::mouseRelease(bench.surface, Qt::LeftButton, {}, below);
    }

    /// The owner of a clipboard can hang, and each question to it takes seconds then.
    void asksASilentClipboardOnce()
    {
        // Counts both ways to ask which formats there are. QMimeData's own shortcuts, hasText()
        // for one, end up in hasFormat(), so trying several formats in turn would be counted as
        // several questions.
        struct Silent : QMimeData {
            mutable int questions = 0;
            QStringList formats() const override { return ++questions, QStringList(); }
            bool hasFormat(const QString &) const override { return ++questions, false; }
        } data;
        Bench bench(u"text"_s);
        QVERIFY(!bench.surface->canRead(data));
        QCOMPARE(data.questions, 1);
        QVERIFY(!bench.surface->readSelection(data));
        QCOMPARE(data.questions, 2);
    }
    void clipboardHoldsPlainTextOnly()
    {
        Bench bench(u"a‸bc‸d"_s);
        QCOMPARE(bench.surface->writeSelection()->formats(), QStringList{u"text/plain"_s});
        QMimeData files;
        files.setUrls({QUrl(u"file:///tmp/x"_s)});
        // QMimeData can also give a list of URLs as text, so files have to be turned down
        // expressly and not end up as paths in the text.
        QVERIFY(!bench.surface->canRead(files) && !bench.surface->readSelection(files));
        QMimeData lines;
        lines.setText(u"x\r\ny\rz"_s);
        QVERIFY(bench.surface->readSelection(lines));
        // CR LF and a lone CR both become a single line feed.
        QCOMPARE(bench.shown(), u"ax\ny\nz‸d"_s);
        bench.run(u"undo"_s);
        QCOMPARE(bench.shown(), u"a‸bc‸d"_s);
    }

    void whatIsDroppedIsACopy()
    {
        Bench bench(u"‸abcd"_s);
        QMimeData data;
        data.setText(u"x\r\ny"_s);
        // A file manager that moves would take the original away.
        const Qt::DropActions offered = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent entered(bench.place(2), offered, &data, Qt::LeftButton, {});
        QApplication::sendEvent(bench.surface, &entered);
        QDropEvent dropped(bench.place(2), offered, &data, Qt::LeftButton, {});
        // The drop asks for a move, which is also among the actions offered; the surface has to
        // set it back to a copy before it answers. The text goes in at the drop, with its line end
        // made plain, and the caret behind it.
        dropped.setDropAction(Qt::MoveAction);
        QApplication::sendEvent(bench.surface, &dropped);
        QCOMPARE(dropped.dropAction(), Qt::CopyAction);
        QCOMPARE(bench.shown(), u"abx\ny‸cd"_s);
    }

    void draggedTextGoesOnlyWhereItIsTaken()
    {
        struct Refusing : TextTool {
            bool allowsChange(TextRange range, const QString &) const override { return range.location < 5; }
        };
        Bench bench(u"a‸bc‸d\nefgh"_s);
        bench.surface->addTool(std::make_unique<Refusing>());
        const auto data = bench.surface->writeSelection();
        // The tool refuses a change at 7, so the text does not go in there. The source then has to
        // stay as well, or it would be lost.
        putDragged(*bench.surface, *data, 7, [] { return TextRange{1, 2}; });
        QCOMPARE(bench.surface->text(), u"abcd\nefgh"_s);
        // The callback is asked for the source after the insertion: "bc" put in at 0 shifts the
        // original from 1 to 3, and that range is then removed.
        putDragged(*bench.surface, *data, 0, [] { return TextRange{3, 2}; });
        QCOMPARE(bench.shown(), u"bc‸ad\nefgh"_s);
    }

    void theMenuKeepsTheSelection()
    {
        Bench bench(u"a‸bc‸d"_s);
        const std::unique_ptr<QMenu> menu = bench.surface->menuFor({0, 0});
        QStringList enabled;
        for (const QAction *action : menu->actions()) {
            if (action->isEnabled() && !action->isSeparator())
                enabled.append(action->text());
        }
        QVERIFY(enabled.contains(u"コピー"_s) && !enabled.contains(u"取り消す"_s));
        // The index goes by the menu's order, separators included, so an entry added above this
        // one shifts it.
        menu->actions().at(3)->trigger(); // cut
        QCOMPARE(bench.shown(), u"a‸d"_s);
    }

    void theCaretStaysInSight()
    {
        Bench bench(u"行\n"_s.repeated(100));
        bench.run(u"moveToEndOfDocument"_s);
        QCOMPARE(bench.area.verticalScrollBar()->value(), bench.area.verticalScrollBar()->maximum());
        bench.run(u"pageUp"_s);
        const QRectF seen = bench.surface->visiblePart();
        QVERIFY(seen.contains(bench.surface->caretRect().center()));
        // The text has 100 lines of two units and an empty one at the end, offset 200. A page of
        // ten lines less one moves the caret up nine lines, to 182.
        QCOMPARE(bench.surface->caret().offset, 200 - 2 * 9); // ten lines fit, one stays in sight
    }

    void theReadingPlaceStays()
    {
        Bench bench(u"一二三四五六七八九十甲乙丙丁\n"_s.repeated(100));
        QScrollBar *bar = bench.area.verticalScrollBar();
        const auto top = [&] { return bench.flow.caretAt({0, qreal(bar->value())}).offset; };
        // A paragraph is 15 units and wraps into two lines, 60 pixels. The value is 10 pixels into
        // paragraph 40, which starts at offset 600.
        bar->setValue(40 * 60 + 10);
        QCOMPARE(top(), 40 * 15);
        bench.area.resize(300, 300); // no line wraps now
        bench.flow.ensureAll();
        QCOMPARE(top(), 40 * 15);
        // At 300 pixels a paragraph fits on one line of 30, so the same paragraph, with the same
        // 10 pixels of it hidden, needs another value. The insertion below adds two lines above it
        // and moves the value by 60 more.
        QCOMPARE(bar->value(), 40 * 30 + 10);
        bench.store.replace({0, 0}, u"新しい行\n\n");
        bench.flow.ensureAll();
        QCOMPARE(bar->value(), 42 * 30 + 10);
        // Removes the six units put in before and the first fifty paragraphs, the one being read
        // among them. The view then goes to what stands where the removed text was, here offset 0.
        bench.store.replace({0, 6 + 50 * 15}, u"");
        QCOMPARE(top(), 0);
    }

    void toolsComeFirst()
    {
        // Takes Tab, "#" and the first character, and knows better what "a.b" is.
        struct Tool : TextTool {
            explicit Tool(QStringList &log) : log(log) {}
            // note() returns true throughout, so such an expression writes to the log and takes
            // the command in one go; anything else is false and stays with the surface.
            bool performCommand(Command command) override { return command == Command::insertTab && note(u"insertTab"_s); }
            std::optional<CommandState> commandState(Command command) const override
            {
                // An empty optional means that the tool has no opinion, which is not the same as a
                // command that is off.
                return command == Command::insertTab ? std::optional(CommandState{}) : std::nullopt;
            }
            bool typed(const QString &text) override { return text == u"#" && note(text); }
            std::function<void()> clickAction(const Click &click) override
            {
                return click.point.x() < 20 ? [this] { note(u"click"_s); } : std::function<void()>();
            }
            std::optional<QString> pasted(const QMimeData &data, bool asPlainText) override
            {
                return data.text() == u"a.b" && !asPlainText ? std::optional(u"<a.b>"_s) : std::nullopt;
            }
            void laidOut() override { note(u"layout"_s); }
            bool note(const QString &what) { return log.append(what), true; }
            QStringList &log;
        };
        Bench bench(u"一二三四五‸"_s);
        QStringList log;
        bench.surface->addTool(std::make_unique<Tool>(log));
        bench.run(u"insertTab \"#x\""_s);
        // Neither the tab nor the "#" reaches the text, only the "x". No "layout" is in the log
        // yet: it is told from the event loop, and once.
        QCOMPARE(std::exchange(log, {}), (QStringList{u"insertTab"_s, u"#"_s}));
        QCoreApplication::processEvents();
        QCOMPARE(std::exchange(log, {}), QStringList{u"layout"_s});

        // A click is done when the button is let go; whoever drags wants to select.
        const QPoint first = bench.place(0), later = bench.place(3);
        QTest::mousePress(bench.surface, Qt::LeftButton, {}, first);
        QVERIFY(log.isEmpty());
        QTest::mouseRelease(bench.surface, Qt::LeftButton, {}, first);
        QCOMPARE(log, QStringList{u"click"_s});
        // The press is on the same spot that took the click before, but the pointer moves off
        // before the release, so the action is not run and three characters are selected.
        QTest::mousePress(bench.surface, Qt::LeftButton, {}, first);
        QMouseEvent move(QEvent::MouseMove, later, bench.surface->mapToGlobal(later), Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(bench.surface, &move);
        QTest::mouseRelease(bench.surface, Qt::LeftButton, {}, later);
        QCOMPARE(log.count(u"click"_s), 1);
        QCOMPARE(bench.shown(), u"‸一二三‸四五x"_s);

        QApplication::clipboard()->setText(u"a.b"_s);
        // The tool changes "a.b" only in the ordinary paste. That one replaces the selection, and
        // the plain one goes in behind it.
        bench.run(u"paste pasteAsPlainText"_s);
        QCOMPARE(bench.shown(), u"<a.b>a.b‸四五x"_s);

        auto *page = new QMimeData; // some programs offer no plain text
        // Passing the object to setMimeData() hands it to the clipboard. Both ways of pasting make
        // the same text of it: a line break between the paragraphs, and nothing for the picture.
        page->setHtml(u"<p>c <b>d</b><img src='e.png'></p><p>f</p>"_s);
        QApplication::clipboard()->setMimeData(page);
        bench.run(u"pasteAsPlainText paste"_s);
        QCOMPARE(bench.shown(), u"<a.b>a.bc d\nfc d\nf‸四五x"_s);
    }

    void fineWheelsScrollByThePixel()
    {
        Bench bench(u"行\n"_s.repeated(100));
        for (int i = 0; i < 10; ++i) {
            QWheelEvent turned({50, 50}, bench.surface->mapToGlobal(QPointF(50, 50)), {}, {0, -3}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
            QApplication::sendEvent(bench.area.viewport(), &turned);
        }
        // 120 units of angle scroll 60 pixels, so an event of 3 is worth one and a half. Ten make
        // 15 only if the fractions are carried over; rounding each by itself would end at 10 or
        // 20.
        QCOMPARE(bench.area.verticalScrollBar()->value(), 10 * 3 * 60 / 120);
    }

    void aWindowInFrontIsNoLossOfInput()
    {
        Bench bench(u"a"_s);
        // With these reasons the focus goes to a window, popup or menu for a while, and the
        // surface has to keep the input.
        for (const Qt::FocusReason reason : {Qt::ActiveWindowFocusReason, Qt::PopupFocusReason, Qt::MenuBarFocusReason}) {
            QFocusEvent out(QEvent::FocusOut, reason);
            QApplication::sendEvent(bench.surface, &out);
            QVERIFY(bench.surface->hasInput());
        }
        Bench other;
        // A surface within a surface, on a text of its own. Taking the input has to take it from
        // the outer one, and grab() makes both paint, so that it shows which of them drew a caret.
        auto *cell = new TextSurface(other.store, other.flow, bench.surface);
        cell->show();
        cell->takeInput();
        QVERIFY(cell->isFocused() && !bench.surface->hasInput());
        cell->grab();
        bench.surface->grab();
        QVERIFY(cell->drewCaret() && !bench.surface->drewCaret());
        // By hand, because the cell uses the store and flow of "other", which is destroyed before
        // "bench" with the cell's parent in it.
        delete cell;
    }

    void screenReadersCanRead()
    {
        Bench bench(u"今日は‸朝‸から"_s);
        // Qt keeps and frees this interface; the test must not delete it.
        QAccessibleInterface *interface = QAccessible::queryAccessibleInterface(bench.surface);
        QVERIFY(interface && interface->textInterface() && interface->editableTextInterface());
        int start = 0, end = 0;
        interface->textInterface()->selection(0, &start, &end);
        QCOMPARE(interface->textInterface()->text(start, end), u"朝"_s);
        QCOMPARE(interface->textInterface()->textAtOffset(1, QAccessible::WordBoundary, &start, &end), u"今日"_s);
        QCOMPARE(interface->textInterface()->textAfterOffset(1, QAccessible::WordBoundary, &start, &end), u"は"_s);
        QVERIFY(interface->textInterface()->attributes(0, &start, &end).contains(u"Noto Sans CJK JP"));
        interface->editableTextInterface()->replaceText(0, 2, u"明日"_s);
        QCOMPARE(bench.store.text(), u"明日は朝から"_s);
        // From an offset to its place and back again. The middle of a character has to give that
        // character, not the nearer of the two caret positions beside it.
        const QRect character = interface->textInterface()->characterRect(1);
        QCOMPARE(interface->textInterface()->offsetAtPoint(character.center()), 1);
    }
};

// Sets up a QApplication, which the widgets need, and runs the slots. Since the Q_OBJECT class
// stands in a source file, the moc output has to be included behind it.
QTEST_MAIN(TextSurfaceTest)
#include "TextSurfaceTest.moc"
