/*
 * Measures the cells of a table, derives the edges of its columns and rows from that, and paints
 * rules and text at these places. `setTable` and `setFootnotes` drop what they outdate and mark
 * the geometry stale; `arrange` computes it anew, so places, hit tests and painting count on an
 * `arrange` after them. Measures are kept by text and outlive a new table, while layouts are kept
 * by cell and do not. While a cell is open, its row is at least as high as `open` was told, and
 * typing moves no column.
 */
#include "ui/writing/table/TableGrid.h"

#include "base/ReadingDirection.h"
#include "base/Trim.h"
#include "ui/theme/ControlPainting.h"
#include "ui/writing/EditorStyle.h"
#include "ui/writing/HitTests.h"
#include "ui/writing/LineDrawing.h"
#include "ui/writing/table/ColumnEdges.h"

#include <QPainter>
#include <QTextBoundaryFinder>

#include <cmath>

namespace {

constexpr qreal slack = 16;
constexpr qreal leastTextWidth = 8;
constexpr qreal spare = 2; ///< edges stand on whole pixels, and no word may wrap for that
constexpr qreal radius = 8;
// So wide that a text stays on one line while it is measured.
constexpr qreal unbounded = 1'000'000;
constexpr qsizetype mostLayouts = 2000;
// As wide as so many letters are high:
constexpr qreal longestWord = 14; ///< what is longer is an address or the like, and may break anywhere
constexpr qreal shortestPart = 8;

// The stretch between two edges where a place lies; an edge belongs to the stretch behind it. With
// edges 0, 50 and 120, 50 gives 1, while -3 is held at 0 and 500 at 1. The list needs at least two
// edges, or the upper bound of the clamp falls below the lower one.
qsizetype indexAt(const QList<qreal> &edges, qreal place)
{
    const auto after = std::upper_bound(edges.begin(), edges.end(), place);
    return std::clamp<qsizetype>(after - edges.begin() - 1, 0, edges.size() - 2);
}

/// How narrow a text can be read: as its longest word, as far as that is no address, and in Japanese as three letters.
qreal leastWidth(const LineLayout &line, qreal letter)
{
    const qreal mostOfWord = longestWord * letter;
    constexpr qsizetype mostUnits = 1000; // longer texts have all kinds of words by then
    const QString text = line.paragraph().text().left(mostUnits);
    QTextBoundaryFinder breaks(QTextBoundaryFinder::Line, text);
    qreal least = 0;
    // Ends at the last boundary, where `end` becomes -1, or as soon as the limit is reached, since
    // no further word could change the answer.
    for (qsizetype start = 0, end = breaks.toNextBoundary(); end > start && least < mostOfWord; start = std::exchange(end, breaks.toNextBoundary())) {
        const qsizetype length = Trim::blanks(QStringView(text).sliced(start, end - start)).size();
        // Only the first unit of a piece decides, so a surrogate pair counts as three letters too.
        // Other pieces are laid out only if they could beat the widest so far: at 16 a letter,
        // five letters can't pass 80. The distance is taken without its sign, as text from right
        // to left ends left of where it starts.
        if (text[start] >= u'\u2e80')
            least = std::max(least, 3 * letter);
        else if (qreal(length) * letter > least) // no letter is wider than high, as a rule
            least = std::max(least, std::abs(line.xOf(start + length, 0) - line.xOf(start, 0)));
    }
    // A text that is shorter than its estimate needs no more than its own width: two Japanese
    // letters don't ask for the room of three.
    return std::ceil(std::min({least, mostOfWord, line.lines().first().bounds.width()}));
}

// One pixel of the device in the painter's units: 0.5 at a ratio of 2.
qreal hairline(const QPainter &painter) { return 1 / std::max(1.0, painter.device()->devicePixelRatioF()); }

} // namespace

TableGrid::TableGrid(const EditorStyle &style)
    : m_style(style)
{
}

// Measures go by text, so after a change in one cell only that text is measured again. They are
// dropped when they outnumber twice the cells by more than 100: for 3 rows of 4 columns, beyond
// 124.
void TableGrid::setTable(const MarkdownTable &table)
{
    // Has to be asked before `m_table` is replaced. An open cell survives the new table only if
    // the columns are as many as before and its row still exists.
    const bool keepsColumns = table.aligns.size() == m_table.aligns.size();
    m_table = table;
    m_layouts.clear();
    m_isStale = true;
    if (m_open && (!keepsColumns || !contains(m_open->cell)))
        m_open.reset();
    // Texts that are long gone.
    if (m_measures.size() > 2 * table.rows.size() * table.aligns.size() + 100)
        m_measures.clear();
}

void TableGrid::setFootnotes(const QHash<QString, int> &numbers)
{
    if (std::exchange(m_footnotes, numbers) == numbers)
        return;
    // The keys of `m_measures` don't contain the numbers, so a mark that grows from 9 to 10 would
    // still be found with its old width.
    m_layouts.clear();
    m_measures.clear();
    m_isStale = true;
}

CellLook TableGrid::look(Cell cell) const
{
    // The header's text decides for its whole column, so the table must have a first row here.
    const bool isBelowArabic = readingDirection(m_table.rows.first()[cell.column]) == Qt::RightToLeft;
    return {&m_style, cell.row == 0, m_table.aligns[cell.column], m_footnotes, isBelowArabic};
}

// Measures

TableGrid::Measure &TableGrid::measure(Cell cell)
{
    const QString &source = m_table.rows[cell.row][cell.column];
    const QString key = cell.row == 0 ? source + u'\n' : source;
    auto known = m_measures.find(key);
    if (known == m_measures.end()) {
        CellLook look = this->look(cell);
        // One measure serves equal texts in all columns, whatever their alignment.
        look.align = MarkdownTable::Align::None;
        known = m_measures.insert(key, {});
        // An empty text keeps the zeros; its column gets its width from the lower limits in
        // `columnEdges`.
        if (!source.isEmpty()) {
            const LineLayout line(look.atRest(CellLook::written(source)), unbounded);
            known->width = line.lines().first().bounds.width();
            known->least = leastWidth(line, m_style.bodySize);
        }
    }
    // Refers into the hash, and holds only until the next text is inserted or the measures are
    // cleared.
    return *known;
}

qreal TableGrid::textWidth(qsizetype column) const
{
    // Takes off the 24 that `columnEdges` put on. A column narrower than 32 still answers 8, so no
    // layout gets a width of zero or less.
    return std::max(m_columnEdges[column + 1] - m_columnEdges[column] - 24, leastTextWidth);
}

qreal TableGrid::textHeight(Cell cell)
{
    Measure &measure = this->measure(cell);
    const qreal width = textWidth(cell.column);
    const CellLook look = this->look(cell);
    if (measure.width < width)
        return look.lineHeight();
    // One height is kept for each text, that of the last width asked for. Equal texts in columns
    // of different widths therefore take turns and are laid out each time.
    if (std::exchange(measure.wrappedAt, width) != width) {
        const LineLayout wrapped(look.atRest(CellLook::written(m_table.rows[cell.row][cell.column])), width);
        measure.height = wrapped.height();
    }
    return measure.height;
}

qreal TableGrid::rowHeight(qsizetype row)
{
    const QMarginsF padding = look({row, 0}).padding();
    qreal height = look({row, 0}).lineHeight();
    // The open cell is left out, as its text here may be older than what is being written; its
    // height comes in at the end.
    for (qsizetype column = 0; column < m_table.aligns.size(); ++column) {
        if (!m_open || m_open->cell != Cell{row, column})
            height = std::max(height, textHeight({row, column}));
    }
    height += padding.top() + padding.bottom();
    // The open cell's height is compared after the padding was added, so it has to include its
    // own: a row of 24 with 6 above and below is 36 high, and 60 with an open cell of 60. This
    // holds after `close` too, until `release`.
    return m_open && m_open->cell.row == row ? std::max(height, m_open->height) : height;
}

QList<qreal> TableGrid::columnEdges(qreal available)
{
    QList<qreal> texts(m_table.aligns.size(), 0), least = texts;
    for (qsizetype row = 0; row < m_table.rows.size(); ++row) {
        for (qsizetype column = 0; column < texts.size(); ++column) {
            const Measure &measure = this->measure({row, column});
            texts[column] = std::max(texts[column], std::ceil(measure.width));
            least[column] = std::max(least[column], measure.least);
        }
    }
    // First as wide as the texts would like: a text of 100.3 counts as 101 and gets a column of
    // 101 + 24 + 16 = 141, unless `narrowestColumn` is more. Only if the sum exceeds the available
    // width are the columns fitted.
    QList<qreal> edges{0};
    for (const qreal text : std::as_const(texts))
        edges.append(edges.last() + std::max(text + 24 + slack, m_style.narrowestColumn));
    if (edges.last() <= available)
        return edges;
    for (qsizetype column = 0; column < texts.size(); ++column) {
        texts[column] += spare;
        least[column] = std::max(least[column] + spare, leastTextWidth);
    }
    return ColumnEdges::filling(texts, least, shortestPart * m_style.bodySize, available);
}

QSizeF TableGrid::arrange(qreal width)
{
    // A new edition of the style makes each measure wrong. The width of -1 then counts as a resize
    // below, so that columns are computed even while a cell is open.
    if (std::exchange(m_edition, m_style.edition) != m_style.edition) {
        m_measures.clear();
        m_width = -1;
    }
    const bool isResized = std::exchange(m_width, width) != width;
    // The flag is asked first so that it is cleared in any case; behind `isResized` it would
    // outlast a resize and cause a second round.
    if ((!std::exchange(m_isStale, false) && !isResized) || m_table.rows.isEmpty())
        return size();
    m_layouts.clear();
    // With a cell open the columns stay while somebody types, but edges for another number of
    // columns would lead past the end of the list: three columns need four edges.
    if (!m_open || isResized || m_columnEdges.size() != m_table.aligns.size() + 1)
        m_columnEdges = columnEdges(width);
    m_rowHeights.resize(m_table.rows.size());
    for (qsizetype row = 0; row < m_rowHeights.size(); ++row)
        m_rowHeights[row] = rowHeight(row);
    findRowEdges();
    return size();
}

void TableGrid::findRowEdges()
{
    // The first edge is 0 from the start and is never written: heights of 36 and 60 give 0, 36 and
    // 96.
    m_rowEdges.resize(m_rowHeights.size() + 1);
    for (qsizetype row = 0; row < m_rowHeights.size(); ++row)
        m_rowEdges[row + 1] = m_rowEdges[row] + m_rowHeights[row];
}

// The open cell

bool TableGrid::open(Cell cell, qreal height)
{
    const std::optional<Open> before = std::exchange(m_open, Open{cell, height});
    if (m_isStale) // it will be arranged anyway
        return true;
    bool isChanged = false;
    // The row that was open before may shrink, and the new one may grow. `m_open` is already
    // replaced, as `rowHeight` reads it. Without a cell before, the same row comes twice, and the
    // second time changes nothing.
    for (const qsizetype row : {before.value_or(*m_open).cell.row, cell.row}) {
        const qreal now = rowHeight(row);
        isChanged |= std::exchange(m_rowHeights[row], now) != now;
    }
    findRowEdges();
    return isChanged;
}

void TableGrid::close()
{
    // `m_open` itself stays, and with it the row's height and the column widths; only `paintCell`
    // draws the text again.
    if (m_open)
        m_open->isShownByOthers = false;
}

void TableGrid::release()
{
    m_open.reset();
    // Nothing moves yet: the next `arrange` finds new columns and rows.
    m_isStale = true;
}

// Places

QRectF TableGrid::row(qsizetype row) const
{
    return {0, m_rowEdges[row], m_columnEdges.last(), m_rowEdges[row + 1] - m_rowEdges[row]};
}

QRectF TableGrid::column(qsizetype column) const
{
    return {m_columnEdges[column], 0, m_columnEdges[column + 1] - m_columnEdges[column], m_rowEdges.last()};
}

TableGrid::Cell TableGrid::cellAt(QPointF point) const { return {indexAt(m_rowEdges, point.y()), indexAt(m_columnEdges, point.x())}; }

// Painting

const LineLayout &TableGrid::layout(Cell cell) const
{
    // Cleared before the lookup, as `known` refers into the hash. A layout handed out earlier can
    // end here, so none may be held across a call for another cell.
    if (m_layouts.size() > mostLayouts)
        m_layouts.clear();
    auto &known = m_layouts[{cell.row, cell.column}];
    if (!known)
        known = std::make_shared<LineLayout>(look(cell).atRest(CellLook::written(m_table.rows[cell.row][cell.column])), textWidth(cell.column));
    return *known;
}

QPointF TableGrid::textOrigin(Cell cell) const
{
    const QMarginsF padding = look(cell).padding();
    return rect(cell).topLeft() + QPointF(padding.left(), padding.top());
}

std::optional<InlineSpan> TableGrid::linkAt(QPointF point) const
{
    const Cell cell = cellAt(point);
    const QPointF inText = point - textOrigin(cell);
    // A footnote mark at the point goes before the character there; with neither, there is no
    // link.
    const auto mark = HitTests::footnoteMark(layout(cell), inText);
    const auto character = mark ? mark : layout(cell).characterAt(inText);
    return character ? CellLook::linkAt(CellLook::written(m_table.rows[cell.row][cell.column]), *character) : std::nullopt;
}

qsizetype TableGrid::placeAt(Cell cell, QPointF point) const
{
    const LineLayout &layout = this->layout(cell);
    const QPointF inText = point - textOrigin(cell);
    return layout.caretAt(inText.x(), layout.lineIndexAt(inText)).offset;
}

QList<QRectF> TableGrid::textRects(Cell cell, TextRange text) const
{
    const LineLayout &layout = this->layout(cell);
    QList<QRectF> rects;
    for (qsizetype line = 0; line < layout.lines().size(); ++line) {
        for (const QRectF &rect : layout.rects(text, line))
            rects.append(rect.translated(textOrigin(cell)));
    }
    return rects;
}

QRectF TableGrid::textRect(Cell cell, TextRange text) const
{
    QRectF all;
    for (const QRectF &rect : textRects(cell, text))
        all |= rect;
    // A range that fills nothing, such as an empty one, answers with the whole cell.
    return all.isNull() ? rect(cell) : all;
}

void TableGrid::paintCell(QPainter &painter, Cell cell, const QRectF &area, const Highlights &highlights) const
{
    const QString &source = m_table.rows[cell.row][cell.column];
    // Whoever shows the open cell draws its text, which would otherwise be seen twice.
    if (source.isEmpty() || (m_open && m_open->cell == cell && m_open->isShownByOthers))
        return;
    const LineLayout &layout = this->layout(cell);
    LineDrawing::paintInlineBoxes(painter, layout, textOrigin(cell));
    layout.paintText(painter, textOrigin(cell), area, highlights ? highlights(cell) : QList<TextHighlight>());
    LineDrawing::paintFootnoteMarks(painter, layout, textOrigin(cell));
}

std::pair<qsizetype, qsizetype> TableGrid::rowsIn(const QRectF &area) const
{
    const QRectF seen = area & QRectF({}, size());
    if (seen.isEmpty())
        return {0, 0};
    // An area that ends just on an edge takes in the row behind it: with edges 0, 36, 96 and 132,
    // one from 40 to 96 gives rows 1 and 2, so 1 and 3 are returned.
    return {indexAt(m_rowEdges, seen.top()), indexAt(m_rowEdges, seen.bottom()) + 1};
}

void TableGrid::paintLines(QPainter &painter, const QRectF &area) const
{
    const auto [first, end] = rowsIn(area);
    if (first == end)
        return;
    if (first == 0)
        LineDrawing::paintBar(painter, row(0), m_style.codeBackground, {true, m_rowHeights.size() == 1}, radius);
    const qreal hair = hairline(painter);
    const qreal top = m_rowEdges[first], bottom = m_rowEdges[end], right = m_columnEdges.last();
    // A rule is centred on the upper edge of its row. Edge 0 belongs to the border, so this starts
    // at row 1, and the columns below likewise.
    for (qsizetype row = std::max<qsizetype>(first, 1); row < end; ++row)
        painter.fillRect(LineDrawing::placedOnPixels(painter, {0, m_rowEdges[row] - hair / 2, right, hair}), m_style.rule);
    for (qsizetype column = 1; column < m_columnEdges.size() - 1; ++column)
        painter.fillRect(LineDrawing::placedOnPixels(painter, {m_columnEdges[column] - hair / 2, top, hair, bottom - top}), m_style.rule);

    // Where the table goes on outside of what is painted, so does its border: paths have to stay small.
    const qreal above = first > 0 ? 2 * radius : 0, below = end < m_rowHeights.size() ? 2 * radius : 0;
    // The 16 beyond a cut side put the round corners, 8 high, outside the painted rows, so that a
    // clipped painter shows straight sides there.
    const QRectF border = ControlPainting::onPixels(painter, {0, top - above, right, bottom - top + above + below});
    painter.save();
    painter.setPen(QPen(m_style.rule, hair));
    painter.setBrush(Qt::NoBrush);
    painter.setRenderHint(QPainter::Antialiasing);
    // Moved in by half the pen, so that the whole line lies within the border's pixels.
    painter.drawRoundedRect(border.adjusted(hair / 2, hair / 2, -hair / 2, -hair / 2), radius, radius);
    painter.restore();
}

void TableGrid::paintText(QPainter &painter, const QRectF &area, const Highlights &highlights) const
{
    // Cells are laid out only in rows that the area touches, so the first painting of a long table
    // costs no more than what is seen.
    const auto [first, end] = rowsIn(area);
    for (qsizetype row = first; row < end; ++row) {
        for (qsizetype column = 0; column < m_table.aligns.size(); ++column)
            paintCell(painter, {row, column}, area, highlights);
    }
}
