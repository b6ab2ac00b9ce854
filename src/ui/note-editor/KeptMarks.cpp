#include "ui/note-editor/KeptMarks.h"

#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineLine.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/StylesOverLines.h"

#include <QMap>
#include <QStringBuilder>

using Kind = InlineSpan::Kind;

namespace KeptMarks {
namespace {

/// Whether a span's markers are text for a range: they show, and the range doesn't reach beyond them.
bool isText(const EditorContext &context, const InlineSpan &span, TextRange range)
{
    return context.reveal.isRevealed(span) && (context.reveal.mode() == SyntaxReveal::Mode::Always || span.range.contains(range));
}

/// The whole of a style that runs over line ends, of which each line has a part.
InlineSpan acrossLines(const EditorContext &context, InlineSpan part)
{
    const auto partIn = [&](const StructureLine &line, bool atEnd) {
        for (const InlineSpan &span : context.reveal.inlineSpans(line)) {
            if (span.kind == part.kind && (atEnd ? span.close.isEmpty() && span.range.end() == line.contentEnd() : span.open.isEmpty() && span.range.location == line.start + line.kind.marker))
                return std::optional(span);
        }
        return std::optional<InlineSpan>();
    };
    if (!InlineMarks::isStyle(part.kind) || part.open.isEmpty() == part.close.isEmpty())
        return part;
    const bool isBegun = part.close.isEmpty();
    const StructureLines &lines = context.lines.lines();
    const qsizetype first = context.lines.lineIndex(part.range.location), step = isBegun ? 1 : -1;
    for (qsizetype index = first + step; index >= 0 && index < lines.size() && part.open.isEmpty() != part.close.isEmpty(); index += step) {
        const auto next = partIn(lines[index], !isBegun);
        if (!next)
            break;
        part.range = part.range.united(next->range);
        (isBegun ? part.close : part.open) = isBegun ? next->close : next->open;
    }
    return part;
}

QList<InlineSpan> wholeSpansAt(const EditorContext &context, qsizetype place)
{
    QList<InlineSpan> spans = context.reveal.syntax(context.lines.lineAt(place)).spans;
    std::ranges::transform(spans, spans.begin(), [&context](const InlineSpan &part) { return acrossLines(context, part); });
    return spans;
}

/// What shows of a span: not its markers, nor blanks that only keep a backtick in code from them.
TextRange content(const EditorContext &context, const InlineSpan &span)
{
    const TextRange inside = TextRange::between(span.open.end(), std::max(span.open.end(), span.close.location));
    const QStringView text = context.store.view(inside);
    const bool isRoomy = span.kind == Kind::Code && text.size() > 2 && text.startsWith(u' ') && text.endsWith(u' ') && text.contains(u'`');
    return isRoomy ? TextRange{inside.location + 1, inside.length - 2} : inside;
}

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
    const QList<InlineSpan> spans = wholeSpansAt(context, range.location) + wholeSpansAt(context, range.end());
    range = withEmptiedSpans(context, spans, range, [](TextRange replaced, const InlineSpan &span, TextRange content) {
        // A backslash without its sign would show.
        const bool isSign = span.kind == Kind::Escape && replaced.location == span.open.end() && replaced.end() >= span.range.end();
        return isSign || (!span.open.isEmpty() && replaced.contains(span.open) && content.end() <= replaced.end() && replaced.end() <= span.close.location);
    });
    return goesInside ? range : withEmptiedSpans(context, spans, range, [](TextRange replaced, const InlineSpan &span, TextRange content) {
        return !span.close.isEmpty() && replaced.contains(span.close) && span.open.end() <= replaced.location && replaced.location <= content.location;
    });
}

/// Spans with hidden markers that a range cuts through, by the place of the marker in it. That one has to stay.
struct CutSpans {
    CutSpans(const EditorContext &context, TextRange range)
        : gone(range)
    {
        for (const qsizetype edge : {range.location, range.end()}) {
            for (const InlineSpan &span : wholeSpansAt(context, edge)) {
                const auto isWithin = [&span](qsizetype at) { return span.open.end() <= at && at <= span.close.location; };
                if (span.open.isEmpty() || span.close.isEmpty() || isText(context, span, range))
                    continue;
                if (isWithin(range.location) && range.contains(span.close))
                    before[span.close.location] = span;
                else if (isWithin(range.end()) && range.contains(span.open))
                    behind[span.open.location] = span;
            }
        }
    }

    /// The styles of a letter behind the range when both sides become one.
    quint8 layersAt(qsizetype place, quint8 layers) const
    {
        quint8 left = 0, joined = 0;
        for (const InlineSpan &span : behind)
            left |= span.range.contains(place) ? InlineMarks::layer(span.kind) : 0;
        for (const InlineSpan &span : before)
            joined |= InlineMarks::layer(span.kind);
        return left ? (layers & ~left) | joined : layers;
    }

    QString closing(const EditorContext &context) const { return markers(context, before, &InlineSpan::close); }
    QString opening(const EditorContext &context) const { return markers(context, behind, &InlineSpan::open); }

    static bool runOverLines(const EditorContext &context, const QMap<qsizetype, InlineSpan> &spans)
    {
        return std::ranges::any_of(spans, [&context](const InlineSpan &span) { return span.range.end() > context.lines.lineAt(span.range.location).contentEnd(); });
    }

    /// One of its markers, with the blank that keeps a backtick in code from it, where the one at the other end stays, too.
    TextRange marker(const EditorContext &context, const InlineSpan &span, TextRange InlineSpan::*marker) const
    {
        const TextRange shown = content(context, span), mark = span.*marker;
        const TextRange front = TextRange::between(span.open.end(), shown.location), back = TextRange::between(shown.end(), span.close.location);
        if (gone.intersects(marker == &InlineSpan::open ? back : front))
            return mark;
        return mark.united(marker == &InlineSpan::open ? front : back);
    }

    TextRange gone;
    QMap<qsizetype, InlineSpan> before; ///< What stays of them lies before the range.
    QMap<qsizetype, InlineSpan> behind;

private:
    QString markers(const EditorContext &context, const QMap<qsizetype, InlineSpan> &spans, TextRange InlineSpan::*which) const
    {
        QString result;
        for (const InlineSpan &span : spans)
            result += context.store.view(marker(context, span, which));
        return result;
    }
};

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
    return {TextRange::between(range.location, from), result + cut.closing(context), range.location + text.size()};
}

/// The text of a line behind its marker, or of a link in it, with the styles that each letter has.
struct StyledLine {
    StyledLine(const EditorContext &context, qsizetype place, const std::optional<TextRange> &label)
        : line(context.lines.lineAt(place))
        , body(label.value_or(TextRange::between(std::min(line.contentEnd(), line.start + line.kind.marker), line.contentEnd())))
        , content(InlineLine::emphasis(context.store.view(body), !context.lines.isTitle(line)))
    {
    }

    StructureLine line;
    TextRange body;
    InlineLine content;
};

/// Cut marks that stay and that no style is written with anew, as those of links and code: as letters.
std::vector<InlineLine::Unit> marks(const EditorContext &context, const StyledLine &line, const CutSpans &cut, TextRange InlineSpan::*marker)
{
    std::vector<InlineLine::Unit> marks;
    for (const InlineSpan &span : marker == &InlineSpan::close ? cut.before : cut.behind) {
        for (const InlineLine::Unit &unit : line.content.units) {
            if (cut.marker(context, span, marker).contains(line.body.location + unit.offset))
                marks.push_back(unit);
        }
    }
    return marks;
}

/// The text that a change in the text of a link stays in; the whole line where it isn't in one. Nothing where no style can be
/// written anew, as in code or over line ends.
std::optional<std::optional<TextRange>> labelAround(const EditorContext &context, TextRange gone, const CutSpans &cut, bool isJoined)
{
    std::optional<TextRange> label;
    for (const qsizetype edge : {gone.location, gone.end()}) {
        for (const InlineSpan &span : context.reveal.syntax(context.lines.lineAt(edge)).spans) {
            if (InlineMarks::isStyle(span.kind) && span.open.isEmpty() != span.close.isEmpty())
                return {};
            if (InlineMarks::layer(span.kind) != 0 || span.open.isEmpty() || !span.range.intersects(gone) || gone.contains(span.range))
                continue;
            const TextRange inside = TextRange::between(span.open.end(), std::max(span.open.end(), span.close.location));
            const bool isAround = inside.contains(gone), staysCut = cut.before.contains(span.close.location) || cut.behind.contains(span.open.location);
            if (isAround ? span.kind != Kind::Link : isJoined || !staysCut)
                return {};
            if (isAround)
                label = inside;
        }
    }
    return label;
}

/// The same change, with other markers where those of two styles would run into each other, as in "*a***b**". `isJoined`: what was
/// cut behind the range has become a part of what was cut before it. `put`: the letters that stand there now, with their styles.
Replace apart(const EditorContext &context, TextRange gone, const Replace &change, const std::vector<InlineLine::Unit> &put, const CutSpans &cut, bool isJoined)
{
    const auto label = labelAround(context, gone, cut, isJoined);
    if (!label)
        return change;
    const StyledLine first(context, gone.location, *label), last(context, gone.end(), *label);
    InlineLine wanted = first.content;
    auto &units = wanted.units;
    units.clear();
    for (const InlineLine::Unit &unit : first.content.units) {
        if (first.body.location + unit.offset < gone.location)
            units.push_back(unit);
    }
    units.insert(units.end(), put.begin(), put.end());
    size_t caret = units.size();
    const auto isText = [](const InlineLine::Unit &unit) { return !InlineLine::isWhite(unit.character); };
    if (const auto closing = marks(context, first, cut, &InlineSpan::close); !closing.empty()) {
        const auto textEnd = std::find_if(units.rbegin(), units.rend(), isText).base();
        caret += textEnd == units.end() ? 0 : closing.size();
        units.insert(textEnd, closing.begin(), closing.end());
    }
    const auto rest = std::ptrdiff_t(units.size());
    for (const InlineLine::Unit &unit : last.content.units) {
        const qsizetype place = last.body.location + unit.offset;
        if (place >= gone.end())
            units.push_back({unit.offset, unit.character, isJoined ? cut.layersAt(place, unit.layers) : unit.layers});
    }
    const auto opening = marks(context, last, cut, &InlineSpan::open);
    units.insert(std::find_if(units.begin() + rest, units.end(), isText), opening.begin(), opening.end());

    const TextRange whole = TextRange::between(std::min(gone.location, first.body.location), last.body.end());
    if (!whole.contains(change.range) || gone.end() < last.body.location)
        return change;
    const QString text = TextReplacement{change.range.shifted(-whole.location), change.text}.appliedTo(context.store.view(whole));
    const auto written = InlineMarks::corrected(wanted, text, {context.store.view(first.body), context.store.view(last.body)});
    if (!written)
        return change;
    return {whole, written->text, whole.location + (caret > 0 ? written->endOf[caret - 1] : 0)};
}

/// The same change, with other marks around code where backticks would run into them, as in "``a```". `isInside`: the letters that are
/// put there are code.
std::optional<Replace> codeApart(const EditorContext &context, TextRange gone, const Replace &change, const QString &put, bool isInside)
{
    const auto body = [&context](qsizetype place) {
        const StructureLine line = context.lines.lineAt(place);
        return TextRange::between(std::min(line.contentEnd(), line.start + line.kind.marker), line.contentEnd());
    };
    const TextRange first = body(gone.location), last = body(gone.end()), whole = first.united(last);
    if (!whole.contains(change.range) || gone.location < first.location || gone.end() < last.location || !context.store.view(whole).contains(u'`'))
        return {};
    const QString text = TextReplacement{change.range.shifted(-whole.location), change.text}.appliedTo(context.store.view(whole));
    InlineLine wanted = InlineLine::code(context.store.view(first));
    std::erase_if(wanted.units, [&](const InlineLine::Unit &unit) { return first.location + unit.offset >= gone.location; });
    for (const QChar letter : put)
        wanted.units.push_back({0, letter.unicode(), isInside ? quint8(InlineLine::Code) : quint8(0)});
    const size_t caret = wanted.units.size();
    for (const InlineLine::Unit &unit : InlineLine::code(context.store.view(last)).units) {
        if (last.location + unit.offset < gone.end())
            continue;
        // Right behind code, a backtick that is text needs a backslash to stand apart.
        if (unit.character == u'`' && !unit.layers && !wanted.units.empty() && wanted.units.back().layers)
            wanted.units.push_back({unit.offset, u'\\', 0});
        wanted.units.push_back(unit);
    }
    const auto isAlike = [](const InlineLine::Unit &one, const InlineLine::Unit &other) {
        return one.character == other.character && (one.layers == other.layers || InlineLine::isWhite(one.character));
    };
    const auto written = std::ranges::equal(wanted.units, InlineLine::code(text).units, isAlike) ? std::nullopt : wanted.written();
    return written ? std::optional(Replace{whole, written->text, whole.location + (caret > 0 ? written->endOf[caret - 1] : 0)}) : std::nullopt;
}

/// Letters in place of a range have the styles around it, and those that it begins in where they go on there.
std::vector<InlineLine::Unit> lettersFor(const EditorContext &context, TextRange gone, const QString &text, bool goesInside)
{
    quint8 layers = 0;
    for (const InlineSpan &span : context.reveal.syntax(context.lines.lineAt(gone.location)).spans) {
        const bool isWithin = span.open.end() <= gone.location && gone.location <= span.close.location;
        layers |= isWithin && (goesInside || span.range.contains(gone)) ? InlineMarks::layer(span.kind) : 0;
    }
    std::vector<InlineLine::Unit> letters;
    for (const QChar unit : text)
        letters.push_back({0, unit.unicode(), layers});
    return letters;
}

/// No backslash makes a backtick text: code behind one gets longer marks. How far the line grows behind them.
qsizetype lengthenCode(QString &line, qsizetype mark)
{
    for (const InlineSpan &span : InlineAnalyzer::spans(line, TextRange::between(mark, line.size()), false)) {
        if (span.kind == Kind::Code && span.range.location == mark) {
            line.insert(span.range.end(), u'`').insert(mark, u'`');
            return 2;
        }
    }
    return 0;
}

/// A sign that was text stays text where it would take a mark behind the change for its own, or "\\" the sign that has come there.
/// `before` and `behind`: the lines in which the change begins and ends.
Replace withSignsAsText(const EditorContext &context, const StructureLine &before, const StructureLine &behind, const Replace &change)
{
    const auto isMark = [](const QList<InlineSpan> &spans, qsizetype place) {
        return std::ranges::any_of(spans, [place](const InlineSpan &span) { return span.open.contains(place) || span.close.contains(place); });
    };
    const QList<InlineSpan> first = context.reveal.syntax(before).spans, last = context.reveal.syntax(behind).spans;
    const TextRange whole = TextRange::between(std::min(change.range.location, before.start + before.kind.marker), std::max(change.range.end(), behind.contentEnd()));
    const QString simple = TextReplacement{change.range.shifted(-whole.location), change.text}.appliedTo(context.store.view(whole));
    QString line = simple;
    qsizetype seam = change.caret - whole.location, rest = whole.end() - change.range.end(), passed = -1;
    const auto takesMark = [&](const InlineSpan &span) {
        const qsizetype sign = span.range.location, mark = span.close.location;
        if (sign <= passed || sign >= seam || span.range.end() <= seam || isMark(first, whole.location + sign))
            return false;
        const bool tookMark = mark >= seam && (mark < line.size() - rest || isMark(last, whole.end() - (line.size() - mark)));
        return span.kind == Kind::Escape || (!span.close.isEmpty() && tookMark);
    };
    for (;;) {
        const QList<InlineSpan> spans = InlineAnalyzer::spans(line, {0, line.size()}, !context.lines.isTitle(before));
        const auto taking = std::ranges::find_if(spans, takesMark);
        if (taking == spans.end())
            break;
        passed = taking->range.location + 1;
        if (taking->kind == Kind::Code) {
            rest += lengthenCode(line, taking->close.location);
        } else {
            line.insert(taking->range.location, u'\\');
            ++seam;
        }
    }
    if (line == simple)
        return change;
    const TextReplacement edit = TextReplacement{whole, line}.withoutCommonEnds(context.store.text());
    return {edit.range, edit.text, whole.location + seam};
}

/// A style from the line above ends with a mark that would begin another one, once text stands right behind it: its lines get marks
/// of their own.
std::optional<Replace> withMarksByLine(const EditorContext &context, const StructureLine &line, const Replace &change)
{
    const QString &all = context.store.text();
    const TextRange whole = TextRange::between(line.start, std::max(change.range.end(), context.lines.lineAt(change.range.end()).contentEnd()));
    for (const InlineSpan &ended : context.reveal.syntax(line).spans) {
        if (!InlineMarks::isStyle(ended.kind) || !ended.open.isEmpty() || ended.close.isEmpty() || ended.close.end() > change.range.location)
            continue;
        const QString now = TextReplacement{change.range.shifted(-whole.location), change.text}.appliedTo(context.store.view(whole));
        const auto takesMark = [&](const InlineSpan &span) { return span.kind == ended.kind && span.open.location == ended.close.location - whole.location; };
        if (std::ranges::none_of(InlineAnalyzer::spans(now, {0, now.size()}, true), takesMark))
            continue;
        auto parted = StylesOverLines::parted(TextRange::between(ended.close.location, change.range.end()), all);
        if (!parted)
            continue;
        const qsizetype start = parted->selection.end() - change.range.length;
        const TextReplacement edit = TextReplacement{{0, all.size()}, parted->text.replace(start, change.range.length, change.text)}.withoutCommonEnds(all);
        return Replace{edit.range, edit.text, start + change.caret - change.range.location};
    }
    return {};
}

} // namespace

TextRange forCharacter(const EditorContext &context, TextRange character)
{
    const TextRange grown = withEmptiedSpans(context, wholeSpansAt(context, character.location), character, [](TextRange range, const InlineSpan &, TextRange content) {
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
    const bool joinsStart = !hasMarks && !text.contains(u'\n');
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
    const auto readable = [&](const Replace &change, bool isJoined = false) {
        if (!isPlain)
            return change;
        if (const auto parted = withMarksByLine(context, line, change))
            return *parted;
        const auto isCode = [](const InlineSpan &span) { return span.kind == Kind::Code; };
        const auto isAround = [whole](const InlineSpan &span) { return span.kind == Kind::Code && span.open.end() <= whole.location && whole.end() <= span.close.location; };
        const bool isInCode = std::ranges::any_of(context.reveal.syntax(line).spans, isAround) || (goesInside && std::ranges::any_of(cut.before, isCode));
        const auto code = std::ranges::all_of(cut.before, isCode) && std::ranges::all_of(cut.behind, isCode) ? codeApart(context, whole, change, text, isInCode) : std::nullopt;
        if (code)
            return *code;
        const Replace result = apart(context, whole, change, lettersFor(context, whole, text, goesInside), cut, isJoined);
        return result == change ? withSignsAsText(context, line, context.lines.lineAt(whole.end()), change) : result;
    };
    if (cut.before.isEmpty() && cut.behind.isEmpty()) {
        const Replace simple{whole, text, whole.location + text.size()};
        const Replace result = readable(simple);
        return result == Replace{range, text, simple.caret} ? std::nullopt : std::optional(result);
    }
    // A link goes on in no style, and code reads its text otherwise than any other.
    const auto isStyled = [](const InlineSpan &span) { return InlineMarks::layer(span.kind) != 0; };
    const auto isCode = [](const InlineSpan &span) { return span.kind == Kind::Code; };
    const auto bothAre = [&cut](auto is) { return std::ranges::all_of(cut.before, is) && std::ranges::all_of(cut.behind, is); };
    if (goesInside && !cut.behind.isEmpty() && (bothAre(isStyled) || bothAre(isCode)))
        return readable(joining(context, whole, text, cut), true);

    // Blanks at a marker's inner side would undo the style.
    const QString &all = context.store.text();
    qsizetype start = whole.location, end = whole.end();
    const bool leavesLine = CutSpans::runOverLines(context, cut.before), entersLine = CutSpans::runOverLines(context, cut.behind);
    const auto isBlank = [](QChar unit, bool passesLineEnd) { return InlineLine::isWhite(unit.unicode()) || (passesLineEnd && unit == u'\n'); };
    while (!cut.before.isEmpty() && start > 0 && isBlank(all[start - 1], leavesLine))
        --start;
    while (!cut.behind.isEmpty() && end < all.size() && isBlank(all[end], entersLine))
        ++end;
    const QString inside = all.sliced(start, whole.location - start) + (goesInside ? text : QString());
    qsizetype core = inside.size();
    while (core > 0 && isBlank(inside[core - 1], leavesLine))
        --core;
    const QString head = inside.first(core) + cut.closing(context) + inside.sliced(core) + (goesInside ? QString() : text);
    const qsizetype caret = goesInside && core == inside.size() ? core : head.size();
    const Replace result{TextRange::between(start, end), head + all.sliced(whole.end(), end - whole.end()) + cut.opening(context), start + caret};
    return readable(result);
}

std::optional<qsizetype> behindStyles(const EditorContext &context, qsizetype caret)
{
    if (context.reveal.mode() != SyntaxReveal::Mode::Hidden)
        return {};
    // Lines and colours would have a gap there, and a link's text ends with the link.
    const auto goesOn = [](const InlineSpan &span) { return span.kind == Kind::Bold || span.kind == Kind::Italic; };
    const QList<InlineSpan> around = InlineMarks::around(caret, context.store.text(), context.lines.hasTitleLine());
    if (!std::ranges::all_of(around, goesOn))
        return {};
    qsizetype place = caret;
    const auto endsThere = [&place](const InlineSpan &span) { return !span.close.isEmpty() && span.close.location == place; };
    for (auto span = std::ranges::find_if(around, endsThere); span != around.end(); span = std::ranges::find_if(around, endsThere))
        place = span->close.end();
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
