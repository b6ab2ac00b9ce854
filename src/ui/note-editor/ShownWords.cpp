#include "ui/note-editor/ShownWords.h"

#include "base/Characters.h"

#include <algorithm>

namespace {

/// Stands for a footnote's number and the like, which go by themselves.
constexpr QChar object = u'\uFFFC';

/// A line without its hidden markup.
struct ShownLine {
    ShownLine(const EditorContext &context, const StructureLine &line)
    {
        const LineSyntax syntax = context.reveal.syntax(line);
        const bool isDrawn = context.reveal.drawnBlock(line) != nullptr;
        for (qsizetype at = line.start; at < line.contentEnd(); ++at) {
            if (std::ranges::any_of(syntax.hiddenMarkers, [at](TextRange marker) { return marker.contains(at); }))
                continue;
            const auto atom = isDrawn ? syntax.atoms.end() : std::ranges::find(syntax.atoms, at, &TextRange::location);
            const TextRange unit = atom == syntax.atoms.end() ? TextRange{at, 1} : *atom;
            text += unit.length == 1 ? context.store.text()[at] : object;
            units += unit;
            at = unit.end() - 1;
        }
    }

    qsizetype index(qsizetype place) const { return std::ranges::lower_bound(units, place, {}, &TextRange::location) - units.begin(); }

    QString text;
    QList<TextRange> units; ///< Where each of it stands in the note.
};

/// Where the next word ends, or an object that comes before it.
std::optional<qsizetype> nextEnd(QStringView text, qsizetype from)
{
    const qsizetype next = text.indexOf(object, from);
    const QStringView before = text.first(next < 0 ? text.size() : next);
    if (Words::count(before.sliced(from)) > 0)
        return Words::nextEnd(before, from);
    return next < 0 ? std::nullopt : std::optional(next + 1);
}

std::optional<qsizetype> previousStart(QStringView text, qsizetype from)
{
    const qsizetype previous = text.first(from).lastIndexOf(object);
    const QStringView behind = text.first(from).sliced(previous + 1);
    if (Words::count(behind) > 0)
        return previous + 1 + Words::previousStart(text.sliced(previous + 1), from - previous - 1);
    return previous < 0 ? std::nullopt : std::optional(previous);
}

} // namespace

qsizetype ShownWords::edge(const EditorContext &context, qsizetype from, bool forward, bool finishesLine)
{
    const StructureLines &lines = context.lines.lines();
    const qsizetype first = context.lines.lineIndex(from);
    qsizetype reached = from;
    for (qsizetype i = first; i >= 0 && i < lines.size(); i += forward ? 1 : -1) {
        // Folded text is passed, but only from beside it: nothing goes together with what nobody sees.
        if (context.folds.isHidden(lines[i].start)) {
            if (reached != from)
                return reached;
            continue;
        }
        const ShownLine line(context, lines[i]);
        const qsizetype start = i == first ? line.index(from) : forward ? 0 : line.text.size();
        if (const auto found = forward ? nextEnd(line.text, start) : previousStart(line.text, start))
            return forward ? line.units[*found - 1].end() : line.units[*found].location;
        const bool isAtEdge = i == first && (forward ? start == line.text.size() : start == 0);
        if (finishesLine && !isAtEdge && !line.units.isEmpty())
            return forward ? line.units.last().end() : line.units.first().location;
        if (finishesLine && !isAtEdge)
            return forward ? lines[i].contentEnd() : lines[i].start;
        reached = forward ? lines[i].contentEnd() : lines[i].start + lines[i].kind.marker;
    }
    return forward ? context.store.length() : 0;
}
