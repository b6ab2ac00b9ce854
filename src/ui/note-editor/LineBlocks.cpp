/*
 * Groups neighbouring lines into blocks and derives from that how lines look and which must be
 * laid out again after an edit. group and areTogether are the base: edges, the search for a
 * reading direction and the comparison of lines all ask them. After an edit, editedParts splits it
 * into stretches of lines, and changedLines takes these with the structures before and after to
 * find further lines whose look has changed. Lines without letters borrow their direction from
 * others, so an edit can reach lines that it never touched.
 */
#include "ui/note-editor/LineBlocks.h"

#include "base/ReadingDirection.h"
#include "core/markdown/Indentation.h"

namespace {

// The block that a line joins. None joins nothing, not even another line of None.
enum class Group { None, Callout, List, Quote, Code };

// The order decides where several hold: a callout's line is a quote line too, and a quote line may
// hold code. Code is asked last, so code inside a quote stays part of the quote.
Group group(const StructureLine &line)
{
    if (line.callout)
        return Group::Callout;
    if (line.kind.isListItem())
        return Group::List;
    if (line.kind.type == StructureLineKind::Quote)
        return Group::Quote;
    return line.codeBlock ? Group::Code : Group::None;
}

/// A line of one text, with what its look depends on around it.
struct Place {
    // Keeps a reference to the structure, which must outlive it, but its own copy of the line.
    Place(const DocumentStructure &structure, qsizetype index) : structure(structure), index(index), line(structure.lines[index]) {}

    const DocumentStructure &structure;
    const qsizetype index;
    const StructureLine line;

    std::optional<StructureLine> above() const { return structure.lineBeside(index, -1); }
    std::optional<StructureLine> below() const { return structure.lineBeside(index, 1); }
};

// Compares only whether there is a table, code block or callout, not which one, because the two
// lines may come from different structures, where the same block needn't have the same number.
bool readAlike(const StructureLine &one, const StructureLine &other)
{
    return one.kind == other.kind && one.level == other.level && one.quote == other.quote
        && one.table.has_value() == other.table.has_value() && one.codeBlock.has_value() == other.codeBlock.has_value()
        && one.callout.has_value() == other.callout.has_value();
}

std::optional<Qt::LayoutDirection> directionOf(const StructureLine &line, QStringView text)
{
    // The line marker is skipped, so that only what is written behind it counts; the minimum keeps
    // the slice within a line that is shorter than its marker. Nothing is answered for a line
    // without letters.
    return readingDirection(text.sliced(line.start, line.contentLength).sliced(std::min(line.kind.marker, line.contentLength)));
}

constexpr qsizetype reach = 20; // in a long list of numbers, the others tell nothing

/// The lines of a block before or behind one of them, up to the first one with letters, which is the last one answered.
template <typename Visit>
void visitUpToLetters(const DocumentStructure &structure, qsizetype line, QStringView text, int step, Visit visit)
{
    // Visits 20 neighbours at most and stops earlier where the block ends.
    for (qsizetype at = line; std::abs(at - line) < reach; at += step) {
        const auto next = structure.lineBeside(at, step);
        if (!next || !LineBlocks::areTogether(structure.lines[at], *next))
            return;
        const auto direction = directionOf(*next, text);
        visit(*next, direction);
        if (direction)
            return;
    }
}

/// Code and tables say nothing about the text around them.
bool isText(const StructureLine &line)
{
    using Kind = StructureLineKind;
    return !line.codeBlock && !line.table && line.kind.type != Kind::Rule && line.kind.type != Kind::ImageRow;
}

/// What is begun below a text will most likely be read as that is.
std::optional<Qt::LayoutDirection> directionAbove(const DocumentStructure &structure, qsizetype line, QStringView text)
{
    // Pays no heed to blocks, unlike visitUpToLetters: any line of text within the 20 above can
    // give the direction, while code, tables and rules are passed over.
    for (qsizetype at = line - 1; at >= std::max<qsizetype>(0, line - reach); --at) {
        const StructureLine above = structure.lines[at];
        const auto direction = isText(above) ? directionOf(above, text) : std::nullopt;
        if (direction)
            return direction;
    }
    return {};
}

/// Only the first letter of a line says where it begins.
bool mayTurnRound(const StructureLine &line, QStringView text, const TextEdit &edit)
{
    const qsizetype start = line.start + std::min(line.kind.marker, line.contentLength);
    // Letters between the line marker and the edit already fix the direction, whatever comes
    // behind them.
    const bool isBehindLetters = readingDirection(text.sliced(start, std::max<qsizetype>(0, edit.range.location - start))).has_value();
    // Removed text may have held the first letter, so any removal counts; added text counts only
    // if it has letters, and a typed digit changes nothing.
    const bool isAboutLetters = !edit.oldRange().isEmpty() || readingDirection(text.sliced(edit.range.location, edit.range.length));
    return isText(line) && !isBehindLetters && isAboutLetters;
}

/// The lines without letters that go along with edited ones.
QList<TextRange> followingLines(const DocumentStructure &structure, qsizetype first, qsizetype last, QStringView text)
{
    // Upwards only lines of the same block can depend on the edited ones, as startsAtRight looks
    // down no further than that. Downwards other lines can too, because directionAbove crosses
    // blocks; so the second loop runs on until a line of text has letters of its own.
    QList<TextRange> lines;
    visitUpToLetters(structure, first, text, -1, [&lines](const StructureLine &above, auto direction) {
        if (!direction)
            lines.append(above.range());
    });
    for (qsizetype at = last + 1; at < std::min(structure.lines.size(), last + reach); ++at) {
        const StructureLine below = structure.lines[at];
        if (isText(below) && directionOf(below, text))
            break;
        if (isText(below))
            lines.append(below.range());
    }
    return lines;
}

// Nothing stands both for no callout and for one whose kind isn't known; readAlike has told these
// two apart before.
std::optional<CalloutKind> calloutKind(const Place &place)
{
    const auto callout = place.line.callout;
    return callout ? place.structure.callout(*callout).kind : std::nullopt;
}

/// A heading with nothing below it can't be folded.
bool hasSection(const Place &place)
{
    // The empty last line of a text is no section. A heading of level 2 has one if level 3
    // follows, but not if level 1 or 2 does.
    const auto below = place.below();
    return below && below->length > 0
        && (below->kind.type != StructureLineKind::Heading || below->kind.level > place.line.kind.level);
}

/// How a neighbour shapes the edge between the two: bars join it at its depth.
int joint(const Place &place, const std::optional<StructureLine> &neighbour)
{
    // Zero means an open edge. A joined neighbour gives 1 without quote nesting, and 3 at depth 2,
    // so a change of its depth alone makes the line look different.
    if (!neighbour || !LineBlocks::areTogether(place.line, *neighbour))
        return 0;
    return neighbour->quote ? 1 + neighbour->quote->depth : 1;
}

bool lookAlike(const Place &one, const Place &other)
{
    if (!readAlike(one.line, other.line))
        return false;
    // A fold mark comes and goes with the section, and the first line of the text isn't taken as
    // like one further down.
    if (one.line.kind.type == StructureLineKind::Heading)
        return hasSection(one) == hasSection(other) && (one.index == 0) == (other.index == 0);
    if (group(one.line) == Group::None)
        return true;
    return calloutKind(one) == calloutKind(other) && joint(one, one.above()) == joint(other, other.above())
        && joint(one, one.below()) == joint(other, other.below());
}

} // namespace

// Two callouts or two code blocks right below each other stay apart, as they must be the same one.
// The test gives the same answer with its lines swapped, which visitUpToLetters relies on when it
// goes upwards.
bool LineBlocks::areTogether(const StructureLine &line, const StructureLine &next)
{
    const Group kind = group(line);
    return kind != Group::None && kind == group(next) && line.callout == next.callout
        && (kind != Group::Code || line.codeBlock == next.codeBlock);
}

LineBlocks::Edges LineBlocks::edges(const DocumentStructure &structure, qsizetype line)
{
    const Place place{structure, line};
    const auto above = place.above();
    const auto below = place.below();
    return {!above || !areTogether(*above, place.line), !below || !areTogether(place.line, *below)};
}

bool LineBlocks::startsAtRight(const DocumentStructure &structure, qsizetype line, QStringView text)
{
    // A line with letters is answered with false even if they run from right to left: its own text
    // decides there.
    if (!isText(structure.lines[line]) || directionOf(structure.lines[line], text))
        return false;
    std::optional<Qt::LayoutDirection> found;
    // The block's lines above go first; those below are asked only if they gave no direction. Each
    // visit overwrites `found`, but the walk ends at the first direction, so that one remains.
    for (const int step : {-1, 1}) {
        if (!found)
            visitUpToLetters(structure, line, text, step, [&found](const StructureLine &, auto direction) { found = direction; });
    }
    return (found ? found : directionAbove(structure, line, text)) == Qt::RightToLeft;
}

std::optional<LineSpan> LineBlocks::closedCodeBlock(const DocumentStructure &structure, qsizetype line)
{
    const auto &front = structure.frontMatterLines;
    if (front && line >= front->first && line <= front->last)
        return {};
    const auto block = structure.codeBlockLines(line);
    const auto isFence = [&](qsizetype at) { return structure.lines[at].kind.isFence(); };
    // A block of one line would have the same fence as first and last, and isn't closed.
    return block && block->first < block->last && isFence(block->first) && isFence(block->last) ? block : std::nullopt;
}

QString LineBlocks::leadOfCode(const DocumentStructure &structure, qsizetype line, const TextStore &store)
{
    const auto block = structure.codeBlockLines(line);
    return block ? Indentation::ofCode(store.view(structure.lines[block->first].contentRange())) : QString();
}

TextRange LineBlocks::withoutHalfFences(const DocumentStructure &structure, TextRange range)
{
    const qsizetype first = structure.lineIndex(range.location), last = structure.lineIndex(range.end());
    const auto block = first < last ? closedCodeBlock(structure, first) : std::nullopt;
    // The range stays as it is if it lies in one line, goes beyond the block or touches neither
    // fence line.
    if (!block || last > block->last || (first > block->first && last < block->last))
        return range;
    // With both fence lines touched, even partly, the range grows to the whole block.
    if (first == block->first && last == block->last)
        return TextRange::between(structure.lines[first].start, structure.lines[last].contentEnd());
    const qsizetype start = std::max(range.location, structure.lines[block->first + 1].start);
    return TextRange::between(start, std::max(start, std::min(range.end(), structure.lines[block->last - 1].contentEnd())));
}

QList<TextEdit> LineBlocks::editedParts(const DocumentStructure &after, const TextEdit &edit)
{
    if (edit.places.isEmpty())
        return {edit};
    QList<TextEdit> parts;
    qsizetype end = 0; // of the lines of the last part
    // Relies on the places being in the order of the text. One that begins on the lines of the
    // last part is merged into it: two places on a line that add 2 characters each become one part
    // with a delta of 4.
    for (const TextEdit::Place &place : edit.places) {
        const qsizetype delta = place.now.length - place.before.length;
        if (place.now.location < end) {
            parts.last().range = parts.last().range.united(place.now);
            parts.last().delta += delta;
        } else {
            parts.append({place.now, delta, true});
        }
        if (place.now.end() > end)
            end = after.lines[after.lineIndex(place.now.end())].end();
    }
    return parts;
}

// Lines of parts that change text are left out, as they were edited anyway; the others are
// compared with the lines they were before. The result isn't sorted and can name a line twice,
// since followers and footnotes are added without a look at what is there.
QList<TextRange> LineBlocks::changedLines(const DocumentStructure &before, const DocumentStructure &after, QStringView text,
                                          const QList<TextEdit> &parts)
{
    QList<TextRange> changed;
    const auto add = [&](TextRange line) {
        if (!changed.isEmpty() && changed.last().end() == line.location)
            changed.last().length += line.length;
        else
            changed.append(line);
    };
    const LineSpan span = after.lines.changedSince(before.lines);
    const qsizetype end = std::min(span.last + 2, after.lines.size());
    qsizetype line = std::max<qsizetype>(0, span.first - 1); // a line's look hangs on its neighbours, too
    qsizetype growth = 0, shift = 0; // of the text up to there, and from a line to where it stood
    const auto compareUntil = [&](qsizetype next) {
        for (; line < next; ++line) {
            const qsizetype old = line + shift;
            // A line with no counterpart in the old text counts as changed.
            if (old < 0 || old >= before.lines.size() || !lookAlike({before, old}, {after, line}))
                add(after.lines[line].range());
        }
    };
    QList<TextRange> following;
    for (const TextEdit &part : parts) {
        const qsizetype first = after.lineIndex(part.range.location), behind = after.lineIndex(part.range.end());
        const qsizetype last = behind - (after.lines[behind].start == part.range.end()); // perhaps nothing in that one was edited
        if (part.changesText) {
            compareUntil(std::min(first, end));
            line = std::max(line, last + 1);
        }
        growth += part.delta;
        shift = before.lineIndex(part.range.end() - growth) - behind;
        if (last > first || mayTurnRound(after.lines[first], text, part))
            following += followingLines(after, first, std::max(first, last), text);
    }
    compareUntil(end);
    // The end less one is the last character of the range, not the start of the next line; the
    // maximum covers an empty last line.
    for (const TextRange lines : std::as_const(changed)) // what has become code, for one, says no longer where the text below begins
        following += followingLines(after, after.lineIndex(lines.location), after.lineIndex(std::max(lines.location, lines.end() - 1)), text);
    if (before.footnoteNumbers != after.footnoteNumbers) {
        // Any footnote may show another number now, so each line with such a sign is added. The
        // search resumes behind the line just added, which keeps a line with two signs from being
        // added twice here.
        for (qsizetype at = text.indexOf(u"[^"); at >= 0; at = text.indexOf(u"[^", changed.last().end()))
            changed.append(after.lines[after.lineIndex(at)].range());
    }
    return changed + following;
}
