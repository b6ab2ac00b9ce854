#include "ui/text/StyledParagraph.h"

#include <algorithm>
#include <utility>

StyledParagraph::StyledParagraph(const QString &text, const CharStyle &base)
    : m_text(text)
{
    style.font = base.font;
    if (!text.isEmpty())
        m_runs.append({{0, text.size()}, base});
}

void StyledParagraph::cut(QList<qsizetype> offsets)
{
    std::sort(offsets.begin(), offsets.end());
    QList<Run> runs;
    runs.reserve(m_runs.size() + offsets.size());
    auto next = offsets.cbegin();
    for (const Run &run : std::as_const(m_runs)) {
        qsizetype start = run.range.location;
        for (; next != offsets.cend() && *next < run.range.end(); ++next) {
            if (*next > start)
                runs.append({TextRange::between(std::exchange(start, *next), *next), run.style});
        }
        runs.append({TextRange::between(start, run.range.end()), run.style});
    }
    m_runs = std::move(runs);
}

void StyledParagraph::fill(TextRange range, QChar unit)
{
    Q_ASSERT(TextRange(0, m_text.size()).contains(range));
    std::fill_n(m_text.begin() + range.location, range.length, unit);
}

qsizetype StyledParagraph::runIndex(qsizetype offset) const
{
    const auto after = std::upper_bound(m_runs.begin(), m_runs.end(), offset,
                                        [](qsizetype at, const Run &run) { return at < run.range.location; });
    return after - m_runs.begin() - 1;
}

/// Cuts runs so that the range is made of whole ones; answers the first and the one behind the last.
std::pair<qsizetype, qsizetype> StyledParagraph::isolate(TextRange range)
{
    range = range.intersection({0, m_text.size()});
    if (range.isEmpty())
        return {0, 0};
    const auto cut = [this](qsizetype offset) {
        if (offset == m_text.size())
            return m_runs.size();
        const qsizetype i = runIndex(offset);
        const TextRange whole = m_runs[i].range;
        if (whole.location == offset)
            return i;
        m_runs.insert(i + 1, {TextRange::between(offset, whole.end()), m_runs[i].style});
        m_runs[i].range = TextRange::between(whole.location, offset);
        return i + 1;
    };
    const qsizetype first = cut(range.location);
    return {first, cut(range.end())};
}
