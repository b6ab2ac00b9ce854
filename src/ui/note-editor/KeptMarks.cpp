#include "ui/note-editor/KeptMarks.h"

#include "core/markdown/InlineLine.h"
#include "core/markdown/InlineMarks.h"
#include "ui/note-editor/HiddenSpans.h"
#include "ui/note-editor/ReadableMarks.h"

using Kind = InlineSpan::Kind;
using HiddenSpans::content;
using HiddenSpans::isText;

namespace KeptMarks {
namespace {

/// A span with hidden markers that nothing is left of when `range` goes, grown to its markers; and so on outwards.
TextRange withEmptiedSpans(const EditorContext &context, const QList<InlineSpan> &spans, TextRange range, bool (*isEmptied)(TextRange, const InlineSpan &, TextRange content),
                           bool takesShown = false)
{
    for (bool grew = true; grew;) {
        grew = false;
        for (const InlineSpan &span : spans) {
            const bool hasMarkers = !span.open.isEmpty() || !span.close.isEmpty();
            if (!hasMarkers || (isText(context, span, range) && !(takesShown && InlineMarks::isStyle(span.kind))) || range.contains(span.range) || !isEmptied(range, span, content(context, span)))
                continue;
            range = range.united(span.range);
            grew = true;
        }
    }
    return range;
}

/// Both sides of what goes have the same style, as where somebody wrote a plain word into bold text: they become one again, also
/// where one of them is cut, whose mark would run into the other's. `isFilled`: text comes in place of the range, and goes on in the
/// piece that it begins in.
TextRange withMeetingMarkers(const EditorContext &context, TextRange range, bool isFilled)
{
    const StructureLine first = context.lines.lineAt(range.location), last = context.lines.lineAt(range.end());
    const QList<InlineSpan> spans = context.reveal.syntax(first).spans + (first.start == last.start ? QList<InlineSpan>() : context.reveal.syntax(last).spans);
    const auto marker = [&context](TextRange marker) { return context.store.view(marker); };
    for (const InlineSpan &before : spans) {
        for (const InlineSpan &behind : spans) {
            const bool isAlike = before.kind == behind.kind && InlineMarks::isStyle(before.kind) && !before.close.isEmpty() && marker(before.close) == marker(behind.open);
            const bool ends = before.range.end() == range.location, begins = behind.range.location == range.end();
            const bool meet = (ends ? !isFilled : before.open.end() <= range.location && range.contains(before.close))
                && (begins || (range.end() <= behind.close.location && range.contains(behind.open)));
            if (isAlike && meet && (ends || begins) && !isText(context, before, range) && !isText(context, behind, range))
                return withMeetingMarkers(context, TextRange::between(ends ? before.close.location : range.location, begins ? behind.open.end() : range.end()), isFilled);
        }
    }
    return range;
}

/// Without hidden markers at its ends that belong to the text outside.
TextRange withoutOuterMarkers(const EditorContext &context, TextRange range)
{
    for (bool again = true; again;) {
        again = false;
        const auto trim = [&](qsizetype edge, TextRange InlineSpan::*marker) {
            for (const InlineSpan &span : context.reveal.syntax(context.lines.lineAt(edge)).spans) {
                const TextRange shown = content(context, span), mark = span.*marker;
                const bool closes = marker == &InlineSpan::close;
                const bool isAtEdge = closes ? shown.end() <= edge && edge <= mark.location : mark.end() <= edge && edge <= shown.location;
                if (mark.isEmpty() || !isAtEdge || !range.contains(mark) || isText(context, span, range))
                    continue;
                range = closes ? TextRange::between(mark.end(), range.end()) : TextRange::between(range.location, mark.location);
                again = true;
                return;
            }
        };
        trim(range.location, &InlineSpan::close);
        trim(range.end(), &InlineSpan::open);
    }
    return range;
}

/// With the spans of which nothing would be left but their markers, because text stands in place of all that shows of them and
/// more. `goesInside`: one at the start takes the text in.
TextRange withEmptied(const EditorContext &context, TextRange range, bool goesInside)
{
    const QList<InlineSpan> spans = HiddenSpans::wholeAt(context, range.location) + HiddenSpans::wholeAt(context, range.end());
    range = withEmptiedSpans(context, spans, range, [](TextRange replaced, const InlineSpan &span, TextRange content) {
        // A backslash without its sign would show.
        const bool isSign = span.kind == Kind::Escape && replaced.location == span.open.end() && replaced.end() >= span.range.end();
        return isSign || (!span.open.isEmpty() && replaced.contains(span.open) && content.end() <= replaced.end() && replaced.end() <= span.close.location);
    });
    return goesInside ? range : withEmptiedSpans(context, spans, range, [](TextRange replaced, const InlineSpan &span, TextRange content) {
        return !span.close.isEmpty() && replaced.contains(span.close) && span.open.end() <= replaced.location && replaced.location <= content.location;
    });
}

/// Two styles would meet with markers that nobody can tell apart, as in "**a***b*": what stays of the second joins the first.
Replace joining(const EditorContext &context, TextRange range, const QString &text, const CutSpans &cut)
{
    const QString &all = context.store.text();
    QMap<qsizetype, TextRange> ends;
    for (const InlineSpan &span : cut.behind)
        ends[span.close.location] = TextRange::between(content(context, span).end(), span.close.end());
    QString result = text;
    qsizetype from = range.end();
    for (const TextRange end : ends) {
        result += all.sliced(from, end.location - from);
        from = end.end();
    }
    return {TextRange::between(range.location, from), result + cut.closing(), range.location + text.size()};
}

} // namespace

TextRange forCharacter(const EditorContext &context, TextRange character)
{
    const TextRange grown = withEmptiedSpans(context, HiddenSpans::wholeAt(context, character.location), character, [](TextRange range, const InlineSpan &, TextRange content) {
        return range == content;
    });
    return withMeetingMarkers(context, grown, false);
}

std::optional<TextRange> forSelection(const EditorContext &context, TextRange selection)
{
    if (selection.isEmpty() || selection.end() > context.store.length())
        return {};
    TextRange range = selection;
    const qsizetype last = context.lines.lineIndex(selection.end() - 1);
    for (qsizetype line = context.lines.lineIndex(selection.location); line <= last; ++line) {
        const QList<InlineSpan> spans = context.reveal.syntax(context.lines.lines()[line]).spans;
        range = withEmptiedSpans(context, spans, range, [](TextRange deleted, const InlineSpan &, TextRange content) {
            return deleted.location <= content.location && deleted.end() >= content.end();
        }, context.reveal.mode() != SyntaxReveal::Mode::Always);
    }
    return range == selection ? std::nullopt : std::optional(range);
}

TextRange typedOver(const EditorContext &context, TextRange selection)
{
    for (bool again = !selection.isEmpty(); std::exchange(again, false);) {
        for (const InlineSpan &span : context.reveal.syntax(context.lines.lineAt(selection.location)).spans) {
            const TextRange letters = content(context, span);
            if (!InlineMarks::isStyle(span.kind) || letters == selection || !selection.contains(letters) || !span.range.contains(selection) || isText(context, span, selection))
                continue;
            selection = letters;
            again = true;
        }
    }
    return selection;
}

std::optional<Replace> replacing(const EditorContext &context, TextRange range, const QString &text, bool hasMarks)
{
    if (range.isEmpty() || range.end() > context.store.length() || context.reveal.mode() == SyntaxReveal::Mode::Always)
        return {};
    const bool joinsStart = (!hasMarks || text.isEmpty()) && !text.contains(u'\n');
    TextRange whole = withoutOuterMarkers(context, text.isEmpty() ? forSelection(context, range).value_or(range) : withEmptied(context, range, joinsStart));
    if (joinsStart)
        whole = withMeetingMarkers(context, whole, !text.isEmpty());
    const CutSpans cut(context, whole);
    const bool goesInside = !cut.before.isEmpty() && joinsStart;
    const StructureLine line = context.lines.lineAt(whole.location);
    const bool isProse = !line.codeBlock && line.kind.type != StructureLineKind::Fence && line.kind.type != StructureLineKind::Code;
    // Who deletes a sign of a mark that shows means that sign.
    const auto isSeen = [&](const InlineSpan &span) { return isText(context, span, whole) && (span.open.intersects(whole) || span.close.intersects(whole)); };
    const bool isPlain = joinsStart && isProse && std::ranges::none_of(context.reveal.syntax(line).spans, isSeen) && std::ranges::none_of(text, [](QChar unit) { return QStringView(u"\\`*_~=[]()<>!#").contains(unit); });
    const auto readable = [&](const Replace &change, bool isJoined = false) { return isPlain ? ReadableMarks::written(context, cut, text, change, isJoined) : change; };
    if (cut.isEmpty()) {
        const Replace simple{whole, text, whole.location + text.size()};
        const Replace result = readable(simple);
        return result == Replace{range, text, simple.caret} ? std::nullopt : std::optional(result);
    }
    // A link goes on in no style, and code reads its text otherwise than any other.
    const auto isStyled = [](const InlineSpan &span) { return InlineMarks::layer(span.kind) != 0; };
    if (goesInside && !cut.behind.isEmpty() && ((!hasMarks && cut.areAll(isStyled)) || cut.areCode()))
        return readable(joining(context, whole, text, cut), true);

    // Blanks at a marker's inner side would undo the style.
    const QString &all = context.store.text();
    qsizetype start = whole.location, end = whole.end();
    const auto runOverLines = [&context](const QMap<qsizetype, InlineSpan> &spans) {
        return std::ranges::any_of(spans, [&context](const InlineSpan &span) { return span.range.end() > context.lines.lineAt(span.range.location).contentEnd(); });
    };
    const bool leavesLine = runOverLines(cut.before), entersLine = runOverLines(cut.behind);
    const auto isBlank = [](QChar unit, bool passesLineEnd) { return InlineLine::isWhite(unit.unicode()) || (passesLineEnd && unit == u'\n'); };
    while (!cut.before.isEmpty() && start > 0 && isBlank(all[start - 1], leavesLine))
        --start;
    while (!cut.behind.isEmpty() && end < all.size() && isBlank(all[end], entersLine))
        ++end;
    const QString inside = all.sliced(start, whole.location - start) + (goesInside ? text : QString());
    qsizetype core = inside.size();
    while (core > 0 && isBlank(inside[core - 1], leavesLine))
        --core;
    const QString head = inside.first(core) + cut.closing() + inside.sliced(core) + (goesInside ? QString() : text);
    const qsizetype caret = goesInside && core == inside.size() ? core : head.size();
    const Replace result{TextRange::between(start, end), head + all.sliced(whole.end(), end - whole.end()) + cut.opening(), start + caret};
    return readable(result);
}

std::optional<qsizetype> behindStyles(const EditorContext &context, qsizetype caret)
{
    if (context.reveal.mode() != SyntaxReveal::Mode::Hidden)
        return {};
    const QList<InlineSpan> around = InlineMarks::around(caret, context.store.text(), context.lines.hasTitleLine());
    if (!std::ranges::all_of(around, [](const InlineSpan &span) { return InlineMarks::layer(span.kind) != 0; }))
        return {}; // a link's text ends with the link
    qsizetype place = caret;
    const auto endsThere = [&place](const InlineSpan &span) { return !span.close.isEmpty() && span.close.location == place; };
    for (auto span = std::ranges::find_if(around, endsThere); span != around.end(); span = std::ranges::find_if(around, endsThere))
        place = span->close.end();
    return place == caret ? std::nullopt : std::optional(place);
}

std::optional<qsizetype> beforeStyles(const EditorContext &context, qsizetype caret)
{
    if (context.reveal.mode() != SyntaxReveal::Mode::Hidden)
        return {};
    const QList<InlineSpan> around = InlineMarks::around(caret, context.store.text(), context.lines.hasTitleLine());
    qsizetype place = caret;
    const auto beginsThere = [&place](const InlineSpan &span) { return InlineMarks::layer(span.kind) != 0 && !span.open.isEmpty() && span.open.end() == place; };
    for (auto span = std::ranges::find_if(around, beginsThere); span != around.end(); span = std::ranges::find_if(around, beginsThere))
        place = span->open.location;
    return place == caret ? std::nullopt : std::optional(place);
}

std::optional<EditResult> lettersForCode(const EditorContext &context, TextRange selection)
{
    const StructureLine line = context.lines.lineAt(selection.location);
    const LineSyntax syntax = context.reveal.syntax(line, {});
    const auto isCode = [selection](const InlineSpan &span) { return span.kind == Kind::Code && span.range.intersects(selection); };
    if (context.reveal.mode() == SyntaxReveal::Mode::Always || !line.contentRange().contains(selection) || std::ranges::any_of(syntax.spans, isCode))
        return {};
    // An address is no mark: it would be lost.
    const auto hasAddress = [&context](const InlineSpan &span) {
        return std::ranges::any_of(QList{span.open, span.close}, [&context](TextRange marker) {
            return std::ranges::any_of(context.store.view(marker), [](QChar unit) { return unit.isLetterOrNumber(); });
        });
    };
    QList<TextRange> marks = syntax.hiddenMarkers;
    for (const InlineSpan &span : syntax.spans) {
        if (!selection.contains(content(context, span)) || !hasAddress(span))
            continue;
        selection = selection.united(span.range);
        marks.removeIf([&span](TextRange marker) { return marker == span.open || marker == span.close; });
    }
    QString letters;
    for (qsizetype at = selection.location; at < selection.end(); ++at) {
        if (std::ranges::none_of(marks, [at](TextRange marker) { return marker.contains(at); }))
            letters += context.store.text()[at];
    }
    if (letters.size() == selection.length)
        return {};
    const Replace kept = replacing(context, selection, letters, true).value_or(Replace{selection, letters, selection.location + letters.size()});
    return EditResult{TextReplacement{kept.range, kept.text}, {kept.caret - letters.size(), letters.size()}};
}

bool isBesideStyle(const EditorContext &context, qsizetype place)
{
    const StructureLine line = context.lines.lineAt(place);
    const auto isBlank = [&context](qsizetype at) { return InlineLine::isWhite(context.store.text()[at].unicode()); };
    qsizetype start = place, end = place;
    while (start > line.start && isBlank(start - 1))
        --start;
    while (end < line.contentEnd() && isBlank(end))
        ++end;
    return start < end && std::ranges::any_of(context.reveal.syntax(line).spans, [start, end](const InlineSpan &span) {
        return (span.kind == Kind::Bold || span.kind == Kind::Italic) && (span.range.end() == start || span.range.location == end);
    });
}

} // namespace KeptMarks
