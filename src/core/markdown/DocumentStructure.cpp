#include "core/markdown/DocumentStructure.h"

#include "base/Trim.h"
#include "core/markdown/CodeFence.h"

#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Section = StructureSection;
using Sections = QList<StructureLines::Placed>;

/// Shorter sections than this are joined with what follows.
constexpr qsizetype fewLines = 32;

/// The place in the new text of one in the old; nowhere when it was edited.
std::optional<qsizetype> moved(qsizetype offset, TextRange edited, qsizetype change)
{
    if (offset <= edited.location)
        return offset;
    return offset >= edited.end() - change ? std::optional(offset + change) : std::nullopt;
}

/// Where a line of an old text begins whose kind the edit can change: one line back, because the edit may have joined its
/// terminator with another ("\r" and "\n"), or may let what stands above a section reach into it.
qsizetype firstSectionToRead(const StructureLines &lines, qsizetype offset)
{
    const qsizetype section = lines.sectionAt(offset);
    const StructureLines::Placed &placed = lines.sections()[section];
    return section > 0 && offset <= placed.start + placed.section->lines.first().end() ? section - 1 : section;
}

using FootnoteList = QList<Section::Footnote> Section::*;

/// Whether both name the same footnotes in the same order, as far as that can be told without the text around them.
bool haveSameFootnotes(const Sections &one, const Sections &other)
{
    const auto names = [](const Sections &sections, FootnoteList list) {
        QList<std::pair<QString, bool>> names;
        for (const auto &placed : sections) {
            for (const Section::Footnote &note : (*placed.section).*list)
                names.append({note.name, note.isInNote});
        }
        return names;
    };
    const auto hasComments = [](const StructureLines::Placed &placed) { return !placed.section->comments.isEmpty(); };
    return std::ranges::none_of(one, hasComments) && std::ranges::none_of(other, hasComments)
        && names(one, &Section::definitions) == names(other, &Section::definitions)
        && names(one, &Section::references) == names(other, &Section::references);
}

/// A block by its number, in its place; it may go on in the sections below that of its first line.
template <typename Block>
Block placedBlock(const Sections &sections, int number, int StructureLines::Placed::*countAbove, QList<Block> Section::*blocks,
                  qsizetype Section::*goesOn)
{
    auto below = std::upper_bound(sections.begin(), sections.end(), number,
                                  [countAbove](int at, const StructureLines::Placed &placed) { return at < placed.*countAbove; });
    const StructureLines::Placed &placed = *std::prev(below);
    Block block = ((*placed.section).*blocks)[number - placed.*countAbove];
    block.firstLine += placed.line;
    block.lastLine += placed.line;
    if constexpr (std::is_same_v<Block, CalloutBlock>)
        block.marker.location += placed.start;
    const auto reachesEnd = [&block](const StructureLines::Placed &above) {
        return block.lastLine == above.line + above.section->lines.size() - 1;
    };
    for (; below != sections.end() && reachesEnd(*std::prev(below)); ++below)
        block.lastLine += (*below->section).*goesOn;
    return block;
}

} // namespace

DocumentStructure::DocumentStructure(QStringView text, qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence,
                                     Dialect dialect)
    : m_editingClosingFence(editingClosingFence)
    , m_frontMatterEnd(frontMatterEnd)
    , m_dialect(dialect)
{
    const StructureScan scan(text, frontMatterEnd, editingClosingFence, dialect);
    Section::State state;
    qsizetype offset = 0;
    do {
        lines.append(std::make_shared<Section>(scan, offset, state, [](auto...) { return false; }));
        offset += lines.sections().last().section->length();
    } while (offset < text.size());
    frontMatterLines = lines.sections().first().section->frontMatter;
    numberFootnotes();
}

DocumentStructure DocumentStructure::updated(QStringView text, TextRange editedRange, qsizetype changeInLength,
                                             qsizetype frontMatterEnd, std::optional<qsizetype> editingClosingFence) const
{
    // What is read otherwise for its place is read again, too.
    TextRange region = editedRange;
    if (editingClosingFence)
        region = region.united({*editingClosingFence, 1});
    if (m_editingClosingFence) {
        const qsizetype below = std::max(*m_editingClosingFence + changeInLength, editedRange.end()); // text may stand in front now
        region = region.united({*m_editingClosingFence < editedRange.location ? *m_editingClosingFence : below, 1});
    }
    const auto oldFrontMatterEnd = moved(m_frontMatterEnd, editedRange, changeInLength);
    if (oldFrontMatterEnd != frontMatterEnd)
        region = region.united({0, std::max(frontMatterEnd, oldFrontMatterEnd.value_or(editedRange.end()))});

    const Sections &old = lines.sections();
    const qsizetype first = firstSectionToRead(lines, region.location);
    qsizetype next = first + 1; // the first old section that may be taken over
    const auto meetsOld = [&](qsizetype offset, const Section::State &state, qsizetype count) {
        if (offset < region.end() || count < fewLines)
            return false;
        while (next < old.size() && old[next].start + changeInLength < offset)
            ++next;
        return next < old.size() && old[next].start + changeInLength == offset && old[next].section->before == state;
    };

    DocumentStructure result(*this);
    result.m_editingClosingFence = editingClosingFence;
    result.m_frontMatterEnd = frontMatterEnd;
    result.lines = {};
    for (const auto &placed : old.first(first))
        result.lines.append(placed.section);
    const StructureScan scan(text, frontMatterEnd, editingClosingFence, m_dialect);
    Section::State state = old[first].section->before;
    qsizetype offset = old[first].start;
    do {
        result.lines.append(std::make_shared<Section>(scan, offset, state, meetsOld));
        offset += result.lines.sections().last().section->length();
    } while (offset < text.size() && !meetsOld(offset, state, fewLines));
    const qsizetype read = result.lines.sections().size();
    if (offset == text.size())
        next = old.size();
    for (const auto &placed : old.sliced(next))
        result.lines.append(placed.section);

    result.frontMatterLines = result.lines.sections().first().section->frontMatter;
    if (!haveSameFootnotes(old.sliced(first, next - first), result.lines.sections().sliced(first, read - first)))
        result.numberFootnotes();
    return result;
}

/// As on paper: first all that the text refers to, then what those notes refer to. What isn't printed comes last.
void DocumentStructure::numberFootnotes()
{
    footnoteNumbers.clear();
    QList<Comments::Sign> signs;
    for (const auto &placed : lines.sections()) {
        for (const Comments::Sign &sign : placed.section->comments)
            signs.append({placed.start + sign.place, placed.start + sign.line, sign.begins});
    }
    const QList<TextRange> comments = Comments::between(signs);
    QSet<QString> defined, printed;
    for (const auto &placed : lines.sections()) {
        for (const Section::Footnote &note : placed.section->definitions) {
            defined.insert(note.name);
            if (!Comments::hide(comments, placed.start + placed.section->lines[note.place].start))
                printed.insert(note.name);
        }
    }
    if (defined.isEmpty())
        return;
    const auto number = [this](const QString &name) {
        if (!footnoteNumbers.contains(name))
            footnoteNumbers.insert(name, int(footnoteNumbers.size()) + 1);
    };
    for (const bool isInNote : {false, true}) {
        for (const auto &placed : lines.sections()) {
            for (const Section::Footnote &mark : placed.section->references) {
                if (mark.isInNote == isInNote && printed.contains(mark.name) && !Comments::hide(comments, placed.start + mark.place))
                    number(mark.name);
            }
        }
    }
    for (const FootnoteList list : {&Section::references, &Section::definitions}) {
        for (const auto &placed : lines.sections()) {
            for (const Section::Footnote &note : (*placed.section).*list) {
                if (defined.contains(note.name))
                    number(note.name);
            }
        }
    }
}

// Blocks

QList<TableBlock> DocumentStructure::tables() const
{
    const auto &last = lines.sections().last();
    QList<TableBlock> all;
    for (int number = 0; number < last.table + int(last.section->tables.size()); ++number)
        all.append(table(number));
    return all;
}

QList<CalloutBlock> DocumentStructure::callouts() const
{
    const auto &last = lines.sections().last();
    QList<CalloutBlock> all;
    for (int number = 0; number < last.callout + int(last.section->callouts.size()); ++number)
        all.append(callout(number));
    return all;
}

TableBlock DocumentStructure::table(int number) const
{
    return placedBlock<TableBlock>(lines.sections(), number, &StructureLines::Placed::table, &Section::tables, &Section::tableGoesOn);
}

CalloutBlock DocumentStructure::callout(int number) const
{
    return placedBlock<CalloutBlock>(lines.sections(), number, &StructureLines::Placed::callout, &Section::callouts, &Section::quoteGoesOn);
}

QString DocumentStructure::codeLanguage(int block) const
{
    if (block == 0)
        return frontMatterLines ? u"yaml"_s : QString();
    const auto next = std::lower_bound(lines.sections().begin(), lines.sections().end(), block,
                                       [](const auto &placed, int codeBlock) { return placed.codeBlock < codeBlock; });
    const StructureLines::Placed &placed = *std::prev(next);
    return placed.section->languages.value(block - placed.codeBlock - 1);
}

std::optional<LineSpan> DocumentStructure::codeBlockLines(qsizetype line) const
{
    const std::optional<int> block = lines[line].codeBlock;
    if (!block)
        return {};
    // The lines of a block stand together, and it may be as long as the note: its ends are found in growing steps.
    const auto end = [&](int direction) {
        qsizetype at = line;
        for (qsizetype step = 1; step > 0;) {
            const qsizetype next = at + direction * step;
            const bool isInBlock = next >= 0 && next < lines.size() && lines[next].codeBlock == block;
            at = isInBlock ? next : at;
            step = isInBlock ? step * 2 : step / 2;
        }
        return at;
    };
    return LineSpan{end(-1), end(1)};
}

// Footnotes

QString DocumentStructure::footnoteName(qsizetype line) const
{
    const StructureLines::Placed &placed = lines.sections()[lines.sectionOfLine(line)];
    const auto &notes = placed.section->definitions;
    const auto note = std::lower_bound(notes.begin(), notes.end(), line - placed.line,
                                       [](const Section::Footnote &note, qsizetype at) { return note.place < at; });
    return note != notes.end() && note->place == line - placed.line ? note->name : QString();
}

QHash<QString, qsizetype> DocumentStructure::footnoteLines() const
{
    QHash<QString, qsizetype> found;
    for (const auto &placed : lines.sections()) {
        for (const Section::Footnote &note : placed.section->definitions) {
            if (!found.contains(note.name))
                found.insert(note.name, placed.line + note.place);
        }
    }
    return found;
}

std::optional<qsizetype> DocumentStructure::footnoteLine(const QString &name) const
{
    return firstOf(name, &Section::definitions, &StructureLines::Placed::line);
}

std::optional<qsizetype> DocumentStructure::footnoteFirstReference(const QString &name) const
{
    return firstOf(name, &Section::references, &StructureLines::Placed::start);
}

std::optional<qsizetype> DocumentStructure::firstOf(const QString &name, QList<Section::Footnote> Section::*list,
                                                    qsizetype StructureLines::Placed::*above) const
{
    if (!footnoteNumbers.contains(name))
        return {};
    for (const auto &placed : lines.sections()) {
        for (const Section::Footnote &note : (*placed.section).*list) {
            if (note.name == name)
                return placed.*above + note.place;
        }
    }
    return {};
}

// Lines

qsizetype DocumentStructure::lineIndex(qsizetype position) const
{
    const StructureLines::Placed &placed = lines.sections()[lines.sectionAt(position)];
    const auto &inside = placed.section->lines;
    const auto next = std::upper_bound(inside.begin(), inside.end(), position - placed.start,
                                       [](qsizetype place, const StructureLine &line) { return place < line.start; });
    return placed.line + std::max<qsizetype>(next - inside.begin() - 1, 0);
}

std::optional<StructureLine> DocumentStructure::lineBeside(qsizetype line, int distance) const
{
    const qsizetype index = line + distance;
    return index >= 0 && index < lines.size() ? std::optional(lines[index]) : std::nullopt;
}

/// Where the footnotes begin that stand below all other text, and otherwise the text's end.
qsizetype DocumentStructure::closingFootnotes() const
{
    qsizetype start = lines.last().end();
    for (auto line = lines.end(); line != lines.begin();) {
        const StructureLine above = *--line;
        if (above.kind.type == StructureLineKind::Footnote)
            start = above.start;
        else if (above.contentLength > 0 && above.level == 0) // further paragraphs of a footnote are indented
            break;
    }
    return start;
}

std::optional<TextRange> DocumentStructure::sectionBody(qsizetype headingLine) const
{
    const StructureLine heading = lines[headingLine];
    if (heading.kind.type != StructureLineKind::Heading)
        return {};
    std::optional<qsizetype> end;
    qsizetype from = headingLine + 1;
    for (const auto &placed : lines.sections().sliced(lines.sectionOfLine(headingLine))) {
        if (placed.section->highestHeading > heading.kind.level)
            continue;
        const auto &inside = placed.section->lines;
        const auto next = std::find_if(inside.begin() + std::clamp<qsizetype>(from - placed.line, 0, inside.size()), inside.end(),
                                       [&heading](const StructureLine &line) {
                                           return line.kind.type == StructureLineKind::Heading && line.kind.level <= heading.kind.level;
                                       });
        if (next != inside.end()) {
            end = placed.start + next->start;
            break;
        }
    }
    const TextRange body = TextRange::between(heading.end(), end ? *end : std::max(heading.end(), closingFootnotes()));
    return body.isEmpty() ? std::nullopt : std::optional(body);
}

std::optional<qsizetype> DocumentStructure::footnoteDefinitionEnd(const QString &name) const
{
    const auto line = footnoteLine(name);
    return line ? std::optional(lines[*line].contentEnd()) : std::nullopt;
}

std::optional<qsizetype> DocumentStructure::footnoteReferenceEnd(const QString &name) const
{
    const auto place = footnoteFirstReference(name);
    return place ? std::optional(*place + name.size() + 3) : std::nullopt;
}

std::optional<DocumentStructure::FenceMarker> DocumentStructure::fenceMarker(QStringView text, TextRange line)
{
    const QStringView content = text.sliced(line.location, line.length);
    const QStringView blanks = Trim::leadingSpacesAndTabs(content);
    const auto fence = CodeFence::marks(content.sliced(blanks.size()));
    return fence ? std::optional(FenceMarker{fence->mark, fence->count, line.location + blanks.size() + fence->count}) : std::nullopt;
}

bool operator==(const DocumentStructure &one, const DocumentStructure &other)
{
    const auto fences = [](const DocumentStructure &structure) {
        QStringList languages;
        for (const auto &placed : structure.lines.sections())
            languages += placed.section->languages;
        return languages;
    };
    const auto references = [](const DocumentStructure &structure) {
        QHash<QString, std::optional<qsizetype>> places;
        for (auto note = structure.footnoteNumbers.cbegin(); note != structure.footnoteNumbers.cend(); ++note)
            places.insert(note.key(), structure.footnoteFirstReference(note.key()));
        return places;
    };
    return one.lines == other.lines && one.tables() == other.tables() && one.callouts() == other.callouts()
        && fences(one) == fences(other) && one.frontMatterLines == other.frontMatterLines
        && one.footnoteNumbers == other.footnoteNumbers && one.footnoteLines() == other.footnoteLines()
        && references(one) == references(other);
}
