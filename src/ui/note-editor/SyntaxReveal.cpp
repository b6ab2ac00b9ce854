#include "ui/note-editor/SyntaxReveal.h"

#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/StylesOverLines.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/note-editor/TableLines.h"
#include "ui/writing/MissingFile.h"

#include <algorithm>
#include <utility>

using Kind = InlineSpan::Kind;
using LineKind = StructureLineKind;

namespace {

/// Spans that open up while the caret is in them.
bool opensUp(const InlineSpan &span)
{
    switch (span.kind) {
    case Kind::Bold: case Kind::Italic: case Kind::Code: case Kind::Strike: case Kind::Highlight:
    case Kind::WikiLink: case Kind::Escape: case Kind::AngleLink:
        return true;
    default:
        return false;
    }
}

TextRange movedBy(const TextEdit &edit, TextRange range)
{
    return TextRange::between(edit.moved(range.location), edit.moved(range.end()));
}

InlineSpan movedBy(const TextEdit &edit, const InlineSpan &span)
{
    return {span.kind, movedBy(edit, span.range), movedBy(edit, span.open), movedBy(edit, span.close), span.target};
}

} // namespace

SyntaxReveal::SyntaxReveal(const EditorManner &manner, const TextStore &store, const LiveStructure &lines, const DrawnBlocks &blocks,
                           const QString &folder)
    : m_manner(manner)
    , m_store(store)
    , m_lines(lines)
    , m_blocks(blocks)
    , m_folder(folder)
{
}

// What shows

const PlacedBlock *SyntaxReveal::drawnBlock(const StructureLine &line) const
{
    const PlacedBlock *placed = m_blocks.at(line.start);
    const auto isText = [&] { return m_manner.opensRules ? showsLineMarker(line) : isOpen(line); };
    return placed && !(placed->block->opensAtCaret() && isText()) ? placed : nullptr;
}

bool SyntaxReveal::isRevealed(const InlineSpan &span, const QList<TextRange> &revealed) const
{
    // A link opens in a dialog of its own, never in the text.
    if (m_mode != Mode::Editing || span.kind == Kind::Link)
        return m_mode == Mode::Always;
    return revealed.contains(span.range);
}

bool SyntaxReveal::opensAtCaret(const InlineSpan &span, const QList<InlineSpan> &line) const
{
    const auto isLinkAround = [&span](const InlineSpan &other) { return other.kind == Kind::Link && other.range.contains(span.range); };
    const bool isOfLink = span.kind == Kind::Escape && std::ranges::any_of(line, isLinkAround);
    return m_mode == Mode::Always || (m_mode == Mode::Editing && opensUp(span) && !isOfLink);
}

bool SyntaxReveal::showsFence(qsizetype line) const
{
    return !m_manner.hidesFences || m_mode == Mode::Always || m_shownFences.contains(m_lines.lines()[line].start);
}

std::optional<TextRange> SyntaxReveal::calloutMarker(const StructureLine &line) const
{
    if (!line.callout)
        return {};
    const TextRange marker = m_lines.structure().callout(*line.callout).marker;
    return line.contentRange().contains(marker.location) ? std::optional(marker) : std::nullopt;
}

// The markup of a line

qsizetype SyntaxReveal::prefixLength(const StructureLine &line) const
{
    return m_lines.isTitle(line) ? std::max(line.kind.marker, m_lines.titleLine()->marker.length) : line.kind.marker;
}

LineSyntax SyntaxReveal::syntax(const StructureLine &line, const QList<TextRange> &revealed) const
{
    LineSyntax syntax;
    if (const PlacedBlock *placed = drawnBlock(line)) {
        for (const TextRange atom : placed->block->atoms())
            syntax.atoms.append(atom.shifted(placed->range.location));
        return syntax;
    }
    if (m_manner.tables == TableMode::Cells && line.table && line.kind.type == LineKind::TableRow) {
        for (const TextRange gap : TableLines::gaps(m_store.view(line.contentRange())))
            syntax.hiddenMarkers.append(gap.shifted(line.start));
        return syntax;
    }
    switch (line.kind.type) {
    case LineKind::Blank: case LineKind::Fence: case LineKind::Code: case LineKind::TableRow: case LineKind::TableRule:
    case LineKind::Rule:
        return syntax;
    default:
        break;
    }

    const bool canShow = line.kind.type == LineKind::Heading || line.kind.type == LineKind::Footnote;
    if (m_lines.isTitle(line)) {
        syntax.marker = m_lines.titleLine()->marker;
    } else if (line.kind.marker > 0 && !(canShow && showsLineMarker(line))) {
        const auto callout = calloutMarker(line);
        const qsizetype end = callout && showsLineMarker(line) ? callout->location : line.start + line.kind.marker;
        syntax.marker = TextRange::between(line.start, end);
    }

    syntax.spans = inlineSpans(line);
    for (const InlineSpan &span : std::as_const(syntax.spans)) {
        if (span.kind == Kind::Footnote || span.kind == Kind::ImageText || span.kind == Kind::Image) {
            const auto isLabel = [&] { return m_manner.marksMissingFiles && MissingFile::behind(span, m_store.view(line.contentRange()), m_folder); };
            if (m_mode != Mode::Always && (span.kind == Kind::Footnote || isLabel()))
                syntax.atoms.append(span.range);
        } else if (!isRevealed(span, revealed)) {
            for (const TextRange marker : {span.open, span.close}) {
                if (!marker.isEmpty())
                    syntax.hiddenMarkers.append(marker);
            }
        }
    }
    return syntax;
}

QList<InlineSpan> SyntaxReveal::inlineSpans(const StructureLine &line) const
{
    if (line.codeBlock)
        return {};
    if (std::exchange(m_spansGeneration, m_lines.generation()) != m_lines.generation())
        m_spans.clear();
    const auto known = m_spans.constFind(line.start);
    if (known != m_spans.cend())
        return *known;
    const qsizetype prefix = prefixLength(line);
    const TextRange content{line.start + prefix, std::max<qsizetype>(0, line.contentLength - prefix)};
    QList<InlineSpan> spans = InlineAnalyzer::spans(m_store.text(), content, !m_lines.isTitle(line), m_manner.dialect);
    if (StylesOverLines::isPlain(line)) {
        if (const Paragraph *paragraph = paragraphAt(line.start))
            spans += InlineAnalyzer::cutToLine(paragraph->placedSpans(), content);
    }
    if (m_spans.size() > 1000) // a long note being measured
        m_spans.clear();
    m_spans.insert(line.start, spans);
    return spans;
}

QList<InlineSpan> SyntaxReveal::Paragraph::placedSpans() const
{
    QList<InlineSpan> placed = spans;
    for (InlineSpan &span : placed) {
        for (TextRange *part : {&span.range, &span.open, &span.close})
            part->location += range.location;
    }
    return placed;
}

std::optional<TextRange> SyntaxReveal::plainLinesAround(qsizetype index) const
{
    return StylesOverLines::paragraphAround(m_lines.structure(), index);
}

/// The paragraph around a plain line, if it has emphasis across line ends.
const SyntaxReveal::Paragraph *SyntaxReveal::paragraphAt(qsizetype lineStart) const
{
    const auto below = std::upper_bound(m_paragraphs.cbegin(), m_paragraphs.cend(), lineStart,
                                        [](qsizetype at, const Paragraph &other) { return at < other.range.location; });
    if (below != m_paragraphs.cbegin() && std::prev(below)->range.contains(lineStart))
        return &*std::prev(below);
    if (m_plainText.contains(lineStart))
        return nullptr;
    const auto range = plainLinesAround(m_lines.lineIndex(lineStart));
    const bool isRead = range && range->length <= StylesOverLines::longestParagraph && m_manner.dialect != Dialect::Plain;
    const QList<InlineSpan> spans = isRead ? InlineAnalyzer::acrossLines(m_store.view(*range), {0, range->length}, m_manner.dialect) : QList<InlineSpan>();
    if (!spans.isEmpty())
        return &*m_paragraphs.insert(below, {*range, spans});
    m_plainText = range.value_or(TextRange{lineStart, 1});
    return nullptr;
}

/// What is remembered about lines goes along with them, and with a start that was deleted: another line may begin there now.
void SyntaxReveal::moveMarks(const TextEdit &edit)
{
    const auto lineStart = [&, places = edit.allPlaces()](qsizetype start) -> std::optional<qsizetype> {
        const auto place = std::ranges::find_if(places, [start](const TextEdit::Place &place) { return place.before.end() >= start; });
        if (place != places.end() && place->before.contains(start))
            return {};
        const bool isPushedDown = place != places.end() && place->before == TextRange{start, 0} && m_lines.lineAt(place->now.end()).start == place->now.end();
        return isPushedDown ? place->now.end() : edit.moved(start);
    };
    for (std::optional<qsizetype> *line : {&m_activeLine, &m_revealedLine}) {
        if (*line)
            *line = lineStart(**line);
    }
    for (TextRange &span : m_revealedSpans)
        span = movedBy(edit, span);
    QSet<qsizetype> fences;
    for (const qsizetype fence : std::as_const(m_shownFences)) {
        if (const auto start = lineStart(fence))
            fences.insert(*start);
    }
    m_shownFences = fences;
}

QList<TextRange> SyntaxReveal::textEdited(const TextEdit &edit, QList<TextRange> changed)
{
    moveMarks(edit);
    m_plainText = {};
    struct Region {
        TextRange range;
        QList<qsizetype> edges; ///< In between are lines that are styled anew anyway.
        QList<InlineSpan> before;
    };
    QList<Region> regions;
    std::ranges::sort(changed, {}, &TextRange::location);
    for (const TextRange stretch : std::as_const(changed)) {
        const qsizetype first = std::max<qsizetype>(0, m_lines.lineIndex(stretch.location) - 1);
        const qsizetype last = std::min(m_lines.lines().size() - 1, m_lines.lineIndex(stretch.end()) + 1);
        TextRange range = TextRange::between(m_lines.lines()[first].start, m_lines.lines()[last].end());
        for (const qsizetype line : {first, last})
            range = range.united(plainLinesAround(line).value_or(range));
        if (regions.isEmpty() || regions.last().range.end() < range.location)
            regions.append({range, {}, {}});
        regions.last().range = regions.last().range.united(range);
        regions.last().edges += {first, first + 1, last - 1, last};
    }

    for (Paragraph &old : std::exchange(m_paragraphs, {})) {
        const TextRange now = movedBy(edit, old.range);
        const auto region = std::ranges::upper_bound(regions, now.location, {}, [](const Region &region) { return region.range.end(); });
        if (region == regions.end() || now.end() < region->range.location) {
            m_paragraphs.append({now, std::move(old.spans)});
            continue;
        }
        for (const InlineSpan &span : old.placedSpans())
            region->before.append(movedBy(edit, span));
    }

    QList<TextRange> changes;
    const auto addNew = [&](const QList<InlineSpan> &spans, const QList<InlineSpan> &others) {
        for (const InlineSpan &span : spans) {
            if (!others.contains(span))
                changes.append(span.range);
        }
    };
    for (const Region &region : std::as_const(regions)) {
        QList<InlineSpan> after;
        for (const qsizetype line : region.edges) {
            const auto at = m_lines.lineBeside(line, 0);
            if (const Paragraph *paragraph = at && StylesOverLines::isPlain(*at) ? paragraphAt(at->start) : nullptr)
                after += paragraph->placedSpans();
        }
        addNew(region.before, after);
        addNew(after, region.before);
    }
    return changes;
}

// What the caret opens up

QList<TextRange> SyntaxReveal::spansAround(qsizetype offset) const
{
    QList<TextRange> found;
    const QList<InlineSpan> spans = inlineSpans(m_lines.lineAt(offset));
    for (const InlineSpan &span : spans) {
        if (opensAtCaret(span, spans) && span.range.location < offset && offset < span.range.end())
            found.append(span.range);
    }
    return found;
}

/// The fences of the code block that holds the whole selection; without markup, only the one it is on.
QSet<qsizetype> SyntaxReveal::fencesFor(const CaretState &caret) const
{
    QSet<qsizetype> fences;
    if (m_mode == Mode::Always || !caret.isFocused || caret.selection.location > m_store.length())
        return fences;
    const qsizetype first = m_lines.lineIndex(caret.selection.location);
    const qsizetype last = m_lines.lineIndex(std::max(caret.selection.location, std::min(caret.selection.end() - 1, m_store.length())));
    const auto block = m_lines.structure().codeBlockLines(first);
    if (!block || last > block->last)
        return fences;
    for (const qsizetype i : {block->first, block->last}) {
        const StructureLine &line = m_lines.lines()[i];
        if (line.kind.isFence() && (m_mode == Mode::Editing || (first == i && last == i)))
            fences.insert(line.start);
    }
    return fences;
}

bool SyntaxReveal::dependsOnCaret(qsizetype lineStart) const
{
    if (lineStart > m_store.length())
        return false;
    const StructureLine &line = m_lines.lineAt(lineStart);
    const PlacedBlock *placed = m_blocks.at(lineStart);
    return line.start == lineStart
        && (line.kind.type == LineKind::Heading || line.kind.type == LineKind::Footnote || calloutMarker(line)
            || (placed && placed->block->opensAtCaret()));
}

QList<TextRange> SyntaxReveal::caretMoved(const CaretState &caret)
{
    const bool hadFocus = std::exchange(m_caret, caret).isFocused;
    const qsizetype place = caret.selection.location;
    const bool isInText = place <= m_store.length();
    QSet<qsizetype> changed; // starts of lines

    QList<TextRange> spans;
    if (m_mode == Mode::Editing && caret.isPoint() && caret.isFocused && isInText)
        spans = spansAround(place);
    const auto revealedLine = spans.isEmpty() ? std::nullopt : std::optional(m_lines.lineAt(place).start);
    if (spans != m_revealedSpans || revealedLine != m_revealedLine) {
        for (const auto &line : {m_revealedLine, revealedLine}) {
            if (line)
                changed.insert(*line);
        }
        m_revealedSpans = spans;
        m_revealedLine = revealedLine;
    }

    const QSet<qsizetype> fences = fencesFor(caret);
    changed += (fences - m_shownFences) + (m_shownFences - fences);
    m_shownFences = fences;

    const auto activeLine = caret.isPoint() && isInText ? std::optional(m_lines.lineAt(place).start) : std::nullopt;
    if (activeLine != m_activeLine || hadFocus != caret.isFocused) {
        for (const auto &line : {m_activeLine, activeLine}) {
            if (line && dependsOnCaret(*line))
                changed.insert(*line);
        }
        m_activeLine = activeLine;
    }

    QList<TextRange> lines;
    for (const qsizetype start : std::as_const(changed)) {
        if (start < m_store.length())
            lines.append(m_lines.lineAt(start).range());
    }
    return lines;
}

bool SyntaxReveal::setMode(Mode mode)
{
    if (std::exchange(m_mode, mode) == mode)
        return false;
    caretMoved(m_caret);
    return true;
}

std::optional<InlineSpan> SyntaxReveal::linkAt(qsizetype offset) const
{
    if (offset < 0 || offset >= m_store.length())
        return {};
    const StructureLine &line = m_lines.lineAt(offset);
    if (line.codeBlock || line.table || m_blocks.at(line.start))
        return {};
    const auto takes = [&](const InlineSpan &span) {
        switch (span.kind) {
        case InlineSpan::Kind::Link: case InlineSpan::Kind::AngleLink: // what shows of it
            return TextRange::between(span.open.end(), span.close.location).contains(offset);
        case InlineSpan::Kind::WikiLink: case InlineSpan::Kind::Tag: case InlineSpan::Kind::PlainLink: case InlineSpan::Kind::Autolink:
            return span.range.contains(offset);
        case InlineSpan::Kind::Footnote:
            return span.range.contains(offset) && m_mode != Mode::Always
                && m_lines.structure().footnoteNumbers.contains(span.target.value_or(QString()));
        default:
            return false;
        }
    };
    const QList<InlineSpan> spans = inlineSpans(line);
    const auto span = std::ranges::find_if(spans, takes);
    return span == spans.end() ? std::nullopt : std::optional(*span);
}
