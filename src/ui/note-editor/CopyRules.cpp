#include "ui/note-editor/CopyRules.h"

#include "base/Trim.h"
#include "core/markdown/CarriedFootnotes.h"
#include "core/markdown/CodeFence.h"
#include "core/markdown/EditResult.h"
#include "core/markdown/InlineLine.h"
#include "core/markdown/InlineMarks.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/note-editor/HiddenSpans.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/SelectionRules.h"
#include "ui/writing/BlockInsertion.h"
#include "ui/writing/MarkdownSurface.h"

#include <QMimeData>
#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QList<InlineSpan> spansAt(const EditorContext &context, qsizetype place)
{
    QList<InlineSpan> spans = context.reveal.syntax(context.lines.lineAt(place), {}).spans;
    spans.removeIf([](const InlineSpan &span) { return span.open.isEmpty() && span.close.isEmpty(); });
    return spans;
}

TextRange content(const InlineSpan &span) { return TextRange::between(span.open.end(), span.close.location); }

/// With the markers of all spans that are selected whole, but for those that `isKept` leaves alone.
template <typename IsKept>
TextRange withWholeSpans(const QList<InlineSpan> &spans, TextRange range, IsKept isKept)
{
    for (bool grew = true; std::exchange(grew, false);) {
        for (const InlineSpan &span : spans) {
            if (range.contains(content(span)) && !range.contains(span.range) && !isKept(span)) {
                range = range.united(span.range);
                grew = true;
            }
        }
    }
    return range;
}

/// A part of one line, with other markers where new ones run into its own, as in "***a*b**".
QString readable(const EditorContext &context, TextRange part, const QString &text)
{
    const StructureLine line = context.lines.lineAt(part.location);
    const qsizetype start = std::min(line.contentEnd(), line.start + line.kind.marker);
    const bool cutsLink = std::ranges::any_of(spansAt(context, part.location), [part](const InlineSpan &span) {
        return span.range.intersects(part) && !part.contains(span.range) && InlineMarks::layer(span.kind) == 0;
    });
    const qsizetype marker = std::max<qsizetype>(0, start - part.location);
    if (cutsLink || marker >= part.length)
        return text;
    const QStringView content = context.store.view(TextRange::between(start, line.contentEnd()));
    const InlineLine wanted = InlineLine::emphasis(content, !context.lines.isTitle(line)).unitsIn(part.shifted(-start));
    const auto written = InlineMarks::corrected(wanted, QStringView(text).sliced(marker), {content});
    return written ? text.first(marker) + written->text : text;
}

/// The same for the first and the last line of a text, which are those that markers were added to.
QString readableEnds(const EditorContext &context, TextRange range, const QString &text)
{
    const qsizetype firstEnd = context.lines.lineAt(range.location).contentEnd();
    if (range.end() <= firstEnd)
        return readable(context, range, text);
    const qsizetype lastStart = context.lines.lineAt(range.end()).start, first = text.indexOf(u'\n'), last = text.lastIndexOf(u'\n');
    return readable(context, TextRange::between(range.location, firstEnd), text.first(first)) + text.sliced(first, last + 1 - first)
        + readable(context, TextRange::between(lastStart, range.end()), text.sliced(last + 1));
}

/// A blank for both ends of a part of code that a backtick begins or ends: it would run into the marks.
QString room(const EditorContext &context, const InlineSpan &span, TextRange range)
{
    const QStringView code = span.kind == InlineSpan::Kind::Code ? Trim::blanks(context.store.view(content(span).intersection(range))) : QStringView();
    return code.startsWith(u'`') || code.endsWith(u'`') ? u" "_s : QString();
}

/// The same beside a mark that is there already, where it may have such a blank.
QString innerRoom(const EditorContext &context, const InlineSpan &span, TextRange range)
{
    return HiddenSpans::content(context, span) == content(span) ? room(context, span, range) : QString();
}

/// A text being put together, and those of its signs that are text.
struct Copy {
    QString text;
    QString signs;

    void replace(TextRange range, const QString &with)
    {
        text.replace(range.location, range.length, with);
        signs.replace(range.location, range.length, QString(with.size(), u' '));
    }
};

Copy partOf(const EditorContext &context, TextRange range)
{
    Copy copy{context.store.view(range).toString(), QString(range.length, u' ')};
    for (const qsizetype edge : {range.location, range.end()}) {
        const StructureLine line = context.lines.lineAt(edge);
        if (line.codeBlock || line.table || line.kind.type == StructureLineKind::Code || line.kind.type == StructureLineKind::Fence)
            continue;
        const TextRange part = TextRange::between(std::min(line.contentEnd(), line.start + line.kind.marker), line.contentEnd()).intersection(range);
        copy.signs.replace(part.location - range.location, part.length, InlineMarks::signsOfText(context.store.text(), part, spansAt(context, edge)));
    }
    return copy;
}

/// A part of a line or several, with marks of its own for the styles that it lies in, and without those of links that it cuts.
QString asMarkdown(const EditorContext &context, TextRange range, bool addsStyles, bool disarmsSigns)
{
    const auto view = [&context](TextRange part) { return context.store.view(part); };
    QString opening, closing;
    QList<TextReplacement> inside; // what becomes of marks that it holds already
    QList<InlineSpan> first = spansAt(context, range.location), last = spansAt(context, range.end());
    std::ranges::sort(first, {}, [](const InlineSpan &span) { return span.range.location; });
    std::ranges::sort(last, {}, [](const InlineSpan &span) { return -span.range.location; });
    for (const InlineSpan &span : std::as_const(first)) {
        const bool goesOn = span.close.isEmpty() && range.location == span.close.location; // in the next line
        const bool isInside = span.open.end() <= range.location && (range.location < span.close.location || goesOn);
        const bool isCut = isInside && range.end() >= span.close.end() && !span.close.isEmpty();
        if (isInside && InlineMarks::isStyle(span.kind) && (addsStyles || isCut)) {
            opening += view(span.open.isEmpty() ? span.close : span.open) % room(context, span, range);
            if (isCut)
                inside += TextReplacement{{span.close.location, 0}, innerRoom(context, span, range)};
        } else if (isCut) {
            inside += TextReplacement{span.close, {}};
        }
    }
    for (const InlineSpan &span : std::as_const(last)) {
        const bool wentOn = span.open.isEmpty() && range.end() == span.open.location;
        const bool isInside = (span.open.end() < range.end() || wentOn) && range.end() <= span.close.location;
        const bool isCut = isInside && range.location <= span.open.location && !span.open.isEmpty();
        if (isInside && InlineMarks::isStyle(span.kind) && (addsStyles || isCut)) {
            closing += room(context, span, range) % view(span.close.isEmpty() ? span.open : span.close);
            if (isCut)
                inside += TextReplacement{{span.open.end(), 0}, innerRoom(context, span, range)};
        } else if (isCut) {
            inside += TextReplacement{span.open, {}};
        }
    }
    Copy copy = partOf(context, range);
    std::ranges::sort(inside, std::greater(), [](const TextReplacement &change) { return change.range.location; });
    for (const TextReplacement &change : std::as_const(inside))
        copy.replace(change.range.shifted(-range.location), change.text);
    // Marks hold only beside text.
    const QString &text = copy.text;
    const auto isWhite = [](QChar unit) { return InlineLine::isWhite(unit.unicode()) || unit == u'\n'; };
    const qsizetype lead = std::ranges::find_if_not(text, isWhite) - text.begin();
    if (lead == text.size())
        return text;
    const qsizetype end = text.rend() - std::find_if_not(text.rbegin(), text.rend(), isWhite);
    copy.replace({end, 0}, closing);
    copy.replace({lead, 0}, opening);
    const bool isAcrossLines = std::ranges::any_of(first + last, [](const InlineSpan &span) { return span.open.isEmpty() || span.close.isEmpty(); });
    const QString marked = (opening.isEmpty() && closing.isEmpty()) || isAcrossLines ? copy.text : readableEnds(context, range, copy.text);
    return marked == copy.text && disarmsSigns ? InlineMarks::withSignsAsText(copy.text, copy.signs, !context.lines.isTitle(context.lines.lineAt(range.location))) : marked;
}

/// The fences that a part of a code block needs, and what it is without those that it has already.
struct Fenced {
    QString opening;
    QString closing;
    TextRange range;
};

Fenced fenced(const EditorContext &context, TextRange range)
{
    const StructureLines &lines = context.lines.lines();
    const DocumentStructure &structure = context.lines.structure();
    const qsizetype first = context.lines.lineIndex(range.location), last = context.lines.lineIndex(range.end());
    const auto begun = LineBlocks::closedCodeBlock(structure, first), ended = LineBlocks::closedCodeBlock(structure, last);
    const auto text = [&](qsizetype line) { return context.store.view(lines[line].contentRange()).toString(); };
    Fenced result{{}, {}, LineBlocks::withoutHalfFences(structure, range)};
    if (begun == ended)
        return result;
    if (begun && first == begun->last)
        result.range = TextRange::between(std::min(lines[first].end(), range.end()), range.end());
    else if (begun && first > begun->first)
        result.opening = text(begun->first) + u'\n';
    else if (begun)
        result.range = TextRange::between(lines[first].start, range.end());
    if (ended && range.end() <= lines[ended->first + 1].start) // nothing of the code
        result.range = TextRange::between(result.range.location, std::max(result.range.location, lines[ended->first].start));
    else if (ended && last < ended->last)
        result.closing = range.end() == lines[last].start ? text(ended->last) : u'\n' + text(ended->last);
    else if (ended)
        result.range = TextRange::between(result.range.location, lines[last].contentEnd());
    return result;
}

/// A part of code that stands in an item, without the place that it has there.
std::optional<QString> codeFromItem(const EditorContext &context, TextRange range)
{
    const StructureLine first = context.lines.lineAt(range.location), last = context.lines.lineAt(range.end());
    const QString lead = LineBlocks::leadOfCode(context.lines.structure(), context.lines.lineIndex(range.location), context.store);
    const auto isCode = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Code; };
    if (lead.isEmpty() || first.codeBlock != last.codeBlock || !isCode(first) || !isCode(last))
        return {};
    QStringList lines = context.store.view(range).toString().split(u'\n');
    qsizetype depth = std::max<qsizetype>(0, lead.size() - (range.location - first.start));
    for (QString &line : lines) {
        line.remove(0, std::min(depth, Trim::leadingSpacesAndTabs(line).size()));
        depth = lead.size();
    }
    const QString code = lines.join(u'\n');
    return code.isEmpty() ? std::nullopt : std::optional(code); // nothing but that place
}

/// A selection that begins or ends within the text of a block, with what lies outside of that.
QString withPartsOfBlocks(const EditorContext &context, TextRange selection, const PlacedBlock *first, const PlacedBlock *last)
{
    const auto part = [selection](const PlacedBlock *placed) {
        return placed ? placed->block->selectableText()->copied(selection.intersection(placed->range).shifted(-placed->range.location)) : QString();
    };
    if (first == last)
        return part(first);
    const TextRange between = TextRange::between(first ? first->range.end() : selection.location, last ? last->range.location : selection.end());
    return part(first) + CopyRules::copied(context, between).markdown + part(last);
}

} // namespace

CopyRules::Copied CopyRules::copied(const EditorContext &context, TextRange selection)
{
    if (const auto code = codeFromItem(context, selection))
        return {*code, *code};
    if (context.reveal.mode() == SyntaxReveal::Mode::Always || context.reveal.drawnBlock(context.lines.lineAt(selection.location))) {
        const QString text = context.store.view(SelectionRules::withMarkers(context, selection)).toString();
        return {text, text};
    }
    const Fenced block = fenced(context, selection);
    const TextRange shown = SelectionRules::shownPart(context, SelectionRules::withMarkers(context, block.range));
    const QList<InlineSpan> spans = spansAt(context, shown.location) + spansAt(context, shown.end());
    const auto text = [&](auto isKept, bool addsStyles, bool disarmsSigns) {
        return QString(block.opening + asMarkdown(context, withWholeSpans(spans, shown, isKept), addsStyles, disarmsSigns) + block.closing);
    };
    const auto isAround = [shown](const InlineSpan &span) { return content(span).contains(shown); };
    const auto isNone = [](const InlineSpan &) { return false; };
    const bool isWithin = std::ranges::any_of(spans, isAround);
    return {text(isNone, true, true), isWithin ? text(isAround, false, false) : text(isNone, true, false)};
}

void CopyRules::write(QMimeData &data, const EditorContext &context, TextRange selection)
{
    const PlacedBlock *first = SelectionRules::cutBlock(context, selection, selection.location), *last = SelectionRules::cutBlock(context, selection, selection.end());
    if (first || last)
        return data.setText(withPartsOfBlocks(context, selection, first, last));
    const Copied copied = CopyRules::copied(context, selection);
    data.setText(copied.plain);
    // In a line of code, stars are no marks.
    if (copied.markdown.contains(u'\n') || context.lines.lineAt(selection.location).kind.type != StructureLineKind::Code)
        data.setData(markdownType, copied.markdown.toUtf8());
    const QString notes = context.manner.hasFootnotes() ? CarriedFootnotes::citedIn(context.store.view(selection), context.store.text()) : QString();
    if (!notes.isEmpty())
        data.setData(footnotesType, notes.toUtf8());
    if (SelectionRules::isWithinBlock(context, selection))
        data.setData(drawnBlockType, "1");
}
