#include "ui/text/TextFlow.h"

#include <QPainter>

#include <algorithm>
#include <limits>

namespace {

/// Boxes and bars may reach this far beyond the line that draws them.
constexpr qreal reach = 32;
constexpr qreal farAway = 1e9;

/// A guess for lines that were never laid out.
qreal estimatedHeight(qsizetype length, qreal width)
{
    return 26 * (1 + std::floor(length * 14 / std::max(width, 100.0)));
}

qsizetype endOfLine(QStringView text, qsizetype from)
{
    for (qsizetype i = from; i < text.size(); ++i) {
        const char16_t unit = text[i].unicode();
        if (unit == u'\r')
            return i + (i + 1 < text.size() && text[i + 1] == u'\n' ? 2 : 1);
        if (unit == u'\n' || unit == u'\u2029')
            return i + 1;
    }
    return -1;
}

/// The lines of a stretch that starts and ends where a line does. Only the text's last line has no terminator.
std::vector<LineIndex::Line> split(QStringView text, bool holdsLastLine, qreal width)
{
    std::vector<LineIndex::Line> lines;
    lines.reserve(size_t(text.count(u'\n') + 1));
    const auto add = [&](qsizetype length) { lines.push_back({length, estimatedHeight(length, width), true, false, {}}); };
    qsizetype start = 0;
    for (qsizetype end; (end = endOfLine(text, start)) >= 0; start = end)
        add(end - start);
    if (holdsLastLine)
        add(text.size() - start);
    return lines;
}

/// The letters that are selected on a visual line, and the room beside the text where the selection goes on.
QList<QRectF> toEdges(const LineLayout &layout, qsizetype line, QList<QRectF> pieces, bool fromAbove, bool goesOn)
{
    const LineLayout::VisualLine &visual = layout.lines()[line];
    const QRectF bounds = visual.bounds;
    const auto [start, end] = std::minmax({layout.xOf(visual.range.location, line), layout.xOf(layout.endOf(line).offset, line)});
    const auto add = [&](qreal left, qreal right) {
        if (left < right)
            pieces.append({left, bounds.top(), right - left, bounds.height()});
    };
    // The width of a line has room for letters that lean over.
    QRectF letters(start, bounds.top(), 0, bounds.height());
    for (const QRectF &rect : layout.rects(visual.range, line))
        letters |= rect;
    const bool turned = layout.isRightToLeft();
    if (turned ? goesOn : fromAbove)
        add(0, std::min(start, letters.left()));
    if (turned ? fromAbove : goesOn)
        add(std::max(end, letters.right()), layout.containerWidth());

    std::sort(pieces.begin(), pieces.end(), [](const QRectF &a, const QRectF &b) { return a.left() < b.left(); });
    QList<QRectF> joined;
    for (QRectF piece : std::as_const(pieces)) {
        piece.setRight(std::min(piece.right(), layout.containerWidth()));
        if (!joined.isEmpty() && piece.left() < joined.last().right() + 0.1)
            joined.last().setRight(std::max(joined.last().right(), piece.right()));
        else if (piece.width() > 0)
            joined.append(piece);
    }
    return joined;
}

} // namespace

/// Tells about damage and height once, when the outermost call has everything in order again.
class TextFlow::Pass {
public:
    explicit Pass(TextFlow &flow)
        : m_flow(flow)
    {
        ++m_flow.m_passes;
    }
    ~Pass()
    {
        if (--m_flow.m_passes > 0)
            return;
        if (const auto damage = std::exchange(m_flow.m_damage, std::nullopt))
            emit m_flow.damaged(damage->first, damage->second);
        const qreal height = m_flow.height();
        if (std::exchange(m_flow.m_toldHeight, height) != height)
            emit m_flow.heightChanged();
    }

private:
    TextFlow &m_flow;
};

TextFlow::TextFlow(TextStore &store, FlowClient &client, QObject *parent)
    : QObject(parent)
    , m_store(store)
    , m_client(client)
{
    textMoved({{0, store.length()}, store.length(), true});
    connect(&store, &TextStore::moved, this, &TextFlow::textMoved);
    connect(&store, &TextStore::settled, this, [this] { Pass pass(*this); });
}

TextFlow::~TextFlow() = default;

// Edits

void TextFlow::textMoved(const TextEdit &edit)
{
    if (!edit.changesText) {
        // The client isn't ready to be asked yet, nor anybody to be told: `settled` sees to that.
        markStale(edit.range, false);
        return;
    }
    const QString &text = m_store.text();
    const TextRange old = edit.oldRange();
    LineIndex::Place first = m_lines.atOffset(old.location);
    // A lone CR above may have got its LF.
    if (first.start == old.location && first.start > 0 && text[first.start - 1] == u'\r')
        m_lines.moveUp(first);
    const LineIndex::Place last = m_lines.atOffset(old.end());
    const qsizetype end = last.start + m_lines.at(last).length + edit.delta;

    std::vector<LineIndex::Line> lines
        = split(QStringView(text).sliced(first.start, end - first.start), m_lines.isLast(last), m_width);
    const bool sameCount = first.start == last.start && lines.size() == 1;
    const qreal bottom = last.top + m_lines.at(last).height;
    // Heights stay until the line is laid out, so that nothing below jumps to and fro; lines that only moved stay as they are.
    if (const qreal height = m_lines.at(first).height; height > 0)
        lines.front().height = height;
    const LineIndex::Line &lastLine = m_lines.at(last);
    if (!sameCount && last.start == old.end() && lines.back().length == lastLine.length)
        lines.back() = lastLine;
    if (!edit.places.isEmpty())
        keepBetween(edit, first, last, lines);
    m_lines.replace(first, last, std::move(lines));
    damage(first.top, sameCount ? bottom : farAway);

    for (QList<Marks> &marks : m_marks) {
        for (Marks &alike : marks) {
            for (TextRange &place : alike.places) {
                const qsizetype start = edit.moved(place.location);
                place = TextRange::between(start, std::max(start, edit.moved(place.end())));
            }
        }
    }
}

/// Of lines that an edit reaches over, those that it leaves alone stay as they are, and the others keep their height.
void TextFlow::keepBetween(const TextEdit &edit, LineIndex::Place old, const LineIndex::Place &last, std::vector<LineIndex::Line> &lines) const
{
    qsizetype start = old.start;
    for (LineIndex::Line &line : lines) {
        // Deleted lines lead there, too; the one behind them goes on.
        for (LineIndex::Place next = old; old.start < last.start && m_lines.moveDown(next) && edit.moved(next.start) <= start;)
            old = next;
        if (const LineIndex::Line &known = m_lines.at(old); edit.moved(old.start) == start) {
            if (known.length == line.length && !edit.touches({old.start, std::max<qsizetype>(0, known.length - 1)}))
                line = known;
            else if (known.height > 0)
                line.height = known.height;
        }
        start += line.length;
    }
}

void TextFlow::invalidate(const QList<TextRange> &ranges)
{
    Pass pass(*this);
    for (const TextRange range : ranges)
        markStale(range, true);
}

void TextFlow::markStale(TextRange range, bool asks)
{
    range = range.intersection({0, m_store.length()});
    LineIndex::Place place = m_lines.atOffset(range.location);
    const qreal top = place.top;
    qreal bottom = 0;
    do {
        LineIndex::Line line = m_lines.at(place);
        if (!line.isLeftOut || !asks || m_client.includes(m_lines.range(place))) {
            // What has no height is never come across.
            if (line.isLeftOut)
                line.height = estimatedHeight(line.length, m_width);
            line.isStale = true;
            m_lines.set(place, std::move(line));
        }
        bottom = place.top + m_lines.at(place).height;
    } while (m_lines.moveDown(place) && place.start < range.end());
    damage(top, bottom);
}

void TextFlow::setWidth(qreal width)
{
    if (width == m_width)
        return;
    m_width = width;
    invalidateAll();
}

void TextFlow::setVisibleBand(qreal top, qreal bottom)
{
    if (m_band == std::pair(top, bottom))
        return;
    m_band = {top, bottom};
    m_lines.dropLayouts([this](qreal top, qreal height) { return !isNearBand(top, height); });
}

bool TextFlow::isNearBand(qreal top, qreal height) const
{
    if (!m_band)
        return true;
    const qreal margin = m_band->second - m_band->first + reach;
    return top + height >= m_band->first - margin && top <= m_band->second + margin;
}

void TextFlow::damage(qreal top, qreal bottom)
{
    top -= reach / 4;
    bottom += reach / 4;
    m_damage = m_damage ? std::pair(std::min(top, m_damage->first), std::max(bottom, m_damage->second)) : std::pair(top, bottom);
}

// Layout

/// Brings the line up to date; `keeps` when its layout is wanted, not only its height.
void TextFlow::layOut(const LineIndex::Place &place, bool keeps)
{
    const LineIndex::Line &old = m_lines.at(place);
    if (!old.isStale && (old.isLeftOut || old.layout || !keeps))
        return;
    const TextRange range = m_lines.range(place);
    LineIndex::Line line{range.length, 0, false, old.isStale ? !m_client.includes(range) : false, {}};
    if (!line.isLeftOut) {
        m_isMeasuring = !keeps && !isNearBand(place.top, old.height);
        line.layout = std::make_shared<LineLayout>(m_client.paragraph(range), m_width);
        Q_ASSERT(line.layout->paragraph().text().size() == range.length);
        line.height = line.layout->height();
        if (std::exchange(m_isMeasuring, false))
            line.layout.reset();
    }
    if (line.height != old.height)
        damage(place.top, farAway);
    m_lines.set(place, std::move(line));
}

void TextFlow::ensure(TextRange range)
{
    Pass pass(*this);
    LineIndex::Place place = m_lines.atOffset(range.location);
    do
        layOut(place, false);
    while (m_lines.moveDown(place) && place.start < range.end());
}

void TextFlow::ensureAll()
{
    Pass pass(*this);
    LineIndex::Place place;
    while (m_lines.moveToStale(place))
        layOut(place, false);
}

void TextFlow::ensureNear(qsizetype offset, qreal distance)
{
    Pass pass(*this);
    const LineIndex::Place middle = m_lines.atOffset(offset);
    layOut(middle, false);
    // Down first: what changes above would move the places below.
    for (const auto move : {&LineIndex::moveDown, &LineIndex::moveUp}) {
        LineIndex::Place place = middle;
        for (qreal passed = 0; passed <= distance && (m_lines.*move)(place); passed += m_lines.at(place).height)
            layOut(place, false);
    }
}

bool TextFlow::ensureSome(qsizetype units)
{
    Pass pass(*this);
    LineIndex::Place place;
    while (m_lines.moveToStale(place)) {
        if (units <= 0)
            return true;
        units -= m_lines.at(place).length + 20; // short lines take their time, too
        layOut(place, false);
    }
    return false;
}

qreal TextFlow::height() const
{
    return m_lines.height();
}

// Lines

TextFlow::PlacedLine TextFlow::placed(const LineIndex::Place &place) const
{
    return {m_lines.at(place).layout, m_lines.range(place), place.top};
}

std::optional<TextFlow::PlacedLine> TextFlow::lineFor(qsizetype offset)
{
    Pass pass(*this);
    const LineIndex::Place place = m_lines.atOffset(offset);
    layOut(place, true);
    return m_lines.at(place).isLeftOut ? std::nullopt : std::optional(placed(place));
}

std::optional<QRectF> TextFlow::frameFor(qsizetype offset)
{
    Pass pass(*this);
    const LineIndex::Place place = m_lines.atOffset(offset);
    layOut(place, false);
    const LineIndex::Line &line = m_lines.at(place);
    return line.isLeftOut ? std::nullopt : std::optional(QRectF(0, place.top, m_width, line.height));
}

TextRange TextFlow::textIn(qreal top, qreal bottom) const
{
    return m_lines.range(m_lines.atHeight(top)).united(m_lines.range(m_lines.atHeight(bottom)));
}

std::optional<TextFlow::PlacedLine> TextFlow::lineAt(qreal y)
{
    Pass pass(*this);
    while (y >= 0 && y < height()) {
        const LineIndex::Place place = m_lines.atHeight(y);
        layOut(place, true);
        // A guessed height may have been wrong: then another line is there now.
        if (y < place.top + m_lines.at(place).height)
            return placed(place);
    }
    return {};
}

void TextFlow::visitLines(qreal top, qreal bottom, const std::function<bool(const PlacedLine &)> &visit)
{
    Pass pass(*this);
    LineIndex::Place place = m_lines.atHeight(std::max(0.0, top));
    do {
        if (place.top >= bottom)
            return;
        layOut(place, true);
        const LineIndex::Line &line = m_lines.at(place);
        if (!line.isLeftOut && place.top + line.height > top && !visit(placed(place)))
            return;
    } while (m_lines.moveDown(place));
}

void TextFlow::visitFrames(const std::function<void(TextRange, qreal, qreal)> &visit) const
{
    LineIndex::Place place;
    do {
        if (!m_lines.at(place).isLeftOut)
            visit(m_lines.range(place), place.top, m_lines.at(place).height);
    } while (m_lines.moveDown(place));
}

// Carets and characters

bool TextFlow::moveToShown(LineIndex::Place &place, bool (LineIndex::*move)(LineIndex::Place &) const)
{
    while ((m_lines.*move)(place)) {
        layOut(place, true);
        if (!m_lines.at(place).isLeftOut)
            return true;
    }
    return false;
}

std::optional<TextFlow::PlacedLine> TextFlow::shownLine(TextCaret &caret)
{
    LineIndex::Place place = m_lines.atOffset(caret.offset);
    layOut(place, true);
    if (!m_lines.at(place).isLeftOut)
        return placed(place);
    if (!moveToShown(place, &LineIndex::moveUp))
        return {};
    const PlacedLine line = placed(place);
    caret = line->endOf(line->lines().size() - 1);
    caret.offset += place.start;
    return line;
}

QRectF TextFlow::caretRect(TextCaret caret)
{
    Pass pass(*this);
    const auto line = shownLine(caret);
    if (!line)
        return {};
    caret.offset -= line->range.location;
    const qsizetype i = line->layout->lineIndex(caret);
    const QRectF bounds = line->layout->lines()[i].bounds;
    const qreal x = std::clamp(line->layout->xOf(caret.offset, i), 0.0, std::max(0.0, m_width)) + line->layout->caretGap(caret);
    return {x, line->top + bounds.top(), 0, bounds.height()};
}

TextCaret TextFlow::caretAt(QPointF point)
{
    Pass pass(*this);
    auto line = lineAt(std::max(0.0, point.y()));
    if (!line) {
        TextCaret last{m_store.length(), false};
        line = shownLine(last);
    }
    if (!line)
        return {};
    TextCaret caret = line->layout->caretAt(point.x(), line->layout->lineIndexAt(point - QPointF(0, line->top)));
    caret.offset += line->range.location;
    return caret;
}

std::optional<qsizetype> TextFlow::characterAt(QPointF point)
{
    const auto line = lineAt(point.y());
    if (!line)
        return {};
    const auto offset = line->layout->characterAt(point - QPointF(0, line->top));
    return offset ? std::optional(line->range.location + *offset) : std::nullopt;
}

std::optional<TextCaret> TextFlow::below(TextCaret caret, qreal x)
{
    return neighbour(caret, x, 1);
}

std::optional<TextCaret> TextFlow::above(TextCaret caret, qreal x)
{
    return neighbour(caret, x, -1);
}

std::optional<TextCaret> TextFlow::neighbour(TextCaret caret, qreal x, int direction)
{
    Pass pass(*this);
    auto line = shownLine(caret);
    if (!line)
        return {};
    auto i = line->layout->lineBeside(line->layout->lineIndex({caret.offset - line->range.location, caret.upstream}), direction);
    if (!i) {
        LineIndex::Place place = m_lines.atOffset(line->range.location);
        if (!moveToShown(place, direction > 0 ? &LineIndex::moveDown : &LineIndex::moveUp))
            return {};
        line = placed(place);
        i = line->layout->lineIndexAt(QPointF(x, direction > 0 ? 0 : line->layout->height()));
    }
    const TextCaret next = line->layout->caretAt(x, *i);
    return TextCaret{line->range.location + next.offset, next.upstream};
}

TextRange TextFlow::visualLine(TextCaret caret)
{
    Pass pass(*this);
    const auto line = shownLine(caret);
    if (!line)
        return {caret.offset, 0};
    const qsizetype i = line->layout->lineIndex({caret.offset - line->range.location, caret.upstream});
    const qsizetype start = line->layout->lines()[i].range.location;
    return TextRange::between(start, line->layout->endOf(i).offset).shifted(line->range.location);
}

QList<QRectF> TextFlow::selectionRects(TextRange range, qreal top, qreal bottom)
{
    QList<QRectF> rects;
    if (range.isEmpty())
        return rects;
    const auto add = [&](const PlacedLine &line) {
        const TextRange part = range.shifted(-line.range.location);
        const auto &lines = line->lines();
        for (qsizetype i = 0; i < lines.size(); ++i) {
            const TextRange units = lines[i].range;
            if (!part.intersects(units))
                continue;
            const bool fromAbove = part.location < units.location;
            const bool goesOn = part.end() > (line->wrapsSoftly(i) ? units.end() : line->endOf(i).offset);
            QList<QRectF> pieces = line->rects(part, i);
            if ((fromAbove || goesOn) && line->paragraph().style.columns.isEmpty())
                pieces = toEdges(*line.layout, i, pieces, fromAbove, goesOn);
            // Between two lines, the space belongs to both.
            for (QRectF &piece : pieces) {
                if (i == 0 && fromAbove)
                    piece.setTop(0);
                if (i + 1 == lines.size() && part.end() > units.end())
                    piece.setBottom(line->height());
            }
            for (const QRectF &piece : pieces)
                rects.append(piece.translated(0, line.top));
        }
        return line.range.end() < range.end();
    };
    const auto first = frameFor(range.location);
    visitLines(first ? std::max(top, first->top()) : top, bottom, add);
    return rects;
}

QList<QRectF> TextFlow::textRects(TextRange range)
{
    Pass pass(*this);
    QList<QRectF> rects;
    LineIndex::Place place = m_lines.atOffset(range.location);
    do {
        layOut(place, true);
        const auto &layout = m_lines.at(place).layout;
        for (qsizetype i = 0; layout && i < layout->lines().size(); ++i) {
            for (const QRectF &rect : layout->rects(range.shifted(-place.start), i))
                rects.append(rect.translated(0, place.top));
        }
    } while (m_lines.moveDown(place) && place.start < range.end());
    return rects;
}

// Painting

void TextFlow::setMarks(const QList<Marks> &marks, Marker marker)
{
    if (marks == m_marks[size_t(marker)])
        return;
    Pass pass(*this);
    m_marks[size_t(marker)] = marks;
    damage(0, farAway);
}

void TextFlow::setHighlights(const QList<TextHighlight> &highlights, Marker marker)
{
    QList<Marks> marks;
    for (const TextHighlight &highlight : highlights)
        marks.append({{highlight.range}, highlight.background, highlight.text});
    setMarks(marks, marker);
}

QList<TextHighlight> TextFlow::highlights(TextRange range) const
{
    QList<TextHighlight> within;
    for (const Marks &alike : m_marks[0] + m_marks[1]) {
        for (auto place = std::ranges::upper_bound(alike.places, range.location, {}, &TextRange::end);
             place != alike.places.end() && place->location < range.end(); ++place) {
            const TextHighlight highlight{*place, alike.background, alike.text};
            const auto same = std::ranges::find(within, *place, &TextHighlight::range);
            same == within.end() ? within.append(highlight) : void(*same = highlight);
        }
    }
    return within;
}

void TextFlow::paintLines(const QRectF &area, const std::function<void(const PlacedLine &)> &paint)
{
    visitLines(area.top() - reach, area.bottom() + reach, [&paint](const PlacedLine &line) {
        paint(line);
        return true;
    });
}

void TextFlow::paintBehind(QPainter &painter, const QRectF &area)
{
    paintLines(area, [&](const PlacedLine &line) {
        if (line.painter())
            line.painter()->paintBehind(painter, *line.layout, {0, line.top});
    });
}

void TextFlow::paintText(QPainter &painter, const QRectF &area)
{
    QList<PlacedLine> lines;
    paintLines(area, [&lines](const PlacedLine &line) { lines.append(line); });
    if (lines.isEmpty())
        return;
    const QList<TextHighlight> shown = highlights(TextRange::between(lines.first().range.location, lines.last().range.end()));
    for (const PlacedLine &line : std::as_const(lines)) {
        QList<TextHighlight> inLine;
        for (const TextHighlight &highlight : shown) {
            if (highlight.range.intersects(line.range))
                inLine.append({highlight.range.shifted(-line.range.location), highlight.background, highlight.text});
        }
        line->paintText(painter, {0, line.top}, area, inLine);
    }
}

void TextFlow::paintOver(QPainter &painter, const QRectF &area)
{
    paintLines(area, [&](const PlacedLine &line) {
        if (line.painter())
            line.painter()->paintOver(painter, *line.layout, {0, line.top});
    });
}
