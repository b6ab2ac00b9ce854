/*
 * Builds the edit that puts a "---" line at the caret, or takes away the rule that the caret is
 * in. `insert` refuses the title and front matter, then splits the caret's line into what stands
 * before and behind the caret. Those two halves decide what is replaced, which line feeds the rule
 * needs, and where the caret lands. The steps build on each other: the caret's new place is
 * counted from the finished rule text.
 */
#include "core/markdown/HorizontalRule.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/MarkdownRegex.h"

using namespace Qt::StringLiterals;

namespace {

bool isBlank(QStringView line)
{
    return Trim::blanks(line).isEmpty();
}

/// Behind a paragraph a blank line is needed, or the rule would turn it into a heading for other programs.
bool needsBlankLineAfter(const EditedText::Line &previous)
{
    const QStringView content = Trim::blanks(previous.text);
    return !content.isEmpty() && !content.startsWith(u'#') && !MarkdownRegex::horizontalRule().occursIn(previous.text);
}

} // namespace

std::optional<EditResult> HorizontalRule::insert(TextRange given, QStringView text, bool hasTitle)
{
    const TextRange selection = EditedText::within(given, text);
    const auto title = EditedText::titleLine(text, hasTitle);
    if (title && Lines::paragraphRange(text, selection).contains(title->location))
        return {};

    // Selected text stays; the rule comes behind it.
    const qsizetype caret = EditedText::withoutTrailingLineFeeds(selection, text).end();
    if (EditedText::isInFrontMatter(caret, text))
        return {};
    const EditedText::Line line = EditedText::line(caret, text);
    // On an existing rule the command works as a switch: the line goes together with its line
    // feed.
    if (selection.location >= line.range.location && MarkdownRegex::horizontalRule().occursIn(line.text))
        return EditResult{TextReplacement{line.range, {}}, {line.range.location, 0}};

    const qsizetype offset = caret - line.range.location;
    // The marker of an item or heading stays with its text, below the rule. An empty item gives way.
    const bool isBehindMarker = offset > 0 && offset == DocumentStructure(line.text).lines.first().kind.marker;
    const bool hasBefore = !isBehindMarker && !isBlank(line.text.first(offset));
    const bool hasAfter = !isBlank(line.text.sliced(offset));
    const qsizetype place = isBehindMarker ? line.range.location : caret;
    // A half that is blank is replaced along with the caret's place. So "- " with nothing behind
    // it vanishes, while "- item" with the caret behind the marker gets the rule inserted above
    // it.
    const TextRange replaced = TextRange::between(hasBefore ? place : line.range.location, hasAfter ? place : line.contentsEnd);

    QString rule = u"---"_s;
    // Text before the caret ends its own line and gets a blank one: "ab|cd" becomes
    // "ab\n\n---\ncd", with the caret at 8, before "cd".
    if (hasBefore)
        rule.prepend(u"\n\n"_s);
    else if (line.range.location > 0 && needsBlankLineAfter(EditedText::line(line.range.location - 1, text)))
        rule.prepend(u'\n');

    qsizetype step = 0;
    const bool hasTerminator = line.contentsEnd < line.range.end();
    const bool isLast = line.range.end() == text.size();
    // If a line to go on in already follows, the caret steps over the existing line feed into it.
    // Otherwise the rule brings its own: "ab|\ncd" becomes "ab\n\n---\n\ncd", and the caret gets
    // the empty line between.
    if (!hasAfter && (isLast ? hasTerminator : isBlank(EditedText::line(line.range.end(), text).text)))
        step = line.range.end() - line.contentsEnd;
    else
        rule += u'\n';
    return EditResult{TextReplacement{replaced, rule}, {replaced.location + rule.size() + step, 0}};
}
