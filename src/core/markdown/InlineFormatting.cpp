#include "core/markdown/InlineFormatting.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/InlineLine.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/StylesOverLines.h"
#include "core/markdown/TagPlaces.h"
#include "core/markdown/TitleLine.h"

#include <QHash>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

std::optional<quint8> layerOf(const QString &marker)
{
    if (marker == u"**")
        return InlineLine::Bold;
    if (marker == u"*")
        return InlineLine::Italic;
    if (marker == u"~~")
        return InlineLine::Strike;
    if (marker == u"==")
        return InlineLine::Highlight;
    if (marker == u"`")
        return InlineLine::Code;
    return {};
}

/// A backslash that could make the sign behind it text.
bool isBackslash(QStringView text, qsizetype offset) { return text[offset] == u'\\' && !CharacterClasses::isEscaped(text, offset); }

/// Whether one does.
bool isEscape(QStringView text, qsizetype offset)
{
    const char16_t next = CharacterClasses::unitAt(text, offset + 1);
    return isBackslash(text, offset) && next > u' ' && next < 0x7F && !QChar(next).isLetterOrNumber();
}

/// What a selection takes of one line.
struct SelectedLine {
    TextRange body; ///< the line without its block marker and terminator
    QString text;   ///< of that
    InlineLine content;
    size_t first = 0; ///< the selected units
    size_t end = 0;
};

/// What goes whole: code, links and the like. In order; they may overlap each other, such as a tag and an address in
/// "#https://example.com". Of links, `labels` says whether their text goes with them.
std::vector<TextRange> wholes(QStringView body, bool includingCode, bool labels = true)
{
    std::vector<TextRange> wholes;
    const auto add = [&wholes](const Pattern::Match &match) {
        wholes.push_back(match.range());
        return true;
    };
    if (includingCode)
        MarkdownRegex::codeSpan().forEach(body, add);
    const auto addLink = [&wholes, labels](const Pattern::Match &match, int target) {
        wholes.push_back(labels ? match.range() : match.group(target).value_or(match.range()));
        return true;
    };
    MarkdownRegex::imageToken().forEach(body, [&](const Pattern::Match &match) { return addLink(match, 4); }); // wiki links among them
    MarkdownRegex::labelledLink().forEach(body, [&](const Pattern::Match &match) { return addLink(match, 3); });
    MarkdownRegex::autolink().forEach(body, add);
    const TextRange tagged = TagPlaces::in(body, {0, body.size()});
    MarkdownRegex::tag().forEach(body, [&](const Pattern::Match &match) { return !tagged.contains(match.range()) || add(match); });
    DocumentStructure::footnoteReference().forEach(body, add);
    std::ranges::sort(wholes, {}, &TextRange::location);
    return wholes;
}

/// A selection that ends within one of them takes it whole.
TextRange widened(TextRange selection, QStringView body, bool includingCode)
{
    TextRange whole;
    TextRange result = selection;
    for (const TextRange next : wholes(body, includingCode)) {
        whole = next.intersects(whole) ? whole.united(next) : next;
        if (whole.intersects(selection))
            result = result.united(whole);
    }
    return result;
}

/// Lines that a selection of several lines passes over.
bool isSkippedAmongOthers(QStringView content)
{
    const QStringView trimmed = Trim::blanks(content);
    return trimmed.isEmpty() || trimmed.startsWith(u'|') || MarkdownRegex::horizontalRule().occursIn(content)
        || MarkdownRegex::imageOnly().occursIn(content)
        || MarkdownRegex::wikiImageOnly().occursIn(content) || MarkdownRegex::linkCardOnly().occursIn(content);
}

/// A sign goes with the backslash that makes it text. One at the line's end stays there: in other programs it breaks the line.
void fitToBackslashes(SelectedLine &line)
{
    const auto &units = line.content.units;
    const auto cutsEscape = [&](size_t edge) { return edge > 0 && edge < units.size() && isEscape(line.text, units[edge - 1].offset); };
    line.first -= cutsEscape(line.first);
    line.end += cutsEscape(line.end);
    line.end -= line.end == units.size() && isBackslash(line.text, units.back().offset);
}

std::optional<SelectedLine> selectedPart(TextRange selection, TextRange body, QStringView text, bool codeMode, bool allowUnderscore)
{
    if (!body.intersects(selection))
        return {};
    const QStringView bodyText = text.sliced(body.location, body.length);
    const TextRange chosen = body.intersection(selection).shifted(-body.location);
    SelectedLine line{body, bodyText.toString(), codeMode ? InlineLine::code(bodyText) : InlineLine::emphasis(bodyText, allowUnderscore)};
    // What is code already can be a part of an address, and be taken off again.
    const bool isCode = codeMode && std::ranges::any_of(line.content.spans, [chosen](TextRange span) { return span.contains(chosen); });
    const TextRange relative = isCode ? chosen : widened(chosen, bodyText, !codeMode);

    const auto &units = line.content.units;
    const auto index = [&units](qsizetype offset) {
        return size_t(std::ranges::lower_bound(units, offset, {}, &InlineLine::Unit::offset) - units.begin());
    };
    line.first = index(relative.location);
    line.end = index(relative.end());
    if (!codeMode && line.first < line.end)
        fitToBackslashes(line);
    const bool hasCharacters = std::any_of(units.begin() + line.first, units.begin() + std::max(line.first, line.end),
                                           [](const InlineLine::Unit &unit) { return !InlineLine::isWhite(unit.character); });
    return hasCharacters ? std::optional(line) : std::nullopt;
}

template <typename IsCode>
std::vector<SelectedLine> selectedLines(TextRange given, QStringView text, IsCode isCode, bool codeMode, bool hasTitle)
{
    std::vector<SelectedLine> lines;
    const TextRange selection = EditedText::withoutTrailingLineFeeds(
        EditedText::withoutFrontMatter(EditedText::within(given, text), text), text);
    if (selection.isEmpty())
        return lines;
    const bool isMultiLine = text.sliced(selection.location, selection.length).contains(u'\n');
    const auto title = EditedText::titleLine(text, hasTitle);
    for (qsizetype start = Lines::paragraphRange(text, {selection.location, 0}).location; start < selection.end();) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const QStringView content = text.sliced(start, bounds.contentEnd - start);
        const bool isTitle = title && title->contains(start);
        if (!isCode(start) && !(isMultiLine && (isTitle || isSkippedAmongOthers(content)))) {
            const TextRange body = TextRange::between(start + EditedText::leadLength(content), bounds.contentEnd);
            if (auto line = selectedPart(selection, body, text, codeMode, !isTitle))
                lines.push_back(std::move(*line));
        }
        start = bounds.end;
    }
    return lines;
}

template <typename Visit>
bool allSelectedCharacters(const std::vector<SelectedLine> &lines, Visit holds)
{
    return std::ranges::all_of(lines, [&](const SelectedLine &line) {
        const auto &units = line.content.units;
        return std::all_of(units.begin() + line.first, units.begin() + line.end, [&](const InlineLine::Unit &unit) {
            return InlineLine::isWhite(unit.character) || holds(unit);
        });
    });
}

/// Whether a line turned into one that hides its text, such as "~~~x~~", which opens a code block.
bool becameAnotherBlock(QStringView before, QStringView after)
{
    const auto type = [](QStringView line) {
        FencedCode code;
        return MarkdownParser::classify(line, code, false).type;
    };
    const LineKind::Type now = type(after);
    return (now == LineKind::CodeFence || now == LineKind::HorizontalRule) && now != type(before);
}

/// A line's body as it will read, and what was selected there.
struct Styled {
    QString text;
    TextRange selection;
};

/// The units that get a style. In bold and italic, whose blanks look like any, those up to a neighbour that has it already belong
/// to them, so that both become one piece; what is written with underscores keeps its marks.
std::pair<size_t, size_t> joined(const SelectedLine &line, quint8 layer)
{
    if (!(layer & (InlineLine::Bold | InlineLine::Italic)))
        return {line.first, line.end};
    const auto &units = line.content.units;
    const auto isBlank = [&units](size_t index) { return InlineLine::isWhite(units[index].character); };
    const auto isAlike = [&](size_t index, qsizetype mark) { return units[index].layers & layer && line.text[mark] != u'_'; };
    size_t first = line.first, end = line.end;
    while (first > 0 && isBlank(first - 1))
        --first;
    while (end < units.size() && isBlank(end))
        ++end;
    const bool joinsBefore = first > 0 && isAlike(first - 1, units[first].offset - 1);
    const bool joinsBehind = end < units.size() && isAlike(end, units[end].offset - 1);
    return {joinsBefore ? first : line.first, joinsBehind ? end : line.end};
}

std::optional<Styled> styled(const SelectedLine &line, quint8 layer, bool isOn, QStringView lead)
{
    InlineLine content = line.content;
    const auto [first, end] = isOn ? joined(line, layer) : std::pair(line.first, line.end);
    for (size_t index = first; index < end; ++index)
        content.units[index].layers = isOn ? content.units[index].layers | layer : content.units[index].layers & ~layer;
    const auto place = [&line](const InlineLine::Written &written) {
        return Styled{written.text, TextRange::between(written.startOf[line.first], written.endOf[line.end - 1])};
    };
    const TextRange selected = TextRange::between(content.units[first].offset, content.units[end - 1].offset + 1);
    for (const auto &written : {content.written(line.text, selected), content.written()}) {
        if (written && !becameAnotherBlock(QString(lead % line.text), QString(lead % written->text)))
            return place(*written);
    }
    return {};
}

/// Signs that are text, but would be taken for marks.
std::vector<qsizetype> signsInText(const SelectedLine &line, QStringView signs)
{
    const std::vector<TextRange> kept = wholes(line.text, true, false);
    std::vector<qsizetype> places;
    for (const InlineLine::Unit &unit : line.content.units) {
        const bool isEscaped = CharacterClasses::isEscaped(line.text, unit.offset);
        const bool isKept = std::ranges::any_of(kept, [&unit](TextRange whole) { return whole.contains(unit.offset); });
        if (signs.contains(QChar(unit.character)) && !isEscaped && !isKept)
            places.push_back(unit.offset);
    }
    return places;
}

SelectedLine escaped(SelectedLine line, const std::vector<qsizetype> &places)
{
    for (auto place = places.rbegin(); place != places.rend(); ++place) {
        const auto unit = std::ranges::lower_bound(line.content.units, *place, {}, &InlineLine::Unit::offset);
        const size_t index = size_t(unit - line.content.units.begin());
        line.content.units.insert(unit, {*place, u'\\', unit->layers});
        for (size_t i = index + 1; i < line.content.units.size(); ++i)
            ++line.content.units[i].offset;
        line.first += line.first > index;
        line.end += line.end > index;
        line.text.insert(*place, u'\\');
        for (TextRange &span : line.content.spans)
            span = TextRange::between(span.location + (span.location > *place), span.end() + (span.end() > *place));
    }
    return line;
}

/// Backslashes in the text that would disarm the marks behind them.
std::vector<qsizetype> backslashesBeforeMarks(const SelectedLine &line)
{
    std::vector<qsizetype> places;
    for (const size_t edge : {line.first, line.end}) {
        if (edge > 0 && isBackslash(line.text, line.content.units[edge - 1].offset))
            places.push_back(line.content.units[edge - 1].offset);
    }
    return places;
}

/// The same with a backslash before the sign that stands in the way, or before all of them.
std::optional<Styled> styledBesideSigns(SelectedLine line, quint8 layer, bool isOn, QStringView lead)
{
    if (const auto backslashes = line.content.codeMode ? std::vector<qsizetype>() : backslashesBeforeMarks(line); !backslashes.empty()) {
        line = escaped(std::move(line), backslashes);
        if (const auto result = styled(line, layer, isOn, lead))
            return result;
    }
    if (line.content.codeMode)
        return {};
    // Those of the style itself, or of one that its marks come to stand between.
    for (const QStringView signs : {QStringView(layer & InlineLine::Strike ? u"~" : layer & InlineLine::Highlight ? u"=" : u"*_"), QStringView(u"*_~=")}) {
        const std::vector<qsizetype> places = signsInText(line, signs);
        for (size_t index = 0; index < std::min<size_t>(places.size(), 16); ++index) {
            if (const auto result = styled(escaped(line, {places[index]}), layer, isOn, lead))
                return result;
        }
        const auto result = places.size() < 2 ? std::nullopt : styled(escaped(line, places), layer, isOn, lead);
        if (result)
            return result;
    }
    return {};
}

std::vector<const ScannedPattern *> patternsOf(const QString &marker)
{
    switch (layerOf(marker).value_or(0)) {
    case InlineLine::Bold: return {&MarkdownRegex::bold()};
    case InlineLine::Italic: return {&MarkdownRegex::italicStar(), &MarkdownRegex::italicUnderscore()};
    case InlineLine::Strike: return {&MarkdownRegex::strike()};
    case InlineLine::Highlight: return {&MarkdownRegex::highlight()};
    case InlineLine::Code: return {&MarkdownRegex::codeSpan()};
    }
    return {};
}

struct Span {
    TextRange range;
    qsizetype markerLength;
};

/// The first span of the marker's style that holds a position of a line, its ends included.
std::optional<Span> spanAround(qsizetype position, const QString &marker, QStringView line)
{
    const bool isCode = marker == u"`";
    QList<TextRange> code;
    if (!isCode) {
        for (const Pattern::Match &match : MarkdownRegex::codeSpan().matches(line))
            code += match.range();
        if (std::ranges::any_of(code, [position](TextRange span) { return position > span.location && position < span.end(); }))
            return {};
    }
    for (const ScannedPattern *pattern : patternsOf(marker)) {
        std::optional<Span> result;
        auto nextCode = code.cbegin();
        pattern->forEach(line, [&](const Pattern::Match &match) {
            const TextRange range = match.range();
            while (nextCode != code.cend() && nextCode->end() <= range.location)
                ++nextCode;
            const bool overlapsCode = nextCode != code.cend() && nextCode->intersects(range);
            if (!overlapsCode && position >= range.location && position <= range.end())
                result = Span{range, isCode ? match.group(1)->length : marker.size()};
            return !result && range.location <= position;
        });
        if (result)
            return result;
    }
    return {};
}

/// The selected text with a style, or without it. Where markers can't say what is wanted, a line stays as it is.
EditResult restyled(const std::vector<SelectedLine> &lines, quint8 layer, bool isOn, QStringView text)
{
    const TextRange replaced = lines.front().body.united(lines.back().body);
    QString output;
    qsizetype copied = replaced.location;
    TextRange after;
    for (const SelectedLine &line : lines) {
        output += text.sliced(copied, line.body.location - copied);
        const qsizetype lineStart = Lines::paragraphRange(text, {line.body.location, 0}).location;
        const QStringView lead = text.sliced(lineStart, line.body.location - lineStart);
        auto result = styled(line, layer, isOn, lead);
        if (!result)
            result = styledBesideSigns(line, layer, isOn, lead);
        if (!result)
            result = Styled{line.text, TextRange::between(line.content.units[line.first].offset, line.content.units[line.end - 1].offset + 1)};
        const qsizetype start = replaced.location + output.size();
        if (&line == &lines.front())
            after.location = start + result->selection.location;
        if (&line == &lines.back())
            after.length = std::max<qsizetype>(0, start + result->selection.end() - after.location);
        output += result->text;
        copied = line.body.end();
    }
    if (output == text.sliced(replaced.location, replaced.length))
        return {{}, after};
    return {TextReplacement{replaced, output}, after};
}

/// By the marks of each line.
std::optional<EditResult> toggleInLines(quint8 layer, TextRange selection, QStringView text, const InlineFormatting::CodePositions &code, bool hasTitle)
{
    const std::vector<SelectedLine> lines = selectedLines(
        selection, text, [&code](qsizetype start) { return code.contains(start); }, layer == InlineLine::Code, hasTitle);
    if (lines.empty())
        return {};
    const bool removes = allSelectedCharacters(lines, [layer](const InlineLine::Unit &unit) { return unit.layers & layer; });

    const EditResult result = restyled(lines, layer, !removes, text);
    // Some lines refuse a style that Markdown can't write there. They have no say in whether the others lose it.
    const bool isOn = std::any_of(lines.begin(), lines.end(), [layer](const SelectedLine &line) {
        const auto &units = line.content.units;
        return std::any_of(units.begin() + std::ptrdiff_t(line.first), units.begin() + std::ptrdiff_t(line.end),
                           [layer](const InlineLine::Unit &unit) { return unit.layers & layer; });
    });
    return !removes && isOn && !result.edit ? restyled(lines, layer, false, text) : result;
}

} // namespace

void InlineFormatting::CodePositions::add(TextRange range)
{
    if (!m_ranges.isEmpty() && m_ranges.back().end() >= range.location)
        m_ranges.back() = m_ranges.back().united(range);
    else
        m_ranges += range;
}

bool InlineFormatting::CodePositions::intersects(TextRange range) const
{
    const auto next = std::ranges::upper_bound(m_ranges, range.location, {}, &TextRange::end);
    return next != m_ranges.end() && next->intersects(range);
}

InlineFormatting::CodePositions InlineFormatting::codePositions(QStringView text)
{
    CodePositions result;
    if (const qsizetype end = TitleLine::frontMatterEnd(text))
        result.add({0, end});
    if (!text.contains(u"```") && !text.contains(u"~~~"))
        return result;
    const QList<MarkdownLine> lines = MarkdownParser::lines(text);
    const auto isCode = [](const MarkdownLine &line) { return line.kind.type == LineKind::CodeFence || line.kind.type == LineKind::Code; };
    for (const MarkdownLine &line : lines) {
        if (isCode(line))
            result.add(line.range);
    }
    const MarkdownLine &last = lines.back();
    const bool hasTerminator = last.range != last.contentRange;
    if (hasTerminator ? last.endsInsideFence() : isCode(last))
        result.add({text.size(), 1});
    return result;
}

std::optional<EditResult> InlineFormatting::toggle(const QString &marker, TextRange selection, QStringView text,
                                                   const CodePositions &code, bool hasTitle)
{
    const auto layer = layerOf(marker);
    if (!layer)
        return {};
    if (const auto parted = StylesOverLines::parted(selection, text)) {
        const auto result = toggleInLines(*layer, parted->selection, parted->text, codePositions(parted->text), hasTitle);
        if (!result || !result->edit)
            return result ? EditResult{{}, selection} : result;
        return EditResult{TextReplacement{{0, text.size()}, result->edit->appliedTo(parted->text)}.withoutCommonEnds(text), result->selection};
    }
    return toggleInLines(*layer, selection, text, code, hasTitle);
}

std::optional<EditResult> InlineFormatting::toggleAtCaret(const QString &marker, qsizetype caret, QStringView text)
{
    if (caret < 0 || caret > text.size())
        return {};
    const EditedText::Line line = EditedText::line(EditedText::within({caret, 0}, text).location, text);
    const qsizetype start = line.range.location;
    const qsizetype position = std::min(caret - start, line.text.size());
    const auto span = spanAround(position, marker, line.text);
    if (!span)
        return {};
    const qsizetype opened = span->range.location + span->markerLength;
    const qsizetype closed = span->range.end() - span->markerLength;
    const auto moved = [start](qsizetype to) { return EditResult{{}, {start + to, 0}}; };
    if (position == span->range.end())
        return moved(closed);
    if (position >= closed)
        return moved(span->range.end());
    if (position == opened)
        return moved(span->range.location);
    if (position < opened)
        return moved(opened);
    return {};
}

QString InlineFormatting::withoutStyles(const QList<InlineSpan> &around, const QString &line)
{
    static const QHash<InlineSpan::Kind, quint8> layers = {{InlineSpan::Kind::Bold, InlineLine::Bold}, {InlineSpan::Kind::Italic, InlineLine::Italic},
                                                           {InlineSpan::Kind::Strike, InlineLine::Strike}, {InlineSpan::Kind::Highlight, InlineLine::Highlight}};
    quint8 on = 0;
    for (const InlineSpan &span : around)
        on |= layers.value(span.kind);
    InlineLine content = InlineLine::emphasis(line, true);
    for (InlineLine::Unit &unit : content.units)
        unit.layers &= ~on;
    const auto written = on ? content.written() : std::nullopt;
    return written ? written->text : line;
}

std::optional<InlineFormatting::State> InlineFormatting::state(TextRange selection, QStringView text,
                                                               const QList<MarkdownLine> &codeLines, bool hasTitle)
{
    const auto isCode = [&codeLines](qsizetype start) {
        const auto line = std::ranges::lower_bound(codeLines, start, {}, [](const MarkdownLine &line) { return line.range.location; });
        return line != codeLines.end() && line->range.location == start
            && (line->kind.type == LineKind::CodeFence || line->kind.type == LineKind::Code);
    };
    const std::vector<SelectedLine> lines = selectedLines(selection, text, isCode, false, hasTitle);
    if (lines.empty())
        return {};
    const auto has = [&lines](quint8 layer) {
        return allSelectedCharacters(lines, [layer](const InlineLine::Unit &unit) { return unit.layers & layer; });
    };
    return State{has(InlineLine::Bold), has(InlineLine::Italic), has(InlineLine::Strike), has(InlineLine::Highlight)};
}
