/*
 * Reads a text line by line and says what each line is. StructureScan::line takes the state left
 * by the lines above, lets the fence reader decide first whether the line is code, has classify
 * judge the others by their own text, and then corrects that by the state: lone quote signs, table
 * rows of hyphens, lines that go on with a footnote. It then moves the state on, so lines must be
 * read in order with the same state object.
 */
#include "core/markdown/StructureScan.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>
#include <iterator>

namespace {

using CharacterClasses::skipBlanks;
using CharacterClasses::unitAt;
using Trim::isSpaceOrTab;
using Kind = StructureLineKind;

std::optional<Kind> heading(QStringView line, bool sawText)
{
    qsizetype run = 0;
    while (unitAt(line, run) == u'#')
        ++run;
    if (run == 0 || run > 6)
        return {};
    const qsizetype marker = skipBlanks(line, run);
    // Without a blank behind the signs, a heading needs a line of nothing else and no text above.
    // So "##" is one at the top of a text, but later it takes "## ". For "## Title" the level is 2
    // and the marker 3.
    if (marker == run && (run < line.size() || sawText))
        return {};
    return Kind{.type = Kind::Heading, .level = int(run), .marker = marker};
}

std::optional<Kind> bulletOrTask(QStringView line, qsizetype indent)
{
    const char16_t mark = unitAt(line, indent);
    if ((mark != u'-' && mark != u'+' && mark != u'*') || !isSpaceOrTab(unitAt(line, indent + 1)))
        return {};
    const char16_t box = unitAt(line, indent + 3);
    const bool hasBox = unitAt(line, indent + 2) == u'[' && unitAt(line, indent + 4) == u']'
        && (box == u' ' || box == u'x' || box == u'X');
    const bool boxEndsLine = indent + 5 == line.size();
    // "- [x] milk" has a marker of 6, with the blank behind the box; "- [ ]" ends at the box and
    // has 5. "- [x]y" stays a bullet with a marker of 2.
    if (hasBox && (boxEndsLine || isSpaceOrTab(unitAt(line, indent + 5))))
        return Kind{.type = Kind::Task, .checked = box != u' ', .indent = indent, .marker = indent + (boxEndsLine ? 5 : 6)};
    return Kind{.type = Kind::Bullet, .indent = indent, .marker = indent + 2};
}

std::optional<Kind> ordered(QStringView line, qsizetype indent)
{
    qsizetype mark = indent;
    while (unitAt(line, mark) >= u'0' && unitAt(line, mark) <= u'9')
        ++mark;
    if (mark == indent || (unitAt(line, mark) != u'.' && unitAt(line, mark) != u')') || !isSpaceOrTab(unitAt(line, mark + 1)))
        return {};
    // Sign and one blank belong to the marker, further blanks to the content: "12. a" gives 4.
    return Kind{.type = Kind::Ordered, .indent = indent, .marker = mark + 2};
}

std::optional<Kind> footnote(QStringView line)
{
    const qsizetype end = footnoteNameEnd(line);
    if (end < 0)
        return {};
    return Kind{.type = Kind::Footnote, .marker = skipBlanks(line, end + 2)};
}

/// "|---|:-:|". `least`: of the hyphens in a cell.
bool isTableRule(QStringView line, qsizetype least = 1)
{
    QStringView cells = Trim::blanks(line);
    if (cells.startsWith(u'|'))
        cells = cells.sliced(1);
    if (cells.endsWith(u'|'))
        cells.chop(1);
    for (QStringView cell : cells.tokenize(u'|')) {
        cell = Trim::blanks(cell);
        if (cell.startsWith(u':'))
            cell = cell.sliced(1);
        if (cell.endsWith(u':'))
            cell.chop(1);
        // An empty cell fails, so "|--||--|" is no rule. With a `least` of 3, "|-|-|" fails as
        // well.
        if (cell.size() < least || std::any_of(cell.begin(), cell.end(), [](QChar unit) { return unit != u'-'; }))
            return false;
    }
    return true;
}

/// Nothing but images and spaces.
bool isImageRow(QStringView line)
{
    const auto skipSpaces = [&line](qsizetype from) {
        while (unitAt(line, from) == u' ')
            ++from;
        return from;
    };
    // `end` is how far the line is covered by images and spaces. An image must begin right there,
    // so text between two of them stops the walk, and text behind the last leaves `end` short of
    // the line's size.
    qsizetype end = skipSpaces(0);
    if (unitAt(line, end) != u'!')
        return false;
    MarkdownRegex::imageToken().forEach(line, [&](const Pattern::Match &image) {
        const bool goesOn = image.range().location == end && line[end] == u'!' && !image.group(1);
        if (goesOn)
            end = skipSpaces(image.range().end());
        return goesOn;
    });
    return end == line.size();
}

/// A line outside of code blocks that isn't a fence. `quote` gets the nesting of a quote line.
Kind classify(QStringView line, bool sawText, Dialect dialect, std::optional<QuoteNesting> &quote)
{
    if (line.isEmpty())
        return {.type = Kind::Blank};
    // Most lines begin with a letter, and only a few units begin anything else.
    const char16_t first = line[0].unicode();
    if (first >= 0x80)
        return {};
    if (const auto kind = heading(line, sawText))
        return *kind;
    // Asked before the bullets, since a line like "* * *" would pass for one.
    if (MarkdownParser::isRule(line))
        return {.type = Kind::Rule};
    if (dialect == Dialect::Classic) {
        // Quotes of this dialect get no nesting here, so calloutHead finds no callout in them.
        if (const qsizetype marker = MarkdownParser::quoteMarker(line))
            return {.type = Kind::Quote, .marker = marker};
    } else if (const auto parsed = QuoteNesting::parse(line, {0, line.size()})) {
        quote = parsed->nesting;
        return {.type = Kind::Quote, .marker = parsed->marker};
    }
    const qsizetype indent = skipBlanks(line, 0);
    if (const auto kind = bulletOrTask(line, indent))
        return *kind;
    if (const auto kind = ordered(line, indent))
        return *kind;
    if (const auto kind = footnote(line); kind && dialect == Dialect::Full)
        return *kind;
    if (first == u'|')
        return {.type = isTableRule(line) ? Kind::TableRule : Kind::TableRow};
    return {.type = isImageRow(line) ? Kind::ImageRow : Kind::Body};
}

/// A row with an alignment row under it starts a table, which goes on with further rows.
StructureScan::State::Table tableState(Kind::Type type, StructureScan::State::Table above)
{
    using State = StructureScan::State;
    // "| a |", "|---|", "| 1 |" give Row, Rule, RowInTable. A rule without a row above gives
    // NoTable, and a row below it counts as a first row again.
    if (type == Kind::TableRule)
        return above == State::Row || above == State::RowInTable ? State::Rule : State::NoTable;
    if (type != Kind::TableRow)
        return State::NoTable;
    return above == State::Rule || above == State::RowInTable ? State::RowInTable : State::Row;
}

/// A line of code in a quote stays a line of that, but what looks like markup behind the quote markers is none.
void makeQuotedCode(StructureLine &line, QStringView content, qsizetype codeStart)
{
    if (line.kind.type != Kind::Quote) {
        line.kind = {};
        return;
    }
    if (!line.quote)
        return;
    // Quote signs at or behind the code's start are code. For "> > x" with code from 2 on, the
    // marker shrinks to 2 and the depth to 1.
    const qsizetype marker = std::min(line.quote->markersLength, codeStart);
    line.kind.marker = marker;
    line.quote = QuoteNesting{.depth = int(content.first(marker).count(u'>')), .markersLength = marker};
}

} // namespace

std::optional<CalloutBlock> calloutHead(QStringView text, const StructureLine &line)
{
    // Just a plain quote of depth one can be a callout, not a nested one or one with a list in it.
    if (!line.quote || line.quote->depth != 1 || line.quote->list)
        return {};
    const qsizetype start = line.start + line.kind.marker;
    const auto marker = Callout::marker(text, start, line.contentEnd());
    if (!marker)
        return {};
    return CalloutBlock{.kind = Callout::known(marker->name), .name = marker->name, .marker = {start, marker->length}};
}

qsizetype footnoteNameEnd(QStringView line)
{
    if (!line.startsWith(u"[^"))
        return -1;
    qsizetype end = 2;
    while (end < line.size() && !QStringView(u" \t[]").contains(line[end]))
        ++end;
    // "[^a]: x" gives 3. An empty name, as in "[^]:", leaves `end` at 2 and fails, and so does a
    // name with a blank, where the loop stops before the bracket.
    return end > 2 && line.sliced(end).startsWith(u"]:") ? end : -1;
}

// Outside the full dialect the front matter's end becomes 0, so its lines are read like any
// others. The text is held as a view and must outlive the scan and the `codeInfo` it hands out.
StructureScan::StructureScan(QStringView text, qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence,
                             Dialect dialect)
    : m_text(text)
    , m_frontMatterEnd(dialect == Dialect::Full ? frontMatterEnd : 0)
    , m_editingClosingFence(editingClosingFence)
    , m_dialect(dialect)
{
}

StructureScan::Read StructureScan::line(qsizetype start, State &state) const
{
    const Lines::Bounds bounds = Lines::paragraphBounds(m_text, {start, 0});
    const QStringView content = m_text.sliced(start, bounds.contentEnd - start);
    Read read{.line = {.start = start, .length = bounds.end - start, .contentLength = content.size(),
                       .level = MarkdownParser::level(Trim::leadingSpacesAndTabs(content))}};
    StructureLine &line = read.line;
    // Returns before the state is touched, so front matter doesn't count as text above: a bare "#"
    // right behind it is still a heading.
    if (start < m_frontMatterEnd) {
        line.kind.type = Kind::Code;
        return read;
    }

    if (m_dialect == Dialect::Plain)
        return read;

    // Must see every line that gets here, as it carries the open block from line to line.
    const FencedCode::Line code = state.code.read(content, start == m_editingClosingFence);
    if (code.type == FencedCode::Line::Opens)
        read.codeInfo = content.sliced(code.info);
    // A fence that begins a list item leaves its line an item without a block number, though
    // `codeInfo` is set all the same.
    const bool isCode = code.type != FencedCode::Line::Text && !code.beginsItem;
    if (isCode)
        line.codeBlock = 0;
    if (isCode && !code.isQuoted) {
        line.kind.type = code.type == FencedCode::Line::Code ? Kind::Code : Kind::Fence;
    } else {
        line.kind = classify(content, state.sawText, m_dialect, line.quote);
        // A lone ">" that classify took for body text goes on with a quote above it; with none
        // above, it stays body text. The whole line becomes marker.
        if (line.kind.type == Kind::Body && state.afterQuote && Trim::blanks(content) == u">") {
            line.kind = {.type = Kind::Quote, .marker = content.size()};
            line.quote = QuoteNesting{.markersLength = content.size()};
        }
        // Comes after classify, which had to find the quote markers first.
        if (isCode) {
            makeQuotedCode(line, content, code.start);
            line.kind.isQuotedFence = line.kind.type == Kind::Quote && code.type != FencedCode::Line::Code;
        }
    }
    // Within a table, a row may well say "-".
    const bool isInTable = state.table == State::Rule || state.table == State::RowInTable;
    // `state.table` still tells of the line above here. Inside a table "| - | - |" becomes a row,
    // while "|---|---|" stays a rule.
    if (line.kind.type == Kind::TableRule && isInTable && !isTableRule(content, 3))
        line.kind.type = Kind::TableRow;
    const bool isIndented = content.startsWith(u"    ") || content.startsWith(u'\t');
    line.kind.ofFootnote = state.inFootnote && isIndented && line.kind.type == Kind::Body;
    // Blank lines keep a footnote open; a line with text and no indentation closes it.
    // `ofFootnote` had to be set before this, from the state above.
    state.inFootnote = line.kind.type == Kind::Footnote || (state.inFootnote && (isIndented || Trim::blanks(content).isEmpty()));
    const bool canGoOn = content.isEmpty() || isSpaceOrTab(content[0].unicode());
    // An empty line or one that begins with a blank keeps the list open.
    state.inList = line.kind.isListItem() || (state.inList && canGoOn);
    const bool isQuote = line.kind.type == Kind::Quote;
    // The first line of a quote decides for all of it, and later ones inherit the answer.
    // `afterQuote` must therefore change after this.
    state.inCallout = isQuote && (state.afterQuote ? state.inCallout : calloutHead(m_text, line).has_value());
    state.afterQuote = isQuote;
    state.table = tableState(line.kind.type, state.table);
    state.sawText = state.sawText || !Trim::blanks(content).isEmpty();
    return read;
}
