/*
 * Checks what is drawn around the text of a line and what answers to a point there: task boxes,
 * fold toggles, callout icons, footnote numbers, code blocks, quote bars and the boxes of inline
 * code and highlights. The wrapper sets a known font size and column width, because the tests
 * compare pixels. Some tests ask the hit tests about a point, others take rectangles from a line's
 * painter or its layout. The last one edits the store and looks at which lines got new code
 * colours and new layouts.
 */
#include "ui/note-editor/MarkdownEditor.h"
#include "ui/writing/HitTests.h"
#include "ui/writing/LineDrawing.h"
#include "ui/writing/LineMarks.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// Text of 16 pixels in a column of 500, the caret at "‸".
struct Note {
    MarkdownEditor editor;
    QString text;

    // The theme has to be ready when the editor is built, hence the function that is called on the
    // spot.
    explicit Note(QString marked) : editor([] {
        EditorTheme theme;
        theme.fontSize = 16;
        return EditorStyle(theme, Look{});
    }())
    {
        // Looked up before the mark is removed from the string. Without a mark, indexOf gives -1
        // and the caret goes to 0.
        const qsizetype caret = std::max<qsizetype>(0, marked.indexOf(u'‸'));
        text = marked.remove(u'‸');
        editor.flow().setWidth(500);
        editor.setHasTitleLine(true);
        editor.replaceWholeText(text);
        editor.setCaret({{caret, 0}, false, true});
    }

    /// All that answers to a point, on the first visual line of the line with that text.
    QString hits(const QString &part, qreal x)
    {
        const TextFlow::PlacedLine line = *editor.flow().lineFor(text.indexOf(part));
        const QPointF point(x, line.top + line->lines().first().bounds.center().y());
        const EditorContext &context = editor.context();
        TextFlow &flow = editor.flow();
        QStringList found;
        if (const auto task = HitTests::taskLine(context.lines.structure(), flow, point))
            found.append(u"task %1"_s.arg(task->start));
        if (const auto heading = HitTests::foldToggle(flow, point))
            found.append(u"fold %1"_s.arg(*heading));
        if (const auto callout = HitTests::calloutIcon(context.lines.structure(), flow, point))
            found.append(u"callout %1"_s.arg(*callout));
        if (const auto name = HitTests::footnoteNumber(context.lines.structure(), flow, point))
            found.append(u"footnote "_s + *name);
        if (const auto block = HitTests::codeBlock(context.lines.structure(), flow, point))
            found.append(u"code "_s + text.mid(block->range.location, block->range.length));
        if (const auto character = HitTests::characterIndex(flow, point))
            found.append(u"character "_s + text.mid(*character, 1));
        // Where no character is hit, the link is looked up at -1, which gives none.
        const auto link = context.reveal.linkAt(HitTests::characterIndex(flow, point).value_or(-1));
        if (link)
            found.append(u"link "_s + link->target.value_or(QString()));
        return found.join(u", "_s);
    }
};

} // namespace

class LineMarksTest : public QObject {
    Q_OBJECT

private slots:
    void answerPoints_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("part");
        QTest::addColumn<qreal>("x");
        QTest::addColumn<QString>("expected");
        // The empty braces in the rows below stand for an empty string: nothing answers there.
        const auto row = [](const QString &text, const QString &part, qreal x, const QString &expected) {
            QTest::addRow("%s at %g", qPrintable(text), x) << text << part << x << expected;
        };
        const QString tasks = u"- [ ] a\n  - [x] bbbb"_s;
        // The box reaches a little into the margin: -2 still hits it and -3 doesn't. The number is
        // where the line starts, which is 0 for the first line and 8 for the nested one.
        row(tasks, u"a"_s, -2, u"task 0"_s);
        row(tasks, u"a"_s, 20, u"task 0"_s);
        row(tasks, u"a"_s, -3, {});
        row(tasks, u"b"_s, 20, {});
        row(tasks, u"b"_s, 22, u"task 8"_s);
        row(tasks, u"b"_s, 52, u"character b"_s);
        // A line with only a digit has no direction of its own. It follows the Hebrew line above,
        // so its box is at the right end of the column as well.
        const QString hebrew = u"- [x] שלום\n- [ ] 5"_s; // the second one goes along
        row(hebrew, u"שלום"_s, 490, u"task 0"_s);
        row(hebrew, u"שלום"_s, 10, {});
        row(hebrew, u"5"_s, 490, u"task 11"_s);
        const QString heading = u"# t\n## a‸\nb"_s;
        row(heading, u"a"_s, -24, u"fold 4"_s);
        row(heading, u"a"_s, -25, {});
        row(heading, u"a"_s, 1, u"character #"_s);
        // The caret is in another line, so the toggle doesn't answer.
        row(u"# t\n## a\nb‸"_s, u"a"_s, -12, {});
        // Another heading of the same level follows at once, so there is no section to fold.
        row(u"# t\n## a‸\n## b"_s, u"a"_s, -12, {});
        const QString callout = u"x\n> [!TIP]\n> b"_s;
        // The callout's line starts at 2, so the 0 is no offset, unlike the numbers of tasks and
        // folds.
        row(callout, u"TIP"_s, 18, u"callout 0"_s);
        row(callout, u"TIP"_s, 45, u"callout 0"_s);
        row(callout, u"TIP"_s, 46, {});
        row(callout, u"b"_s, 20, {});
        const QString footnote = u"a[^n]b\n\n[^n]: c"_s;
        row(footnote, u"c"_s, 3, u"footnote n"_s);
        // The reference in the text answers as a link whose target is the footnote's name. The
        // number in front of the note itself answers as a footnote.
        row(footnote, u"a"_s, 12, u"character [, link n"_s);
        row(u"[a](b.c)"_s, u"a"_s, 3, u"character a, link b.c"_s);
        row(u"x [[a]]"_s, u"x"_s, 3, u"character x"_s);
        const QString code = u"a\n```c\nint\n```\n"_s;
        // The whole width of the column belongs to the block, up to 500. The block's text has both
        // fences, but not the line break after the last one.
        row(code, u"int"_s, 499, u"code ```c\nint\n```"_s);
        row(code, u"int"_s, 501, {});
        row(code, u"a"_s, 10, {});
        // Front matter stands between its own fences, but is no code block.
        row(u"---\na: 1\n---\n"_s, u"a"_s, 400, {});
    }

    void answerPoints()
    {
        QFETCH(QString, text);
        QFETCH(QString, part);
        QFETCH(qreal, x);
        QTEST(Note(text).hits(part, x), "expected");
    }

    /// A line that is begun stands where the text above it begins, also when that turns round.
    void linesBeginBelowTheTextAbove()
    {
        Note note(u"‸t\nשלום\n```\na\n```\n- \n\n"_s);
        TextFlow &flow = note.editor.flow();
        // Counted from the end, so that the same lines are meant after an insertion above: the
        // last line, the empty one before it and the end of the list item. The item is indented,
        // hence its wider bounds.
        const auto left = [&](qsizetype fromEnd) { return flow.caretRect({note.editor.store().length() - fromEnd}).left(); };
        QVERIFY(left(0) > 490 && left(1) > 490 && left(2) > 450);
        // The first letter with a direction decides, so one "a" turns the Hebrew line and those
        // below it. The "a" in the code block had no such effect.
        note.editor.store().replace({2, 0}, u"a");
        QVERIFY(left(0) < 10 && left(1) < 10 && left(2) < 50);
        note.editor.store().replace({2, 1}, u"");
        QVERIFY(left(0) > 490);

        Note table(u"‸t\n|שלום|\n|5|\n- \n"_s);
        const auto item = [&] { return table.editor.flow().caretRect({table.text.size() - 1}).left(); };
        QVERIFY(item() > 450);
        // "|-|" below it makes the Hebrew line a table header. The length stays the same, so the
        // offset taken from the old text still fits.
        table.editor.store().replace({table.text.indexOf(u'5'), 1}, u"-"); // a header says nothing about what stands below
        QVERIFY(item() < 50);
    }

    /// Bars and boxes go on from line to line without a gap, and end where their block does.
    void joinTheirNeighbours()
    {
        Note note(u"> a\n> > b\n> c\n\n> [!NOTE]\n> d\n\n```c\ne\n```\n"_s);
        const auto line = [&](const QString &part) { return *note.editor.flow().lineFor(note.text.indexOf(part)); };
        // The rectangles are measured from the top of their line. One that begins below 0 starts
        // in this line, and one that stops short of the line's height ends in it.
        const auto ends = [](const QRectF &rect, const TextFlow::PlacedLine &line) {
            return (rect.top() > 0 ? u"starts "_s : u""_s) + (rect.bottom() < line->height() ? u"ends"_s : u"goes on"_s);
        };
        const auto bar = [&](const QString &part, int level) {
            const auto placed = line(part);
            // The cast to a reference throws if the line has another kind of painter, so this
            // checks the kind too.
            return ends(dynamic_cast<const QuoteBars &>(*placed.painter()).bar(*placed.layout, level), placed);
        };
        QCOMPARE(bar(u"a"_s, 0), u"starts goes on"_s);
        QCOMPARE(bar(u"b"_s, 0), u"goes on"_s);
        // The inner quote has one line, so its bar starts and ends there while the outer one
        // passes through.
        QCOMPARE(bar(u"b"_s, 1), u"starts ends"_s);
        QCOMPARE(bar(u"c"_s, 0), u"ends"_s);
        const auto callout = [&](const QString &part) {
            const auto placed = line(part);
            return ends(dynamic_cast<const CalloutMarks &>(*placed.painter()).bar(*placed.layout), placed);
        };
        QCOMPARE(callout(u"NOTE"_s), u"starts goes on"_s);
        QCOMPARE(callout(u"d"_s), u"ends"_s);
        const auto code = [&](const QString &part) {
            const auto placed = line(part);
            return ends(dynamic_cast<const CodeBox &>(*placed.painter()).box(*placed.layout), placed);
        };
        QCOMPARE(code(u"```c"_s), u"starts goes on"_s);
        QCOMPARE(code(u"e\n"_s), u"goes on"_s);
        // The line break in the search text keeps it from finding the opening fence, which goes on
        // with "c".
        QCOMPARE(code(u"```\n"_s), u"ends"_s);
    }

    void boxesEndBeforeALetter()
    {
        // Above each box: how far it reaches beyond its text, in whole pixels.
        const auto reach = [](const QString &text, qsizetype start, qsizetype length) {
            Note note(text);
            const TextFlow::PlacedLine line = *note.editor.flow().lineFor(start);
            const QRectF box = LineDrawing::inlineBoxes(*line.layout).first().first;
            const QRectF letters = note.editor.flow().textRects({start, length}).first();
            return QPoint(qRound(letters.left() - box.left()), qRound(box.right() - letters.right()));
        };
        QCOMPARE(reach(u"‸t\n表紙は==青==にする"_s, 7, 1), QPoint(4, -3)); // between Japanese letters, the text has room of its own
        QCOMPARE(reach(u"‸t\n、==青==「"_s, 5, 1), QPoint(4, 4));
        QCOMPARE(reach(u"‸t\n`Wasser`."_s, 3, 6), QPoint(4, 0));
        QCOMPARE(reach(u"‸t\na `b` c"_s, 5, 1), QPoint(2, 2));
        QCOMPARE(reach(u"‸t\n`b`"_s, 3, 1), QPoint(4, 4));
        // That room parts no sign of several units: its halves have no look.
        Note rare(u"‸t\n𠮷`b`"_s);
        const StyledParagraph &line = rare.editor.flow().lineFor(2)->layout->paragraph();
        // The sign before the box takes up two units, and the extra room is set as kerning on it.
        // Both units need the same style, or a run would end in the middle of the sign.
        QVERIFY(line.styleAt(0) == line.styleAt(1) && line.styleAt(0).kern > 0);
    }

    /// A string that opens colours the lines below it, and only those are laid out again.
    void coloursReachOverLines()
    {
        Note note(u"```py\na = 1\nb = 2\nc = 3\n```\n"_s);
        const auto colored = [&] {
            QStringList lines;
            for (qsizetype i = 1; i < 4; ++i) {
                QStringList runs;
                for (const CodeColors::Run &run : note.editor.context().codeColors.runs(i))
                    runs.append(u"%1+%2"_s.arg(run.range.location).arg(run.range.length));
                lines.append(runs.join(u' '));
            }
            return lines;
        };
        note.editor.flow().ensureAll();
        QCOMPARE(colored(), (QStringList{u"4+1"_s, u"4+1"_s, u"4+1"_s}));
        // Holding the old layouts keeps their addresses in use, so a new layout can't be taken for
        // an old one.
        const auto above = note.editor.flow().lineFor(6)->layout;
        const auto below = note.editor.flow().lineFor(18)->layout;
        note.editor.store().replace({16, 1}, u"'''"); // in place of the 2
        // The opened string takes three units from column 4, and then all five units of the line
        // below.
        QCOMPARE(colored(), (QStringList{u"4+1"_s, u"4+3"_s, u"0+5"_s}));
        QCOMPARE(note.editor.flow().lineFor(6)->layout, above);
        // That line now starts at 20 and not 18, as one unit became three.
        QVERIFY(note.editor.flow().lineFor(20)->layout != below);
    }
};

QTEST_MAIN(LineMarksTest)
#include "LineMarksTest.moc"
