/*
 * Works out which formats hold at a caret or selection from the parsed lines that it touches.
 * `inspect` first settles the special places and returns early for them: an empty text, the end
 * behind a last line feed, nothing but code, nothing but rules. What remains gets a paragraph
 * style and list flags, then counts as a callout or is tested for a quote. Inline styles come
 * last, from the spans of a single line or from `InlineFormatting::state`. The helpers depend on
 * the early returns, since they index into the text and take the front of the line list.
 */
#include "core/markdown/FormatState.h"

#include "base/Lines.h"
#include "core/markdown/Callouts.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineFormatting.h"
#include "core/markdown/ListContinuation.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

using Style = FormatState::Style;

bool isCode(const MarkdownLine &line)
{
    return line.kind.type == LineKind::CodeFence || line.kind.type == LineKind::Code;
}

// Both ends are found by binary search, so `lines` must stand in the order of the text: from the
// first line that ends behind the start, up to the first that begins at or behind the end.
QList<MarkdownLine> selectedLines(TextRange selection, QStringView text, const QList<MarkdownLine> &lines)
{
    qsizetype end = selection.end();
    // A line feed at the end of a selection doesn't reach into the line below. In "ab\ncd", a
    // selection of units 0 to 3 gets the end 2, and the second line stays out.
    if (!selection.isEmpty() && text[end - 1] == u'\n')
        end = std::max(selection.location, end - 1);
    // A place at the end of the text is looked up by its last unit, so the text must not be empty
    // here.
    const auto lineAt = [text](qsizetype position) { return Lines::lineRange(text, {std::min(position, text.size() - 1), 0}); };
    const TextRange range = lineAt(selection.location).united(lineAt(end));
    const auto first = std::ranges::upper_bound(lines, range.location, {}, [](const MarkdownLine &line) { return line.range.end(); });
    const auto last = std::ranges::lower_bound(first, lines.end(), range.end(), {}, [](const MarkdownLine &line) { return line.range.location; });
    return QList<MarkdownLine>(first, last);
}

Style commonStyle(const QList<MarkdownLine> &lines)
{
    const auto isHeading = [](const MarkdownLine &line) { return line.kind.type == LineKind::Heading; };
    const int level = lines.front().kind.level;
    // Headings of one level count together, but only up to level 4. Deeper ones, or levels that
    // differ, fall through to `isMixed` and give None.
    if (level <= 4 && std::ranges::all_of(lines, [&](const MarkdownLine &line) { return isHeading(line) && line.kind.level == level; }))
        return {Style::Heading, level};
    const bool isMixed = std::ranges::any_of(lines, [&](const MarkdownLine &line) {
        return isHeading(line) || isCode(line) || line.kind.type == LineKind::HorizontalRule;
    });
    return {isMixed ? Style::None : Style::Body};
}

void readLists(FormatState &state, const QList<MarkdownLine> &lines)
{
    // One line of another kind turns a flag off. An empty list of lines would set all three, which
    // `inspect` rules out before.
    const auto all = [&lines](ListContinuation::Kind kind) {
        return std::ranges::all_of(lines, [kind](const MarkdownLine &line) { return ListContinuation::kind(line.text) == kind; });
    };
    state.bulletList = all(ListContinuation::Kind::Bullet);
    state.numberedList = all(ListContinuation::Kind::Ordered);
    state.taskList = all(ListContinuation::Kind::Task);
}

/// The styles that lie around a selection in a line, or that it holds with their marks.
InlineStyles::Set stylesAround(TextRange selection, QStringView text, TextRange line, bool isTitle)
{
    InlineStyles::Set styles;
    for (const InlineSpan &span : InlineAnalyzer::spans(text, line, !isTitle)) {
        // A caret must stand between the marks, while a selection may take them along: with
        // "**ab**" selected as a whole, bold is on.
        const TextRange inside = TextRange::between(span.open.end(), span.close.location);
        if (InlineStyles::of(span.kind) && (selection.isEmpty() ? inside : span.range).contains(selection))
            styles.set(span.kind);
    }
    return styles;
}

} // namespace

FormatState FormatState::inspect(TextRange selection, QStringView text, bool hasTitle)
{
    return inspect(selection, text, hasTitle, MarkdownParser::lines(text));
}

FormatState FormatState::inspect(TextRange given, QStringView text, bool hasTitle, const QList<MarkdownLine> &lines)
{
    if (text.isEmpty())
        return {};
    const TextRange selection = EditedText::within(given, text);
    // Behind the last line feed there is no parsed line to look at. Whether an open fence goes on
    // there is known from the line before.
    if (selection.isEmpty() && selection.location == text.size() && text.endsWith(u'\n'))
        return lines.back().endsInsideFence() ? FormatState{.style = {Style::CodeBlock}} : FormatState{};

    const QList<MarkdownLine> selected = selectedLines(selection, text, lines);
    if (selected.isEmpty())
        return {};
    const MarkdownLine &line = selected.front();
    if (std::ranges::all_of(selected, isCode))
        return {.style = {Style::CodeBlock}};
    if (std::ranges::all_of(selected, [](const MarkdownLine &line) { return line.kind.type == LineKind::HorizontalRule; })) {
        // An empty pair of bold markers looks like a rule.
        InlineStyles::Set bold;
        bold.set(InlineSpan::Kind::Bold);
        // Just the caret between the second and third star means bold; anywhere else in "****" the
        // line is reported as a rule.
        if (selected.size() == 1 && line.text == u"****" && selection == TextRange{line.range.location + 2, 0})
            return {.styles = bold};
        return {.style = {Style::None}, .horizontalRule = true};
    }

    FormatState state{.style = commonStyle(selected)};
    readLists(state, selected);
    // The start of the selection decides, even where its end lies behind the callout. The style
    // becomes None, and `quote` stays false because it is set in the other branch alone.
    if (const auto callout = Callouts::linesAt(selection.location, text)) {
        state.callout = true;
        state.calloutKeyword = text.sliced(callout->name.location, callout->name.length).toString();
        state.style = {Style::None};
    } else {
        state.quote = std::ranges::all_of(selected, [](const MarkdownLine &line) { return MarkdownRegex::quote().occursIn(line.text); });
    }

    if (selected.size() == 1) {
        // Past the content of the line there is no inline text to ask about, so `styles` stays
        // empty.
        if (selection.end() > line.contentRange.end())
            return state;
        const auto title = EditedText::titleLine(text, hasTitle);
        const bool isTitle = title && title->location == line.range.location;
        state.styles = stylesAround(selection, text, TextRange::between(line.range.location, line.contentRange.end()), isTitle);
        // Signs inside code are plain letters, so code displaces whatever else was found around
        // it.
        if (state.styles.has(InlineSpan::Kind::Code)) {
            state.styles = {};
            state.styles.set(InlineSpan::Kind::Code);
            return state;
        }
        if (selection.isEmpty())
            return state;
    }
    // For a selection this answer replaces the one from `stylesAround`. Where it gives none, the
    // earlier one stays, which is empty for several lines.
    if (const auto styles = InlineFormatting::state(selection, text, selected, hasTitle))
        state.styles = *styles;
    return state;
}
