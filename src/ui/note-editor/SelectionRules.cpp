#include "ui/note-editor/SelectionRules.h"

#include "base/Characters.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/MarkdownTable.h"
#include "ui/note-editor/HiddenSpans.h"

#include <algorithm>

namespace {

/// Which end of what is being moved, and from where.
struct Motion {
    bool forward = true;
    bool ofRange = false;   ///< An end of a selection, which takes whole objects along; otherwise the caret.
    SelectionRules::Cause cause = SelectionRules::Cause::Jump;
    qsizetype origin = -1;  ///< Where the caret was that takes a step.

    /// The caret was right behind something and takes one step into it: it shall come out at the other side.
    bool stepsInto(TextRange range, qsizetype at) const { return origin == range.end() && at == range.end() - 1; }
};

std::optional<qsizetype> outOfFold(const EditorContext &context, qsizetype at, const Motion &motion)
{
    const qsizetype length = context.store.length();
    if (const auto hidden = context.folds.hiddenRange(at)) {
        if (motion.forward && (motion.ofRange || hidden->end() < length))
            return hidden->end();
        return std::max<qsizetype>(0, hidden->location - 1);
    }
    if (at == length && at > 0) {
        if (const auto hidden = context.folds.hiddenRange(at - 1))
            return motion.ofRange && motion.forward ? at : std::max<qsizetype>(0, hidden->location - 1);
    }
    return {};
}

std::optional<qsizetype> outOfMarker(TextRange marker, qsizetype at, const Motion &motion)
{
    if (at >= marker.end() || at < marker.location || (motion.ofRange && at == marker.location))
        return {};
    if (motion.ofRange)
        return motion.forward ? marker.end() : marker.location;
    if (!motion.forward && marker.location > 0 && motion.stepsInto(marker, at))
        return marker.location - 1; // the end of the line above
    return marker.end();
}

bool isInside(TextRange range, qsizetype at) { return range.location < at && at < range.end(); }

/// One step off what nobody sees; the place itself where there is nothing to avoid.
qsizetype step(const EditorContext &context, qsizetype at, const Motion &motion)
{
    if (const auto place = outOfFold(context, at, motion))
        return *place;
    const StructureLine line = context.lines.lineAt(at);
    const PlacedBlock *placed = motion.ofRange ? context.reveal.drawnBlock(line) : nullptr;
    if (const SelectableText *text = placed ? placed->block->selectableText() : nullptr)
        return placed->range.location + text->selectionEnd(at - placed->range.location, motion.forward);
    // What a caret opens up closes when something is selected.
    const LineSyntax syntax = context.reveal.syntax(line, motion.ofRange ? QList<TextRange>() : context.reveal.revealedSpans());
    if (syntax.marker) {
        if (const auto place = outOfMarker(*syntax.marker, at, motion))
            return *place;
    }
    for (const TextRange marker : syntax.hiddenMarkers) {
        if (isInside(marker, at))
            return motion.forward ? marker.end() : marker.location;
    }
    // Behind a backslash that stays hidden, what is typed would make its sign a mark.
    const bool isLed = !motion.ofRange && motion.cause != SelectionRules::Cause::Edit;
    for (const InlineSpan &span : syntax.spans) {
        if (isLed && span.kind == InlineSpan::Kind::Escape && isInside(span.range, at) && !context.reveal.opensAtCaret(span, syntax.spans))
            return motion.origin == span.range.location ? span.range.end() : span.range.location;
    }
    for (const TextRange atom : syntax.atoms) {
        if (isInside(atom, at)) {
            const bool toEnd = motion.forward || !(motion.ofRange || motion.stepsInto(atom, at));
            return toEnd ? atom.end() : atom.location;
        }
    }
    return at;
}

qsizetype settled(const EditorContext &context, qsizetype at, const Motion &motion)
{
    at = std::clamp<qsizetype>(at, 0, context.store.length());
    // Few steps are ever needed; the limit ends a swing between two places.
    for (int i = 0; i < 8; ++i) {
        const qsizetype next = step(context, at, motion);
        if (next == at)
            break;
        at = next;
    }
    return at;
}

/// Hidden markers that begin at the selection's end belong to the text before them.
qsizetype withMarkersBehind(const EditorContext &context, qsizetype start, qsizetype end, TextRange from, TextRange to)
{
    const QList<TextRange> markers = context.reveal.syntax(context.lines.lineAt(end), {}).hiddenMarkers;
    qsizetype moved = end;
    for (bool again = true; again;) {
        again = false;
        for (const TextRange marker : markers) {
            if (marker.location == moved && !marker.isEmpty()) {
                moved = marker.end();
                again = true;
            }
        }
    }
    // A selection that shrinks must not grow back to where it was: it gives up the character before the markers.
    if (moved != end && to.end() < from.end() && moved == from.end())
        return std::max(start, Characters::range(context.store.text(), end - 1).location);
    return moved;
}

bool isHidden(const EditorContext &context, qsizetype at, const QList<TextRange> &revealed)
{
    if (context.folds.isHidden(at))
        return true;
    const LineSyntax syntax = context.reveal.syntax(context.lines.lineAt(at), revealed);
    return (syntax.marker && syntax.marker->contains(at))
        || std::ranges::any_of(syntax.hiddenMarkers, [at](TextRange marker) { return marker.contains(at); });
}

/// The lines between a table's cells aren't text.
bool isInCell(QStringView row, TextRange range)
{
    return std::ranges::any_of(MarkdownTable::cellRanges(row), [range](TextRange cell) { return cell.contains(range); });
}

} // namespace

TextRange SelectionRules::adjusted(const EditorContext &context, TextRange from, TextRange to, Cause cause)
{
    if (to.isEmpty()) {
        const Motion motion{to.location >= from.end(), false, cause, cause == Cause::Step && from.isEmpty() ? from.location : -1};
        return {settled(context, to.location, motion), 0};
    }
    if (const auto hidden = context.folds.hiddenRange(to.location); hidden && hidden->end() >= to.end())
        return to;

    qsizetype start = settled(context, to.location, {from.location < to.location, true});
    qsizetype end = settled(context, to.end(), {to.end() >= from.end(), true});
    if (cause == Cause::Step && start < end)
        end = withMarkersBehind(context, start, end, from, to);
    if (const auto &title = context.lines.titleLine(); title && title->marker.contains(start) && end >= title->marker.end())
        start = title->marker.end();
    return end < start ? TextRange{start, 0} : TextRange::between(start, end);
}

qsizetype SelectionRules::textStart(const EditorContext &context, const StructureLine &line)
{
    if (const auto marker = context.reveal.syntax(line).marker)
        return marker->end();
    // The marker shows only as long as the caret is there.
    const bool opens = context.reveal.mode() == SyntaxReveal::Mode::Editing
        && (line.kind.type == StructureLineKind::Heading || line.kind.type == StructureLineKind::Footnote);
    return opens ? std::min(line.start + line.kind.marker, line.contentEnd()) : line.start;
}

bool SelectionRules::isAtTextStart(const EditorContext &context, const StructureLine &line, qsizetype place)
{
    qsizetype start = textStart(context, line);
    const QList<TextRange> markers = start < place ? context.reveal.syntax(line, {}).hiddenMarkers : QList<TextRange>();
    for (auto next = markers.begin(); next != markers.end();) {
        next = std::ranges::find_if(markers, [start](TextRange marker) { return marker.location == start && !marker.isEmpty(); });
        if (next != markers.end())
            start = next->end();
    }
    return place <= start;
}

TextRange SelectionRules::withMarkers(const EditorContext &context, TextRange selection)
{
    const StructureLine &first = context.lines.lineAt(selection.location), &last = context.lines.lineAt(selection.end());
    if (first.start == last.start)
        return selection;
    const auto start = [&context](const StructureLine &line, qsizetype edge) { return isAtTextStart(context, line, edge) ? line.start : edge; };
    return TextRange::between(start(first, selection.location), start(last, selection.end()));
}

TextRange SelectionRules::shownPart(const EditorContext &context, TextRange range)
{
    const auto markerAt = [&context](qsizetype unit) -> std::optional<TextRange> {
        const LineSyntax syntax = context.reveal.syntax(context.lines.lineAt(unit), {});
        for (const TextRange marker : syntax.hiddenMarkers) {
            if (marker.contains(unit))
                return marker;
        }
        // A blank that only keeps a backtick in code from the marks belongs to them.
        for (const InlineSpan &span : syntax.spans) {
            if (span.kind == InlineSpan::Kind::Code && span.range.contains(unit) && !HiddenSpans::content(context, span).contains(unit))
                return TextRange{unit, 1};
        }
        return {};
    };
    qsizetype start = range.location, end = range.end();
    for (auto marker = markerAt(start); marker && start < end; marker = markerAt(start))
        start = marker->end();
    for (auto marker = start < end ? markerAt(end - 1) : std::nullopt; marker && start < end; marker = markerAt(end - 1))
        end = marker->location;
    return TextRange::between(start, std::max(start, end));
}

bool SelectionRules::isSeen(const EditorContext &context, TextRange range)
{
    const StructureLine line = context.lines.lineAt(range.location);
    const bool isDrawn = context.blocks.at(line.start), isTable = line.kind.isTable();
    const bool isRule = line.kind.type == StructureLineKind::TableRule;
    if (isDrawn && isTable && (isRule || !isInCell(context.store.view(line.contentRange()), range.shifted(-line.start))))
        return false;
    if (context.reveal.mode() == SyntaxReveal::Mode::Always)
        return true;
    if (!isTable && isDrawn) {
        const auto card = MarkdownRegex::linkCardOnly().firstMatch(context.store.view(line.contentRange()));
        return card && card->group(1)->shifted(line.start).contains(range);
    }
    // A drawn table counts as one sign, but its cells are read.
    const LineSyntax syntax = isTable ? LineSyntax() : context.reveal.syntax(line, {});
    const auto meets = [range](TextRange hidden) { return hidden.intersects(range); };
    const QList<InlineSpan> spans = isTable ? InlineAnalyzer::spans(context.store.text(), line.contentRange(), true) : syntax.spans;
    return !(syntax.marker && meets(*syntax.marker)) && std::ranges::none_of(syntax.atoms, meets)
        && std::ranges::none_of(spans, [&meets](const InlineSpan &span) {
               const bool isWhole = span.kind == InlineSpan::Kind::ImageText || span.kind == InlineSpan::Kind::Escape;
               return meets(span.open) || meets(span.close) || (isWhole && meets(span.range));
           });
}

bool SelectionRules::crossedOnlyHidden(const EditorContext &context, TextRange from, TextRange to, const QList<TextRange> &revealedBefore)
{
    const bool sameStart = from.location == to.location;
    if (from == to || (!sameStart && from.end() != to.end() && !(from.isEmpty() && to.isEmpty())))
        return false;
    const QList<TextRange> closed = to.isEmpty() ? revealedBefore : QList<TextRange>();
    const auto [first, last] = sameStart ? std::minmax({from.end(), to.end()}) : std::minmax({from.location, to.location});
    for (qsizetype at = first; at < last; ++at) {
        if (at >= context.store.length() || !isHidden(context, at, closed) || !isHidden(context, at, context.reveal.revealedSpans()))
            return false;
    }
    return first < last;
}

const PlacedBlock *SelectionRules::cutBlock(const EditorContext &context, TextRange selection, qsizetype end)
{
    const PlacedBlock *placed = context.blocks.at(end);
    return placed && placed->block->selectableText() && selection.intersects(placed->range) && !selection.contains(placed->range) ? placed : nullptr;
}

bool SelectionRules::isWithinBlock(const EditorContext &context, TextRange selection)
{
    const PlacedBlock *placed = context.blocks.at(selection.location);
    return placed && placed->range.contains(selection) && placed->block->showsSelection();
}
