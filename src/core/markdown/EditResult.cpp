#include "core/markdown/EditResult.h"

#include <QString>

#include <algorithm>

namespace {

/// Lines that came or went as a whole may begin like those below them, which stay whole, too. How far before the first difference
/// they begin; nothing when they are no whole lines.
qsizetype toLineStart(QStringView textBefore, QStringView lines, qsizetype farthest)
{
    qsizetype start = 0;
    for (qsizetype back = 0; back <= farthest; ++back) {
        const QStringView rest = textBefore.chopped(back);
        if (rest.isEmpty() || rest.endsWith(u'\n'))
            start = back;
        if (rest.isEmpty() || rest.back() != lines[lines.size() - 1 - back % lines.size()])
            break;
    }
    return start;
}

} // namespace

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
    const QStringView removed = before.sliced(start, before.size() - start - end), inserted = QStringView(text).sliced(start, text.size() - start - end);
    if (removed.isEmpty() != inserted.isEmpty()) {
        const qsizetype back = toLineStart(whole.first(range.location + start), removed.isEmpty() ? inserted : removed, start);
        start -= back;
        end += back;
    }
    return {{range.location + start, range.length - start - end}, text.sliced(start, text.size() - start - end)};
}
