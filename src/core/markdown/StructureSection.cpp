/*
 * Reads consecutive lines of a Markdown text into one section and settles what a single line can't
 * tell: list levels, which rows are tables, which quotes are callouts, and where footnotes are.
 * The constructor collects the lines from the scan, which hands a state from line to line, and
 * then runs several passes over them. Some passes rewrite kinds and markers that later ones read,
 * so their order matters. The state from before the section tells which of the first lines go on
 * with a table or quote from above.
 */
#include "core/markdown/StructureSection.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

namespace {

using Trim::isSpaceOrTab;
using Kind = StructureLineKind;
using LineTable = QList<StructureLine>;

/// Long enough that a text has few sections, short enough that one is read in no time.
constexpr qsizetype manyLines = 128;

QStringView contentOf(QStringView text, const StructureLine &line)
{
    return text.sliced(line.start, line.contentLength);
}

struct Indent {
    int tabs = 0;
    int spaces = 0;
};

Indent indentOf(QStringView text, const StructureLine &line)
{
    Indent indent;
    for (const QChar unit : contentOf(text, line)) {
        if (!isSpaceOrTab(unit.unicode()))
            break;
        ++(unit == u'\t' ? indent.tabs : indent.spaces);
    }
    return indent;
}

/// The last list line of the list that starts at `first`, and how many spaces make a level in it.
struct ListRun {
    qsizetype last = 0;
    int unit = 2;
};

// The run is one outer item with what is indented below it: the next line with text at the left
// edge ends it, even if that is a list item. Each outer item thus gets a unit of its own. Blank
// lines don't end the run, but `last` stays on a list line.
ListRun listRun(QStringView text, const LineTable &lines, qsizetype first)
{
    ListRun run{.last = first};
    int smallest = 0;
    for (qsizetype index = first; index < lines.size(); ++index) {
        const StructureLine &line = lines[index];
        const bool isIndented = line.contentLength > 0 && isSpaceOrTab(text[line.start].unicode());
        if (index > first && !isIndented && line.contentLength > 0)
            break;
        if (!line.kind.isListItem())
            continue;
        run.last = index;
        const int spaces = indentOf(text, line).spaces;
        if (spaces > 0 && (smallest == 0 || spaces < smallest))
            smallest = spaces;
    }
    // Indents of 0, 3 and 6 spaces give a unit of 3. A single space or none at all gives 2, and a
    // smallest indent of 8 gives 4.
    run.unit = std::clamp(smallest, 2, 4);
    return run;
}

void markListLevels(QStringView text, LineTable &lines)
{
    for (qsizetype index = 0; index < lines.size(); ++index) {
        if (!lines[index].kind.isListItem())
            continue;
        const ListRun run = listRun(text, lines, index);
        for (; index <= run.last; ++index) {
            if (!lines[index].kind.isListItem())
                continue;
            const Indent indent = indentOf(text, lines[index]);
            // With a unit of 2, one tab and two spaces make level 1 + 2 / 2 = 2. The division
            // drops spaces that don't fill a level.
            lines[index].level = indent.tabs + indent.spaces / run.unit;
        }
        --index;
    }
}

/// A row with an alignment row under it starts a table.
bool startsTable(const LineTable &lines, qsizetype index)
{
    return index + 1 < lines.size() && lines[index].kind.type == Kind::TableRow && lines[index + 1].kind.type == Kind::TableRule;
}

/// `goesOn`: how many lines belong to a table that began above.
QList<TableBlock> markTables(LineTable &lines, qsizetype goesOn)
{
    for (qsizetype index = 0; index < goesOn; ++index)
        lines[index].table = -1;
    QList<TableBlock> tables;
    for (qsizetype index = goesOn; index < lines.size();) {
        if (!startsTable(lines, index)) {
            // A row without a rule under it, or a rule without its row, goes back to the default
            // kind. The lines counted in `goesOn` were passed over, so they keep theirs.
            if (lines[index].kind.isTable())
                lines[index].kind = {};
            ++index;
            continue;
        }
        qsizetype end = index + 2;
        while (end < lines.size() && lines[end].kind.type == Kind::TableRow && !startsTable(lines, end))
            ++end;
        const int table = int(tables.size());
        tables.append({index, end - 1});
        for (; index < end; ++index)
            lines[index].table = table;
    }
    return tables;
}

/// A callout shows the first quote marker as its frame; of the nesting inside, only lists count.
void putIntoCallout(StructureLine &line, int callout)
{
    line.callout = callout;
    // For `> > a` the marker shrinks to the first two characters, so the second sign lies behind
    // it.
    if (line.quote && line.quote->depth > 1)
        line.kind.marker = std::min<qsizetype>(line.contentLength, 2);
    if (line.quote && (line.quote->depth > 1 || !line.quote->list))
        line.quote.reset();
}

/// `goesOn`: how many lines belong to a quote that began above.
QList<CalloutBlock> markCallouts(QStringView text, LineTable &lines, qsizetype goesOn, bool inCallout)
{
    for (qsizetype index = 0; inCallout && index < goesOn; ++index)
        putIntoCallout(lines[index], -1);
    QList<CalloutBlock> callouts;
    for (qsizetype index = goesOn; index < lines.size(); ++index) {
        if (lines[index].kind.type != Kind::Quote)
            continue;
        qsizetype end = index;
        while (end < lines.size() && lines[end].kind.type == Kind::Quote)
            ++end;
        // Only the first line of a run of quote lines is asked for a head. One further down leaves
        // the run an ordinary quote.
        if (auto head = calloutHead(text, lines[index])) {
            head->firstLine = index;
            head->lastLine = end - 1;
            StructureLine &line = lines[index];
            line.kind.marker = head->marker.end() - line.start;
            while (line.kind.marker < line.contentLength && isSpaceOrTab(text[line.start + line.kind.marker].unicode()))
                ++line.kind.marker;
            for (qsizetype member = index; member < end; ++member)
                putIntoCallout(lines[member], int(callouts.size()));
            line.quote.reset();
            callouts.append(*head);
        }
        index = end - 1;
    }
    return callouts;
}

/// Finds the references to footnotes: not in code, and not the label of a definition itself.
class FootnoteReferences {
public:
    FootnoteReferences(QStringView text, const LineTable &lines)
        : m_text(text)
        , m_lines(lines)
    {
    }

    QList<StructureSection::Footnote> find()
    {
        QList<StructureSection::Footnote> found;
        qsizetype line = 0;
        for (qsizetype sign = m_text.indexOf(u'^'); sign >= 0; sign = m_text.indexOf(u'^', sign + 1)) {
            if (sign == 0 || m_text[sign - 1] != u'[')
                continue;
            // In `a[^n1]` the sign is at 2, the start at 1 and the end at 5, so the name is the 2
            // characters from 3 on.
            const qsizetype start = sign - 1;
            qsizetype end = sign + 1;
            while (end < m_text.size() && m_text[end] != u']' && m_text[end] != u'[' && !CharacterClasses::isSpace(m_text[end].unicode()))
                ++end;
            if (end == start + 2 || end == m_text.size() || m_text[end] != u']')
                continue;
            // The signs come in text order, so the line only moves forward and the search walks
            // the table once.
            while (line + 1 < m_lines.size() && m_lines[line + 1].start <= start)
                ++line;
            const StructureLineKind &kind = m_lines[line].kind;
            if (isReference(line, {start, end + 1 - start}))
                found.append({m_text.sliced(start + 2, end - start - 2).toString(), start, kind.type == Kind::Footnote || kind.ofFootnote});
        }
        return found;
    }

private:
    bool isReference(qsizetype index, TextRange range)
    {
        const StructureLine &line = m_lines[index];
        const bool isEscaped = range.location > line.start && m_text[range.location - 1] == u'\\';
        // The code spans are asked for last, as they alone need a pattern match on the line. A
        // place within the line's marker is no reference, which leaves out the label of a
        // definition.
        return !line.codeBlock && !isEscaped && range.location >= line.start + line.kind.marker && !isInCodeSpan(index, range);
    }

    /// Asked in text order, so the spans before the last answer are done with.
    bool isInCodeSpan(qsizetype index, TextRange range)
    {
        const StructureLine &line = m_lines[index];
        if (m_spansLine != index) {
            m_spansLine = index;
            m_nextSpan = 0;
            m_spans = MarkdownRegex::codeSpan().matches(contentOf(m_text, line));
        }
        const TextRange inLine = range.shifted(-line.start);
        while (m_nextSpan < m_spans.size() && m_spans[m_nextSpan].range().end() <= inLine.location)
            ++m_nextSpan;
        return m_nextSpan < m_spans.size() && m_spans[m_nextSpan].range().intersects(inLine);
    }

    QStringView m_text;
    const LineTable &m_lines;
    QList<Pattern::Match> m_spans; ///< the code spans of the line below
    qsizetype m_spansLine = -1;
    qsizetype m_nextSpan = 0;
};

/// The leading block with the note's properties is shown as code.
std::optional<LineSpan> markFrontMatter(LineTable &lines, qsizetype frontMatterEnd)
{
    if (frontMatterEnd <= 0 || lines.size() < 2)
        return {};
    qsizetype last = 1;
    while (last < lines.size() && lines[last].start < frontMatterEnd)
        ++last;
    --last;
    if (last == 0)
        return {};
    for (qsizetype index = 0; index <= last; ++index) {
        // Replacing the whole kind drops what the scan read there, so a property written as `-
        // item` gets no list level later.
        lines[index].kind = {.type = index == 0 || index == last ? Kind::Fence : Kind::Code};
        lines[index].codeBlock = 0;
    }
    return LineSpan{0, last};
}

/// Whether a section can begin with the line: no list goes on there, and no row above waits for it to become a table.
bool beginsAnew(const StructureLine &line, const StructureScan::State &above, QStringView text)
{
    // An indented or blank line may still belong to the list above, whose levels need all of its
    // lines together.
    const bool endsList = line.contentLength > 0 && !isSpaceOrTab(text[line.start].unicode());
    return (!above.inList || endsList) && line.kind.type != Kind::TableRule;
}

} // namespace

StructureSection::StructureSection(const StructureScan &scan, qsizetype start, State &state, const MayEnd &mayEnd)
    : before(state)
{
    const QStringView all = scan.text();
    qsizetype offset = start;
    while (offset < all.size() && (lines.isEmpty() || !mayEnd(offset, state, lines.size()))) {
        // Scanning a line changes the state. If the section ends before that line, the next
        // section must read it again from the same state.
        const State above = state;
        auto [line, codeInfo] = scan.line(offset, state);
        // From 128 lines on, the section ends at the first line that can begin another, which may
        // come much later in a long list. Front matter isn't split, since only the section at 0
        // marks it.
        if (lines.size() >= manyLines && offset >= scan.frontMatterEnd() && beginsAnew(line, above, all)) {
            state = above;
            break;
        }
        if (codeInfo)
            languages.append(CodeFence::language(*codeInfo));
        // An opening line has just added its language, so it and the lines behind it share that
        // count as their number.
        if (line.codeBlock)
            line.codeBlock = int(languages.size());
        offset = line.end();
        line.start -= start;
        lines.append(line);
    }
    // Behind a last terminator stands an empty line.
    if (offset == all.size() && (lines.isEmpty() || lines.last().length > lines.last().contentLength))
        lines.append({.start = offset - start, .kind = {.type = Kind::Blank}});
    lines.squeeze(); // a long note has thousands of sections

    const QStringView text = all.sliced(start, offset - start);
    if (start == 0)
        frontMatter = markFrontMatter(lines, scan.frontMatterEnd());
    markListLevels(text, lines);
    // Counted before `markTables`, which would otherwise strip these rows of their kind: their
    // rule stands in an earlier section. A row with a rule of its own ends the count.
    if (before.table == State::Rule || before.table == State::RowInTable) {
        while (tableGoesOn < lines.size() && lines[tableGoesOn].kind.type == Kind::TableRow && !startsTable(lines, tableGoesOn))
            ++tableGoesOn;
    }
    tables = markTables(lines, tableGoesOn);
    while (before.afterQuote && quoteGoesOn < lines.size() && lines[quoteGoesOn].kind.type == Kind::Quote)
        ++quoteGoesOn;
    callouts = markCallouts(text, lines, quoteGoesOn, before.inCallout);
    // Comes after the callouts, because it measures places against the markers that they change.
    references = FootnoteReferences(text, lines).find();
    for (qsizetype index = 0; index < lines.size(); ++index) {
        const StructureLine &line = std::as_const(lines)[index];
        if (!line.codeBlock)
            comments += Comments::signs(contentOf(text, line), line.start);
        if (line.kind.type == Kind::Heading)
            highestHeading = std::min(highestHeading, line.kind.level);
        if (line.kind.type != Kind::Footnote)
            continue;
        const QStringView content = contentOf(text, line);
        // In `[^n1]: text` the name starts behind the two characters of `[^`.
        definitions.append({content.sliced(2, footnoteNameEnd(content) - 2).toString(), index});
    }
}
