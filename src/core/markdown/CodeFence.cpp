#include "core/markdown/CodeFence.h"

#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"

#include <algorithm>

std::optional<CodeFence> CodeFence::opening(QStringView line)
{
    const auto marker = DocumentStructure::fenceMarker(line, {0, line.size()});
    if (!marker || (marker->mark == u'`' && line.sliced(marker->end).contains(u'`')))
        return {};
    return CodeFence{marker->mark, marker->count};
}

std::optional<CodeFence> CodeFence::closing(QStringView line)
{
    const auto marker = DocumentStructure::fenceMarker(line, {0, line.size()});
    if (!marker || !Trim::blanksAndNewlines(line.sliced(marker->end)).isEmpty())
        return {};
    return CodeFence{marker->mark, marker->count};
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
    const auto fence = opening(lines.first());
    if (fence)
        lines.removeFirst();
    while (!lines.isEmpty() && lines.last().isEmpty())
        lines.removeLast();
    if (fence && !lines.isEmpty() && fence->isClosedBy(lines.last()))
        lines.removeLast();
    return lines.join(u'\n');
}

bool CodeFence::isClosedBy(QStringView line) const
{
    const auto fence = closing(line);
    return fence && isClosedBy(*fence);
}
