/*
 * Finds the callout around a position and works out the replacement that makes one, changes its
 * keyword or unwraps it. `change` moves the selection out of the front matter, asks `linesAt` and
 * chooses: without a callout it makes one, another keyword replaces the name, and the same keyword
 * or none removes the markers. The text itself isn't touched here; the results carry an edit and
 * the selection to set after it.
 */
#include "core/markdown/Callouts.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/MarkdownRegex.h"

using namespace Qt::StringLiterals;

namespace {

// Group 2 is the keyword, and the match ends where the title starts. In "> [!NOTE] Hi" it is ten
// units long, with the keyword from 4 up to 8.
const Pattern &calloutHead()
{
    static const Pattern pattern(uR"(^([ ]{0,3}>[ \t]?)\[!([A-Za-z][A-Za-z0-9_-]*)\][+-]?[ \t]*)"_s);
    return pattern;
}

bool isQuote(QStringView line)
{
    return MarkdownRegex::quote().occursIn(line);
}

QStringView withoutQuoteMarker(QStringView line)
{
    const auto marker = MarkdownRegex::quote().firstMatch(line);
    return marker ? line.sliced(marker->range().end()) : line;
}

/// Quotes right above or below would run into a new callout: a blank line keeps them apart.
bool isQuoteAbove(qsizetype start, QStringView text)
{
    // `start` must be the start of a line: the unit before it then belongs to the line above.
    return start > 0 && isQuote(EditedText::line(start - 1, text).text);
}

bool isQuoteBelow(qsizetype end, QStringView text)
{
    return end < text.size() && isQuote(EditedText::line(end, text).text);
}

/// An empty callout at the start of a line, or at the text's end.
EditResult emptyCallout(const QString &kind, qsizetype at, QStringView text)
{
    QString inserted = u"> [!"_s + kind + u"]\n> "_s;
    if (at == text.size() && !text.endsWith(u'\n'))
        inserted.prepend(u'\n');
    // Taken before the line feeds below are added, so that the caret stands behind the "> " of the
    // empty line.
    const qsizetype caret = at + inserted.size();
    // One line feed ends the callout's last line; before a quote, a second one makes the blank
    // line.
    if (at < text.size())
        inserted += isQuoteBelow(at, text) ? u"\n\n"_s : u"\n"_s;
    return {TextReplacement{{at, 0}, inserted}, {caret, 0}};
}

EditResult newCallout(const QString &kind, TextRange selection, QStringView text, bool hasTitle)
{
    EditedText::Block block = EditedText::block(selection, text);
    const auto title = EditedText::titleLine(text, hasTitle);
    // The note's title must stay outside the callout. A selection that ends in the title line gets
    // an empty callout below it; a longer one is cut to the part below.
    if (title && block.range.contains(title->location)) {
        const qsizetype below = Lines::paragraphRange(text, {title->location, 0}).end();
        if (below >= text.size() || selection.end() <= below)
            return emptyCallout(kind, below, text);
        block = EditedText::block(TextRange::between(below, selection.end()), text);
    }
    const QList<QStringView> lines = Lines::splitAtLineFeeds(block.text);
    const qsizetype start = block.range.location;
    // The block starts at a line's start, so a line feed in front leaves a blank line below the
    // quote above.
    QString changed = (isQuoteAbove(start, text) ? u"\n> [!"_s : u"> [!"_s) + kind + u']';
    for (const QStringView line : lines) {
        // Lines that are quotes already lose their marker first, or they would be nested one level
        // deeper.
        const QStringView content = withoutQuoteMarker(line);
        // A single blank line becomes "> ", ready to type in; among several lines, an empty one
        // becomes a bare ">".
        if (lines.size() == 1 && Trim::blanks(content).isEmpty())
            changed += u"\n> "_s;
        else
            changed += (content.isEmpty() ? u"\n>"_s : u"\n> "_s) % content;
    }
    const qsizetype caret = start + changed.size();
    // The replacement spares the block's own line break, so one more line feed makes the blank
    // line.
    if (isQuoteBelow(block.range.end(), text))
        changed += u'\n';
    return {TextReplacement{{start, block.text.size()}, changed}, {caret, 0}};
}

EditResult otherKind(const QString &keyword, TextRange name, TextRange selection)
{
    const TextReplacement edit{name, keyword};
    // Positions before the name stay, those in it go to the new name's end, and those behind it
    // shift. With "NOTE" at 4 up to 8 replaced by "TIP", 2 stays 2, 6 becomes 7 and 10 becomes 9.
    const auto moved = [&](qsizetype position) {
        if (position >= name.end())
            return position + edit.growth();
        return position >= name.location ? name.location + keyword.size() : position;
    };
    return {edit, TextRange::between(moved(selection.location), moved(selection.end()))};
}

/// The callout's title survives as a line of its own.
EditResult withoutCallout(const Callouts::Lines &callout, QStringView text)
{
    const EditedText::Block block = EditedText::block(callout.block, text);
    const QList<QStringView> lines = Lines::splitAtLineFeeds(block.text);
    QStringList remaining;
    // The head starts where the block does, so its length can be cut from the first line. A blank
    // title leaves no line: "> [!NOTE] Hi" leaves "Hi", "> [!NOTE]" nothing.
    if (const QStringView title = Trim::blanksAndNewlines(lines.front().sliced(callout.head.length)); !title.isEmpty())
        remaining += title.toString();
    for (const QStringView line : lines.sliced(1))
        remaining += withoutQuoteMarker(line).toString();
    const QStringView first = remaining.isEmpty() ? QStringView() : QStringView(remaining.front());
    // The caret goes to the end of the first line that remains, before a "\r" that belongs to its
    // line break.
    const qsizetype caret = callout.block.location + first.size() - (first.endsWith(u'\r') ? 1 : 0);
    // The replaced range includes the last line break, so it is put back, unless no line remains.
    const QString changed = remaining.join(u'\n') % (remaining.isEmpty() ? QStringView() : block.terminator);
    return {TextReplacement{callout.block, changed}, {caret, 0}};
}

} // namespace

std::optional<Callouts::Lines> Callouts::linesAt(qsizetype location, QStringView text)
{
    if (text.isEmpty())
        return {};
    EditedText::Line first = EditedText::line(location, text);
    if (!isQuote(first.text))
        return {};
    EditedText::Line last = first;
    // The head can only be in the topmost line of the quote, so the walk goes up before the
    // pattern is tried.
    while (first.range.location > 0) {
        const EditedText::Line above = EditedText::line(first.range.location - 1, text);
        if (!isQuote(above.text))
            break;
        first = above;
    }
    const auto head = calloutHead().firstMatch(first.text);
    if (!head)
        return {};
    while (last.range.end() < text.size()) {
        const EditedText::Line below = EditedText::line(last.range.end(), text);
        if (!isQuote(below.text))
            break;
        last = below;
    }
    // The match counts from the start of its line, so the keyword is shifted to its place in the
    // text.
    return Lines{first.range.united(last.range), {first.range.location, head->range().length},
                        head->group(2)->shifted(first.range.location)};
}

EditResult Callouts::change(const std::optional<QString> &keyword, TextRange given, QStringView text, bool hasTitle)
{
    const TextRange selection = EditedText::withoutFrontMatter(EditedText::within(given, text), text);
    // A selection that still starts in the front matter gets no edit.
    if (EditedText::isInFrontMatter(selection.location, text))
        return {{}, selection};
    const auto existing = linesAt(selection.location, text);
    if (!existing)
        return newCallout(keyword.value_or(u"NOTE"_s), selection, text, hasTitle);
    const QStringView kind = text.sliced(existing->name.location, existing->name.length);
    // Case is ignored: "note" chosen on a "[!NOTE]" counts as the same kind and removes the
    // callout.
    if (keyword && kind.compare(*keyword, Qt::CaseInsensitive) != 0)
        return otherKind(*keyword, existing->name, selection);
    return withoutCallout(*existing, text);
}
