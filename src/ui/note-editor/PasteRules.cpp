#include "ui/note-editor/PasteRules.h"

#include "core/markdown/DocumentStructure.h"
#include "core/markdown/ListContinuation.h"
#include "ui/note-editor/BlockEdges.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/SelectionRules.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using KeptMarks::Replace;

namespace {

Replace putting(const QString &text, TextRange replaced) { return {replaced, text, replaced.location + text.size()}; }

StructureLineKind::Type typeOf(QStringView line) { return DocumentStructure(line).lines.first().kind.type; }

/// Whether a text begins with the marker of a heading, an item, a quote, and goes on behind it.
bool hasMarker(const QString &text, bool isQuote)
{
    const StructureLine first = DocumentStructure(QStringView(text).left(text.indexOf(u'\n'))).lines.first();
    return first.kind.marker > 0 && first.kind.marker < first.contentLength && (!isQuote || first.kind.type == StructureLineKind::Quote);
}

/// Whether a text begins with a table or a code block, which only are some with lines of their own.
bool beginsBlock(const QString &text)
{
    const qsizetype firstEnd = text.indexOf(u'\n');
    if (firstEnd < 0)
        return false;
    const StructureLine first = DocumentStructure(QStringView(text).left(text.indexOf(u'\n', firstEnd + 1))).lines.first();
    return first.table || first.codeBlock;
}

/// A title is a line of text: blocks and lists go below it.
Replace intoTitle(const EditorContext &context, const StructureLine &title, TextRange replaced, const QString &text)
{
    const QString first = text.left(text.indexOf(u'\n'));
    const bool isHeading = typeOf(first) == StructureLineKind::Heading;
    if (text.contains(u'\n') && !isHeading && (beginsBlock(text) || hasMarker(text, false))) {
        const QString rest = context.store.view(TextRange::between(replaced.end(), std::max(replaced.end(), title.contentEnd()))).toString();
        return putting(rest + u'\n' + (text.endsWith(u'\n') ? text.chopped(1) : text), TextRange::between(replaced.location, replaced.end() + rest.size()));
    }
    const bool isAtStart = replaced.location <= SelectionRules::textStart(context, title);
    return putting(isHeading && isAtStart ? text.sliced(DocumentStructure(first).lines.first().kind.marker) : text, replaced);
}

/// What each line begins with that is put beside this one: the quote that it stands in, or a nested item's indentation. What
/// shall belong to that item stands as deep as its text.
QString leadOf(const EditorContext &context, const StructureLine &line, bool belongsToItem)
{
    const QStringView text = context.store.view(line.contentRange());
    if (const auto callout = context.reveal.calloutMarker(line))
        return text.first(callout->location - line.start).toString();
    if (line.kind.type == StructureLineKind::Quote)
        return text.first(std::min(line.quote ? line.quote->markersLength : line.kind.marker, text.size())).toString();
    if (!line.kind.isListItem() || line.kind.indent == 0)
        return {};
    const QStringView item = text.sliced(std::min(line.kind.indent, text.size()));
    return text.chopped(item.size()).toString() + QString(belongsToItem ? item.indexOf(u' ') + 1 : 0, u' ');
}

int numberOf(QStringView line)
{
    const auto item = ListContinuation::match(line);
    return item && item->ordered ? item->ordered->number : 0;
}

/// An item in place of an empty one that counts with its neighbours has its number, too.
QString countingOn(const EditorContext &context, const StructureLine &empty, const QString &item)
{
    const int number = numberOf(context.store.view(empty.contentRange()));
    const auto below = context.lines.lineBeside(context.lines.lineIndex(empty.start), 1);
    const bool counts = number > 1 || (number == 1 && below && numberOf(context.store.view(below->contentRange())) == 2);
    const QStringView first = QStringView(item).left(item.indexOf(u'\n'));
    return counts && numberOf(first) > 0 ? ListContinuation::withNumber(first, number) + item.sliced(first.size()) : item;
}

/// Among items that are pasted into an item, the rest of that one is another.
QString markerBehind(const EditorContext &context, const StructureLine &line, const QString &text)
{
    const auto item = ListContinuation::match(context.store.view(line.contentRange()));
    const bool isItem = DocumentStructure(QStringView(text).left(text.indexOf(u'\n'))).lines.first().kind.isListItem();
    return item && isItem && line.kind.isListItem() ? item->nextPrefix : QString();
}

/// A line that isn't set in like its block would end that, and open another one below.
Replace intoCode(const EditorContext &context, const StructureLine &line, TextRange replaced, const QString &text)
{
    const bool isQuoted = line.kind.type == StructureLineKind::Quote;
    const QString lead = isQuoted ? leadOf(context, line, false) : LineBlocks::leadOfCode(context.lines.structure(), context.lines.lineIndex(line.start), context.store);
    QStringList lines = text.split(u'\n');
    if (lead.isEmpty() || lines.size() < 2)
        return putting(text, replaced);
    const qsizetype column = std::min(replaced.location - line.start, lead.size());
    for (QString &next : lines) {
        if (isQuoted ? !next.startsWith(lead) : !next.isEmpty())
            next.prepend(&next == &lines.first() ? lead.sliced(column) : lead);
    }
    if (text.endsWith(u'\n'))
        lines.last() = lead.first(column);
    return putting(lines.join(u'\n'), replaced);
}

/// The lines as they stand there, whatever is above and below.
Replace fittingLines(const EditorContext &context, TextRange replaced, const QString &text)
{
    const BlockEdges::Room room = replaced.isEmpty() ? BlockEdges::roomFor(context, replaced.location) : BlockEdges::Room();
    if (room.isNeeded()) {
        const QString lines = QString(text).replace(u'\n', u'\n' + room.lead);
        return {room.place, room.before + lines + room.behind, room.place.location + room.before.size() + lines.size()};
    }

    const StructureLine line = context.lines.lineAt(replaced.location);
    if (context.lines.isTitle(line))
        return intoTitle(context, line, replaced, text);
    if (line.codeBlock)
        return intoCode(context, line, replaced, text);

    const qsizetype start = SelectionRules::textStart(context, line);
    const StructureLine lastLine = context.lines.lineAt(replaced.end());
    const bool isAtStart = replaced.location <= start, isAtEnd = replaced.end() >= lastLine.contentEnd();
    const bool isInQuote = line.kind.type == StructureLineKind::Quote, hasLines = text.contains(u'\n');
    const bool isBlock = beginsBlock(text), isMarked = hasMarker(text, isInQuote && isAtStart);
    const bool isQuoteInQuote = isInQuote && typeOf(text.left(text.indexOf(u'\n'))) == StructureLineKind::Quote;
    // In a quote all lines stay in it, below a nested item those that are no mere text.
    const bool isSetIn = isInQuote ? !isQuoteInQuote : isBlock || isMarked;
    const QString lead = isSetIn ? leadOf(context, line, isBlock && !isAtStart) : QString();
    const QString lines = QString(text).replace(u'\n', u'\n' + lead);
    const bool keepsMarker = isAtStart && !isAtEnd && start > line.start && hasLines;
    if (!isBlock && !isMarked && !keepsMarker)
        return putting(lines, replaced);

    const QString end = text.endsWith(u'\n') ? QString() : u'\n' + lead;
    if (isAtStart && isInQuote && !isMarked)
        return putting(isAtEnd ? lines : lines + end, replaced);
    if (isAtStart) {
        const bool standsAbove = !isAtEnd || (text.endsWith(u'\n') && replaced.isEmpty());
        if (!standsAbove)
            return putting(countingOn(context, line, lead + lines), TextRange::between(line.start, replaced.end()));
        const QString gap = isQuoteInQuote && context.reveal.calloutMarker(line) ? u"\n"_s : QString();
        const QString above = lead + (text.endsWith(u'\n') ? lines.chopped(lead.size()) : lines + u'\n') + gap;
        const QString marker = context.store.view(TextRange::between(line.start, std::max(line.start, start))).toString();
        return {TextRange::between(line.start, replaced.end()), above + marker, line.start + above.size() + marker.size()};
    }
    if (!hasLines)
        return putting(text, replaced);
    if (isAtEnd)
        return putting(u'\n' + lead + (text.endsWith(u'\n') ? lines.chopped(1 + lead.size()) : lines), replaced);
    return putting(u'\n' + lead + lines + end + markerBehind(context, line, text).mid(lead.size()), replaced);
}

/// A callout is one only with an empty line between it and a quote above.
Replace withCalloutsApart(const EditorContext &context, Replace put)
{
    const DocumentStructure pasted(put.text, 0, {}, context.lines.structure().dialect());
    const auto isQuote = [](const StructureLine &line) { return line.kind.type == StructureLineKind::Quote; };
    const StructureLine first = context.lines.lineAt(put.range.location), last = context.lines.lineAt(put.range.end());
    const auto above = context.lines.lineBeside(context.lines.lineIndex(first.start), -1), below = context.lines.lineBeside(context.lines.lineIndex(last.start), 1);
    if (below && below->callout && below->callout != last.callout && isQuote(pasted.lines.last()) && put.range.end() == last.contentEnd())
        put.text += u'\n';
    const bool standsBelow = put.text.startsWith(u'\n');
    const bool followsQuote = standsBelow ? isQuote(first) : above && isQuote(*above) && put.range.location == first.start;
    if (followsQuote && pasted.lines[standsBelow ? 1 : 0].callout) {
        put.text.prepend(u'\n');
        ++put.caret;
    }
    return put;
}

} // namespace

Replace PasteRules::fitting(const EditorContext &context, TextRange replaced, const QString &text)
{
    const Replace put = fittingLines(context, replaced, text);
    return text.contains(u'>') ? withCalloutsApart(context, put) : put;
}
