#include "core/markdown/DocumentStructure.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/StructureScan.h"

#include <algorithm>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

using Trim::isSpaceOrTab;
using Kind = StructureLineKind;
using LineTable = QList<StructureLine>;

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

QList<TableBlock> markTables(LineTable &lines)
{
    QList<TableBlock> tables;
    for (qsizetype index = 0; index < lines.size();) {
        if (!startsTable(lines, index)) {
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
    if (line.quote && line.quote->depth > 1)
        line.kind.marker = std::min<qsizetype>(line.contentLength, 2);
    if (line.quote && (line.quote->depth > 1 || !line.quote->list))
        line.quote.reset();
}

std::optional<CalloutBlock> calloutHead(QStringView text, const StructureLine &line)
{
    if (!line.quote || line.quote->depth != 1 || line.quote->list)
        return {};
    const qsizetype start = line.start + line.kind.marker;
    const auto marker = Callout::marker(text, start, line.contentEnd());
    if (!marker)
        return {};
    return CalloutBlock{.kind = Callout::known(marker->name), .name = marker->name, .marker = {start, marker->length}};
}

QList<CalloutBlock> markCallouts(QStringView text, LineTable &lines)
{
    QList<CalloutBlock> callouts;
    for (qsizetype index = 0; index < lines.size(); ++index) {
        if (lines[index].kind.type != Kind::Quote)
            continue;
        qsizetype end = index;
        while (end < lines.size() && lines[end].kind.type == Kind::Quote)
            ++end;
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

/// Gives footnotes their numbers in the order of their first references.
class FootnoteNumbering {
public:
    FootnoteNumbering(QStringView text, DocumentStructure &structure)
        : m_text(text)
        , m_structure(structure)
    {
    }

    void run()
    {
        QList<QString> names;
        for (qsizetype index = 0; index < m_structure.lines.size(); ++index) {
            const StructureLine &line = m_structure.lines[index];
            if (line.kind.type != Kind::Footnote)
                continue;
            const QStringView content = contentOf(m_text, line);
            names.append(content.sliced(2, footnoteNameEnd(content) - 2).toString());
            m_structure.footnoteNames.insert(index, names.last());
            if (!m_structure.footnoteLines.contains(names.last()))
                m_structure.footnoteLines.insert(names.last(), index);
        }
        if (names.isEmpty())
            return;
        numberReferences();
        for (const QString &name : names)
            number(name);
    }

private:
    bool number(const QString &name)
    {
        if (m_structure.footnoteNumbers.contains(name))
            return false;
        m_structure.footnoteNumbers.insert(name, int(m_structure.footnoteNumbers.size()) + 1);
        return true;
    }

    void numberReferences()
    {
        qsizetype line = 0;
        for (qsizetype start = m_text.indexOf(u'['); start >= 0; start = m_text.indexOf(u'[', start + 1)) {
            if (!m_text.sliced(start).startsWith(u"[^"))
                continue;
            qsizetype end = start + 2;
            while (end < m_text.size() && m_text[end] != u']' && m_text[end] != u'[' && !CharacterClasses::isSpace(m_text[end].unicode()))
                ++end;
            if (end == start + 2 || end == m_text.size() || m_text[end] != u']')
                continue;
            while (line + 1 < m_structure.lines.size() && m_structure.lines[line + 1].start <= start)
                ++line;
            const QString name = m_text.sliced(start + 2, end - start - 2).toString();
            if (m_structure.footnoteLines.contains(name) && isReference(line, {start, end + 1 - start}) && number(name))
                m_structure.footnoteFirstReferences.insert(name, start);
        }
    }

    /// Not in code, not in a table, and not the label of a definition itself.
    bool isReference(qsizetype index, TextRange range)
    {
        const StructureLine &line = m_structure.lines[index];
        if (line.kind.type == Kind::Fence || line.kind.type == Kind::Code || line.kind.isTable())
            return false;
        return range.location >= line.start + line.kind.marker && !isInCodeSpan(index, range);
    }

    /// Asked in text order, so the spans before the last answer are done with.
    bool isInCodeSpan(qsizetype index, TextRange range)
    {
        const StructureLine &line = m_structure.lines[index];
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
    DocumentStructure &m_structure;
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
        lines[index].kind = {.type = index == 0 || index == last ? Kind::Fence : Kind::Code};
        lines[index].codeBlock = 0;
    }
    return LineSpan{0, last};
}

} // namespace

DocumentStructure::DocumentStructure(QStringView text, qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence)
    : DocumentStructure(std::make_shared<StructureScan>(text, frontMatterEnd, editingClosingFence), text)
{
}

DocumentStructure DocumentStructure::updated(QStringView text, TextRange editedRange, qsizetype changeInLength,
                                             qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence) const
{
    const StructureScan::Edit edit{*m_scan, editedRange, changeInLength};
    return DocumentStructure(std::make_shared<StructureScan>(text, frontMatterEnd, editingClosingFence, edit), text);
}

DocumentStructure::DocumentStructure(std::shared_ptr<const StructureScan> scan, QStringView text)
    : lines(scan->lines)
    , m_scan(std::move(scan))
{
    for (qsizetype index = 0; index < m_scan->languages.size(); ++index)
        codeLanguages.insert(int(index) + 1, m_scan->languages[index]);
    frontMatterLines = markFrontMatter(lines, m_scan->frontMatterEnd);
    if (frontMatterLines)
        codeLanguages.insert(0, u"yaml"_s);
    markListLevels(text, lines);
    tables = markTables(lines);
    callouts = markCallouts(text, lines);
    FootnoteNumbering(text, *this).run();
}

qsizetype DocumentStructure::lineIndex(qsizetype position) const
{
    const auto next = std::upper_bound(lines.begin(), lines.end(), position,
                                       [](qsizetype place, const StructureLine &line) { return place < line.start; });
    return std::max<qsizetype>(next - lines.begin() - 1, 0);
}

std::optional<LineSpan> DocumentStructure::codeBlockLines(qsizetype line) const
{
    const std::optional<int> block = lines[line].codeBlock;
    if (!block)
        return {};
    // The lines of a block stand together, and it may be as long as the note: its ends are found by halving.
    const auto isInBlock = [&block](const StructureLine &other) { return other.codeBlock == block; };
    const auto isOutside = [&block](const StructureLine &other) { return other.codeBlock != block; };
    const auto here = lines.begin() + line;
    return LineSpan{std::partition_point(lines.begin(), here, isOutside) - lines.begin(),
                    std::partition_point(here, lines.end(), isInBlock) - lines.begin() - 1};
}

std::optional<TextRange> DocumentStructure::sectionBody(qsizetype headingLine) const
{
    const StructureLineKind &heading = lines[headingLine].kind;
    if (heading.type != StructureLineKind::Heading)
        return {};
    const auto endsSection = [&heading](const StructureLine &line) {
        return line.kind.type == StructureLineKind::Heading && line.kind.level <= heading.level;
    };
    const auto next = std::find_if(lines.begin() + headingLine + 1, lines.end(), endsSection);
    const TextRange body = TextRange::between(lines[headingLine].end(), (next - 1)->end());
    return body.isEmpty() ? std::nullopt : std::optional(body);
}

std::optional<qsizetype> DocumentStructure::footnoteDefinitionEnd(const QString &name) const
{
    const auto line = footnoteLines.constFind(name);
    return line == footnoteLines.cend() ? std::nullopt : std::optional(lines[*line].contentEnd());
}

std::optional<qsizetype> DocumentStructure::footnoteReferenceEnd(const QString &name) const
{
    const auto start = footnoteFirstReferences.constFind(name);
    return start == footnoteFirstReferences.cend() ? std::nullopt : std::optional(*start + name.size() + 3);
}

std::optional<DocumentStructure::FenceMarker> DocumentStructure::fenceMarker(QStringView text, TextRange line)
{
    qsizetype start = line.location;
    while (start < line.end() && start < line.location + 3 && text[start] == u' ')
        ++start;
    if (start == line.end() || (text[start] != u'`' && text[start] != u'~'))
        return {};
    qsizetype end = start;
    while (end < line.end() && text[end] == text[start])
        ++end;
    if (end - start < 3)
        return {};
    return FenceMarker{text[start].unicode(), end - start, end};
}

bool operator==(const DocumentStructure &one, const DocumentStructure &other)
{
    const auto fields = [](const DocumentStructure &structure) {
        return std::tie(structure.lines, structure.tables, structure.codeLanguages, structure.callouts,
                        structure.footnoteNames, structure.footnoteLines, structure.footnoteNumbers,
                        structure.footnoteFirstReferences, structure.frontMatterLines);
    };
    return fields(one) == fields(other);
}
