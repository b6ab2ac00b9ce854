/*
 * Checks text that is laid out in cells standing side by side. GridClient tells the flow which
 * lines form a row and where the cells of a row stand; Grid holds the client with its flow and
 * translates between letters, offsets and places. The tests compare places, caret moves,
 * selections, repainting and painted pixels with numbers that follow from the grid's measures. The
 * last one goes through a TextSurface, as keys, input methods and screen readers do.
 */
#include "base/Lines.h"
#include "ui/text/TextScrollArea.h"
#include "ui/text/TextSurface.h"

#include <QAccessible>
#include <QImage>
#include <QInputMethodEvent>
#include <QPainter>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// The measures behind the expected numbers: with 10 inside each edge, the columns' text begins at
// 10 and 110, and that of the last ends at 290.
constexpr int columns = 3;
constexpr qreal columnWidth = 100;

/// Each "|" begins a cell and is hidden. Three cells make a row, be they lines of their own or parts of one line. Five
/// full-width letters fill a line in a cell; lines are 20 high, with 5 above and below. The last column stands on the right.
class GridClient : public FlowClient {
public:
    TextStore store;
    // Counts the paragraphs that were styled, which is how a test sees what an edit costs.
    int asked = 0;

    // Goes back to the first cell of the block, since rows are counted from there. Asked for the
    // fourth of six cells, it collects four, finds (4 - 1) / 3 * 3 = 3 as the row's first index,
    // adds the fifth and sixth and returns the range of these three. A last row may stay shorter.
    // A line with several bars is a row by itself and comes back as it is.
    TextRange row(TextRange line) override
    {
        if (!isCell(line))
            return line;
        QList<TextRange> cells{line};
        while (cells.first().location > 0 && isCell(lineAt(cells.first().location - 1)))
            cells.prepend(lineAt(cells.first().location - 1));
        const qsizetype first = (cells.size() - 1) / columns * columns;
        while (cells.size() < first + columns && cells.last().end() < store.length() && isCell(lineAt(cells.last().end())))
            cells.append(lineAt(cells.last().end()));
        return cells[first].united(cells.last());
    }
    StyledParagraph paragraph(TextRange line) override
    {
        ++asked;
        QFont font(u"Noto Sans CJK JP"_s);
        font.setPixelSize(16);
        const QString text = store.view(line).toString();
        StyledParagraph paragraph(text, {font, Qt::black});
        paragraph.style.lineHeight = 20;
        paragraph.style.spaceBefore = paragraph.style.spaceAfter = 5;
        // The text is that of a whole row, so the bars number the columns also where the cells are
        // separate lines. A single letter in the third cell stands at 300 - 10 - 16 = 274.
        for (qsizetype i = text.indexOf(u'|'); i >= 0; i = text.indexOf(u'|', i + 1)) {
            const qsizetype column = paragraph.cells.size();
            paragraph.cells.append({i, column * columnWidth, columnWidth, 10, column + 1 == columns ? 1.0 : 0.0});
            paragraph.hide({i, 1});
        }
        return paragraph;
    }

private:
    TextRange lineAt(qsizetype offset) const { return Lines::paragraphRange(store.text(), {offset, 0}); }
    bool isCell(TextRange line) const { return store.view(line).count(u'|') == 1; }
};

struct Grid {
    GridClient client;
    // Declared behind the client, whose store must exist before the flow is made from it.
    TextFlow flow{client.store, client};

    explicit Grid(const QString &text)
    {
        flow.setWidth(400);
        client.store.setText(text);
        flow.ensureAll();
    }
    // Finds the first occurrence, so the letters asked for must stand once in the text.
    qsizetype at(QChar letter) const { return client.store.text().indexOf(letter); }
    QPointF place(QChar letter) { return flow.caretRect({at(letter)}).topLeft(); }
    /// The letter that the caret stands before, or behind.
    QString letter(std::optional<TextCaret> caret) const
    {
        if (!caret)
            return u"none"_s;
        const QString &text = client.store.text();
        const QChar next = caret->offset < text.size() ? text[caret->offset] : u'\n';
        // At the end of a cell or line the letter before the caret is named: behind "し" it gives
        // "し‸", before it "‸し". There must be a letter before the caret in that case.
        return next == u'\n' || next == u'|' ? text[caret->offset - 1] + u"‸"_s : u"‸"_s + next;
    }
};

const QString lines = u"上\n|あいうえおかき\n|さし\n|た\n|な\n|に\n|ぬ\n下"_s;

} // namespace

class TextCellsTest : public QObject {
    Q_OBJECT
private slots:
    void cellsStandSideBySide_data()
    {
        QTest::addColumn<QString>("text");
        QTest::newRow("lines of their own") << lines;
        QTest::newRow("parts of one line") << u"上\n|あいうえおかき|さし|た\n|な|に|ぬ\n下"_s;
    }
    void cellsStandSideBySide()
    {
        QFETCH(QString, text);
        Grid grid(text);
        // The first row has two lines because of its first cell: 5 + 2 * 20 + 5 = 50. The other
        // row and the two plain lines are 30 each.
        QCOMPARE(grid.flow.height(), 30 + 50 + 30 + 30.0);
        for (const auto &[letter, place] : std::initializer_list<std::pair<QChar, QPointF>>{
                 {u'上', {0, 5}}, {u'あ', {10, 35}}, {u'か', {10, 55}}, {u'さ', {110, 35}}, {u'し', {126, 35}}, {u'た', {274, 35}},
                 {u'な', {10, 85}}, {u'ぬ', {274, 85}}, {u'下', {0, 115}}}) {
            QCOMPARE(grid.place(letter), place);
            QCOMPARE(grid.flow.textRects({grid.at(letter), 1}), (QList<QRectF>{{place, QSizeF(16, 20)}}));
            QCOMPARE(grid.flow.characterAt(place + QPointF(8, 10)), std::optional(grid.at(letter)));
        }

        // Beside the text of a cell, its nearest line is meant.
        QCOMPARE(grid.letter(grid.flow.caretAt({195, 75})), u"し‸"_s);
        QCOMPARE(grid.flow.caretRect(grid.flow.caretAt({195, 75})).topLeft(), QPointF(142, 35));
        QCOMPARE(grid.letter(grid.flow.caretAt({390, 90})), u"ぬ‸"_s);
        QVERIFY(!grid.flow.characterAt({118, 65}));

        const auto down = [&](QChar from, qreal x) { return grid.letter(grid.flow.below({grid.at(from)}, x)); };
        const auto up = [&](QChar from, qreal x) { return grid.letter(grid.flow.above({grid.at(from)}, x)); };
        // Moving down stays in the cell while it has lines, as from "あ" to "か", and then goes to
        // the same column of the next row.
        QCOMPARE((QStringList{down(u'上', 110), down(u'あ', 10), down(u'か', 10), down(u'さ', 110), down(u'ぬ', 0), down(u'下', 0)}),
                 (QStringList{u"‸さ"_s, u"‸か"_s, u"‸な"_s, u"‸に"_s, u"‸下"_s, u"none"_s}));
        QCOMPARE((QStringList{up(u'下', 10), up(u'な', 10), up(u'に', 110), up(u'か', 10), up(u'た', 274)}),
                 (QStringList{u"‸な"_s, u"‸か"_s, u"‸さ"_s, u"‸あ"_s, u"上‸"_s}));
        // The hidden mark belongs to the visual line; the line break doesn't.
        QCOMPARE(grid.client.store.view(grid.flow.visualLine({grid.at(u'し')})), u"|さし"_s);

        // To the edges of the cells, and down to the next row.
        QCOMPARE(grid.flow.selectionRects(TextRange::between(grid.at(u'し'), grid.at(u'な') + 1), 0, 1e9),
                 (QList<QRectF>{{126, 35, 74, 45}, {200, 30, 100, 50}, {0, 80, 26, 25}}));
        QCOMPARE(grid.flow.selectionRects({grid.at(u'う'), 1}, 0, 1e9), (QList<QRectF>{{42, 35, 16, 20}}));
    }

    void aLetterCostsItsRow()
    {
        Grid grid(lines);
        grid.client.asked = 0;
        std::pair<qreal, qreal> damage;
        connect(&grid.flow, &TextFlow::damaged, this, [&](qreal top, qreal bottom) { damage = {top, bottom}; });
        grid.client.store.replace({grid.at(u'し'), 0}, u"x"_s);
        grid.flow.ensureAll();
        QCOMPARE(grid.client.asked, 1);
        // The row reaches from 30 to 80; 8 more are repainted above and below.
        QCOMPARE(damage, (std::pair<qreal, qreal>(30 - 8, 80 + 8)));
    }

    void rowsComeApartAndTogether()
    {
        Grid grid(lines);
        // Without its mark, the line stands alone, and those behind it make other rows.
        const qsizetype mark = grid.at(u'さ') - 1;
        // "さし" becomes a plain line between two blocks of cells. Counting starts anew behind it,
        // so "た" moves from the third column to the first and "な" to the second.
        grid.client.store.replace({mark, 1}, {});
        grid.flow.invalidateAll();
        QCOMPARE(grid.place(u'さ'), QPointF(0, 85)); // the place of a line in what was a row
        QCOMPARE(grid.place(u'た'), QPointF(10, 115));
        QCOMPARE(grid.place(u'な'), QPointF(110, 115));
        grid.client.store.undo();
        grid.flow.invalidateAll();
        grid.flow.ensureAll();
        QCOMPARE(grid.flow.height(), 140.0);
        QCOMPARE(grid.place(u'ぬ'), QPointF(274, 85));
    }

    void highlightsFollowTheirCell()
    {
        Grid grid(lines);
        grid.flow.setHighlights({{{grid.at(u'し'), 1}, Qt::yellow, {}}});
        QImage image(400, 140, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::white);
        QPainter painter(&image);
        grid.flow.paintText(painter, image.rect());
        QCOMPARE(image.pixelColor(127, 36), QColor(Qt::yellow));
        QCOMPARE(image.pixelColor(127, 56), QColor(Qt::white));
        const auto hasInk = [&image](QRect area) {
            const QImage part = image.copy(area);
            // On white every byte is 255, so a byte below 100 shows dark ink.
            return part != QImage(part.size(), part.format()) && std::any_of(part.bits(), part.bits() + part.sizeInBytes(), [](uchar value) { return value < 100; });
        };
        QVERIFY(hasInk({274, 35, 16, 20}));
        // The left part of the third cell stays empty, as its letter stands on the right.
        QVERIFY(!hasInk({200, 30, 74, 50}));
    }

    /// Keys, input methods and screen readers find the cell through the surface.
    void peopleWriteInCells()
    {
        Grid grid(lines);
        TextScrollArea area;
        auto *surface = new TextSurface(grid.client.store, grid.flow);
        area.setSurface(surface);
        area.resize(400, 300);
        area.setAttribute(Qt::WA_DontShowOnScreen);
        area.show();
        surface->takeInput();
        surface->setSelectedRange({grid.at(u'さ'), 0});
        const auto run = [&](const QStringList &commands) {
            for (const QString &command : commands)
                QVERIFY(Commands::send(command, surface));
        };
        run({u"moveToEndOfLine"_s});
        QTest::keyClicks(surface, u"x"_s);
        QCOMPARE(grid.at(u'x'), grid.at(u'し') + 1);
        // The cell's line begins before its hidden mark, so a step forward is needed to stand
        // before "に".
        run({u"moveDown"_s, u"moveToBeginningOfLine"_s, u"moveForward"_s});
        QCOMPARE(grid.letter(surface->caret()), u"‸に"_s);
        run({u"moveUp"_s, u"moveUp"_s});
        QCOMPARE(grid.letter(surface->caret()), u"上‸"_s);

        surface->setSelectedRange({grid.at(u'た') + 1, 0});
        QInputMethodEvent composing(u"ち"_s, {});
        QApplication::sendEvent(surface, &composing);
        const QRectF caret = surface->inputMethodQuery(Qt::ImCursorRectangle).toRectF();
        // The text ends at 290 in this cell: the composed letter takes 274 to 290 and pushes "た"
        // to the left.
        QVERIFY(QRectF(285, 30, 10, 30).contains(caret));
        QAccessibleInterface *reader = QAccessible::queryAccessibleInterface(surface);
        const QRect letter = reader->textInterface()->characterRect(int(grid.at(u'ち')));
        // Screen readers get places on the screen, so the surface's own position is taken off
        // again.
        QCOMPARE(letter.translated(-surface->mapToGlobal(QPoint())), QRect(274, 35, 16, 20));

        // An empty cell has its own start and end, where its text will be.
        grid.client.store.setText(u"|あ\n|\n|"_s);
        // Offset 4 is the end of the second cell, where text would begin at 110. Offset 6 is that
        // of the third, which fills from the right, so its caret waits at 290.
        for (const auto &[offset, x] : {std::pair(4, 110), {6, 290}}) {
            surface->setSelectedRange({offset, 0});
            run({u"moveToEndOfLine"_s});
            QCOMPARE(surface->caretRect().topLeft(), QPointF(x, 5));
        }
    }
};

QTEST_MAIN(TextCellsTest)
#include "TextCellsTest.moc"
