/*
 * Lays out one styled paragraph with QTextLayout and answers from the result where carets,
 * characters and rectangles are, and paints it. The constructor does the layout in a fixed order:
 * it gathers what shows, settles the direction, sets formats and options, breaks lines and places
 * them. Two kinds of offsets run through it: source offsets count in the paragraph, display
 * offsets in the string that is laid out, and m_pieces translates between them. Rows take their x
 * from m_shifts and their height from m_lines. Where nothing shows, there is one row but no
 * QTextLine, which the queries check first.
 */
#include "ui/text/LineLayout.h"

#include "base/ReadingDirection.h"
#include "ui/text/LatinSigns.h"
#include "ui/text/LoneLetters.h"
#include "ui/text/LongWords.h"
#include "ui/text/TextMeasure.h"
#include "ui/text/WholeSigns.h"

#include <QGlyphRun>
#include <QPainter>
#include <QRawFont>

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace {

/// Stands in the laid-out string for what has a width but no letters. Lines may break beside it, as beside an ideograph, but it
/// goes the way of the text around it: a footnote's number stays with its Arabic word, whatever follows.
constexpr QChar standIn = u'\u3013';

// Made once and of a fixed size, so that the sign's own width, measured once in gapFormat, holds
// for all gaps.
const QFont &standInFont()
{
    static const QFont font = [] {
        QFont font;
        font.setPixelSize(8);
        return font;
    }();
    return font;
}

// "\r\n" counts as two units, so "ab\r\n" gives 2. A line separator isn't taken off: it breaks
// lines inside the paragraph.
qsizetype lengthWithoutTerminator(QStringView line)
{
    if (line.endsWith(u"\r\n"))
        return line.size() - 2;
    const bool terminated = line.endsWith(u'\n') || line.endsWith(u'\r') || line.endsWith(QChar::ParagraphSeparator);
    return line.size() - (terminated ? 1 : 0);
}

/// Heights are whole 64ths, as Qt's own positions are, so that sums of them don't depend on their order.
qreal exact(qreal length)
{
    // For example, 10.01 is 640.64 of them and becomes 641 / 64 = 10.015625.
    return std::round(length * 64) / 64;
}

// Letter spacing comes on top of the sign's own advance, so the difference makes it as wide as
// asked: a sign 8 wide needs 22 more for a gap of 30. Each sign of a longer range gets the full
// width.
QTextCharFormat gapFormat(qreal width)
{
    static const qreal ownWidth = TextMeasure::width(standIn, standInFont());
    QTextCharFormat format;
    format.setFont(standInFont());
    format.setFontLetterSpacingType(QFont::AbsoluteSpacing);
    format.setFontLetterSpacing(width - ownWidth);
    format.setForeground(Qt::transparent);
    return format;
}

QTextCharFormat textFormat(const CharStyle &style, bool alone)
{
    QTextCharFormat format;
    format.setFont(alone ? LoneLetters::unshaped(style.font) : style.font);
    format.setForeground(style.color);
    if (style.kern != 0) {
        format.setFontLetterSpacingType(QFont::AbsoluteSpacing);
        format.setFontLetterSpacing(style.kern);
    }
    if (style.underline) {
        format.setUnderlineStyle(style.wavy ? QTextCharFormat::WaveUnderline : QTextCharFormat::SingleUnderline);
        if (style.underlineColor.isValid())
            format.setUnderlineColor(style.underlineColor);
    }
    if (style.strike)
        format.setFontStrikeOut(true);
    return format;
}

bool runsToTheLeft(QChar unit)
{
    // No letters that run to the left stand below the Hebrew block, so most Western text is done
    // without looking up directions.
    if (unit.unicode() < 0x590)
        return false;
    switch (unit.direction()) {
    case QChar::DirR:
    case QChar::DirAL:
    case QChar::DirRLE: // these three turn any letters round
    case QChar::DirRLO:
    case QChar::DirRLI:
        return true;
    default:
        return false;
    }
}

bool hasRightToLeft(QStringView text)
{
    // One half of a surrogate pair doesn't tell the direction of its character, so it counts as if
    // it might run to the left. That costs displayRects its short way, but no correctness.
    return std::any_of(text.begin(), text.end(), [](QChar unit) { return runsToTheLeft(unit) || unit.isSurrogate(); });
}

/// Qt reads an emoji's picture anew each time it asks how wide that is: forty thousand of them hold the window up for seconds.
/// Behind the first thousand of a line there are boxes in their places.
void limitEmoji(QStringView text, const QFont &base, QList<QTextLayout::FormatRange> &formats)
{
    constexpr int most = 1000;
    // A text can't hold more emoji than it has units, so short lines needn't be counted.
    if (text.size() <= most)
        return;
    int count = 0;
    const auto last = std::ranges::find_if(text, [&count](QChar unit) {
        // Signs that aren't emoji are in the line's own font.
        const bool mayBeEmoji = (unit >= u'\u2300' && unit <= u'\u2bff') || (unit >= QChar(0xd83c) && unit <= QChar(0xd83e));
        // A pair is counted by its first half alone. The 1001st candidate is where the boxes
        // begin, and they go on to the line's end, over plain letters too.
        return mayBeEmoji && ++count > most;
    });
    if (last == text.end())
        return;
    QFont font = base;
    // Without merging, Qt doesn't go looking for the sign in an emoji font, and draws the box for
    // a missing glyph.
    font.setStyleStrategy(QFont::NoFontMerging);
    QTextCharFormat format;
    format.setFont(font);
    formats.append({int(last - text.begin()), int(text.end() - last), format});
}

/// Where a character begins and ends, from left to right.
std::pair<qreal, qreal> edges(const QTextLine &line, qsizetype display)
{
    auto [left, right] = std::minmax({line.cursorToX(int(display)), line.cursorToX(int(display), QTextLine::Trailing)});
    if (left < right)
        return {left, right};
    // Where the writing direction changes, both are the end of what stands before it.
    qreal outerLeft = std::numeric_limits<qreal>::max(), outerRight = std::numeric_limits<qreal>::lowest();
    // The glyphs tell it then: from the leftmost place to the furthest end of an advance. The
    // lines are given no position of their own, so these x count from the same zero as cursorToX,
    // and callers add m_shifts to both.
    for (const QGlyphRun &run : line.glyphRuns(int(display), 1)) {
        const QList<QPointF> places = run.positions(), advances = run.rawFont().advancesForGlyphIndexes(run.glyphIndexes());
        for (qsizetype i = 0; i < std::min(places.size(), advances.size()); ++i) {
            outerLeft = std::min(outerLeft, places[i].x());
            outerRight = std::max(outerRight, places[i].x() + advances[i].x());
        }
    }
    return outerLeft < outerRight ? std::pair(outerLeft, outerRight) : std::pair(left, right);
}

} // namespace

LineLayout::LineLayout(StyledParagraph paragraph, qreal containerWidth)
    : m_paragraph(std::move(paragraph))
    , m_containerWidth(containerWidth)
    , m_contentLength(lengthWithoutTerminator(m_paragraph.text()))
{
    QList<Span> spans;
    // The spans point to the styles of m_paragraph's runs and are used up before the constructor
    // ends; the paragraph mustn't change meanwhile.
    const QString shown = showPieces(spans);
    m_isRightToLeft = startsAtRight(shown);
    if (!shown.isEmpty()) {
        m_layout.setText(shown);
        // Has to come before setFont, since it is here that m_standsAlone and m_color are found
        // out.
        m_layout.setFormats(formats(shown, spans));
        m_layout.setFont(m_standsAlone ? LoneLetters::unshaped(m_paragraph.style.font) : m_paragraph.style.font);
        m_layout.setTextOption(option(shown));
        // Else Qt lets go of the shaped glyphs when the layout ends, and would shape the line
        // again for later questions.
        m_layout.setCacheEnabled(true);
        breakLines(spans);
    }
    placeLines();
}

LineLayout::~LineLayout() = default;

/// Gathers what shows into one string, and the styles in it. Equal neighbours are one span, whatever was hidden between them.
QString LineLayout::showPieces(QList<Span> &spans)
{
    QString shown;
    for (const auto &run : m_paragraph.runs()) {
        const TextRange range = run.range.intersection({0, m_contentLength});
        const CharStyle &style = run.style;
        // Hidden characters vanish altogether unless they have a positive kern: then a gap of that
        // width is left in their place.
        if (range.isEmpty() || (style.hidden && style.kern <= 0))
            continue;
        const TextRange display{shown.size(), range.length};
        const bool isGap = style.hidden || style.attachment;
        // A piece is a stretch that is continuous in both strings. With "ab", two hidden
        // characters and "cd", the string is "abcd" and the pieces are source 0, display 0 and
        // source 4, display 2, both 2 long. Gaps keep a piece of their own, as others treat them
        // differently.
        if (!m_pieces.isEmpty() && !isGap && !m_pieces.last().isGap
            && m_pieces.last().source + m_pieces.last().length == range.location)
            m_pieces.last().length += range.length;
        else
            m_pieces.append({range.location, display.location, range.length, isGap});

        // In that example, equal styles make one span of 4, so that the letters are shaped
        // together across the hidden ones.
        if (!spans.isEmpty() && !isGap && *spans.last().style == style)
            spans.last().range.length += range.length;
        else
            spans.append({display, &style});
        // One sign for each character of the source, or the offsets within the piece wouldn't
        // match.
        if (isGap)
            shown += QString(range.length, standIn);
        else
            shown += QStringView(m_paragraph.text()).sliced(range.location, range.length);
    }
    // A bare object character would have neither ink nor width.
    shown.replace(QChar::ObjectReplacementCharacter, QChar::ReplacementCharacter);
    // Pieces and spans are counted by now, so what is done to the string from here on must keep
    // its length.
    return WholeSigns::joined(shown);
}

/// Formats only for what differs from the line at large: they cost time.
QList<QTextLayout::FormatRange> LineLayout::formats(const QString &shown, const QList<Span> &spans)
{
    // Its colour becomes the pen's in paintText, so the most text gets by without a format. There
    // is at least one span, as this is called only when something shows.
    const auto longest = std::max_element(spans.begin(), spans.end(), [](const Span &a, const Span &b) {
        return a.range.length < b.range.length;
    });
    m_color = longest->style->color;
    // Only shaping turns the brackets round in text that runs to the left.
    const bool needsShaping = std::any_of(shown.begin(), shown.end(), runsToTheLeft);
    // More than half of the units have to stand alone: 6 of 10 are enough, 5 aren't. In text with
    // letters that run to the left it is false, and `alone` stays so through the whole loop below.
    m_standsAlone = !needsShaping
        && std::count_if(shown.begin(), shown.end(), [](QChar unit) { return LoneLetters::standsAlone(unit); }) > shown.size() / 2;

    QList<QTextLayout::FormatRange> formats;
    const bool isLatin = LatinSigns::isLatin(shown);
    TextRange stretch;
    bool alone = m_standsAlone;
    for (const Span &span : spans) {
        const CharStyle &style = *span.style;
        if (style.hidden || style.attachment) {
            // A hidden stretch is as wide as its kern; an attachment adds the kern to its own
            // width.
            const qreal width = style.kern + (style.hidden ? 0 : style.attachment->size().width());
            formats.append({int(span.range.location), int(span.range.length), gapFormat(width)});
            continue;
        }
        const bool plain = style.font == m_paragraph.style.font && style.color == m_color && !style.underline && !style.strike
            && style.kern == 0;
        // At most two formats a span, with shaping and without, each made when it is first needed.
        std::optional<QTextCharFormat> made[2];
        for (qsizetype start = span.range.location; start < span.range.end();) {
            // A stretch can reach across several spans, and a span across several stretches; each
            // step goes to whichever ends first. A stretch 0 to 10 over spans 0 to 4 and 4 to 10
            // is taken in two steps.
            if (start >= stretch.end())
                stretch = needsShaping ? TextRange::between(start, shown.size()) : LoneLetters::nextStretch(shown, start, alone);
            const qsizetype end = std::min(stretch.end(), span.range.end());
            // Plain text still needs a format where its shaping differs from that of the line's
            // font.
            if (!plain || alone != m_standsAlone) {
                if (!made[alone])
                    made[alone] = textFormat(style, alone);
                formats.append({int(start), int(end - start), *made[alone]});
            }
            start = end;
        }
        const QStringView text = QStringView(shown).sliced(span.range.location, span.range.length);
        formats += WholeSigns::fonts(text, style.font, span.range.location);
        // Asked for the whole line: a single character that stands in a square leaves these signs
        // as they are throughout.
        if (isLatin)
            formats += LatinSigns::fonts(text, style.font, span.range.location);
    }
    limitEmoji(shown, m_paragraph.style.font, formats);
    return formats;
}

/// As its first letter says; a line without any follows those that it belongs to.
bool LineLayout::startsAtRight(const QString &shown) const
{
    using Direction = ParagraphStyle::Direction;
    const Direction direction = m_paragraph.style.direction;
    if (direction == Direction::LeftToRight)
        return false;
    for (const Piece &piece : m_pieces) {
        const auto own = piece.isGap ? std::nullopt : readingDirection(QStringView(shown).sliced(piece.display, piece.length));
        if (own)
            return *own == Qt::RightToLeft;
    }
    return direction == Direction::TextOrRightToLeft;
}

QTextOption LineLayout::option(const QString &shown) const
{
    const ParagraphStyle &style = m_paragraph.style;
    QTextOption option(m_isRightToLeft ? Qt::AlignRight : Qt::AlignLeft);
    option.setTextDirection(m_isRightToLeft ? Qt::RightToLeft : Qt::LeftToRight); // else the program's
    // Without wrapping, lines still end at line separators.
    option.setWrapMode(style.wraps ? QTextOption::WrapAtWordBoundaryOrAnywhere : QTextOption::ManualWrap);
    if (!shown.contains(u'\t'))
        return option;
    // Stops count from the start of the text in the line.
    // Qt turns left and right round where the text runs to the left: both mean that the text goes on at the stop.
    const QTextOption::TabType type = m_isRightToLeft ? QTextOption::RightTab : QTextOption::LeftTab;
    QList<QTextOption::Tab> tabs;
    // Stops are given from the container's edge, but Qt counts from the line's: with an indent of
    // 20, a stop at 100 becomes 80.
    for (const qreal stop : style.tabStops)
        tabs.append({stop - style.firstLineIndent, type});
    const qreal interval = style.tabInterval > 0 ? style.tabInterval : 32;
    const qreal last = style.tabStops.isEmpty() ? 0 : style.tabStops.last();
    // Behind the last stop of its own, the line goes on at multiples of the interval. With 100 and
    // 32 the next is (3 + 1) * 32 = 128, then 160; a last stop at exactly 96 gives 128 too, so
    // that no stop comes twice.
    for (qreal stop = (std::floor(last / interval) + 1) * interval; stop < m_containerWidth; stop += interval)
        tabs.append({stop - style.firstLineIndent, type});
    option.setTabs(tabs);
    // For tabs beyond the container's width, where the list has ended.
    option.setTabStopDistance(interval);
    return option;
}

/// Where no line may end in the middle.
QList<TextRange> LineLayout::unbrokenRanges(const QList<Span> &spans)
{
    QList<TextRange> ranges;
    // Ranges that touch are joined, or a line might still end between them: unbroken spans 4 to 6
    // and 6 to 9 become 4 to 9. A hidden span at 3, 1 long, gives 2 to 4.
    for (const Span &span : spans) {
        // What is left of a hidden character stays with the text before it.
        if (span.style->hidden && span.range.location > 0)
            ranges.append({span.range.location - 1, span.range.length + 1});
        else if (span.style->unbroken && !ranges.isEmpty() && ranges.last().end() == span.range.location)
            ranges.last().length += span.range.length;
        else if (span.style->unbroken)
            ranges.append(span.range);
    }
    return ranges;
}

void LineLayout::breakLines(const QList<Span> &spans)
{
    const QList<TextRange> unbroken = unbrokenRanges(spans);
    const ParagraphStyle &style = m_paragraph.style;
    // A positive tail indent is a place counted from the line's leading side, any other is counted
    // back from the far one: -20 in a container of 400 gives 380.
    const qreal right = style.tailIndent > 0 ? style.tailIndent : m_containerWidth + style.tailIndent;
    LongWords longWords(m_layout);
    qsizetype column = 0;
    m_layout.beginLayout();
    while (true) {
        QTextLine line = m_layout.createLine();
        if (!line.isValid())
            break;
        // Before the width is set, because that is when Qt decides how much text the line takes.
        longWords.prepare(line.textStart());
        const bool isInColumn = column < style.columns.size();
        // In columns, the pair holds where the column begins and ends. Otherwise the first line
        // has an indent of its own and all others share the head indent.
        const qreal indent = isInColumn ? style.columns[column].first : line.lineNumber() == 0 ? style.firstLineIndent : style.headIndent;
        // At least 1, so that a container narrower than its indents still gets lines.
        const qreal width = std::clamp((isInColumn ? style.columns[column].second : right) - indent, 1.0, 8'000'000.0);
        line.setLineWidth(width);

        const qsizetype start = line.textStart();
        const qsizetype end = start + line.textLength();
        // A range that begins with the line isn't torn off: it has nowhere better to go, and is
        // broken where the width ends.
        const auto torn = std::find_if(unbroken.begin(), unbroken.end(), [&](TextRange range) {
            return range.location > start && range.location < end && end < range.end();
        });
        if (style.wraps && torn != unbroken.end()) {
            // Room for what stands before it, and half a character for what the line breaker allows for overhang.
            const qreal left = line.cursorToX(int(start));
            // Distances are taken without their sign, since x falls along the text where that runs
            // to the left.
            const qreal before = std::abs(line.cursorToX(int(torn->location)) - left);
            const qreal behind = std::abs(line.cursorToX(int(torn->location + 1)) - left);
            // With 50 before the range and 60 behind its first character, the width becomes 55:
            // the text before still fits, the range doesn't and begins the next line.
            line.setLineWidth((before + behind) / 2);
        }
        // Text that runs to the left is aligned to the right within its own line, so the line's
        // right edge is what has to meet the indent: 400 - 20 - 200 = 180 for a line narrowed to
        // 200.
        qreal shift = m_isRightToLeft ? m_containerWidth - indent - line.width() : indent;
        // The free room is shared out from the side where the text begins. With 300 of width, 100
        // of text and alignment 0.5, the line moves 100 to the right, or, when it runs to the
        // left, (0.5 - 1) * 200 = 100 to the left.
        if (style.alignment > 0)
            shift += (style.alignment - m_isRightToLeft) * (width - line.naturalTextWidth());
        m_shifts.append(shift);
        // Goes on by one behind a line separator; lines that wrap stay in their column.
        column += endsColumn(line.lineNumber());
    }
    m_layout.endLayout();
}

// The separator belongs to the line that it ends and is its last character. Without columns in the
// style the answer is false, though a separator still breaks the line.
bool LineLayout::endsColumn(qsizetype line) const
{
    const QTextLine shown = m_layout.lineAt(int(line));
    return !m_paragraph.style.columns.isEmpty() && m_layout.text()[shown.textStart() + shown.textLength() - 1] == QChar::LineSeparator;
}

/// The fonts and attachments of a stretch, or the paragraph's font where there are none.
LineLayout::Heights LineLayout::naturalHeights(TextRange display) const
{
    Heights heights;
    bool found = false;
    for (const auto &run : m_paragraph.runs()) {
        const TextRange range = run.range.intersection({0, m_contentLength});
        if (range.isEmpty() || run.style.hidden)
            continue;
        // Compared in the laid-out string, as that is what the row's range counts in.
        const qsizetype start = toDisplay(range.location);
        if (!TextRange(start, range.length).intersects(display))
            continue;
        if (const auto &attachment = run.style.attachment) {
            heights.descent = std::max(heights.descent, attachment->descent());
            // What hangs below the baseline is taken off the height: 20 high with a descent of 4
            // leaves an ascent of 16. Ascent and descent are compared each for itself, so the
            // largest may come from different runs.
            heights.ascent = std::max(heights.ascent, attachment->size().height() - attachment->descent());
        } else {
            const auto font = TextMeasure::heights(run.style.font);
            heights.descent = std::max(heights.descent, font.descent);
            heights.ascent = std::max(heights.ascent, font.ascent + font.leading);
        }
        found = true;
    }
    // In an empty paragraph, or a row with nothing but hidden gaps.
    if (!found) {
        const auto font = TextMeasure::heights(m_paragraph.style.font);
        heights = {font.ascent + font.leading, font.descent};
    }
    return heights;
}

void LineLayout::placeLines()
{
    const ParagraphStyle &style = m_paragraph.style;
    // With a fixed line height the paragraph's own font alone sets the baseline, so rows stay
    // evenly spaced whatever fonts and attachments are in them.
    const qreal nominalDescent = style.lineHeight ? TextMeasure::heights(style.font).descent : 0;
    // An empty paragraph still has a row, for the caret to stand in.
    const qsizetype count = std::max(1, m_layout.lineCount());
    qreal top = exact(style.spaceBefore), bottom = top;
    qsizetype start = 0;
    m_lines.reserve(count);
    for (qsizetype i = 0; i < count; ++i) {
        VisualLine visual;
        TextRange display;
        qreal width = 0;
        const qreal room = std::max(0.0, m_containerWidth - style.firstLineIndent);
        // Where the caret stands when nothing is laid out. In 400 with an indent of 20, it is 20 +
        // 0.5 * 380 = 210 for centred text and 380 for text that runs to the left.
        qreal x = m_isRightToLeft ? room : style.firstLineIndent + style.alignment * room;
        if (m_layout.lineCount() > 0) {
            const QTextLine line = m_layout.lineAt(int(i));
            display = {line.textStart(), line.textLength()};
            width = line.naturalTextWidth();
            x = m_shifts[i] + line.naturalTextRect().x();
        }
        const Heights natural = style.lineHeight ? Heights{0, nominalDescent} : naturalHeights(display);
        const qreal height = exact(style.lineHeight.value_or(std::ceil(natural.ascent + natural.descent)));
        // The last row takes what is left, with the terminator and any hidden characters, so the
        // rows cover the paragraph without a hole.
        const qsizetype end = i + 1 < count ? rowEnd(display.end()) : m_paragraph.text().size();
        visual.range = TextRange::between(start, end);
        visual.bounds = {x, top, width, height};
        // Room to spare goes above the letters: a row at 0, 24 high with a descent of 5, has its
        // baseline at 19.
        visual.baseline = top + height - natural.descent;
        m_lines.append(visual);
        start = end;
        top += height;
        // With columns, the tallest one decides the height, not the last one.
        bottom = std::max(bottom, top);
        // The next column begins at the top again, so from here on rows aren't sorted by height.
        if (i + 1 < count && endsColumn(i))
            top = exact(style.spaceBefore);
    }
    m_height = bottom + exact(style.spaceAfter);
}

// Offsets in the paragraph and in the string that is laid out

qsizetype LineLayout::toDisplay(qsizetype source) const
{
    // Pieces are sorted by both offsets, so either can be searched for. With pieces at source 0
    // and 4, display 0 and 2, both 2 long, source 5 gives 3, and the hidden source 3 is held at
    // the first piece's end, 2.
    const auto after = std::upper_bound(m_pieces.begin(), m_pieces.end(), source,
                                        [](qsizetype at, const Piece &piece) { return at < piece.source; });
    if (after == m_pieces.begin())
        return 0;
    const Piece &piece = *std::prev(after);
    return piece.display + std::min(source - piece.source, piece.length);
}

/// Where hidden characters stand between two shown ones, there are two answers.
qsizetype LineLayout::toSource(qsizetype display, bool behindHidden) const
{
    // In the same example, display 2 is source 4 behind the hidden characters and source 2 before
    // them.
    if (behindHidden) {
        const auto after = std::upper_bound(m_pieces.begin(), m_pieces.end(), display,
                                            [](qsizetype at, const Piece &piece) { return at < piece.display; });
        if (after == m_pieces.begin())
            return m_contentLength;
        const Piece &piece = *std::prev(after);
        // At the end of the last piece, "behind" means behind all hidden characters that follow
        // it, too.
        return display < piece.display + piece.length ? piece.source + display - piece.display : m_contentLength;
    }
    const auto at = std::lower_bound(m_pieces.begin(), m_pieces.end(), display,
                                     [](const Piece &piece, qsizetype at) { return piece.display < at; });
    return at == m_pieces.begin() ? 0 : std::prev(at)->source + display - std::prev(at)->display;
}

/// Where a line that wraps at that place ends. A gap stands for the hidden text behind it, too: that isn't torn off.
qsizetype LineLayout::rowEnd(qsizetype display) const
{
    // A gap at source 3, display 3, with hidden characters up to source 6, where display 4 begins:
    // a row that wraps at display 4 ends at 6 instead of 4.
    const auto next = std::lower_bound(m_pieces.begin(), m_pieces.end(), display,
                                       [](const Piece &piece, qsizetype at) { return piece.display < at; });
    const bool isBehindGap = next != m_pieces.begin() && next != m_pieces.end() && next->display == display && std::prev(next)->isGap;
    return isBehindGap ? next->source : toSource(display, false);
}

// Carets and characters

qsizetype LineLayout::lineIndex(TextCaret caret) const
{
    const auto after = std::upper_bound(m_lines.begin(), m_lines.end(), caret.offset,
                                        [](qsizetype at, const VisualLine &line) { return at < line.range.location; });
    const qsizetype i = std::max<qsizetype>(0, after - m_lines.begin() - 1);
    // The place where a row wraps belongs to two rows. With rows 0 to 10 and 10 to 18, offset 10
    // is in the second, or in the first for an upstream caret.
    return caret.upstream && i > 0 && m_lines[i].range.location == caret.offset ? i - 1 : i;
}

qsizetype LineLayout::lineIndexAt(qreal y) const
{
    // Above all rows this gives the first; below them, or in a paragraph's last spacing, the last.
    const auto below = std::find_if(m_lines.begin(), m_lines.end(),
                                    [y](const VisualLine &line) { return y < line.bounds.bottom(); });
    return std::min<qsizetype>(below - m_lines.begin(), m_lines.size() - 1);
}

qsizetype LineLayout::lineIndexAt(QPointF point) const
{
    if (m_paragraph.style.columns.isEmpty())
        return lineIndexAt(point.y());
    qsizetype found = 0;
    // Rows with the same shift count as one column. The walk ends at the first row that begins
    // right of the point; a new column is entered at its first row, and then left downwards only
    // while the point lies below the row found. With shifts 0, 0, 100, 100, a point at x 120 in
    // the second row's height finds row 3.
    for (qsizetype i = 1; i < m_shifts.size() && m_shifts[i] <= point.x(); ++i) {
        if (m_shifts[i] != m_shifts[found] || m_lines[found].bounds.bottom() <= point.y())
            found = i;
    }
    return found;
}

std::optional<qsizetype> LineLayout::lineBeside(qsizetype line, int direction) const
{
    const qsizetype next = line + direction;
    // Up and down stay within a column: the last row of one has no neighbour in the next.
    const bool isThere = next >= 0 && next < m_lines.size() && (m_paragraph.style.columns.isEmpty() || m_shifts[next] == m_shifts[line]);
    return isThere ? std::optional(next) : std::nullopt;
}

qreal LineLayout::xOf(TextCaret caret) const
{
    return xOf(caret.offset, lineIndex(caret));
}

qreal LineLayout::xOf(qsizetype offset, qsizetype line) const
{
    if (m_layout.lineCount() == 0)
        return m_lines[line].bounds.x();
    const QTextLine shown = m_layout.lineAt(int(line));
    const qsizetype end = shown.textStart() + shown.textLength();
    // Offsets that show nowhere in the row, such as the terminator, are held at its edges.
    const qsizetype display = std::clamp<qsizetype>(toDisplay(offset), shown.textStart(), end);
    return m_shifts[line] + shown.cursorToX(int(display));
}

qreal LineLayout::caretGap(TextCaret caret) const
{
    const TextRange line = m_lines[lineIndex(caret)].range;
    const auto isGone = [](const CharStyle &style) { return style.hidden && style.kern <= 0; };
    qsizetype before = caret.offset - 1;
    // Characters that left nothing in the laid-out string can't part the caret from the letter
    // before them.
    while (line.contains(before) && isGone(m_paragraph.styleAt(before)))
        --before;
    if (line.contains(before)) {
        const CharStyle &style = m_paragraph.styleAt(before);
        // Kern is added behind its letter, so the caret, which would stand beyond it, is moved
        // back to the letter.
        if (style.kern > 0 && !style.hidden && !style.attachment)
            return -style.kern;
    }
    // Otherwise there is something to say only behind a gap that ends the content; for one that
    // stands for hidden text the answer is 0 as well.
    if (caret.offset < m_contentLength || m_pieces.isEmpty() || !m_pieces.last().isGap)
        return 0;
    const auto &attachment = m_paragraph.styleAt(m_pieces.last().source).attachment;
    return attachment ? attachment->caretGap() : 0;
}

TextCaret LineLayout::caretAt(qreal x, qsizetype line) const
{
    // Nothing shows, but hidden characters may be there: a point on the side that text would run
    // to gives their end, any other their start.
    if (m_layout.lineCount() == 0)
        return {x != m_lines[line].bounds.x() && (x < m_lines[line].bounds.x()) == m_isRightToLeft ? m_contentLength : 0, false};
    const QTextLine shown = m_layout.lineAt(int(line));
    const qsizetype display = shown.xToCursor(x - m_shifts[line]);
    // Of a wrapped line that runs to the right it never answers the end.
    const auto distance = [&](qsizetype place) { return std::abs(x - m_shifts[line] - shown.cursorToX(int(place))); };
    const qsizetype end = shown.textStart() + shown.textLength();
    // The end of a wrapped row is chosen by distance, when the point is nearer to it than to the
    // place before the last character. endOf then decides which offset that is.
    if (line + 1 < m_lines.size()
        && (display >= end || (m_layout.nextCursorPosition(int(display)) >= end && distance(end) < distance(display))))
        return endOf(line);
    // Of hidden characters at that place, the caret comes to stand on the side where the point is.
    const bool behind = x >= m_shifts[line] + shown.cursorToX(int(display));
    // A row may begin behind hidden characters that went to the row above with their gap; the
    // caret mustn't land among those, so it is held at the row's start.
    return {std::max(toSource(display, behind), m_lines[line].range.location), false};
}

bool LineLayout::wrapsSoftly(qsizetype line) const
{
    // A line separator ends its row by intent; that isn't a wrap. The last row has none below it
    // to wrap into.
    const qsizetype end = m_lines[line].range.end();
    return line + 1 < m_lines.size() && (end == 0 || m_paragraph.text()[end - 1] != QChar::LineSeparator);
}

TextCaret LineLayout::endOf(qsizetype line) const
{
    // Before the terminator, not behind it.
    if (line + 1 == m_lines.size())
        return {m_contentLength, false};
    const TextRange range = m_lines[line].range;
    // The separator itself stays behind the caret, or the caret would be in the next row.
    if (!wrapsSoftly(line))
        return {range.end() - 1, false};
    // What is typed at the end belongs to the last word, not behind the blank that the line wraps at.
    qsizetype end = range.end();
    while (end > range.location && m_paragraph.text()[end - 1].isSpace())
        --end;
    // Of "word " the answer is 4, before the blank. A row without a blank at its end, or with
    // nothing else, has its range's end, told upstream so that lineIndex keeps the caret in this
    // row.
    return end < range.end() && end > range.location ? TextCaret{end, false} : TextCaret{range.end(), true};
}

std::optional<qsizetype> LineLayout::characterAt(QPointF point) const
{
    const qsizetype i = lineIndexAt(point);
    const QRectF bounds = m_lines[i].bounds;
    // Unlike a caret, a character isn't looked for nearby: beside or between the rows there is
    // none.
    if (m_layout.lineCount() == 0 || point.y() < bounds.top() || point.y() >= bounds.bottom())
        return {};
    const QTextLine line = m_layout.lineAt(int(i));
    const qreal x = point.x() - m_shifts[i];
    const qsizetype display = line.xToCursor(x, QTextLine::CursorOnCharacter);
    if (display >= line.textStart() + line.textLength())
        return {};
    const auto [left, right] = edges(line, display);
    // What is half a pixel wide or less can't be pointed at, and xToCursor may name a character
    // that the point only lies close to.
    if (x < left || x > right || right - left <= 0.5)
        return {};
    // The character itself is meant, so the hidden ones before it have to be skipped.
    return toSource(display, true);
}

QList<QRectF> LineLayout::rects(TextRange range, qsizetype line) const
{
    const TextRange part = range.intersection(m_lines[line].range);
    if (part.isEmpty() || m_layout.lineCount() == 0)
        return {};
    const qsizetype start = toDisplay(part.location);
    // Hidden characters have the same display offset at both ends, so a range of nothing else ends
    // up without rectangles.
    return displayRects(TextRange::between(start, toDisplay(part.end())), line);
}

QList<QRectF> LineLayout::displayRects(TextRange display, qsizetype line) const
{
    const QTextLine shown = m_layout.lineAt(int(line));
    display = display.intersection({shown.textStart(), shown.textLength()});
    if (display.isEmpty())
        return {};
    const QRectF bounds = m_lines[line].bounds;
    // Rectangles are as high as the row, not as the letters, and so meet from row to row.
    const auto rect = [&](qreal from, qreal to) {
        const auto [left, right] = std::minmax({from, to});
        return QRectF(m_shifts[line] + left, bounds.y(), right - left, bounds.height());
    };
    // In one direction the range is one stretch, and its two ends are enough.
    if (!m_isRightToLeft && !hasRightToLeft(QStringView(m_layout.text()).sliced(shown.textStart(), shown.textLength())))
        return {rect(shown.cursorToX(int(display.location)), shown.cursorToX(int(display.end())))};

    // Where directions mix, neighbours in the text needn't be neighbours in the line.
    QList<QRectF> rects;
    // Steps over whole characters: surrogate pairs and letters with their accents aren't cut.
    for (qsizetype i = display.location; i < display.end(); i = m_layout.nextCursorPosition(int(i))) {
        // Here, Qt knows no trailing edge of a tab: it reaches to where the caret stands behind it.
        const bool isTab = m_layout.text()[i] == u'\t';
        const auto [left, right] = isTab ? std::minmax({shown.cursorToX(int(i)), shown.cursorToX(int(i + 1))}) : edges(shown, i);
        const QRectF character = rect(left, right);
        // Added to 1 since qFuzzyCompare is of no use near zero. Neighbours may touch on either
        // side, as the text may run to the left.
        if (!rects.isEmpty() && (qFuzzyCompare(1 + rects.last().right(), 1 + character.left())
                                 || qFuzzyCompare(1 + rects.last().left(), 1 + character.right())))
            rects.last() |= character;
        else
            rects.append(character);
    }
    return rects;
}

// Painting

void LineLayout::paintText(QPainter &painter, QPointF origin, const QRectF &area, const QList<TextHighlight> &highlights) const
{
    if (m_layout.lineCount() == 0)
        return;
    // Letters may reach a little beyond their line.
    const qreal overhang = m_lines.first().bounds.height() / 2;
    const qreal top = area.top() - origin.y() - overhang;
    const qreal bottom = area.bottom() - origin.y() + overhang;
    // Lines that don't wrap can be wider than the container and would be drawn over what is beside
    // it.
    if (!m_paragraph.style.wraps) {
        painter.save();
        painter.setClipRect(QRectF(origin, QSizeF(m_containerWidth, m_height)), Qt::IntersectClip);
    }
    const bool isBeside = !m_paragraph.style.columns.isEmpty();
    // Rows in columns aren't sorted by height, so all of them are painted; others are from the
    // first that reaches into the area to the last that begins in it.
    for (qsizetype i = isBeside ? 0 : lineIndexAt(top); i < m_lines.size() && (isBeside || m_lines[i].bounds.top() < bottom); ++i) {
        // Backgrounds come before the letters, which would be covered otherwise.
        for (const TextHighlight &highlight : highlights) {
            for (const QRectF &rect : rects(highlight.range, i))
                painter.fillRect(rect.translated(origin), highlight.background);
        }
        const QTextLine line = m_layout.lineAt(int(i));
        painter.setPen(m_color);
        // Qt places a line by its top, so its own ascent is taken off: the baseline lands where
        // placeLines put it, even with a fixed line height.
        line.draw(&painter, origin + QPointF(m_shifts[i], m_lines[i].baseline - line.ascent()));
        paintAttachments(painter, origin, i);
        for (const TextHighlight &highlight : highlights) {
            // A highlight without a text colour is only a background, and leaves the letters as
            // drawn.
            if (highlight.text.isValid())
                paintHighlight(painter, origin, i, highlight);
        }
    }
    if (!m_paragraph.style.wraps)
        painter.restore();
}

void LineLayout::paintAttachments(QPainter &painter, QPointF origin, qsizetype line) const
{
    for (const Piece &piece : m_pieces) {
        if (!piece.isGap || !m_lines[line].range.contains(piece.source))
            continue;
        const CharStyle &style = m_paragraph.styleAt(piece.source);
        if (!style.attachment || style.hidden)
            continue;
        const QSizeF size = style.attachment->size();
        // The descent hangs below the baseline: with that at 50, a height of 20 and a descent of
        // 4, it reaches from 34 to 54.
        const qreal bottom = m_lines[line].baseline + style.attachment->descent();
        style.attachment->paint(painter, {origin + QPointF(xOf(piece.source, line), bottom - size.height()), size});
    }
}

/// Covers the letters of a hit and draws them again in its colour.
void LineLayout::paintHighlight(QPainter &painter, QPointF origin, qsizetype line, const TextHighlight &highlight) const
{
    const QTextLine shown = m_layout.lineAt(int(line));
    const qreal y = m_lines[line].baseline - shown.ascent();
    // Piece by piece, so that attachments aren't painted over and hidden characters in the hit
    // don't count.
    for (const Piece &piece : m_pieces) {
        const TextRange part = highlight.range.intersection({piece.source, piece.length}).intersection(m_lines[line].range);
        if (piece.isGap || part.isEmpty())
            continue;
        // Straight from one offset to the other, as both count alike within a piece.
        const qsizetype start = piece.display + part.location - piece.source;
        painter.setPen(highlight.text);
        const QList<QGlyphRun> glyphs = shown.glyphRuns(int(start), int(part.length));
        for (const QRectF &rect : displayRects({start, part.length}, line)) {
            painter.save();
            painter.setClipRect(rect.translated(origin), Qt::IntersectClip); // Qt strikes out more than the letters
            painter.fillRect(rect.translated(origin), highlight.background);
            // All glyphs of the part are drawn for each rectangle; the clip leaves those that
            // belong there.
            for (const QGlyphRun &run : glyphs)
                painter.drawGlyphRun(origin + QPointF(m_shifts[line], y), run);
            painter.restore();
        }
    }
}
