/*
 * Sorts the lines of a note into kinds such as headings, list items, quotes and code, by testing
 * characters one after another. `lines` and `forEachLine` both walk the text in order and hand the
 * same `FencedCode` from line to line through `classify`, so the kind of a line can depend on
 * those before it. `classify` asks the fence first and tries the other forms afterwards. `lines`
 * also stores the state in which each line was begun, which lets it resume in the middle after an
 * edit.
 */
#include "core/markdown/MarkdownParser.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"

#include <algorithm>

// Ten thousand notes are read line by line when they are indexed, so the line patterns are tested by hand here. A test
// compares each of them with its pattern.

namespace {

using CharacterClasses::isAtEnd;
using CharacterClasses::skipBlanks;
using CharacterClasses::unitAt;
using Trim::isSpaceOrTab;

qsizetype skipRun(QStringView line, qsizetype from)
{
    qsizetype end = from;
    while (end < line.size() && line[end] == line[from])
        ++end;
    return end;
}

/// Up to three spaces.
qsizetype skipMargin(QStringView line)
{
    qsizetype end = 0;
    while (end < 3 && end < line.size() && line[end] == u' ')
        ++end;
    return end;
}

LineKind listItem(LineKind::Type type, QStringView line, qsizetype indent, qsizetype end)
{
    return {.type = type,
            .level = MarkdownParser::level(line.first(indent)),
            .indent = indent,
            .markerLength = end - indent};
}

std::optional<LineKind> bulletOrTask(QStringView line, qsizetype indent)
{
    const char16_t mark = unitAt(line, indent);
    if (mark != u'-' && mark != u'*' && mark != u'+')
        return {};
    const qsizetype text = skipBlanks(line, indent + 1);
    if (text == indent + 1)
        return {};
    const char16_t box = unitAt(line, text + 1);
    // For "- [x] done" the text starts at 2, so the task gets a `boxOffset` of 2 and a
    // `markerLength` of 6. Text right behind the bracket, as in "- [x]y", makes it a plain bullet
    // whose text begins with the bracket.
    if (unitAt(line, text) == u'[' && (box == u' ' || box == u'x' || box == u'X') && unitAt(line, text + 2) == u']') {
        const qsizetype end = skipBlanks(line, text + 3);
        if (end > text + 3 || isAtEnd(line, end)) {
            LineKind task = listItem(LineKind::Task, line, indent, end);
            task.boxOffset = text - indent;
            task.checked = box != u' ';
            return task;
        }
    }
    return listItem(LineKind::Bullet, line, indent, text);
}

std::optional<LineKind> ordered(QStringView line, qsizetype indent)
{
    qsizetype mark = indent;
    int digits = 0;
    // Stops after nine digits: a tenth then stands where the full stop or bracket should be, and
    // the line is no item.
    for (char32_t digit; digits < 9 && CharacterClasses::isDigit(digit = CharacterClasses::at(line, mark)); ++digits)
        mark += U16_LENGTH(digit);
    if (digits == 0 || (unitAt(line, mark) != u'.' && unitAt(line, mark) != u')'))
        return {};
    const qsizetype end = skipBlanks(line, mark + 1);
    if (end == mark + 1)
        return {};
    return listItem(LineKind::Ordered, line, indent, end);
}

// A cheap test that lets most prose skip the others. The first character of a new kind of block
// has to be added here too, or `classify` returns before looking for it.
bool canStartBlock(char16_t unit)
{
    return QStringView(u" \t#>-*+_|`~").contains(unit) || (unit >= u'0' && unit <= u'9');
}

LineKind classifyOutsideFence(QStringView line, bool allowBareHeading)
{
    const qsizetype indent = skipBlanks(line, 0);
    if (indent == line.size())
        return {.type = LineKind::Blank};
    // "## Plan" has a run of 2 and an end of 3, so it is level 2 with a marker of 3. "#tag" and a
    // run of seven signs leave here with the default kind; the forms below are not tried.
    if (line[0] == u'#') {
        const qsizetype run = skipRun(line, 0);
        const qsizetype end = skipBlanks(line, run);
        if (run <= 6 && (end > run || (allowBareHeading && isAtEnd(line, run))))
            return {.type = LineKind::Heading, .level = int(run), .markerLength = end};
        return {};
    }
    // Comes before the list items, since "- - -" and "* * *" would pass for bullets as well.
    if (MarkdownParser::isRule(line))
        return {.type = LineKind::HorizontalRule};
    if (const auto item = bulletOrTask(line, indent))
        return *item;
    if (const auto item = ordered(line, indent))
        return *item;
    if (const qsizetype marker = MarkdownParser::quoteMarker(line))
        return {.type = LineKind::Quote, .markerLength = marker};
    if (line[indent] == u'|')
        return {.type = LineKind::Table};
    return {};
}

/// The first line that starts at or after an offset.
qsizetype firstLineFrom(const QList<MarkdownLine> &lines, qsizetype offset)
{
    // A binary search, so the lines must be in order of location. Gives the size of the list when
    // no line starts that late.
    return std::lower_bound(lines.begin(), lines.end(), offset,
                            [](const MarkdownLine &line, qsizetype start) { return line.range.location < start; })
        - lines.begin();
}

MarkdownLine readLine(QStringView text, qsizetype start, MarkdownLine::State &state)
{
    const Lines::Bounds bounds = Lines::lineBounds(text, {start, 0});
    const QStringView content = text.sliced(bounds.start, bounds.contentEnd - bounds.start);
    // The state is copied before `classify` moves it on, so it is the one from before this line.
    // `lines` relies on that when it resumes at a line or compares states.
    MarkdownLine line{.range = bounds.range(), .contentRange = bounds.content(), .text = content.toString(), .parserState = state};
    line.kind = MarkdownParser::classify(content, state.code, !state.sawContent);
    if (line.kind.type != LineKind::Blank)
        state.sawContent = true;
    return line;
}

} // namespace

bool MarkdownParser::isRule(QStringView line)
{
    qsizetype at = skipMargin(line);
    const char16_t mark = unitAt(line, at);
    if (mark != u'-' && mark != u'*' && mark != u'_')
        return false;
    int count = 0;
    qsizetype blanks = at;
    // Each turn takes one mark and the blanks behind it, so "* * *" counts 3. Any other character
    // stops the loop short of the end, and the line fails.
    while (unitAt(line, blanks) == mark) {
        ++count;
        blanks = skipBlanks(line, blanks + 1);
    }
    return count >= 3 && isAtEnd(line, blanks);
}

LineKind MarkdownParser::classify(QStringView line, FencedCode &code, bool allowBareHeading)
{
    const FencedCode::Line read = code.read(line);
    if (read.type == FencedCode::Line::Code)
        return {.type = LineKind::Code};
    if (read.type != FencedCode::Line::Text && !read.beginsItem)
        return {.type = LineKind::CodeFence};
    // An empty line has no first character to test, but must still come out as blank.
    return line.isEmpty() || canStartBlock(unitAt(line, 0)) ? classifyOutsideFence(line, allowBareHeading) : LineKind{};
}

QList<MarkdownLine> MarkdownParser::lines(QStringView text, const QList<MarkdownLine> &reusing,
                                          std::optional<TextRange> editedRange, qsizetype changeInLength)
{
    QList<MarkdownLine> result;
    qsizetype offset = 0;
    MarkdownLine::State state;
    if (reusing.isEmpty())
        editedRange.reset();
    if (editedRange) {
        // One line back, because the edit may have joined its terminator with another ("\r" and "\n").
        const qsizetype start = std::max<qsizetype>(firstLineFrom(reusing, editedRange->location) - 1, 0);
        result = reusing.first(start);
        offset = reusing[start].range.location;
        state = reusing[start].parserState;
    }
    while (offset < text.size()) {
        if (editedRange && offset >= editedRange->end()) {
            const qsizetype old = firstLineFrom(reusing, offset - changeInLength);
            // Past the edit, the text is the old one moved by `changeInLength`, so the old lines
            // fit again from one that starts at the matching place in the same state. Three
            // characters inserted at 5 into lines at 0, 4 and 8 make the third start at 11, which
            // matches 8. A fence opened by the edit keeps the states apart, and reading goes on.
            if (old < reusing.size() && reusing[old].range.location == offset - changeInLength
                && reusing[old].parserState == state) {
                for (qsizetype index = old; index < reusing.size(); ++index) {
                    result.append(reusing[index]);
                    result.last().range.location += changeInLength;
                    result.last().contentRange.location += changeInLength;
                }
                return result;
            }
        }
        result.append(readLine(text, offset, state));
        offset = result.last().range.end();
    }
    return result;
}

void MarkdownParser::forEachLine(QStringView text, const std::function<bool(const Visited &)> &visit)
{
    MarkdownLine::State state;
    for (qsizetype offset = 0; offset < text.size();) {
        const Lines::Bounds bounds = Lines::lineBounds(text, {offset, 0});
        const QStringView content = text.sliced(bounds.start, bounds.contentEnd - bounds.start);
        const LineKind kind = classify(content, state.code, !state.sawContent);
        if (kind.type != LineKind::Blank)
            state.sawContent = true;
        // The kind is passed as a reference to a local, so `visit` must copy it to keep it.
        if (!visit({bounds.content(), content, kind}))
            return;
        offset = bounds.end;
    }
}

qsizetype MarkdownParser::quoteMarker(QStringView line)
{
    const qsizetype margin = skipMargin(line);
    // A blank behind the sign belongs to the marker: "  > a" gives 2 + 1 + 1 = 4.
    return unitAt(line, margin) == u'>' ? margin + 1 + isSpaceOrTab(unitAt(line, margin + 1)) : 0;
}

int MarkdownParser::level(QStringView indent)
{
    const qsizetype tabs = indent.count(u'\t');
    return int(tabs + (indent.size() - tabs) / 2);
}
