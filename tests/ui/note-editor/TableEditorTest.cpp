/*
 * Drives a whole editor with Markdown tables in it and checks how tables are laid out, how a cell
 * is opened, written in and left, and how it keeps its place when the text around it changes. A
 * Note wraps the controller and finds tables, cells and places on screen. What is typed goes into
 * the text surface of the open cell first; the tests then call flushPendingEdits or leave, or
 * click elsewhere, before they look for it in the note's text. Events are processed in between
 * where layout or input focus has to settle. Sizes are mostly compared with each other rather than
 * with fixed numbers.
 */
#include "base/Settings.h"
#include "ui/note-editor/EditorController.h"
#include "ui/writing/FindField.h"
#include "ui/writing/MarkdownSurface.h"
#include "ui/writing/table/FollowedCell.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/writing/table/TableMenu.h"
#include "ui/text/TextScrollArea.h"

#include <QClipboard>
#include <QMenu>
#include <QMimeData>
#include <QScrollBar>
#include <QTest>

using namespace Qt::StringLiterals;
using Cell = MarkdownTable::Cell;

namespace {

/// A note with tables in a window.
struct Note {
    // The callback holds this, so a Note has to stay where it was built.
    explicit Note(const QString &text, QSize size = {760, 600})
        : editor({.text = text,
                  .hasTitleLine = true,
                  .events = {.textChanged = [this] { ++changes; }}})
    {
        editor.editorScrollView()->resize(size);
        editor.editorScrollView()->show();
        editor.focusEditor();
        // Lets the pending resize, show and focus events through before a test measures or types
        // anything.
        QCoreApplication::processEvents();
    }

    // The cast is unchecked: it relies on the controller's surface being a MarkdownSurface.
    MarkdownSurface &view() { return static_cast<MarkdownSurface &>(*editor.textSurface()); }
    // Needs an open cell, as the pointer is dereferenced unseen. Ask cellText() first where none
    // may be open.
    TextSurface &cell() { return *editor.tables().cellText(); }
    const PlacedBlock &placed(qsizetype index) { return view().blocks().all()[index]; }
    // Also an unchecked cast: index counts the drawn blocks from the top, and the one meant has to
    // be a table.
    DrawnTable &table(qsizetype index = 0) { return static_cast<DrawnTable &>(*placed(index).block); }
    // The caret goes to the end of the cell, so what is typed next is appended: x typed into A
    // makes Ax.
    void open(Cell cell, qsizetype index = 0) { editor.tables().open(table(index), cell, TableEditor::Caret::End); }
    // In coordinates of the view, for the first table only. Sideways scrolling is not taken into
    // account; in a scrolled table the caller subtracts scrolled().
    QPoint middleOf(Cell cell)
    {
        return (DrawnBlocks::frame(view().flow(), placed(0))->topLeft() + view().textOrigin() + table().grid().rect(cell).center()).toPoint();
    }
    // The place of the caret before the first occurrence of the text, in coordinates of the view.
    // The text has to occur in the note.
    QPoint placeOf(const QString &text)
    {
        return (view().flow().caretRect({view().text().indexOf(text)}).center() + view().textOrigin()).toPoint();
    }

    // Stands before the editor because members are initialised in this order, and the editor's
    // callback counts here.
    int changes = 0;
    EditorController editor;
};

// Row 0 of a table is its header and the line of dashes isn't counted, so here {1, 0} is A and {2,
// 1} is D.
const QString sample = u"# 題\n\n上の文\n\n| 項目 | 説明 |\n| --- | --- |\n| A | B |\n| C | D |\n\n下の文\n"_s;
// Thirty letters without a space, enough to need a second line in a narrow column.
const QString longText = u"あいうえおかきくけこさしすせそたちつてとなにぬねのはひふへほ"_s;

QStringList titles(const std::unique_ptr<QMenu> &menu)
{
    // Separators are kept as ―, so positions in this list are the same as those in actions().
    QStringList titles;
    for (const QAction *action : menu->actions())
        titles.append(action->isSeparator() ? u"―"_s : action->text());
    return titles;
}

} // namespace

// Qt Test runs the slots one after another. A slot's notes end with it, but Settings::shared() and
// the clipboard outlive it.
class TableEditorTest : public QObject {
    Q_OBJECT
private slots:
    void columnsFitTheirTexts()
    {
        const QString sentence = u"今日は朝から雨が降っていて、窓の外の景色がいつもより静かに見えた。"_s.repeated(2);
        Note note(u"# 題\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n| 項目 | 説明 |\n|---|---|\n| **企画** | "_s + sentence + u" |\n| x | `y` |\n"_s);
        QCOMPARE(note.table(0).grid().size().width(), 360); // two of the narrowest
        const TableGrid &grid = note.table(1).grid();
        // The long sentence has to wrap: the table stays within the text's width and row 1 becomes
        // taller instead, while row 2 keeps the height of a single line.
        QCOMPARE_LE(grid.size().width(), note.view().flow().width());
        QCOMPARE_GT(grid.row(1).height(), grid.row(0).height() + 10);
        QCOMPARE(grid.row(2).height(), grid.row(0).height());
        // Markup has no room.
        const QRectF bold = grid.textRect({1, 0}, {0, 6});
        // The six characters are two asterisks, 企画 and two asterisks; only the two letters in the
        // middle may take up width.
        QCOMPARE_LT(bold.width(), 40);
    }

    /// Only words that don't fit are a reason to scroll.
    void columnsShareTheRoom()
    {
        const QString sentence = u"A sentence that would like to have all of the room, and then some more of it. "_s.repeated(3);
        // Two columns at their narrowest are 360 wide, as the test above shows, so nine would need
        // 1620 in a window of 760. They have to get narrower than that rather than scroll.
        Note note(u"# t\n\n"_s + u"| 1 "_s.repeated(9) + u"|\n"_s + u"|---"_s.repeated(9) + u"|\n\n| Department | b |\n|---|---|\n| c | "_s + sentence + u" |\n"_s);
        for (qsizetype table = 0; table < 2; ++table) {
            const TableGrid &grid = note.table(table).grid();
            // One pixel is left for rounding.
            QCOMPARE_LE(std::abs(grid.size().width() - note.view().flow().width()), 1);
            // Equal header heights mean that Department isn't broken, however much the sentence
            // beside it asks for.
            QCOMPARE(grid.row(0).height(), note.table(0).grid().row(0).height());
        }
    }

    void longWordsStayWholeWhereTheyFit()
    {
        const QString word = u"Schutzbereichserweiterung"_s, sentence = u" | a sentence that has less room then"_s.repeated(2);
        // The two sizes lie on either side of the point where four such words side by side stop
        // being squeezed in and the table scrolls.
        for (const int size : {16, 21}) {
            Settings::shared().set(u"editor.fontSize"_s, size);
            Note note(u"# t\n\n| "_s + word + sentence + u" |\n|---|---|---|\n| b |\n\n"_s + (u"| "_s + word).repeated(4) + u" |\n"_s + u"|---"_s.repeated(4) + u"|\n"_s);
            const TableGrid &roomy = note.table(0).grid(), &tight = note.table(1).grid();
            QCOMPARE_LE(roomy.size().width(), note.view().flow().width());
            // Less than twice the font size is a single line: below 32 at size 16, below 42 at
            // size 21. The columns with sentences give way to the word.
            QCOMPARE_LT(roomy.textRect({0, 0}, {0, word.size()}).height(), 2 * size);
            // Rather than that the table scrolls for a few pixels, words break; but none do where it has to scroll anyway.
            const bool isWhole = tight.textRect({0, 0}, {0, word.size()}).height() < 2 * size;
            QCOMPARE(isWhole, tight.size().width() > note.view().flow().width());
            // At 16 the words break and the table fits; at 21 they stay whole and it scrolls.
            QCOMPARE(isWhole, size == 21);
        }
        // The size belongs to the shared settings and not to the note, so it would carry over into
        // the tests that follow.
        Settings::shared().remove(u"editor.fontSize"_s);
    }

    void manyColumnsScrollSideways()
    {
        Note note(u"# 題\n\n"_s + u"| 列の見出し "_s.repeated(30) + u"|\n"_s + u"|---"_s.repeated(30) + u"|\n"_s);
        // The frame is the part of the table that is seen, as wide as the text; the grid inside it
        // keeps its full width.
        const QRectF frame = *DrawnBlocks::frame(note.view().flow(), note.placed(0));
        QCOMPARE(frame.width(), note.view().flow().width());
        QCOMPARE_GT(note.table().grid().size().width(), 2 * frame.width());
        // The last of the thirty columns. Opening it has to scroll the table until the cell's
        // right edge is within the frame.
        note.open({0, 29});
        QCOMPARE_LE(note.cell().geometry().right(), frame.right() + note.view().textOrigin().x());
        QCOMPARE_GT(note.table().scrolled(), 0);
        // Opening the last column already went as far right as the table goes, so nothing is left
        // to scroll.
        QCOMPARE(note.table().scrollTo(1'000'000), false);
    }

    void aSearchEndsWhereSomebodyWrote()
    {
        Note note(sample);
        // Begins in the cell B with the caret in front of the letter, types into the find field
        // and closes it again. Events are processed before the field is hidden, so the search can
        // act on its text.
        const auto search = [&note](const QString &text) {
            note.open({1, 1});
            note.cell().setSelectedRange({0, 0});
            note.editor.find(FindAction::Show);
            note.editor.editorScrollView()->findChild<FindField *>()->setText(text);
            QCoreApplication::processEvents();
            note.editor.find(FindAction::Hide);
        };
        // Occurs nowhere in the sample, so the cell, its caret and the input are as they were.
        search(u"ない"_s);
        QCOMPARE(note.editor.tables().cell(), (Cell{1, 1}));
        QCOMPARE(note.cell().selectedRange(), (TextRange{0, 0}));
        QVERIFY(note.cell().hasInput());
        // Found below the table: the cell is closed and the note has the input. Focusing the
        // editor afterwards must not bring the cell back.
        search(u"下の文"_s);
        QVERIFY(!note.editor.tables().cell() && note.view().hasInput());
        note.editor.focusEditor();
        QVERIFY(!note.editor.tables().cell());
    }

    /// Whatever would become of the table if code above it lost a fence.
    void whatComesLateLeavesTheOpenCell()
    {
        const QString text = u"ab\n```\nls\n```\n\n| a |\n| --- |\n| c |\n"_s;
        // The opening fence is at 3 to 5, the closing one at 10 to 12, and the header row ends at
        // 20. {2, 5} covers the first fence with both its line breaks, {8, 5} reaches from the s
        // of ls to the end of the second, and the empty ranges lie right beside fences or at the
        // table.
        for (const TextRange place : {TextRange{2, 5}, {3, 0}, {3, 3}, {6, 0}, {8, 2}, {8, 5}, {10, 0}, {13, 0}, {14, 0}, {20, 0}}) {
            Note note(text);
            note.open({1, 0});
            note.cell().insertText(u"x"_s);
            // The lines are built for the range handed to the callback, which needn't be the one
            // asked for.
            note.view().putInLate(place, [&note](TextRange at) { return note.view().linesAt(at, u"p\nq"_s); });
            QVERIFY2(note.editor.tables().cell() && note.cell().hasInput(), qPrintable(note.view().text()));
            // Typed after the late text has come in, this must still land behind the x, which
            // makes cxy.
            note.cell().insertText(u"y"_s);
            note.editor.flushPendingEdits();
            QVERIFY2(note.view().text().contains(u"| cxy |"_s) && note.view().text().contains(u"p\nq"_s), qPrintable(note.view().text()));
            // Both fences have to survive, even for {3, 3}, which is the opening fence itself.
            QCOMPARE(note.view().text().count(u"```"_s), 2);
        }
    }

    void footnotesGoAlongFromCellToCell()
    {
        // Both notes have a footnote 1 with a text of its own, so the number can't simply be taken
        // over.
        Note one(u"# a\n\n| b[^1] |\n|---|\n\n[^1]: one\n"_s), other(u"# c\n\nd[^1]\n\n| e |\n| --- |\n\n[^1]: other\n"_s);
        one.open({0, 0});
        one.cell().selectAll();
        const auto data = one.cell().writeSelection();
        other.open({0, 0});
        QVERIFY(other.cell().readSelection(*data));
        // The pasted footnote becomes number 2, since 1 is taken here. Its text is looked for at
        // the end of the note once the cell has been left.
        QCOMPARE(other.cell().text(), u"eb[^2]"_s);
        other.editor.tables().leave(true);
        QVERIFY2(other.view().text().endsWith(u"\n\n[^1]: other\n[^2]: one\n"_s), qPrintable(other.view().text()));
        QVERIFY(other.view().text().contains(u"| eb[^2] |"_s));
    }

    /// What a mail says reads the same in a cell; there are no marks in it.
    void signsOfAPageStayLetters()
    {
        // With a page on offer, signs that would become markup get a backslash: 2*3*4 needs one
        // before its first asterisk, a_b none. Line breaks turn into spaces and addresses stay
        // whole. Plain text alone keeps its marks, and inside code nothing is escaped.
        const struct {
            QString cell, text, expected;
            bool isPage = true;
        } rows[] = {
            {u"x "_s, u"2*3*4 a_b _c_ d|e"_s, u"x 2\\*3*4 a_b \\_c_ d|e"_s},
            {u"x "_s, u"*一\n\n二* https://a.b/_c_/d"_s, u"x \\*一  二* https://a.b/_c_/d"_s},
            {u"x "_s, u"**太字**と*斜体*"_s, u"x **太字**と*斜体*"_s},
            {u"x "_s, u"*斜体*"_s, u"x *斜体*"_s, false},
            {u"`x`"_s, u"*.txt*"_s, u"`x*.txt*`"_s},
        };
        for (const auto &row : rows) {
            Note note(u"# 題\n\n| a |\n| --- |\n| b |\n"_s);
            note.open({1, 0});
            // Selects the b, so that the row's own text replaces it.
            note.cell().setSelectedRange({0, 1});
            note.cell().insertText(row.cell);
            // Puts the caret in front of the closing backtick, at 2 in a text of three characters,
            // so the paste lands inside the code.
            if (row.cell.endsWith(u'`'))
                note.cell().setSelectedRange({row.cell.size() - 1, 0});
            QMimeData data;
            data.setText(row.text);
            if (row.isPage)
                data.setHtml(u"<p>"_s + row.text.toHtmlEscaped() + u"</p>"_s);
            note.cell().readSelection(data);
            QCOMPARE(note.cell().text(), row.expected);
        }

        // Some programs offer a page only.
        Note note(u"# 題\n\n| a |\n| --- |\n| b |\n"_s);
        note.open({1, 0});
        auto page = std::make_unique<QMimeData>();
        page->setHtml(u"<p>2*3 <b>と</b> _c_</p>"_s);
        // The clipboard takes ownership of the data, hence release().
        QApplication::clipboard()->setMimeData(page.release());
        note.cell().paste();
        // The bold と arrives without marks, the single asterisk needs no backslash, and _c_ gets
        // one at its opening sign.
        QVERIFY2(note.cell().text().endsWith(u"2*3 と \\_c_"_s), qPrintable(note.cell().text()));
    }

    void whileSomebodyWritesOnlyTheRowGrows()
    {
        Note note(u"# 題\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n下"_s);
        note.open({1, 0});
        // The grid is held by reference and read again after each change; the three numbers below
        // are copies from before the typing.
        const TableGrid &grid = note.table().grid();
        const qreal width = grid.column(0).width(), height = grid.row(1).height(), below = note.view().flow().caretRect({note.view().text().size()}).top();
        QTest::keyClicks(&note.cell(), u"abc"_s);
        // Three letters fit on the line there is, so the text below the table hasn't moved.
        QCOMPARE(note.view().flow().caretRect({note.view().text().size()}).top(), below);
        note.cell().type(longText);
        // The column keeps its width while the cell is open and the thirty letters wrap, so only
        // the row gets taller.
        QCOMPARE(grid.column(0).width(), width);
        QCOMPARE_GT(grid.row(1).height(), height + 10);
        QCOMPARE(note.cell().height(), qRound(grid.row(1).height()));
        // Three keys and one longer insertion, each reported at least once.
        QCOMPARE_GE(note.changes, 4);
        note.editor.tables().leave(true);
        QCoreApplication::processEvents();
        // Columns are fitted to their texts again only after the cell is left.
        QCOMPARE_GT(grid.column(0).width(), width);
    }

    /// The letters stay on their pixels when a cell opens, whatever their size and side.
    void openingMovesNothing()
    {
        for (const int size : {12, 16, 21, 32}) {
            Settings::shared().set(u"editor.fontSize"_s, size);
            Note note(u"# 題\n\n| あい | うえ | おか |\n| --- | :-: | --: |\n| きく | けこさ | しす |\n"_s, {763, 600});
            for (const Cell cell : {Cell{0, 1}, Cell{1, 0}, Cell{1, 1}, Cell{1, 2}}) {
                // Three pixels less on each side than the cell, which keeps its edges out of the
                // picture.
                QRect text({}, note.table().grid().rect(cell).size().toSize() - QSize(6, 6));
                text.moveCenter(note.middleOf(cell));
                // Grabbing a widget draws its children too, so an open cell is in the picture just
                // as the drawn table is.
                const auto letters = [&] { return note.view().grab(text).toImage(); };
                const QImage before = letters();
                note.open(cell);
                note.cell().setSelectedRange({0, 0});
                // Without the input there is no caret in the cell that could differ from the
                // picture taken before.
                note.cell().dropInput();
                // Goes to the same cell by its place in the note's text. The cells' texts are all
                // different, so the first occurrence is the right one.
                note.editor.tables().select({note.view().text().indexOf(note.table().table().rows[cell.row][cell.column]), 0});
                QCOMPARE(note.editor.tables().cell(), cell);
                QCOMPARE(letters(), before);
                note.view().takeInput();
                QCoreApplication::processEvents();
            }
        }
        Settings::shared().remove(u"editor.fontSize"_s);
    }

    void theOpenCellLooksLikeTheOthers()
    {
        Note note(sample);
        note.open({1, 0});
        const auto left = [&] { return note.cell().caretRect().left(); };
        const qreal before = left(), height = note.cell().caretRect().height();
        // The setting changes while the cell is open, so both the cell's own text and the row it
        // lies on have to follow.
        Settings::shared().set(u"editor.fontSize"_s, 28);
        QCoreApplication::processEvents();
        QCOMPARE_GT(note.cell().caretRect().height(), height + 10);
        QCOMPARE(note.cell().height(), qRound(note.table().grid().row(1).height()));
        Settings::shared().remove(u"editor.fontSize"_s);
        QCoreApplication::processEvents();
        QCOMPARE(left(), before);
        note.editor.tables().perform(TableOperation::AlignRight);
        // The caret stands at the end of a single letter, so it moves far to the right with the
        // alignment, and back with the undo.
        QCOMPARE_GT(left(), before + 50);
        note.editor.tables().undo(false);
        QCoreApplication::processEvents();
        QCOMPARE(left(), before);
    }

    /// The input stays where it is, however large the table.
    void whatIsUndoneInOtherCellsIsSeen()
    {
        // In the order they are written in. The cells lie far apart in both directions, so most
        // steps have to scroll to show the next one.
        const QList<Cell> written{{5, 0}, {5, 29}, {95, 3}, {50, 20}};
        Note note(u"# 題\n\n"_s + u"| 列の見出し "_s.repeated(30) + u"|\n"_s + u"|---"_s.repeated(30) + u"|\n"_s + (u"| x "_s.repeated(30) + u"|\n"_s).repeated(100));
        for (const Cell cell : written) {
            note.open(cell);
            note.cell().insertText(u"新"_s);
        }
        note.editor.tables().perform(TableOperation::AlignRight);
        note.editor.tables().undo(false); // no cell says anything else then
        // The last cell written is the open one and stays in view, as undoing the alignment
        // changes no cell's text.
        QVERIFY(note.view().visiblePart().contains(note.middleOf(written.last()) - QPoint(int(note.table().scrolled()), 0)));
        // First with the last cell still open, then with the input in the note. The same steps
        // have to be undone and redone either way.
        for (const bool isInCell : {true, false}) {
            isInCell ? void() : note.editor.tables().leave(true);
            for (const Command command : {Command::undo, Command::redo}) {
                for (qsizetype i = 0; i < written.size(); ++i) {
                    // Undo goes backwards, from {50, 20} to {5, 0}, and redo forwards again.
                    const Cell cell = written[command == Command::redo ? i : written.size() - 1 - i];
                    QVERIFY(Commands::send(command, isInCell ? &note.cell() : &note.view()));
                    QCOMPARE(note.table().table().rows[cell.row][cell.column], command == Command::redo ? u"x新"_s : u"x"_s);
                    QVERIFY(note.view().visiblePart().contains(note.middleOf(cell) - QPoint(int(note.table().scrolled()), 0)));
                    // The cell that was open stays open although the change was in another one;
                    // after leaving, no cell opens.
                    QCOMPARE(note.editor.tables().cell(), isInCell ? std::optional(written.last()) : std::nullopt);
                }
            }
        }
    }

    /// One place has the input, and with it the caret.
    void thereIsOneCaret()
    {
        Note note(sample);
        // Adds up two truth values, so 1 means exactly one of them has the input. cellText() is
        // asked first because cell() needs an open cell.
        const auto both = [&] { return note.view().hasInput() + (note.editor.tables().cellText() && note.cell().hasInput()); };
        for (const Command command : {Command::mdInsertTable, Command::insertNewline, Command::insertTab, Command::cancelOperation, Command::moveLeft}) {
            // Each command goes to whichever surface the one before it left in charge.
            TextSurface *input = note.editor.tables().cellText() ? &note.cell() : &note.view();
            // The caret is put at the end of the note, away from any table, before a command is
            // sent to the note itself.
            input == &note.view() ? note.view().setSelectedRange({note.view().text().size(), 0}) : void();
            QVERIFY(Commands::send(command, input));
            QCoreApplication::processEvents();
            QCOMPARE(both(), 1);
            QCOMPARE(note.view().hasInput(), !note.editor.tables().cell());
        }
    }

    void theTextAroundChanges()
    {
        const QString second = u"\n| 二 |\n| --- |\n| E |\n"_s;
        Note note(sample + second);
        const auto at = [&](const QString &text) { return note.view().text().indexOf(text); };
        // Words can be put into cells from outside, borders can't go.
        QVERIFY(note.view().changeText({at(u"A |"_s), 1}, u"新"_s));
        QCOMPARE(note.table().table().rows[1][0], u"新"_s);
        // The three characters are a space, the border and a space. Without them two cells would
        // become one, so the change is refused.
        QVERIFY(!note.view().changeText({at(u" | B"_s), 3}, {}));
        // The whole line of dashes, 13 characters and its line break.
        QVERIFY(!note.view().changeText({at(u"| --- |"_s), 14}, {}));
        // A line break would cut the row in two.
        QVERIFY(!note.view().changeText({at(u"B |"_s), 1}, u"x\ny"_s));

        note.view().selectAll();
        QCOMPARE(note.view().writeSelection()->text(), note.view().text());

        note.open({1, 0}, 1);
        QTest::keyClicks(&note.cell(), u"x"_s);
        const DrawnTable *table = &note.table(1);
        const TextRange first = note.placed(0).range;
        // Takes the first table away together with the line break behind it, while a cell of the
        // second is open.
        note.view().changeText({first.location, first.length + 1}, {});
        QCoreApplication::processEvents();
        // The second table has moved up to index 0 but is still the same object, and its open cell
        // keeps the text and the input.
        QCOMPARE(&note.table(0), table);
        QCOMPARE(note.cell().text(), u"Ex"_s);
        QVERIFY(note.cell().hasInput());
        note.editor.flushPendingEdits();
        // The cell is filled up to the three dashes of its column, hence two spaces behind Ex.
        QVERIFY(note.editor.displayedText().endsWith(u"| Ex  |\n"_s));
    }

    /// What is put into the note costs no more in a long one.
    void leavingACellLaysOutTheTableOnly()
    {
        Note note(sample + u"文\n"_s.repeated(50'000));
        note.open({1, 0});
        QTest::keyClicks(&note.cell(), u"x"_s);
        note.editor.flushPendingEdits();
        QVERIFY(note.editor.displayedText().contains(u"| Ax "_s));
        QVERIFY(note.view().flow().ensureSome(0));
    }

    void theCellStaysInItsRow()
    {
        Note note(sample);
        note.open({1, 0});
        QTest::keyClicks(&note.cell(), u"x"_s);
        note.editor.flushPendingEdits();
        // The x was flushed above, so the line can be found by | Ax. The new row goes in front of
        // it and moves the open cell from row 1 to row 2.
        note.editor.replaceWholeText(note.editor.displayedText().replace(u"| Ax "_s, u"| 新 | 行 |\n| Ax "_s));
        QCoreApplication::processEvents();
        QTest::keyClicks(&note.cell(), u"y"_s);
        QVERIFY(note.cell().geometry().contains(note.middleOf({2, 0})));
        note.editor.flushPendingEdits();
        // Without the header. The y typed afterwards has gone to the row that moved and not to the
        // one now in its old place.
        QCOMPARE(note.table().table().rows.sliced(1), (QList<QStringList>{{u"新"_s, u"行"_s}, {u"Axy"_s, u"B"_s}, {u"C"_s, u"D"_s}}));
    }

    void theCellFollowsItsRowAndColumn()
    {
        const QList<QStringList> rows{{u"h"_s, u"i"_s}, {u"a"_s, u"b"_s}, {u"c"_s, u"d"_s}};
        // The a at {1, 0} has its columns swapped and its row moved last, so it is found at {2,
        // 1}.
        QCOMPARE(followedCell({1, 0}, rows, {{u"i"_s, u"h"_s}, {u"d"_s, u"c"_s}, {u"b"_s, u"a"_s}}), (Cell{2, 1}));
        // A column is put in between, which moves the d from {2, 1} to {2, 2}.
        QCOMPARE(followedCell({2, 1}, rows, {{u"h"_s, u"new"_s, u"i"_s}, {u"a"_s, QString(), u"b"_s}, {u"c"_s, QString(), u"d"_s}}), (Cell{2, 2}));
        // The a itself was overwritten with c. Its row still has the b, so the cell stays,
        // although the row below begins with c too.
        QCOMPARE(followedCell({1, 0}, rows, {{u"h"_s, u"i"_s}, {u"c"_s, u"b"_s}, {u"c"_s, u"d"_s}}), (Cell{1, 0})); // written in
    }

    void anotherProgramTakesTheTableAway()
    {
        Note note(sample);
        note.open({1, 0});
        QTest::keyClicks(&note.cell(), u"x"_s);
        note.editor.flushPendingEdits();
        QVERIFY(note.editor.committedMarkdownText().contains(u"| Ax "_s));
        note.editor.replaceWholeText(u"# 題\n\n別の文\n"_s);
        QCoreApplication::processEvents();
        QVERIFY(!note.editor.tables().cell());
        QVERIFY(note.view().hasInput());
        // Closing the cell must not write its text back into a note that no longer has the table.
        QCOMPARE(note.editor.displayedText(), u"# 題\n\n別の文\n"_s);
    }

    void aClickIntoATallCellMovesNothing()
    {
        // Nine hundred letters, so that the row is much taller than a single line.
        const QString tall = longText.repeated(30);
        Note note(u"# 題\n\n上\n\n| あ | い |\n|---|---|\n| う | "_s + tall + u" |\n\n下\n"_s);
        QScrollBar *bar = note.editor.editorScrollView()->verticalScrollBar();
        bar->setValue(300);
        const TableGrid &grid = note.table().grid();
        const qreal height = grid.row(1).height();
        const QPoint place = note.middleOf({1, 1});
        QTest::mouseClick(&note.view(), Qt::LeftButton, {}, place);
        QCoreApplication::processEvents();
        QCOMPARE(bar->value(), 300);
        QCOMPARE(grid.row(1).height(), height);
        // The place is converted into the cell's coordinates. The caret has to be on the line that
        // was clicked, at most 16 pixels to either side.
        QVERIFY(note.cell().caretRect().adjusted(-16, 0, 16, 0).contains(note.cell().mapFrom(&note.view(), place)));
    }

    void theMouseGoesFromCellToCell()
    {
        Note note(sample);
        QTest::mouseClick(&note.view(), Qt::LeftButton, {}, note.middleOf({2, 1}));
        QCOMPARE(note.editor.tables().cell(), (Cell{2, 1}));
        QTest::keyClicks(&note.cell(), u"x"_s);
        // The right button opens a cell as well. Going to another cell puts the x into the note
        // without a flush.
        QTest::mouseClick(&note.view(), Qt::RightButton, {}, note.middleOf({1, 0}));
        QCOMPARE(note.editor.tables().cell(), (Cell{1, 0}));
        QVERIFY(note.editor.displayedText().contains(u"| Dx "_s));
        // The row is lower when its markup is out of sight again: the click still goes where it was aimed at.
        note.cell().type(u"[字](https://example.com/"_s + longText + longText + u")"_s);
        QTest::mouseClick(&note.view(), Qt::LeftButton, {}, note.placeOf(u"下の文"_s));
        QVERIFY(!note.editor.tables().cell() && note.view().hasInput());
        QCOMPARE(note.view().selectedRange().location, note.view().text().indexOf(u"下の文"_s));
        // What was selected is selected no longer.
        note.view().setSelectedRange(note.view().blocks().all().first().range);
        // The selection in the note has to go when a cell takes over, or two places would look
        // chosen.
        QTest::mouseClick(&note.view(), Qt::LeftButton, {}, note.middleOf({1, 0}));
        QVERIFY(note.editor.tables().cell() && note.view().selectedRange().isEmpty());
    }

    void arrowsGoThroughHebrewCellsAsTheyAreSeen()
    {
        Note note(u"# 題\n\n| שלום | עולם |\n|---|---|\n"_s);
        note.open({0, 1}); // at its left edge
        // A Hebrew text begins at its right edge. Going left from the second column therefore
        // enters the first at 0, and going back right enters the second at its left edge, at 4
        // behind its four letters.
        for (const auto &[command, cell, caret] : {std::tuple(Command::moveLeft, Cell{0, 0}, 0), {Command::moveLeft, Cell{0, 0}, 1},
                                                   {Command::moveRight, Cell{0, 0}, 0}, {Command::moveRight, Cell{0, 1}, 4}}) {
            QVERIFY(Commands::send(command, &note.cell()));
            QCOMPARE(note.editor.tables().cell(), cell);
            QCOMPARE(note.cell().selectedRange(), (TextRange{caret, 0}));
        }
    }

    void emptyCellsBeginWhereTheirHeaderDoes()
    {
        Note note(u"# 題\n\n| a | עולם |\n|---|---|\n|  |  |\n"_s);
        note.open({1, 0});
        const qreal left = note.cell().caretRect().left();
        note.open({1, 1});
        // The carets are measured within their own cells: under a it is at the left, under the
        // Hebrew header at the right, though both cells are empty.
        QCOMPARE_GT(note.cell().caretRect().left(), left + 50);
    }

    void menusSayWhatCanBeDone()
    {
        Note note(sample);
        // With no cell open there is no row to add below.
        QVERIFY(!Commands::state(Command::mdTableAddRowBelow, &note.view()).enabled);
        note.open({0, 1});
        TableEditor &tables = note.editor.tables();
        QVERIFY(Commands::state(Command::mdTableAddRowBelow, &note.cell()).enabled);
        const auto row = TableMenu::forRow(tables), column = TableMenu::forColumn(tables), cell = TableMenu::forCell(tables, &note.cell());
        QCOMPARE(titles(row), (QStringList{u"行を上に追加"_s, u"行を下に追加"_s, u"行を削除"_s}));
        // The open cell is in the header row, which can't be deleted and has nothing above it; a
        // row below is possible.
        QVERIFY(!row->actions()[0]->isEnabled() && row->actions()[1]->isEnabled() && !row->actions()[2]->isEnabled());
        QCOMPARE(titles(column).join(u' '), u"列を左に追加 列を右に追加 列を削除 ― 左揃え 中央揃え 右揃え"_s);
        QCOMPARE(titles(cell).sliced(10).join(u' '), u"― カット コピー ペースト"_s);
        QCOMPARE(titles(TableMenu::forTable(tables)).sliced(3).join(u' '), u"― 列を左に追加 列を右に追加 列を削除 列揃え"_s);
        // What would go is shown.
        column->actions()[2]->hover();
        // Hovering over the third entry marks the open cell's column, and hovering over another
        // entry takes the mark away again.
        QCOMPARE(note.table().marks().deleted, note.table().grid().column(1));
        column->actions()[0]->hover();
        QVERIFY(note.table().marks().deleted.isNull());
        // Position 5 is 中央揃え, as the separator at 3 counts as well. Colons on both sides of the
        // dashes centre a column.
        column->actions()[5]->trigger();
        QVERIFY(note.editor.displayedText().contains(u":--:"_s));
    }
};

QTEST_MAIN(TableEditorTest)
#include "TableEditorTest.moc"
