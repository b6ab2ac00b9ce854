#include "core/markdown/FormatState.h"

#include "base/Lines.h"
#include "core/markdown/Callouts.h"
#include "core/markdown/EditedText.h"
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

QList<MarkdownLine> selectedLines(TextRange selection, QStringView text, const QList<MarkdownLine> &lines)
{
    qsizetype end = selection.end();
    if (!selection.isEmpty() && text[end - 1] == u'\n')
        end = std::max(selection.location, end - 1);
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
    if (level <= 4 && std::ranges::all_of(lines, [&](const MarkdownLine &line) { return isHeading(line) && line.kind.level == level; }))
        return {Style::Heading, level};
    const bool isMixed = std::ranges::any_of(lines, [&](const MarkdownLine &line) {
        return isHeading(line) || isCode(line) || line.kind.type == LineKind::HorizontalRule;
    });
    return {isMixed ? Style::None : Style::Body};
}

void readLists(FormatState &state, const QList<MarkdownLine> &lines)
{
    const auto all = [&lines](ListContinuation::Kind kind) {
        return std::ranges::all_of(lines, [kind](const MarkdownLine &line) { return ListContinuation::kind(line.text) == kind; });
    };
    state.bulletList = all(ListContinuation::Kind::Bullet);
    state.numberedList = all(ListContinuation::Kind::Ordered);
    state.taskList = all(ListContinuation::Kind::Task);
}

/// The markers around a selection within one line.
class Surroundings {
public:
    Surroundings(QStringView line, TextRange selection)
        : m_line(line)
        , m_selection(selection)
        , m_selected(line.sliced(selection.location, selection.length))
    {
    }

    bool isWrapped(QStringView marker) const
    {
        return (m_line.first(m_selection.location).endsWith(marker) && m_line.sliced(m_selection.end()).startsWith(marker))
            || (m_selection.length >= 2 * marker.size() && m_selected.startsWith(marker) && m_selected.endsWith(marker));
    }

    /// By one mark and not by two.
    bool isWrappedOnce(QChar mark) const
    {
        const QString twice(2, mark);
        if (m_line.first(m_selection.location).endsWith(mark) && m_line.sliced(m_selection.end()).startsWith(mark)
            && !(m_line.first(m_selection.location).endsWith(twice) && m_line.sliced(m_selection.end()).startsWith(twice)))
            return true;
        return m_selection.length >= 2 && m_selected.startsWith(mark) && m_selected.endsWith(mark)
            && !(m_selected.startsWith(twice) && m_selected.endsWith(twice));
    }

    bool isInside(const ScannedPattern &pattern, qsizetype markerLength) const
    {
        bool result = false;
        pattern.forEach(m_line, [&](const Pattern::Match &match) {
            result = holds(match.range(), markerLength);
            return !result && match.range().location <= m_selection.location;
        });
        return result;
    }

    bool isInsideCode() const
    {
        bool result = false;
        MarkdownRegex::codeSpan().forEach(m_line, [&](const Pattern::Match &match) {
            result = holds(match.range(), match.group(1)->length);
            return !result && match.range().location <= m_selection.location;
        });
        return result;
    }

    /// The line with other signs in place of these markers: a star beside them is one by itself.
    QString withoutMarkers(const ScannedPattern &pattern, qsizetype markerLength) const
    {
        QString line = m_line.toString();
        pattern.forEach(m_line, [&](const Pattern::Match &match) {
            for (const qsizetype marker : {match.range().location, match.range().end() - markerLength})
                std::fill_n(line.begin() + marker, markerLength, u'\u0001');
            return true;
        });
        return line;
    }
    TextRange selection() const { return m_selection; }

private:
    bool holds(TextRange span, qsizetype markerLength) const
    {
        return span.length > 2 * markerLength && m_selection.location >= span.location + markerLength
            && m_selection.end() <= span.end() - markerLength;
    }

    QStringView m_line;
    TextRange m_selection;
    QStringView m_selected;
};

void readInlineFormats(FormatState &state, const Surroundings &around, bool isTitle)
{
    state.inlineCode = around.isWrapped(u"`") || around.isInsideCode();
    if (state.inlineCode)
        return;
    const bool underscores = !isTitle;
    const bool both = around.isWrapped(u"***") || (underscores && around.isWrapped(u"___"))
        || around.isInside(isTitle ? MarkdownRegex::tripleStar() : MarkdownRegex::triple(), 3);
    const ScannedPattern &bold = isTitle ? MarkdownRegex::boldStar() : MarkdownRegex::bold();
    state.bold = both || around.isWrapped(u"**") || (underscores && around.isWrapped(u"__")) || around.isInside(bold, 2);
    const QString line = around.withoutMarkers(bold, 2);
    const Surroundings besideBold(line, around.selection());
    state.italic = both || around.isWrappedOnce(u'*') || (underscores && around.isWrappedOnce(u'_'))
        || besideBold.isInside(MarkdownRegex::italicStar(), 1) || (underscores && besideBold.isInside(MarkdownRegex::italicUnderscore(), 1));
    state.strikethrough = around.isWrapped(u"~~") || around.isInside(MarkdownRegex::strike(), 2);
    state.highlight = around.isWrapped(u"==") || around.isInside(MarkdownRegex::highlight(), 2);
}

void take(FormatState &state, const InlineFormatting::State &emphasis)
{
    state.bold = emphasis.bold;
    state.italic = emphasis.italic;
    state.strikethrough = emphasis.strikethrough;
    state.highlight = emphasis.highlight;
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
        if (selected.size() == 1 && line.text == u"****" && selection == TextRange{line.range.location + 2, 0})
            return {.bold = true};
        return {.style = {Style::None}, .horizontalRule = true};
    }

    FormatState state{.style = commonStyle(selected)};
    readLists(state, selected);
    if (const auto callout = Callouts::linesAt(selection.location, text)) {
        state.callout = true;
        state.calloutKeyword = text.sliced(callout->name.location, callout->name.length).toString();
        state.style = {Style::None};
    } else {
        state.quote = std::ranges::all_of(selected, [](const MarkdownLine &line) { return MarkdownRegex::quote().occursIn(line.text); });
    }

    if (selected.size() == 1) {
        if (selection.end() > line.contentRange.end())
            return state;
        const auto title = EditedText::titleLine(text, hasTitle);
        const bool isTitle = title && title->location == line.range.location;
        readInlineFormats(state, Surroundings(line.text, selection.shifted(-line.range.location)), isTitle);
        if (state.inlineCode || selection.isEmpty())
            return state;
    }
    if (const auto emphasis = InlineFormatting::state(selection, text, selected, hasTitle))
        take(state, *emphasis);
    return state;
}
