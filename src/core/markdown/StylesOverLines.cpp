#include "core/markdown/StylesOverLines.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/MarkdownParser.h"

#include <algorithm>

namespace {

/// Nobody writes a longer paragraph, and no command may take that long.
constexpr qsizetype longestParagraph = 20'000;

bool isPlain(QStringView line)
{
    FencedCode code;
    return MarkdownParser::classify(line, code, false).type == LineKind::Paragraph;
}

/// The plain lines around the selected ones, with these.
TextRange paragraphAround(TextRange selection, QStringView text)
{
    Lines::Bounds around = Lines::paragraphBounds(text, selection);
    const auto goesOn = [&](const Lines::Bounds &line) {
        return isPlain(text.sliced(line.start, line.contentEnd - line.start)) && around.end - around.start < longestParagraph;
    };
    while (around.start > 0) {
        const Lines::Bounds above = Lines::paragraphBounds(text, {around.start - 1, 0});
        if (!goesOn(above))
            break;
        around.start = above.start;
    }
    while (around.end < text.size()) {
        const Lines::Bounds below = Lines::paragraphBounds(text, {around.end, 0});
        if (!goesOn(below))
            break;
        around = {around.start, below.contentEnd, below.end};
    }
    return around.content();
}

/// Whether a style is shown from its first line to its last: its marks may belong to something else there.
bool isShown(const InlineSpan &span, QStringView text)
{
    return std::ranges::all_of(QList{span.open, span.close}, [&](TextRange mark) {
        const TextRange line = Lines::paragraphBounds(text, mark).content();
        return !InlineAnalyzer::cutToLine({span}, line, InlineAnalyzer::spans(text, line, true)).isEmpty();
    });
}

/// Where a line's marks go: beside its text, and before a backslash that breaks it.
TextRange textOf(TextRange line, QStringView text)
{
    qsizetype start = line.location, end = line.end();
    while (start < end && Trim::isBlank(text[start].unicode()))
        ++start;
    while (end > start && (Trim::isBlank(text[end - 1].unicode()) || text[end - 1] == u'\\'))
        --end;
    return TextRange::between(start, end);
}

} // namespace

std::optional<StylesOverLines::Parted> StylesOverLines::parted(TextRange selection, QStringView text)
{
    struct Mark {
        qsizetype place;
        QStringView text;
        bool opens;
    };
    QList<Mark> marks;
    for (const InlineSpan &span : InlineAnalyzer::acrossLines(text, paragraphAround(selection, text))) {
        if (!span.range.intersects(selection) || !isShown(span, text))
            continue;
        const QStringView mark = text.sliced(span.open.location, span.open.length);
        for (qsizetype start = span.open.end(); start < span.close.location;) {
            const Lines::Bounds line = Lines::paragraphBounds(text, {start, 0});
            const TextRange part = textOf(TextRange::between(start, std::min(line.contentEnd, span.close.location)), text);
            if (start > span.open.end())
                marks.append({part.location, mark, true});
            if (line.contentEnd < span.close.location)
                marks.append({part.end(), mark, false});
            start = line.end;
        }
    }
    if (marks.isEmpty())
        return {};
    std::ranges::stable_sort(marks, std::greater(), &Mark::place);
    Parted parted{text.toString(), selection};
    qsizetype start = selection.location, end = selection.end();
    for (const Mark &mark : marks) {
        parted.text.insert(mark.place, mark.text);
        start += mark.place < selection.location || (mark.opens && mark.place == selection.location) ? mark.text.size() : 0;
        end += mark.place < selection.end() ? mark.text.size() : 0;
    }
    parted.selection = TextRange::between(start, std::max(start, end));
    return parted;
}
