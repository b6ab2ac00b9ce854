/*
 * Checks the whole editor: which markup shows around the caret, which lines are styled again after
 * an edit, how blocks hold while they are being written, and what is signalled. The wrapper edits
 * the store, moves the caret, tells the editor and lays everything out, in that order. Results are
 * read back as visible text, as layout pointers whose identity tells whether a line was styled
 * again, or as a picture. The broadest test makes random edits and compares the picture with that
 * of a new editor given the same text.
 */
#include "tests/core/markdown/LinearTime.h"
#include "ui/note-editor/MarkdownEditor.h"

#include <QImage>
#include <QPainter>
#include <QRandomGenerator>
#include <QSignalSpy>
#include <QTest>

using namespace Qt::StringLiterals;
using Mode = SyntaxReveal::Mode;

namespace {

/// An editor that holds the text before "‸" and after it, with the caret there.
struct Writing {
    MarkdownEditor editor{EditorStyle()};

    explicit Writing(QString text = {}, Mode mode = Mode::Editing, bool hasTitleLine = false)
    {
        // Has to come before the mark is removed below. Without a mark the caret goes to 0.
        const qsizetype caret = std::max<qsizetype>(0, text.indexOf(u'‸'));
        editor.setSyntaxMode(mode);
        editor.setHasTitleLine(hasTitleLine);
        editor.flow().setWidth(500);
        editor.replaceWholeText(text.remove(u'‸'));
        moveTo(caret);
    }

    void moveTo(qsizetype offset, qsizetype length = 0, bool isFocused = true) { editor.setCaret({{offset, length}, false, isFocused}); }

    void replace(TextRange range, const QString &text)
    {
        replace({{range, text}}, range.location + text.size());
    }
    // The places are given in offsets of the text before the change, in ascending order, while the
    // caret is an offset in the text after it.
    void replace(const QList<TextStore::Replacement> &places, qsizetype caret)
    {
        editor.store().replace(places);
        moveTo(caret);
        editor.textDidChange();
        editor.flow().ensureAll();
    }
    // One edit for each unit, as if typed key by key. Every edit leaves the caret behind its unit,
    // where the next one goes.
    void type(const QString &text)
    {
        for (const QChar unit : text)
            replace({editor.caret().selection.location, 0}, unit);
    }

    // The column of 500 gets a margin of 30 on both sides, so that marks beside the text are in
    // the picture too.
    QImage picture()
    {
        // The height is only complete once all lines are laid out.
        editor.flow().ensureAll();
        QImage image(560, int(editor.flow().height()) + 1, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        painter.translate(30, 0);
        // The painting calls count from the left edge of the column, so the picture's area is
        // moved back by the margin.
        const QRectF all = image.rect().translated(-30, 0);
        editor.flow().paintBehind(painter, all);
        editor.flow().paintText(painter, all);
        editor.flow().paintOver(painter, all);
        return image;
    }

    /// The lines without what is hidden.
    QString shown()
    {
        QString text;
        for (const StructureLine &line : editor.lines().lines()) {
            const auto placed = editor.flow().lineFor(line.start);
            for (const auto &run : placed->layout->paragraph().runs()) {
                if (!run.style.hidden)
                    text += placed->layout->paragraph().text().sliced(run.range.location, run.range.length);
            }
        }
        return text;
    }

    // Shared pointers keep the old layouts alive, so a line that is styled again can't get the
    // address of its old layout.
    QList<std::shared_ptr<const LineLayout>> layouts()
    {
        QList<std::shared_ptr<const LineLayout>> layouts;
        for (const StructureLine &line : editor.lines().lines())
            layouts.append(editor.flow().lineFor(line.start)->layout);
        return layouts;
    }
};

// A note with many kinds of blocks, and with bold text that goes on over a line end.
QString everything()
{
    return u"# 題\n\n本文 **太字** と `コード`。\n続く **行\nまで** の字\n\n## 節\n- 項目\n  - 中\n1. 番号\n- [ ] 仕事\n- [x] 済み\n"
           "\n> 引用\n> > 深い\n\n> [!TIP] 題\n> 中身\n\n```swift\nlet a = 1\n```\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n---\n"
           "脚注[^1]と[^b]。\n\n[^1]: 一\n[^b]: 二\n\n### 終わり\n字"_s;
}

} // namespace

class MarkdownEditorTest : public QObject {
    Q_OBJECT

private slots:
    void showsMarkupNearTheCaretOnly_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QStringList>("shown"); // hidden, editing, always
        const auto row = [](const char *name, const char *text, const char *hidden, const char *editing, const char *always) {
            QTest::newRow(name) << QString::fromUtf8(text)
                                << QStringList{QString::fromUtf8(hidden), QString::fromUtf8(editing), QString::fromUtf8(always)};
        };
        row("caret in a span", "a **b‸b** *c*", "a bb c", "a **bb** c", "a **bb** *c*");
        // A caret that only touches the span from outside doesn't open it.
        row("caret beside a span", "a ‸**b**", "a b", "a b", "a **b**");
        row("heading with the caret", "## a‸\n## b", "a\nb", "## a\nb", "## a\n## b");
        row("links stay closed", "[a‸](u) [[p|b]]", "a b", "a b", "[a](u) [[p|b]]");
        row("list marks are drawn", "- a‸\n  1. b\n- [x] c\n> d", "-\ta\n1.\tb\n\tc\nd", "-\ta\n1.\tb\n\tc\nd", "-\ta\n1.\tb\n\tc\nd");
        // The caret is on neither fence, but in the block, and so both show.
        row("both fences with the caret between", "```c\na‸\n```\nb", "\na\n\nb", "```c\na\n```\nb", "```c\na\n```\nb");
        // The fence with the caret on it shows even where markup is hidden, and the closing one
        // doesn't.
        row("a fence with the caret on it", "```c‸\na\n```", "```c\na\n", "```c\na\n```", "```c\na\n```");
        row("callout head", "> [!TIP] a‸\n> b", "a\nb", "[!TIP] a\nb", "[!TIP] a\nb");
        // The caret is in the note at the bottom, so the reference above stays closed.
        row("footnote", "a[^1]\n[^1]: b‸", "a\nb", "a\n[^1]: b", "a[^1]\n[^1]: b");
        row("tables are text", "|a|b|\n|-|-|‸", "|a|b|\n|-|-|", "|a|b|\n|-|-|", "|a|b|\n|-|-|");
        row("images have a symbol in front", "![a](b.png)‸", "\uFFFC[a](b.png)", "\uFFFC[a](b.png)", "\uFFFC[a](b.png)");
    }

    void showsMarkupNearTheCaretOnly()
    {
        QFETCH(QString, text);
        QFETCH(QStringList, shown);
        for (const Mode mode : {Mode::Hidden, Mode::Editing, Mode::Always})
            QCOMPARE(Writing(text, mode).shown(), shown[int(mode)]);
    }

    void caretMovesAndFocusOpenAndCloseMarkup()
    {
        Writing note(u"## a‸\n**b**"_s);
        QCOMPARE(note.shown(), u"## a\nb"_s);
        // Between "b" and the closing stars, so the bold text opens and the heading closes.
        note.moveTo(8);
        QCOMPARE(note.shown(), u"a\n**b**"_s);
        // A selection opens nothing, though it lies at the same markup.
        note.moveTo(6, 3);
        QCOMPARE(note.shown(), u"a\nb"_s);
        // The same place as before, but without focus.
        note.moveTo(8, 0, false);
        QCOMPARE(note.shown(), u"a\nb"_s);
    }

    void aLineThatComesUnderTheCaretOpens()
    {
        Writing note(u"a\n‸\n## b"_s);
        QCOMPARE(note.shown(), u"a\n\nb"_s);
        // The caret stays at 2. Only the line there is another one, so a check for a moved caret
        // alone would miss it.
        note.replace({2, 1}, {});
        QCOMPARE(note.shown(), u"a\n## b"_s);
    }

    /// As long as no line wraps otherwise.
    void markupShowsWithoutMovingALine()
    {
        Writing note(everything(), Mode::Editing, true);
        // So wide that shown markup can't wrap a line, which would move the lines below it.
        note.editor.flow().setWidth(5000);
        const auto places = [&note] {
            note.editor.flow().ensureAll();
            QList<std::pair<qreal, qreal>> places;
            for (const StructureLine &line : note.editor.lines().lines()) {
                const auto placed = note.editor.flow().lineFor(line.start);
                places.append({placed->top, placed->layout->lines().first().baseline});
            }
            return places;
        };
        // Without focus no markup is open, which gives the places to compare with.
        note.moveTo(0, 0, false);
        const auto before = places();
        // Goes up to the length itself, as the caret can stand behind the last unit.
        for (qsizetype caret = 0; caret <= note.editor.store().length(); ++caret) {
            note.moveTo(caret);
            QCOMPARE(places(), before);
        }
    }

    void htmlIsColouredLikeCode()
    {
        Writing note(u"<a b=\"c\">d</a>"_s);
        const QList<QColor> &colors = note.editor.style().codeColors;
        const QString text = note.editor.store().text();
        QStringList colored;
        for (const auto &run : note.editor.flow().lineFor(0)->layout->paragraph().runs()) {
            // A colour's place in the list is its kind. Runs in other colours, such as the "d"
            // between the tags, give -1 and are left out.
            if (const auto kind = colors.indexOf(run.style.color); kind >= 0)
                colored.append(u"%1 %2"_s.arg(kind).arg(text.mid(run.range.location, run.range.length)));
        }
        QCOMPARE(colored, (QStringList{u"4 a"_s, u"3 b"_s, u"2 \"c\""_s, u"4 a"_s}));
    }

    void longCommentsKeepTheirColour()
    {
        Writing note(u"```c\n/*\n"_s + u"if x\n"_s.repeated(2500) + u"*/\n```"_s);
        const auto runs = [&note](qsizetype line) { return note.editor.context().codeColors.runs(line); };
        const QList<CodeColors::Run> comment{{{0, 4}, 0}}, keyword{{{0, 2}, 1}};
        QCOMPARE(runs(2200), comment);
        QCOMPARE(runs(1200), comment);
        note.replace({5, 2}, {});
        QCOMPARE(runs(2200), keyword);
        QCOMPARE(runs(1200), keyword);
    }

    /// However a text came about, it looks as if it had been opened like that.
    void nothingOldStaysInThePicture()
    {
        static const QStringList pieces{u"\n"_s, u"\n\n"_s, u"```\n"_s, u"```"_s, u"`"_s, u"**"_s, u"=="_s, u"# "_s, u"## "_s, u"> "_s, u"- "_s,
                                        u"[^1]"_s, u"[^b]: "_s, u"> [!NOTE] "_s, u"---\n"_s, u"|a|\n|-|\n"_s, u"字"_s, u"a b"_s, u"\r"_s, u"\t"_s};
        // A fixed seed, so that a failing step can be repeated.
        QRandomGenerator random(7);
        Writing note(everything(), Mode::Editing, true);
        for (int step = 0; step < 150; ++step) {
            TextStore &store = note.editor.store();
            QList<TextStore::Replacement> places;
            QString did;
            // Every third step, from the first on, changes five places at once, the others one.
            // Each place is looked for behind the end of the last, so they are in order and don't
            // overlap.
            for (qsizetype at = 0; places.size() < (step % 3 ? 1 : 5); at = places.last().range.end()) {
                // With five places, each takes at most a third of what is left, so that some text
                // remains for the next.
                const qsizetype start = at + random.bounded(int(store.length() - at) / (step % 3 ? 1 : 3) + 1);
                const qsizetype length = random.bounded(3) ? 0 : std::min<qsizetype>(random.bounded(12), store.length() - start);
                // Only a place that loses text may get nothing in return. An insertion always has
                // a piece.
                const QString piece = length > 0 && random.bounded(2) ? QString() : pieces[random.bounded(int(pieces.size()))];
                places.append({{start, length}, piece});
                did += u"\"%1\" for %2 units at %3, "_s.arg(piece).arg(length).arg(start);
            }
            note.replace(places, places.first().range.location);
            // Somewhere in the second half of the text, and the same for both editors, since the
            // caret decides which markup shows.
            const qsizetype caret = store.length() - random.bounded(int(store.length() / 2) + 1);
            note.moveTo(caret);

            Writing fresh({}, Mode::Editing, true);
            fresh.editor.replaceWholeText(store.text());
            fresh.moveTo(caret);
            if (note.picture() != fresh.picture()) {
                // Both pictures are written to the working directory to be compared by eye.
                note.picture().save(u"old.png"_s);
                fresh.picture().save(u"fresh.png"_s);
                QFAIL(qPrintable(u"step %1: %2caret %3 in:\n%4"_s.arg(step).arg(did).arg(caret).arg(store.text())));
            }
        }
    }

    /// Of lines that begin where others went, each keeps its own height.
    void linesBehindDeletedOnesStayAsHigh()
    {
        Writing note(u"a\nb\nc\nd\n## e"_s);
        note.picture();
        const qreal heading = note.editor.flow().frameFor(8)->height();
        // Removes "b" and "d" with their line breaks. The heading moves from 8 to 4, where "c"
        // used to start, and mustn't take over that line's height.
        note.replace({{{2, 2}, {}}, {{6, 2}, {}}}, 0);
        QCOMPARE(note.editor.flow().frameFor(4)->height(), heading);
    }

    void onlyLinesThatLookOtherwiseAreStyledAgain_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("typed");
        // The numbers of the lines, from 0, that get a new layout.
        QTest::addColumn<QList<int>>("lines");
        QTest::newRow("a letter") << u"a\nb‸\nc"_s << u"x"_s << QList<int>{1};
        QTest::newRow("a letter in a list") << u"- a\n- b‸\n- c\n- d"_s << u"x"_s << QList<int>{1};
        QTest::newRow("a quote grows") << u"> a\n>‸b\n> c"_s << u" "_s << QList<int>{0, 1, 2};
        QTest::newRow("a fence opens") << u"a\n``‸\nb\n\nc"_s << u"`"_s << QList<int>{1, 2, 3, 4};
        // The closing star makes all three lines bold, so those above the caret change too.
        QTest::newRow("emphasis closes two lines below") << u"**a\nb\nc*‸\n\nd"_s << u"*"_s << QList<int>{0, 1, 2};
        // The emphasis was there before and stays the same, so its other lines keep their layouts.
        QTest::newRow("a letter in such emphasis") << u"**a\nb‸\nc**\nd"_s << u"x"_s << QList<int>{1};
    }

    void onlyLinesThatLookOtherwiseAreStyledAgain()
    {
        QFETCH(QString, text);
        QFETCH(QString, typed);
        Writing note(text);
        const auto before = note.layouts();
        note.type(typed);
        const auto after = note.layouts();
        QList<int> changed;
        // Compares line by line, which works because none of the typed texts has a line break.
        for (int i = 0; i < after.size(); ++i) {
            if (after[i] != before[i])
                changed.append(i);
        }
        QTEST(changed, "lines");
    }

    void aSelectionThatGrowsStylesNothingAgain()
    {
        Writing note(u"a‸\nb\nc"_s);
        EditorStyle style;
        style.checksSpelling = true;
        note.editor.setStyle(style);
        note.moveTo(0, 3);
        // Taken with a selection already there, so that only its growth is tested.
        const auto before = note.layouts();
        note.moveTo(0, 5);
        QCOMPARE(note.layouts(), before);
    }

    /// Its menu offers corrections, and is opened after a click as well as before.
    void aMisspelledWordStaysMarkedUnlessItIsBeingWritten()
    {
        Writing note(u"mistke‸ b"_s);
        EditorStyle style;
        style.checksSpelling = true;
        note.editor.setStyle(style);
        const auto isMarked = [&note](qsizetype caret) {
            note.moveTo(caret);
            return note.editor.flow().lineFor(0)->layout->paragraph().runs().first().style.wavy;
        };
        // The caret is right at the end of the word, where the next letter would go. At 3 it is
        // inside the word, which counts as a click.
        QVERIFY(!isMarked(6));
        QVERIFY(isMarked(8));
        QVERIFY(isMarked(3));
    }

    /// An opening fence that gets longer than the closing one opens the rest of the note, however long the block.
    void aLongBlockThatOpensChangesEverythingBelow()
    {
        Writing note(u"```‸\n"_s + u"a\n"_s.repeated(600) + u"```\n## b\n"_s);
        QCOMPARE(note.editor.lines().lines()[602].kind.type, StructureLineKind::Heading);
        note.type(u"`"_s);
        QCOMPARE(note.editor.lines().lines()[602].kind.type, StructureLineKind::Code);
        // The old closing fence is a line of code now, so it shows as it is, and the heading's
        // marks do as well.
        QVERIFY(note.shown().endsWith(u"```\n## b\n"_s));
    }

    void aBlockStaysClosedWhileItsLastLineIsWritten()
    {
        Writing code(u"```\na\n```‸\n## b"_s);
        // "```js" can't close a block, but it counts as closing while the caret is on it. Once the
        // caret leaves, the heading below becomes code.
        code.type(u"js"_s);
        QCOMPARE(code.editor.lines().lines()[3].kind.type, StructureLineKind::Heading);
        code.moveTo(0);
        QCOMPARE(code.editor.lines().lines()[3].kind.type, StructureLineKind::Code);

        Writing front(u"---\na: 1\n---‸\n# b"_s, Mode::Editing, true);
        front.type(u"-"_s);
        // 4 units for the first line, 5 for the second and 5 for "----" with its line break make
        // 14, where the title starts.
        QCOMPARE(front.editor.lines().frontMatterEnd(), 14);
        QVERIFY(front.editor.lines().titleLine());
        front.moveTo(16);
        QCOMPARE(front.editor.lines().frontMatterEnd(), 0);
    }

    void frontMatterStaysWhileItIsWritten()
    {
        Writing note(u"---\na: 1\n‸\n---\n# b"_s, Mode::Editing, true);
        // "key" without a colon is no proper entry yet. The front matter holds until the caret
        // goes to the title, and then ends at 0, which means there is none.
        note.type(u"key"_s);
        QCOMPARE(note.editor.lines().frontMatterEnd(), 17);
        QVERIFY(note.editor.lines().titleLine());
        note.moveTo(19);
        QCOMPARE(note.editor.lines().frontMatterEnd(), 0);
    }

    /// What is known about other paragraphs stays as it is, however much is written above or below them.
    void emphasisOverLineEndsStaysWhileOthersWrite()
    {
        const QString others = u"**a\nb**\n\n"_s.repeated(3);
        Writing note(u"‸c\n\n"_s + others + u"c"_s);
        note.type(u"d"_s.repeated(40));
        note.moveTo(note.editor.store().length());
        note.type(u"d"_s.repeated(40));
        // Empty lines end a paragraph, so the first pair of stars loses its partner and shows as
        // text. That makes 2, while the other two paragraphs still hide theirs.
        note.replace({note.editor.store().text().indexOf(u"b**"), 0}, u"\n\n"_s); // the first is none any more
        QCOMPARE(note.shown().count(u"**"_s), 2);
    }

    void aParagraphOfManyLinesCostsLinearTime()
    {
        // The divisor makes the text shorter, so that the times for different lengths can be
        // compared. First come many short lines in one paragraph, then one very long line.
        QVERIFY(costsLinearTime([](int divisor) {
            Writing note(u"文\n"_s.repeated(30'000 / divisor) + u"‸"_s);
            note.type(u"a"_s);
        }));
        QVERIFY(costsLinearTime([](int divisor) {
            Writing note(u"ab1"_s.repeated(100'000 / divisor) + u"‸"_s);
            note.type(u"a"_s);
        }));
    }

    void composedTextIsToldOnceItIsKept()
    {
        Writing note(u"**a‸**"_s);
        QSignalSpy texts(&note.editor, &MarkdownEditor::textChanged);
        QSignalSpy carets(&note.editor, &MarkdownEditor::caretChanged);
        note.editor.store().setMarkedText({3, 0}, u"か"_s);
        // The first flag marks the caret as part of a composition, and the second one says that
        // the editor has focus.
        note.editor.setCaret({{4, 0}, true, true});
        note.editor.textDidChange();
        QCOMPARE(note.shown(), u"**aか**"_s);
        // The composed letter already shows, but neither signal may come before it is kept.
        QCOMPARE(texts.count() + carets.count(), 0);
        note.editor.store().unmarkText();
        note.editor.textDidChange();
        QCOMPARE(texts.count(), 1);
        // The caret wasn't set again, yet its move during the composition is told now, once.
        QCOMPARE(carets.count(), 1);
    }

    void aNewTextLeavesNothingOfTheOldOne()
    {
        Writing note(everything() + u"‸"_s);
        // The caret was at the end of the long text, far behind the end of the new one.
        note.editor.replaceWholeText(u"a"_s);
        QVERIFY(!note.editor.store().canUndo());
        QCOMPARE(note.shown(), u"a"_s);
    }
};

QTEST_MAIN(MarkdownEditorTest)
#include "MarkdownEditorTest.moc"
