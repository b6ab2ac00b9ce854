#include "core/markdown/EditResult.h"

#include <QString>

#include <algorithm>

TextReplacement TextReplacement::withoutCommonEnds(QStringView whole) const
{
    const QStringView before = whole.sliced(range.location, range.length);
    const qsizetype shorter = std::min(before.size(), text.size());
    qsizetype start = std::mismatch(before.begin(), before.begin() + shorter, text.begin()).first - before.begin();
    if (start > 0 && before[start - 1].isHighSurrogate())
        --start;
    qsizetype end = 0;
    while (end < shorter - start && before[before.size() - end - 1] == text[text.size() - end - 1])
        ++end;
    if (end > 0 && before[before.size() - end].isLowSurrogate())
        --end;
    return {{range.location + start, range.length - start - end}, text.sliced(start, text.size() - start - end)};
}
