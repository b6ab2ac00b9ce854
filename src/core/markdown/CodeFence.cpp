/*
 * Recognises the lines that open and close fenced code, and takes the code or the language out of
 * them. opening() and closing() both check the margin, then count with marks(), and differ in what
 * may follow: an opening fence can carry words, a closing one nothing but white space. codeIn()
 * uses both to strip a whole block.
 */
#include "core/markdown/CodeFence.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"

#include <algorithm>

namespace {

/// What stands behind up to three blanks; nothing when there are more.
QStringView behindMargin(QStringView line)
{
    const QStringView blanks = Trim::leadingSpacesAndTabs(line);
    // A tab in the margin counts as too deep as well. The empty view makes marks() find nothing,
    // so the callers need no check of their own.
    return blanks.size() <= 3 && !blanks.contains(u'\t') ? line.sliced(blanks.size()) : QStringView();
}

} // namespace

std::optional<CodeFence> CodeFence::marks(QStringView text)
{
    if (text.isEmpty() || (text[0] != u'`' && text[0] != u'~'))
        return {};
    const auto end = std::ranges::find_if(text, [mark = text[0]](QChar unit) { return unit != mark; });
    const qsizetype count = end - text.begin();
    return count >= 3 ? std::optional(CodeFence{text[0].unicode(), count}) : std::nullopt;
}

std::optional<CodeFence> CodeFence::opening(QStringView line)
{
    const QStringView text = behindMargin(line);
    const auto fence = marks(text);
    // "```a`b" is inline code, while "~~~a`b" opens a block.
    const bool isCodeSpan = fence && fence->mark == u'`' && text.sliced(fence->count).contains(u'`');
    return isCodeSpan ? std::nullopt : fence;
}

std::optional<CodeFence> CodeFence::closing(QStringView line)
{
    const QStringView text = behindMargin(line);
    const auto fence = marks(text);
    return fence && Trim::blanksAndNewlines(text.sliced(fence->count)).isEmpty() ? fence : std::nullopt;
}

QString CodeFence::language(QStringView info)
{
    const auto isWhite = [](QChar unit) { return CharacterClasses::isSpace(unit.unicode()); };
    const auto start = std::find_if_not(info.begin(), info.end(), isWhite);
    return QStringView(start, std::find_if(start, info.end(), isWhite)).toString().toLower();
}

QString CodeFence::codeIn(const QString &block)
{
    QStringList lines = block.split(u'\n');
    // Code in a list is as deep as its fence.
    const qsizetype indent = Trim::leadingSpacesAndTabs(lines.first()).size();
    // With a fence 2 deep, a line behind 4 blanks keeps 2 of them, and one behind a single blank
    // loses just that.
    for (QString &line : lines)
        line = line.sliced(std::min(indent, Trim::leadingSpacesAndTabs(line).size()));
    const auto fence = opening(lines.first());
    if (fence)
        lines.removeFirst();
    // Empty lines at the end go first, or they would hide the closing fence; those above that
    // fence stay in the code.
    while (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    // The fence that opens a block can stand in the line above, behind a list marker.
    if (!lines.isEmpty() && (fence ? fence->isClosedBy(lines.last()) : closing(lines.last()).has_value()))
        lines.removeLast();
    return lines.join(u'\n');
}

bool CodeFence::isClosedBy(QStringView line) const
{
    const auto fence = closing(line);
    return fence && isClosedBy(*fence);
}
