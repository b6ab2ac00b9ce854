/*
 * Drives a note editor in which some lines are drawn as blocks, and checks caret steps, hits,
 * edits and layout around them. Two sources look at the text and hand out the blocks: one for a
 * three-character line with a colon, one for a whole table. Bench registers both, loads the text,
 * sends commands by name and returns the text with the caret in it. The table block writes down
 * what the editor tells it, such as its place and the side it was entered from, and the tests read
 * that back.
 */
#include "ui/note-editor/EditorTextView.h"
#include "ui/writing/EditorTools.h"
#include "ui/text/TextScrollArea.h"

#include <QPainter>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

/// Two squares side by side, for a line like "a:b".
class Pair : public DrawnBlock {
public:
    // Ranges count from the start of the block: in "a:b" the items are the "a" at 0 and the "b" at
    // 2. The colon at 1 belongs to neither, so the caret has the places 0, 1 and 3 and passes over
    // 2.
    QList<TextRange> items() const override { return {{0, 1}, {2, 1}}; }
    QSizeF itemSize(qsizetype, qreal) const override { return {50, 40}; }
    void setSpacing(ParagraphStyle &paragraph) const override { paragraph.lineHeight = 40; }
};

/// A table with a field over it. It goes on while its text changes, and only it writes there.
class Grid : public DrawnBlock {
public:
    QSizeF itemSize(qsizetype, qreal width) const override { return {width, 100}; }
    void setSpacing(ParagraphStyle &paragraph) const override { paragraph.lineHeight = 100; }
    bool allowsEdit(TextRange, const QString &) const override { return isWriting; }
    // The comma stores the side first and then returns true. The block has then taken the step,
    // and the selection stays where it was.
    bool enter(bool fromEnd) override { return enteredFromEnd = fromEnd, true; }
    bool hasWidgets() const override { return true; }
    void place(TextSurface &, const std::optional<QRectF> &rect) override { place_ = rect; }
    void paintOver(QPainter &painter, const LineLayout &, QPointF origin) const override
    {
        // Moved into the block's own coordinates, the clip tells which part of the block was asked
        // for, wherever it stands in the text.
        painted = painter.clipBoundingRect().translated(-origin);
    }

    bool isWriting = false;
    // Empty until the caret has tried to enter, so "not asked" differs from "entered from the
    // start".
    std::optional<bool> enteredFromEnd;
    std::optional<QRectF> place_;
    mutable QRectF painted;
};

class PairSource : public DrawnBlockSource {
public:
    explicit PairSource(int &asked) : asked(asked) {}
    std::shared_ptr<DrawnBlock> block(const DocumentStructure &, LineSpan, QStringView text, const std::shared_ptr<DrawnBlock> &) override
    {
        ++asked;
        // The length is checked first, so text[1] exists. A match makes a new Pair each time and
        // ignores the earlier block, so an unchanged pointer shows that the line wasn't asked
        // about again.
        return text.size() == 3 && text[1] == u':' ? std::make_shared<Pair>() : nullptr;
    }
    int &asked;
};

class GridSource : public DrawnBlockSource {
public:
    LineSpan lines(const DocumentStructure &structure, qsizetype line) const override
    {
        const auto table = structure.lines[line].table;
        return table ? LineSpan{structure.table(*table).firstLine, structure.table(*table).lastLine} : LineSpan{line, line};
    }
    std::shared_ptr<DrawnBlock> block(const DocumentStructure &structure, LineSpan lines, QStringView,
                                      const std::shared_ptr<DrawnBlock> &before) override
    {
        if (!structure.lines[lines.first].table)
            return {};
        // Handing back the earlier block keeps its state and its address while the table changes
        // or moves.
        return before ? before : std::make_shared<Grid>();
    }
};

struct Bench {
    explicit Bench(const QString &text)
    {
        editor.blocks().addSource(std::make_unique<PairSource>(asked));
        editor.blocks().addSource(std::make_unique<GridSource>());
        area.setSurface(view);
        area.setAttribute(Qt::WA_DontShowOnScreen);
        area.resize(500, 600);
        area.show();
        addEditorTools(*view);
        editor.replaceWholeText(text);
        view->takeInput();
        QCoreApplication::processEvents();
    }
    // Runs before the members go, so the view is deleted while the area and the editor it refers
    // to still exist.
    ~Bench() { delete view; }

    /// The text with the caret as "‸" after some commands.
    QString run(qsizetype caret, const QStringList &steps)
    {
        view->setSelectedRange({caret, 0});
        for (const QString &step : steps)
            Commands::send(*CommandTable::named(step), view);
        QCoreApplication::processEvents();
        return QString(view->text()).insert(view->selectedRange().location, u'‸');
    }
    // Null if the block is of another kind. The index isn't checked, and the pointer doesn't keep
    // the block alive.
    template<typename Block> Block *block(qsizetype index) const { return dynamic_cast<Block *>(view->editor().blocks().all()[index].block.get()); }
    qreal top(qsizetype offset) { return editor.flow().caretRect({offset}).top(); }

    // Declared before the editor, which takes the source that counts in here by reference. Members
    // go in reverse order, so the counter outlives that source.
    int asked = 0;
    MarkdownEditor editor{EditorStyle()};
    TextScrollArea area;
    EditorTextView *view = new EditorTextView(editor);
};

} // namespace

class DrawnBlocksTest : public QObject {
    Q_OBJECT

private slots:
    void theCaretStandsBetweenItems()
    {
        Bench bench(u"x\na:b\ny"_s);
        QCOMPARE(bench.run(2, {u"moveRight"_s}), u"x\na‸:b\ny"_s);
        QCOMPARE(bench.run(3, {u"moveRight"_s}), u"x\na:b‸\ny"_s);
        QCOMPARE(bench.run(5, {u"moveLeft"_s, u"moveLeft"_s}), u"x\n‸a:b\ny"_s);
        // Items are 50 wide and 40 high, so x = 60 falls on the second one at half its height, and
        // x = 120 lies behind both.
        const auto hit = bench.editor.blocks().hit(bench.editor.flow(), {60, bench.top(2) + 20});
        QVERIFY(hit && hit->item == 1);
        QCOMPARE(hit->rect.size(), QSizeF(50, 40));
        QVERIFY(!bench.editor.blocks().hit(bench.editor.flow(), {120, bench.top(2) + 20}));
    }

    /// Only for lines that were edited is anybody asked: the answer may come from the disk.
    void editsAskAboutTheirLines()
    {
        Bench bench(u"行\n"_s.repeated(100) + u"a:b\n"_s + u"行\n"_s.repeated(100));
        const DrawnBlock *pair = bench.block<Pair>(0);
        bench.asked = 0;
        bench.view->changeText({20, 0}, u"字"_s);
        QVERIFY2(bench.asked <= 2, qPrintable(QString::number(bench.asked)));
        // A hundred lines of two characters put the pair at 200, and the character added at 20
        // moves it to 201. Its colon is then at 202, and without it the line is no pair.
        QCOMPARE(bench.editor.blocks().all()[0].range, (TextRange{201, 3}));
        QCOMPARE(bench.block<Pair>(0), pair);
        bench.view->changeText({202, 1}, u"-"_s);
        QVERIFY(bench.editor.blocks().all().isEmpty());
        bench.view->undo();
        QCOMPARE(bench.editor.blocks().all().size(), 1);
    }

    void severalLinesAreOne()
    {
        const QString table = u"| a | b |\n|---|---|\n| 1 | 2 |"_s;
        Bench bench(u"x\n"_s + table + u"\ny"_s);
        // The table has 9 + 1 + 9 + 1 + 9 = 29 characters, so end is 31, the line break behind it,
        // and end + 1 is the "y".
        const qsizetype end = 2 + table.size();
        Grid *grid = bench.block<Grid>(0);
        QCOMPARE(bench.editor.flow().frameFor(end - 1), std::nullopt); // its further lines take no room
        QVERIFY(bench.top(end + 1) - bench.top(2) >= 100 && bench.top(end + 1) - bench.top(2) < 130);
        QCOMPARE(bench.top(end), bench.top(2));
        QVERIFY(grid->place_ && grid->place_->height() == 100);
        // Of a thousand rows, it draws those that are asked for.
        bench.view->grab(QRect(0, int(grid->place_->top()) + 30, 100, 20));
        QCOMPARE(grid->painted.height(), 20.0);

        QCOMPARE(bench.run(2, {u"moveRight"_s}), u"x\n‸"_s + table + u"\ny"_s);
        // The exchange empties the field again, so the next check can't pass on an old answer.
        QCOMPARE(std::exchange(grid->enteredFromEnd, {}), std::optional(false));
        bench.run(end, {u"moveLeft"_s});
        QCOMPARE(std::exchange(grid->enteredFromEnd, {}), std::optional(true));

        // Others can't tear it apart; with its own edits and those above it, it stays the same.
        QVERIFY(!bench.view->changeText({4, 1}, u""_s) && !bench.view->changeText({0, 5}, u""_s));
        grid->isWriting = true;
        // Replaces the blank before the "2" with five characters, so the table's end moves from
        // end to end + 4, where the next edit adds a row. The escaped bar doesn't split the cell.
        QVERIFY(bench.view->changeText({end - 4, 1}, u"neu\\|"_s));
        QVERIFY(bench.view->changeText({end + 4, 0}, u"\n| 3 | 4 |"_s));
        const qreal before = grid->place_->top();
        QVERIFY(bench.view->changeText({0, 0}, u"neu\n"_s));
        QCoreApplication::processEvents();
        QCOMPARE(bench.block<Grid>(0), grid);
        QVERIFY(grid->place_->top() > before);

        // Held here, as a card that still plays would be: it is told that it has no place any more.
        const std::shared_ptr<DrawnBlock> held = bench.editor.blocks().all()[0].block;
        QVERIFY(bench.view->changeText(bench.editor.blocks().all()[0].range, u"weg"_s));
        QCoreApplication::processEvents();
        QVERIFY(bench.editor.blocks().all().isEmpty() && !grid->place_);
    }
};

QTEST_MAIN(DrawnBlocksTest)
#include "DrawnBlocksTest.moc"
