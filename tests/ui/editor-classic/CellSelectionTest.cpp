/*
 * Selects across table cells in a whole editor, by mouse and by keys, and checks what copying,
 * pasting, composing, clicking and typing do to the note. Note sets up the editor and turns a
 * piece of a cell's text into a point in the view. An open cell has a text surface of its own;
 * once a selection leaves the cell, it belongs to the view. Edits are flushed before a test reads
 * the table or the text.
 */
#include "ui/editor-classic/ClassicManner.h"
#include "ui/note-editor/EditorController.h"
#include "ui/writing/MarkdownSurface.h"
#include "ui/writing/table/TableEditor.h"
#include "ui/writing/table/TableText.h"

#include <QAbstractScrollArea>
#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>
#include <QRandomGenerator>
#include <QTest>

using namespace Qt::StringLiterals;
using Cell = MarkdownTable::Cell;

namespace {

struct Note {
    // The editor gets the address of requests, so openAddress can be filled in after it is built.
    // The lambda holds this, so a Note must stay where it was made.
    explicit Note(const QString &text)
        : editor({.text = text, .requests = &requests}, classicManner)
    {
        requests.openAddress = [this](const QUrl &url) { opened = url; };
        editor.editorScrollView()->resize(700, 500);
        editor.editorScrollView()->show();
        editor.focusEditor();
        QCoreApplication::processEvents();
    }

    MarkdownSurface &view() { return static_cast<MarkdownSurface &>(*editor.textSurface()); }
    QString text() const { return editor.displayedText(); }
    // The cast is unchecked: the first drawn block must be a table, as it is in sample.
    const MarkdownTable &table() { return static_cast<DrawnTable &>(*view().blocks().all().first().block).table(); }
    /// The middle of a part of a cell's text, in the first table.
    QPoint placeOf(Cell cell, TextRange part)
    {
        const PlacedBlock &placed = view().blocks().all().first();
        const QRectF rect = static_cast<DrawnTable &>(*placed.block).grid().textRect(cell, part);
        // The rectangle is relative to the table, so the table's place in the text and the text's
        // place in the view are added.
        return (DrawnBlocks::frame(view().flow(), placed)->topLeft() + view().textOrigin() + rect.center()).toPoint();
    }
    void drag(QPoint from, QPoint to)
    {
        QWidget *pressed = view().childAt(from) ? view().childAt(from) : &view(); // the open cell gets its clicks itself
        QTest::mousePress(pressed, Qt::LeftButton, {}, pressed->mapFrom(&view(), from));
        // The moves go to the widget that was pressed, even above other cells, as Qt delivers them
        // while a button is held.
        for (const QPoint point : {from + QPoint(1, 0), (from + to) / 2, to}) {
            QMouseEvent move(QEvent::MouseMove, pressed->mapFrom(&view(), QPointF(point)), view().mapToGlobal(QPointF(point)), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(pressed, &move);
        }
        QTest::mouseRelease(pressed, Qt::LeftButton, {}, pressed->mapFrom(&view(), to));
        QCoreApplication::processEvents();
    }
    QString copied() { return view().writeSelection()->text(); }

    QUrl opened;
    // Declared before the editor, which is given its address, so that it is built earlier and
    // destroyed later.
    EditorRequests requests;
    EditorController editor;
};

/// The rows and columns of each table.
QStringList shapes(Note &note)
{
    // For sample this gives one entry, 3 x 2, as the delimiter line is not a row. Blocks that are
    // not tables are left out.
    QStringList shapes;
    for (const PlacedBlock &placed : note.view().blocks().all()) {
        if (const auto *table = dynamic_cast<DrawnTable *>(placed.block.get()))
            shapes.append(u"%1 x %2"_s.arg(table->table().rows.size()).arg(table->table().aligns.size()));
    }
    return shapes;
}

const QString sample = u"上の文\n\n|ab|cd|\n|-|-|\n|ef|**ghi**|\n|[jk](https://example.com)|lm|\n\n下の文"_s;

} // namespace

class CellSelectionTest : public QObject {
    Q_OBJECT
private slots:
    void theMouseLeadsFromCellToCell()
    {
        Note note(sample);
        note.drag(note.placeOf({0, 1}, {0, 2}), note.placeOf({1, 1}, {2, 2})); // from behind "c" to behind "g"
        QCOMPARE(note.copied(), u"d\nef\n**g**"_s);
        QGuiApplication::clipboard()->setText(u"x\ny"_s);
        QVERIFY(Commands::send(Command::paste, &note.view()));
        QVERIFY(note.view().selectedRange().isEmpty());
        note.editor.flushPendingEdits();
        // The first cell gets the pasted text, with a space for the line break. The others only
        // lose what was selected: ef becomes empty, and **ghi** keeps its marks as **hi**.
        QCOMPARE(note.table().rows, (QList<QStringList>{{u"ab"_s, u"cx y"_s}, {u""_s, u"**hi**"_s}, {u"[jk](https://example.com)"_s, u"lm"_s}}));

        // This drag ends above the table, behind the first letter of the note. The copy is then
        // Markdown, and the partly selected head row gets its bars and a delimiter line, so it is
        // a table by itself.
        note.drag(note.placeOf({0, 1}, {0, 2}), (note.view().flow().caretRect({1}).center() + note.view().textOrigin()).toPoint());
        QCOMPARE(note.copied(), u"の文\n\n| ab  | c   |\n| --- | --- |"_s);
    }

    void whatIsComposedShowsInTheFirstCell()
    {
        Note note(sample);
        note.drag(note.placeOf({0, 1}, {0, 2}), note.placeOf({1, 1}, {2, 2}));
        const auto compose = [&note](const QString &composed, const QString &committed) {
            QInputMethodEvent event(composed, {});
            event.setCommitString(committed);
            QCoreApplication::sendEvent(&note.view(), &event);
            return note.editor.tables().cellText()->text();
        };
        // The selected d goes and the composed text follows the c. Each event replaces the
        // composition before it, and after 仮名 is committed the cell has the input itself.
        QCOMPARE(compose(u"か"_s, {}), u"cか"_s);
        QVERIFY(note.view().hasInput()); // the input method goes on talking to it
        QCOMPARE(compose(u"かな"_s, {}), u"cかな"_s);
        QCOMPARE(compose({}, u"仮名"_s), u"c仮名"_s);
        QVERIFY(note.editor.tables().cellText()->hasInput());
        note.editor.flushPendingEdits();
        QCOMPARE(note.table().rows.first(), (QStringList{u"ab"_s, u"c仮名"_s}));
    }

    void aClickOnALinkOpensIt()
    {
        Note note(sample);
        QTest::mouseClick(&note.view(), Qt::LeftButton, {}, note.placeOf({2, 0}, {1, 1}));
        QCOMPARE(note.opened, QUrl(u"https://example.com"_s));
        QVERIFY(!note.editor.tables().cell());
    }

    /// Whatever is selected from a cell on and typed, tables keep their rows and columns, or go as a whole, and undo brings all back.
    void nothingTearsATable()
    {
        const QString text = sample + u"\n\n| a | b |\n| - | - |\n| 1 | |\n| | \\|~~2 *3*~~ |\n終わり"_s;
        constexpr Command growing[] = {Command::moveLeftAndModifySelection, Command::moveRightAndModifySelection, Command::moveUpAndModifySelection,
                                       Command::moveDownAndModifySelection};
        // The fixed seed gives the same rounds in every run.
        QRandomGenerator random(7);
        int reached = 0;
        for (int times = 0; times < 200; ++times) {
            Note note(text);
            const QList<PlacedBlock> tables = note.view().blocks().all();
            auto &table = static_cast<DrawnTable &>(*tables[random.bounded(int(tables.size()))].block);
            // Both tables have three rows and two columns, so the random cell exists in either.
            QVERIFY(note.editor.tables().open(table, {random.bounded(3), random.bounded(2)}, TableEditor::Caret::Start));
            const Command way = growing[random.bounded(4)];
            // Sends 1 to 30 steps, about three of four in the chosen direction. When the selection
            // has left the cell there is no cell text, and the view gets the commands.
            for (int steps = random.bounded(30); steps >= 0; --steps)
                Commands::send(random.bounded(4) ? way : growing[random.bounded(4)], note.editor.tables().cellText() ? note.editor.tables().cellText() : &note.view());
            const TextRange selection = note.view().selectedRange();
            QStringList expected = shapes(note);
            // Only a table selected from its first cell to its last may go. Counting down keeps
            // the indexes of expected in step with those of tables.
            for (qsizetype i = tables.size() - 1; i >= 0; --i) {
                const QList<TableText::Part> cells = TableText::parts(note.view(), tables[i].range, tables[i].range);
                if (selection.contains(cells.first().source.united(cells.last().source)))
                    expected.removeAt(i);
            }
            // Counts the rounds in which the selection has left the cell. The check at the end
            // needs more than 50, or the test would prove little about tables.
            reached += !note.editor.tables().cell() && !selection.isEmpty();
            TextSurface &input = note.editor.tables().cellText() ? *note.editor.tables().cellText() : note.view();
            // 0 deletes, 1 types x and 2 types y|z, whose bar would start another cell if it were
            // written bare.
            const int typed = random.bounded(3);
            if (typed == 0)
                Commands::send(Command::deleteBackward, &input);
            else
                input.type(typed == 1 ? u"x"_s : u"y|z"_s);
            note.editor.flushPendingEdits();
            const QByteArray told = u"%1+%2 %3\n"_s.arg(selection.location).arg(selection.length).arg(typed).toUtf8() + note.text().toUtf8();
            QVERIFY2(shapes(note) == expected, told);
            while (note.view().store().canUndo())
                note.view().undo();
            QVERIFY2(note.text() == text, told);
        }
        QVERIFY(reached > 50);
    }
};

QTEST_MAIN(CellSelectionTest)
#include "CellSelectionTest.moc"
