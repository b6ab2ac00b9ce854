/*
 * Finds out how far one step of indentation goes in a list or a block of code, and moves lines of
 * code by it. For lists, `ListItems` gathers the indentation of the items around a place, and
 * `listStep` picks the step between a parent and a child nearest to it. For code, `inCode` takes
 * the block's own lead from the fence line, lets `codeStep` guess the step from the rest, then
 * types it or shifts whole lines. The lead is set aside before a line is changed, so that the code
 * stays in its list item.
 */
#include "core/markdown/Indentation.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/ListContinuation.h"

#include <QStringBuilder>

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;

namespace {

QStringView indentOf(QStringView line) { return Trim::leadingSpacesAndTabs(line); }
bool isBlank(QStringView line) { return Trim::blanksAndNewlines(line).isEmpty(); }

/// The indentation of a list's items, in order, and which of them holds a place.
struct ListItems {
    ListItems(qsizetype place, QStringView text)
    {
        const EditedText::Line own = EditedText::line(place, text);
        for (EditedText::Line line = own; line.range.location > 0;) {
            line = EditedText::line(line.range.location - 1, text);
            if (!take(line.text))
                break;
        }
        // The lines above were read from the bottom up. After turning them round, their count is
        // the index of the first item from the place's own line on; it equals the size if none
        // follows.
        std::reverse(indents.begin(), indents.end());
        current = indents.size();
        for (EditedText::Line line = own; take(line.text) && line.range.end() < text.size();)
            line = EditedText::line(line.range.end(), text);
    }

    /// Whether the list goes on there.
    bool take(QStringView line)
    {
        // Blank and indented lines keep the list going without adding an entry. Items in a quote
        // add none either, and a line of plain text at the margin ends the walk.
        const auto item = ListContinuation::match(line);
        if (item && !item->isQuote)
            indents.push_back(indentOf(line));
        return (item && !item->isQuote) || isBlank(line) || !indentOf(line).isEmpty();
    }

    // Views into the text, which must outlive them.
    std::vector<QStringView> indents;
    size_t current = 0;
};

/// How much of a line of code belongs to the place of its block.
qsizetype leadIn(QStringView line, QStringView lead) { return std::min(indentOf(line).size(), lead.size()); }

/// One step of code, by the line that is set in least.
QString codeStep(QStringView code, QStringView lead, bool isFrontMatter)
{
    // The size of the code stands for "not found yet", as no indentation of a line with content
    // can reach it.
    qsizetype least = code.size(), next = code.size();
    for (const QStringView whole : Lines::splitAtLineFeeds(code)) {
        const QStringView line = whole.sliced(leadIn(whole, lead));
        if (isBlank(line))
            continue;
        if (line.startsWith(u'\t'))
            return u"\t"_s;
        const qsizetype indent = indentOf(line).size();
        // Keeps the two smallest different depths. For 8, 4, 12 they end as 4 and 8, which gives a
        // step of 4.
        if (indent < least)
            next = std::exchange(least, indent);
        else if (indent > least)
            next = std::min(next, indent);
    }
    // With one depth only, that depth itself is the step. Code without any indentation falls
    // through to the lead, then to the default.
    if (next < code.size() || (least > 0 && least < code.size()))
        return QString(next < code.size() ? next - least : least, u' ');
    if (!lead.isEmpty() && !lead.contains(u'\t'))
        return QString(lead.size(), u' ');
    return isFrontMatter ? u"  "_s : u"\t"_s;
}

} // namespace

QString Indentation::listStep(qsizetype place, QStringView text)
{
    const ListItems items(place, text);
    std::vector<QStringView> parents;
    QStringView step;
    size_t distance = items.indents.size() + 1;
    for (size_t index = 0; index < items.indents.size(); ++index) {
        const QStringView indent = items.indents[index];
        // Drops what can't be a parent: items as deep or deeper, and those whose indentation this
        // one doesn't begin with, such as a tab before an item set in with blanks.
        while (!parents.empty() && (parents.back().size() >= indent.size() || !indent.startsWith(parents.back())))
            parents.pop_back();
        const size_t away = index > items.current ? index - items.current : items.current - index;
        // The nearest child wins, and of two equally near the upper one, since a later one must be
        // strictly closer.
        if (!parents.empty() && away < distance) {
            step = indent.sliced(parents.back().size());
            distance = away;
        }
        parents.push_back(indent);
    }
    return step.isEmpty() ? u"\t"_s : step.toString();
}

QString Indentation::ofCode(QStringView fence)
{
    const auto marks = std::ranges::find_if(fence, [](QChar unit) { return unit == u'`' || unit == u'~'; });
    const QStringView before = marks == fence.end() ? QStringView() : fence.first(marks - fence.begin());
    // A list marker is replaced by blanks of the same width: "- ```" gives two blanks. Pure
    // indentation is kept as it is, with its tabs.
    return isBlank(before) ? before.toString() : QString(before.size(), u' '); // behind a list marker
}

QStringView Indentation::without(QStringView step, QStringView line)
{
    if (line.startsWith(step))
        return line.sliced(step.size());
    if (line.startsWith(u'\t'))
        return line.sliced(1);
    // Where the step is a tab, up to two blanks are taken instead. A line with less than a step
    // loses what it has.
    const qsizetype most = step == u"\t" ? 2 : step.size();
    qsizetype blanks = 0;
    while (blanks < most && blanks < line.size() && line[blanks] == u' ')
        ++blanks;
    return line.sliced(blanks);
}

EditResult Indentation::inCode(bool further, TextRange selection, TextRange code, QStringView text, bool isFrontMatter)
{
    const QString lead = isFrontMatter ? QString() : ofCode(EditedText::line(std::max<qsizetype>(0, code.location - 1), text).text);
    const QString step = codeStep(text.sliced(code.location, code.length), lead, isFrontMatter);
    const TextRange chosen = EditedText::withoutTrailingLineFeeds(selection, text);
    const EditedText::Block block = EditedText::block(chosen, text);
    // Lines are moved if the selection holds a line feed or covers the whole text of its line;
    // otherwise Tab replaces the selection with one step.
    const bool takesLines = text.sliced(selection.location, selection.length).contains(u'\n') || (!chosen.isEmpty() && chosen.length == block.text.size());
    if (further && !takesLines)
        return {TextReplacement{selection, step}, {selection.location + step.size(), 0}};
    QStringList lines;
    for (const QStringView line : Lines::splitAtLineFeeds(block.text)) {
        const QStringView place = line.first(leadIn(line, lead)), own = line.sliced(place.size());
        // Blank lines get no step, so that moving code in leaves no stray blanks behind.
        lines += further ? (isBlank(line) ? line.toString() : QString(place % step % own)) : QString(place % without(step, own));
    }
    const QString changed = lines.join(u'\n');
    const qsizetype start = block.range.location;
    // A caret follows the text that was pulled left, but not past the start of the line: in "
    // x" with a step of 4, caret 5 goes to 1, and caret 2 to 0.
    const TextRange after = takesLines ? TextRange{start, changed.size()}
                                       : TextRange{std::max(start, selection.location + changed.size() - block.text.size()), selection.length};
    if (changed == block.text)
        return {{}, selection};
    return {TextReplacement{{start, block.text.size()}, changed}, after};
}
