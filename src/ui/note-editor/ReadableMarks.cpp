#include "ui/note-editor/ReadableMarks.h"

#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineLine.h"
#include "core/markdown/InlineMarks.h"
#include "core/markdown/StylesOverLines.h"

using Kind = InlineSpan::Kind;
using KeptMarks::Replace;

namespace {

/// The text of a line behind its marker.
TextRange bodyAt(const EditorContext &context, qsizetype place)
{
    const StructureLine line = context.lines.lineAt(place);
    return TextRange::between(std::min(line.contentEnd(), line.start + line.kind.marker), line.contentEnd());
}

/// What a part of the text is after a change in it.
QString changed(const EditorContext &context, TextRange part, const Replace &change)
{
    return TextReplacement{change.range.shifted(-part.location), change.text}.appliedTo(context.store.view(part));
}

/// The text of a line behind its marker, or of a link in it, with the styles that each letter has.
struct StyledLine {
    StyledLine(const EditorContext &context, qsizetype place, const std::optional<TextRange> &label)
        : body(label.value_or(bodyAt(context, place)))
        , content(InlineLine::emphasis(context.store.view(body), !context.lines.isTitle(context.lines.lineAt(place))))
    {
    }

    TextRange body;
    InlineLine content;
};

/// Cut marks that stay and that no style is written with anew, as those of links and code: as letters.
std::vector<InlineLine::Unit> marks(const StyledLine &line, const CutSpans &cut, TextRange InlineSpan::*marker)
{
    std::vector<InlineLine::Unit> marks;
    for (const InlineSpan &span : marker == &InlineSpan::close ? cut.before : cut.behind) {
        for (const InlineLine::Unit &unit : line.content.units) {
            if (cut.marker(span, marker).contains(line.body.location + unit.offset))
                marks.push_back(unit);
        }
    }
    return marks;
}

/// The text that a change in the text of a link stays in; the whole line where it isn't in one. Nothing where no style can be
/// written anew, as in code or over line ends.
std::optional<std::optional<TextRange>> labelAround(const EditorContext &context, const CutSpans &cut, bool isJoined)
{
    const TextRange gone = cut.gone;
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

/// Letters in place of a range have the styles around it, and those that it begins in where they go on there.
quint8 layersFor(const EditorContext &context, const CutSpans &cut)
{
    quint8 layers = 0;
    for (const InlineSpan &span : context.reveal.syntax(context.lines.lineAt(cut.gone.location)).spans) {
        const bool isWithin = span.open.end() <= cut.gone.location && cut.gone.location <= span.close.location;
        layers |= isWithin && (!cut.before.isEmpty() || span.range.contains(cut.gone)) ? InlineMarks::layer(span.kind) : 0;
    }
    return layers;
}

/// The same change, with other markers where those of two styles would run into each other, as in "*a***b**".
Replace apart(const EditorContext &context, const CutSpans &cut, const QString &put, const Replace &change, bool isJoined)
{
    const TextRange gone = cut.gone;
    const auto label = labelAround(context, cut, isJoined);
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
    for (const QChar letter : put)
        units.push_back({0, letter.unicode(), layersFor(context, cut)});
    size_t caret = units.size();
    const auto isText = [](const InlineLine::Unit &unit) { return !InlineLine::isWhite(unit.character); };
    if (const auto closing = marks(first, cut, &InlineSpan::close); !closing.empty()) {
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
    const auto opening = marks(last, cut, &InlineSpan::open);
    units.insert(std::find_if(units.begin() + rest, units.end(), isText), opening.begin(), opening.end());

    const TextRange whole = TextRange::between(std::min(gone.location, first.body.location), last.body.end());
    if (!whole.contains(change.range) || gone.end() < last.body.location)
        return change;
    const QString text = changed(context, whole, change);
    const auto written = InlineMarks::corrected(wanted, text, {context.store.view(first.body), context.store.view(last.body)});
    if (!written)
        return change;
    return {whole, written->text, whole.location + (caret > 0 ? written->endOf[caret - 1] : 0)};
}

/// Letters in place of a range, which are code where that is around.
std::vector<InlineLine::Unit> lettersInCode(const EditorContext &context, const CutSpans &cut, const QString &put)
{
    const auto isAround = [&cut](const InlineSpan &span) { return span.kind == Kind::Code && span.open.end() <= cut.gone.location && cut.gone.end() <= span.close.location; };
    const bool isInside = !cut.before.isEmpty() || std::ranges::any_of(context.reveal.syntax(context.lines.lineAt(cut.gone.location)).spans, isAround);
    std::vector<InlineLine::Unit> letters;
    for (const QChar letter : put)
        letters.push_back({0, letter.unicode(), isInside ? quint8(InlineLine::Code) : quint8(0)});
    return letters;
}

/// The same change, with other marks around code where backticks would run into them, as in "``a```".
std::optional<Replace> codeApart(const EditorContext &context, TextRange gone, const std::vector<InlineLine::Unit> &put, const Replace &change)
{
    const TextRange first = bodyAt(context, gone.location), last = bodyAt(context, gone.end()), whole = first.united(last);
    if (!whole.contains(change.range) || gone.location < first.location || gone.end() < last.location || !context.store.view(whole).contains(u'`'))
        return {};
    const QString text = changed(context, whole, change);
    InlineLine wanted = InlineLine::code(context.store.view(first));
    std::erase_if(wanted.units, [&](const InlineLine::Unit &unit) { return first.location + unit.offset >= gone.location; });
    wanted.units.insert(wanted.units.end(), put.begin(), put.end());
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
    const QString simple = changed(context, whole, change);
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
        const QString now = changed(context, whole, change);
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

Replace ReadableMarks::written(const EditorContext &context, const CutSpans &cut, const QString &put, const Replace &change, bool isJoined)
{
    const StructureLine line = context.lines.lineAt(cut.gone.location);
    if (const auto parted = withMarksByLine(context, line, change))
        return *parted;
    if (const auto code = cut.areCode() ? codeApart(context, cut.gone, lettersInCode(context, cut, put), change) : std::nullopt)
        return *code;
    const Replace result = apart(context, cut, put, change, isJoined);
    return result == change ? withSignsAsText(context, line, context.lines.lineAt(cut.gone.end()), change) : result;
}

std::optional<Replace> ReadableMarks::joinedCode(const EditorContext &context, qsizetype place, const QString &words)
{
    const bool meetCode = words.startsWith(u'`') || words.endsWith(u'`');
    if (!meetCode || words.contains(u'\n') || context.lines.lineAt(place).codeBlock || context.reveal.mode() == SyntaxReveal::Mode::Always)
        return {};
    return codeApart(context, {place, 0}, InlineLine::code(words).units, {{place, 0}, words, place + words.size()});
}
