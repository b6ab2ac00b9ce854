#include "core/notes/SearchHits.h"

#include "base/Characters.h"
#include "base/Lines.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/UnitPair.h"
#include "core/notes/SearchText.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// A folded text that still knows which character of the original each unit came from.
class TracedFold {
public:
    void append(QStringView character, qsizetype location)
    {
        const QString folded = SearchText::fold(character);
        m_text += folded;
        m_origins.insert(m_origins.size(), folded.size(), TextRange{location, character.size()});
    }
    const QString &text() const { return m_text; }
    TextRange original(TextRange hit) const
    {
        return TextRange::between(m_origins[hit.location].location, m_origins[hit.end() - 1].end());
    }

private:
    QString m_text;
    QList<TextRange> m_origins;
};

/// At most `limit` hits of each term, none of which overlaps another of the same term.
QList<TextRange> hitsIn(const QString &folded, const QStringList &terms, qsizetype limit)
{
    QList<TextRange> hits;
    for (const QString &term : terms) {
        qsizetype count = 0;
        for (qsizetype at = term.isEmpty() ? -1 : folded.indexOf(term); at >= 0 && count < limit; ++count) {
            hits.append({at, term.size()});
            at = folded.indexOf(term, at + term.size());
        }
    }
    return hits;
}

QList<TextRange> hitsInLine(QStringView line, const QStringList &terms, qsizetype limit)
{
    const QString folded = SearchText::fold(line);
    if (folded.size() == line.size()) {
        const QList<TextRange> hits = hitsIn(folded, terms, limit);
        // Characters that grow and others that shrink may just make up for each other.
        const auto isInPlace = [&](TextRange hit) {
            return SearchText::fold(line.sliced(hit.location, hit.length)) == QStringView(folded).sliced(hit.location, hit.length);
        };
        if (std::all_of(hits.begin(), hits.end(), isInPlace))
            return hits;
    }
    TracedFold traced;
    for (qsizetype at = 0; at < line.size();) {
        const qsizetype next = Characters::next(line, at);
        traced.append(line.sliced(at, next - at), at);
        at = next;
    }
    QList<TextRange> hits;
    for (const QString &term : terms) {
        qsizetype end = 0; // one character can hold several hits: "ß" is "ss"
        for (const TextRange found : hitsIn(traced.text(), {term}, limit)) {
            const TextRange hit = traced.original(found);
            if (hit.location < end)
                continue;
            hits.append(hit);
            end = hit.end();
        }
    }
    return hits;
}

/// Calls `visit` with each line's text and location, from an offset on, until it answers false.
template <typename Visit>
void forEachLine(QStringView text, qsizetype from, Visit visit)
{
    while (from < text.size()) {
        const Lines::Bounds line = Lines::lineBounds(text, {from, 0});
        if (!visit(text.sliced(from, std::max(from, line.contentEnd) - from), from))
            return;
        from = line.end;
    }
}

QList<TextRange> first(qsizetype limit, const QList<TextRange> &ranges)
{
    return ranges.first(std::min(limit, ranges.size()));
}

/// Line by line, since no term spans two: a long note costs nothing behind the last hit wanted.
QList<TextRange> plainHits(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit)
{
    QList<TextRange> hits;
    forEachLine(text, from, [&](QStringView line, qsizetype location) {
        QList<TextRange> found = hitsInLine(line, terms, limit);
        std::stable_sort(found.begin(), found.end(), [](TextRange left, TextRange right) { return left.location < right.location; });
        for (const TextRange hit : found)
            hits.append(hit.shifted(location));
        return hits.size() < limit;
    });
    return first(limit, hits);
}

bool isNothing(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit)
{
    return from >= text.size() || terms.isEmpty() || limit <= 0;
}

bool isMarker(QChar unit) { return u"*=~[_`"_s.contains(unit); }

/// Which units of a line a reader sees once its Markdown is gone. Images keep theirs.
QList<bool> visibleUnits(QStringView line)
{
    QList<bool> visible(line.size(), true);
    const auto hide = [&visible](qsizetype start, qsizetype end) { std::fill(visible.begin() + start, visible.begin() + end, false); };
    const auto keepOnly = [&hide](TextRange shown, TextRange match) {
        hide(match.location, shown.location);
        hide(shown.end(), match.end());
    };
    if (UnitPair::hasLink(line)) {
        MarkdownRegex::link().forEach(line, [&](const Pattern::Match &link) {
            if (link.text(1).isEmpty() && !link.text(2).isEmpty())
                keepOnly(*link.group(2), link.range());
            return true;
        });
    }
    if (UnitPair::hasWikiLink(line)) {
        static const Pattern wikiLink(uR"(\[\[([^\]\|\n]+)(?:\|([^\]\n]*))?\]\])");
        wikiLink.forEach(line, [&](const Pattern::Match &link) {
            keepOnly(link.text(2).isEmpty() ? *link.group(1) : *link.group(2), link.range());
            return true;
        });
    }
    for (qsizetype at = 0; at < line.size(); ++at) {
        if (!visible[at])
            continue;
        if (line[at] == u'`') {
            visible[at] = false;
        } else if (u"*_=~"_s.contains(line[at]) && at + 1 < line.size() && line[at + 1] == line[at] && visible[at + 1]) {
            visible[at] = visible[at + 1] = false;
            ++at;
        }
    }
    return visible;
}

/// Hits that only exist without the line's Markdown, markers inside them included.
QList<TextRange> hitsAcrossMarkers(const QStringList &terms, QStringView line, qsizetype limit)
{
    const QList<bool> visible = visibleUnits(line);
    QString shown;
    QList<qsizetype> offsets;
    for (qsizetype at = 0; at < line.size();) {
        if (!visible[at]) {
            ++at;
            continue;
        }
        for (const qsizetype end = Characters::next(line, at); at < end; ++at) {
            shown += line[at];
            offsets.append(at);
        }
    }
    if (shown.isEmpty() || shown.size() == line.size())
        return {};
    QList<TextRange> hits;
    for (const TextRange hit : plainHits(terms, shown, 0, limit))
        hits.append(TextRange::between(offsets[hit.location], offsets[hit.end() - 1] + 1));
    return hits;
}

} // namespace

QList<TextRange> SearchText::ranges(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit, bool ignoreJapaneseSpaces)
{
    if (isNothing(terms, text, from, limit))
        return {};
    QList<TextRange> hits = plainHits(terms, text, from, limit);
    if (ignoreJapaneseSpaces) {
        if (const QList<TextRange> compact = compactRanges(terms, text, from, limit); !compact.isEmpty())
            hits = mergeRanges(hits + compact);
    }
    return first(limit, hits);
}

QList<TextRange> SearchText::compactRanges(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit)
{
    if (isNothing(terms, text, from, limit))
        return {};
    TracedFold compact;
    const auto appendCharacters = [&](qsizetype start, qsizetype end) {
        while (start < end) {
            const qsizetype next = Characters::next(text, start);
            compact.append(text.sliced(start, next - start), start);
            start = next;
        }
    };
    bool afterJapanese = false;
    for (qsizetype at = from; at < text.size();) {
        qsizetype end = at;
        while (end < text.size() && isBlank(text[end].unicode()))
            ++end;
        const bool between = end > at && end < text.size() && afterJapanese && isJapanese(text[end].unicode());
        if (!between)
            appendCharacters(at, end);
        if (end == text.size())
            break;
        at = Characters::next(text, end);
        appendCharacters(end, at);
        afterJapanese = isJapanese(text[end].unicode());
    }
    QList<TextRange> hits = hitsIn(compact.text(), terms, limit);
    for (TextRange &hit : hits)
        hit = compact.original(hit);
    hits = mergeRanges(hits);
    return first(limit, hits);
}

std::optional<TextRange> SearchText::firstRange(const QStringList &terms, QStringView text, qsizetype from)
{
    const QList<TextRange> hits = ranges(terms, text, from, 1);
    return hits.isEmpty() ? std::nullopt : std::optional(hits.first());
}

QList<TextRange> SearchText::eachIgnoringMarkdown(const QString &term, QStringView text)
{
    QList<TextRange> hits;
    if (isNothing({term}, text, 0, text.size()))
        return hits;
    forEachLine(text, 0, [&](QStringView line, qsizetype location) {
        QList<TextRange> found = hitsInLine(line, {term}, line.size());
        if (std::any_of(line.begin(), line.end(), isMarker)) {
            const qsizetype plain = found.size();
            for (const TextRange across : hitsAcrossMarkers({term}, line, line.size())) {
                if (std::none_of(found.begin(), found.begin() + plain, [across](TextRange hit) { return hit.intersects(across); }))
                    found.append(across);
            }
            std::ranges::sort(found, {}, &TextRange::location);
        }
        for (const TextRange hit : found)
            hits.append(hit.shifted(location));
        return true;
    });
    return hits;
}

QList<TextRange> SearchText::rangesIgnoringMarkdown(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit)
{
    const QList<TextRange> plain = ranges(terms, text, from, limit);
    if (isNothing(terms, text, from, limit) || std::none_of(text.begin(), text.end(), isMarker))
        return plain;
    QList<TextRange> across;
    forEachLine(text, from, [&](QStringView line, qsizetype location) {
        if (std::any_of(line.begin(), line.end(), isMarker)) {
            for (const TextRange hit : hitsAcrossMarkers(terms, line, limit))
                across.append(hit.shifted(location));
        }
        return across.size() < limit;
    });
    if (across.isEmpty())
        return plain;
    return first(limit, mergeRanges(plain + across));
}

QList<TextRange> SearchText::mergeRanges(QList<TextRange> ranges)
{
    ranges.removeIf([](TextRange range) { return range.length <= 0; });
    std::sort(ranges.begin(), ranges.end(), [](TextRange left, TextRange right) { return left.location < right.location; });
    QList<TextRange> merged;
    for (const TextRange range : ranges) {
        if (!merged.isEmpty() && range.location <= merged.last().end())
            merged.last() = merged.last().united(range);
        else
            merged.append(range);
    }
    return merged;
}
