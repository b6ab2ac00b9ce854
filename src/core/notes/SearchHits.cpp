/*
 * Finds folded terms in a text and answers with ranges of the text as it is written. Each search
 * folds the text, compares many units at once, and takes hits over directly where offsets still
 * agree, or by way of TracedFold where they don't. The plain search goes line by line. The one for
 * Markdown takes long stretches of whole lines, and AcrossMarkers picks the lines in which a term
 * may go on behind a marker; hitsAcrossMarkers searches these again without their hidden parts.
 * Terms have to be folded already, as nothing here folds them. Hits of several terms can overlap
 * until mergeRanges unites them.
 */
#include "core/notes/SearchHits.h"

#include "base/Characters.h"
#include "base/Lines.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/ShownText.h"
#include "core/markdown/TitleLine.h"
#include "core/notes/ManyUnits.h"
#include "core/notes/SearchText.h"

#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <ranges>
#include <string_view>
#include <tuple>

using namespace Qt::StringLiterals;

namespace {

/// A folded text that still knows which character of the original each unit came from.
class TracedFold {
public:
    void append(QStringView character, qsizetype location)
    {
        // Each folded unit gets the range of its whole character, so an "ß" at 3 enters {3, 1}
        // twice for "ss". A character that folds to nothing, such as a soft hyphen, enters none.
        const QString folded = SearchText::fold(character);
        m_text += folded;
        m_origins.insert(m_origins.size(), folded.size(), TextRange{location, character.size()});
    }
    const QString &text() const { return m_text; }
    TextRange original(TextRange hit) const
    {
        // Reaches from the first unit's character to the end of the last one's, so characters in
        // between that fold to nothing are covered too. The hit must hold at least one unit.
        return TextRange::between(m_origins[hit.location].location, m_origins[hit.end() - 1].end());
    }

private:
    QString m_text;
    QList<TextRange> m_origins;
};

/// Calls `visit` with each place of a term, none of which overlaps another, until it answers false.
template <typename Visit>
void forEachPlace(QStringView text, QStringView term, Visit visit)
{
    if (term.isEmpty())
        return;
    const char16_t *const units = text.utf16();
    // `second` is 0 for a term of one unit, whose only letter is then compared twice, and
    // otherwise 1. `end` is one past the last place where the whole term fits, so neither the look
    // at the second letter nor the slice in `takes` reads beyond the text. For a term longer than
    // the text it is 0 or less, and both loops are skipped.
    const qsizetype second = term.size() > 1, end = text.size() - term.size() + 1;
    const char16_t letter = term[0].unicode(), next = term[second].unicode();
    qsizetype behind = 0; // the last place
    const auto takes = [&](qsizetype place) {
        // Answers true for what is no hit, so that the search goes on. In "aaa" the term "aa" is
        // taken at 0, `behind` becomes 2, and place 1 is passed over.
        if (place < behind || text.sliced(place, term.size()) != term)
            return true;
        behind = place + term.size();
        return visit(place);
    };
    qsizetype at = 0;
    for (; at + qsizetype(ManyUnits::count) <= end; at += ManyUnits::count) {
        unsigned begins = ManyUnits::bitsWhere([&](size_t i) {
            return char16_t(ManyUnits::isSame(units[at + i], letter) & ManyUnits::isSame(units[at + i + second], next));
        });
        // The lowest bit comes first, which keeps the places ascending, as `behind` needs; the
        // step clears the bit just handled.
        for (; begins != 0; begins &= begins - 1) {
            if (!takes(at + std::countr_zero(begins)))
                return;
        }
    }
    while (at < end && takes(at))
        ++at;
}

/// At most `limit` hits of each term, none of which overlaps another of the same term.
QList<TextRange> hitsIn(const QString &folded, const QStringList &terms, qsizetype limit)
{
    QList<TextRange> hits;
    for (const QString &term : terms) {
        forEachPlace(folded, term, [&, left = limit](qsizetype at) mutable {
            hits.append({at, term.size()});
            return --left > 0;
        });
    }
    // In order of location only within each term; whoever needs one order for all has to sort.
    return hits;
}

/// The hits in whole lines, given what they fold to.
QList<TextRange> hitsInLine(QStringView line, const SearchText::Folded &fold, const QStringList &terms, qsizetype limit)
{
    const QString &folded = fold.text;
    if (fold.isInPlace)
        return hitsIn(folded, terms, limit);
    if (folded.size() == line.size()) {
        const QList<TextRange> hits = hitsIn(folded, terms, limit);
        // Characters that grow and others that shrink may just make up for each other.
        const auto isInPlace = [&](TextRange hit) {
            // A soft hyphen that vanishes and a later "ß" that becomes "ss" leave the size as it
            // was, but shift what lies between them by one. A single hit whose own units don't
            // fold to it sends the whole line through the slower tracing below.
            const QStringView written = line.sliced(hit.location, hit.length), found = QStringView(folded).sliced(hit.location, hit.length);
            return written == found || SearchText::fold(written) == found;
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

QList<TextRange> hitsInLine(QStringView line, const QStringList &terms, qsizetype limit)
{
    return hitsInLine(line, SearchText::folded(line), terms, limit);
}

/// Calls `visit` with each line's text and location, from an offset on, until it answers false.
template <typename Visit>
void forEachLine(QStringView text, qsizetype from, Visit visit)
{
    while (from < text.size()) {
        const Lines::Bounds line = Lines::lineBounds(text, {from, 0});
        // If `from` lies within a line's ending, contentEnd comes before it; std::max then gives
        // an empty line instead of a negative length.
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
        // Each term gets the full limit in each line, since the earliest hits may all belong to
        // the last term. Sorting then brings the terms together, and the surplus is cut at the
        // end.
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
    // A limit of 0 has to end here, since hitsIn appends a hit before it counts.
    return from >= text.size() || terms.isEmpty() || limit <= 0;
}

/// What hidden parts of a line begin with.
constexpr bool isMarker(char16_t unit) { return std::u16string_view(u"`[]!<>\\").find(unit) != std::u16string_view::npos || InlineStyles::isSign(unit); }

/// The first one of a text from a place on, or its end.
qsizetype nextMarker(QStringView text, qsizetype at)
{
    // Taken from isMarker at compile time, so an ASCII sign added there is looked for here as
    // well, without a second list.
    static constexpr auto markers = [] {
        std::array<char16_t, std::ranges::count_if(std::views::iota(0, 128), isMarker)> markers{};
        std::ranges::copy_if(std::views::iota(0, 128), markers.begin(), isMarker);
        return markers;
    }();
    const char16_t *const units = text.utf16();
    for (; at + qsizetype(ManyUnits::count) <= text.size(); at += ManyUnits::count) {
        const unsigned found = ManyUnits::bitsWhere([&](size_t i) {
            return std::apply([unit = units[at + i]](auto... marker) { return char16_t((... | ManyUnits::isSame(unit, marker))); }, markers);
        });
        if (found != 0)
            return at + std::countr_zero(found);
    }
    while (at < text.size() && !isMarker(units[at]))
        ++at;
    return at;
}

/// A quick look at a long text, before marks are read: where a term may go on behind them.
class AcrossMarkers {
public:
    explicit AcrossMarkers(QStringView term) : m_term(term), m_hasMarkers(std::ranges::any_of(term, [](QChar unit) { return isMarker(unit.unicode()); }))
    {
        // Notes which units the term can go on behind, and which two follow each other in it.
        // Different units may share an entry, so a set one only permits a closer look, while an
        // unset one rules the place out. A term of one unit sets none.
        for (qsizetype at = 0; at + 1 < term.size(); ++at) {
            m_units[term[at].unicode() % m_units.size()] = true;
            m_pairs[pair(term[at], term[at + 1])] = true;
        }
    }
    /// The first such place of a folded text from another one on; -1 without one.
    qsizetype next(QStringView folded, qsizetype from) const
    {
        // Starts at 1 at the earliest, since the unit before the markers is read below.
        for (qsizetype at = nextMarker(folded, std::max<qsizetype>(from, 1)); at < folded.size(); at = nextMarker(folded, at + 1)) {
            const qsizetype start = at;
            bool hidesWords = false; // where a link leads
            for (; at < folded.size() && isMarker(folded[at].unicode()); ++at)
                hidesWords = hidesWords || folded[at] == u']' || (folded[at] == u'[' && at > start && folded[at - 1] == u'[');
            const QChar before = folded[start - 1];
            // For the term "heading" in "hea**ding" the markers start at 3, "a" and "d" follow
            // each other in the term, and the text before ends with "hea", so the answer is 3.
            // Behind "]" or "[[" the next unit written needn't be the next one shown, so the pair
            // isn't asked for.
            const bool canGoOn = hidesWords || (at < folded.size() && m_pairs[pair(before, folded[at])]);
            if (m_hasMarkers || (canGoOn && m_units[before.unicode() % m_units.size()] && isBegun(folded.first(start))))
                return start;
        }
        return -1;
    }

private:
    /// Whether the text ends with a part of the term.
    bool isBegun(QStringView text) const
    {
        constexpr qsizetype most = 30; // what else is selected and searched for is rare enough
        for (qsizetype length = 1; length < std::min(most, m_term.size()); ++length) {
            if (text.endsWith(m_term.first(length)))
                return true;
        }
        // A longer term may have begun with a part that wasn't tried, so the answer has to be yes:
        // a needless look costs time, but a wrong no would lose a hit. Up to 30 units, each
        // shorter beginning has been tried.
        return m_term.size() > most;
    }

    // Only a view: the term has to outlive this object.
    const QStringView m_term;
    const bool m_hasMarkers; ///< Those in a text may then be part of a hit.
    // The modulus must not exceed the size of m_pairs. "a" and "d" give 97 * 31 + 100 = 3107.
    static size_t pair(QChar first, QChar second) { return (first.unicode() * 31U + second.unicode()) % 4096; }
    std::array<bool, 1024> m_units{}; ///< all but the last
    std::array<bool, 4096> m_pairs{};
};

/// The parts of a line that a hit across hidden ones can reach.
class Surroundings {
public:
    /// A unit of a term can stand for three of the text: a Korean syllable in its parts.
    Surroundings(QStringView line, const QList<TextRange> &hidden, qsizetype termLength) : m_line(line), m_hidden(hidden), m_reach(3 * termLength) {}

    template <typename Visit>
    void forEach(Visit visit) const
    {
        for (qsizetype part = 0; part < m_hidden.size();) {
            const qsizetype first = part;
            qsizetype end = behind(part);
            // Hidden parts within reach of each other go into one piece, since a hit may cross
            // several. In "ab**cd**" the term "bc" reaches 6 units, from behind the first marker
            // to the line's end, and so takes in the second.
            while (++part < m_hidden.size() && m_hidden[part].location < end)
                end = behind(part);
            visit(TextRange::between(before(first), end), m_hidden.sliced(first, part - first));
        }
    }

private:
    /// Accents and signs without ink count as nothing.
    bool counts(qsizetype at) const { return !m_line[at].isMark() && m_line[at] != u'\u00AD' && m_line[at] != u'\u200B'; }
    qsizetype before(qsizetype part) const
    {
        const qsizetype last = part > 0 ? m_hidden[part - 1].end() : 0;
        qsizetype at = m_hidden[part].location;
        for (qsizetype count = 0; at > last && count < m_reach;)
            count += counts(--at);
        return at;
    }
    qsizetype behind(qsizetype part) const
    {
        // Accents stand behind their letter. Going forwards, those of the last letter that counts
        // have to come along, or it would be compared without them; going backwards, the walk ends
        // on the letter itself.
        qsizetype at = m_hidden[part].end();
        for (qsizetype count = 0; at < m_line.size() && (count < m_reach || !counts(at)); ++at)
            count += counts(at);
        return at;
    }

    QStringView m_line;
    // Only a reference: the list has to outlive this object, and to be in order of location.
    const QList<TextRange> &m_hidden;
    qsizetype m_reach;
};

/// Hits that only exist without the line's Markdown, markers inside them included.
QList<TextRange> hitsAcrossMarkers(const QString &term, QStringView line)
{
    QList<TextRange> hits;
    const QList<TextRange> hidden = ShownText::hiddenParts(line, true);
    Surroundings(line, hidden, term.size()).forEach([&](TextRange part, const QList<TextRange> &hiddenThere) {
        QList<TextRange> inPart;
        for (const TextRange range : hiddenThere)
            inPart.append(range.shifted(-part.location));
        const QString shown = ShownText::without(line.sliced(part.location, part.length), inPart);
        qsizetype next = 0, removed = 0; // the hits come in order
        // Where a unit of the shown text stands in the line. `next` and `removed` only move on, so
        // units must be asked for in ascending order. In "**be**fore" the shown "before" begins at
        // 0 + 2 = 2, and its last unit is at 5 + 4 = 9.
        const auto place = [&](qsizetype shownUnit) {
            for (; next < inPart.size() && inPart[next].location - removed <= shownUnit; ++next)
                removed += inPart[next].length;
            return part.location + shownUnit + removed;
        };
        for (const TextRange hit : hitsInLine(shown, {term}, shown.size())) {
            // Asking for the last unit and adding one leaves markers behind the hit outside. A
            // range no longer than its hit has no marker inside, and the plain search finds it.
            const qsizetype start = place(hit.location), end = place(hit.end() - 1) + 1;
            if (end - start > hit.length)
                hits.append(TextRange::between(start, end));
        }
    });
    return hits;
}

/// What divides a table's cells is no text.
void removeBarsOfTables(QList<TextRange> &hits, QStringView text)
{
    std::optional<DocumentStructure> structure;
    hits.removeIf([&](TextRange hit) {
        const qsizetype bar = text.sliced(hit.location, hit.length).indexOf(u'|');
        if (bar < 0 || CharacterClasses::isEscaped(text, hit.location + bar))
            return false;
        // The structure of the whole text is read only once a hit holds a bar that isn't escaped,
        // and then kept for the other hits.
        if (!structure)
            structure.emplace(text, TitleLine::frontMatterEnd(text));
        return structure->lines[structure->lineIndex(hit.location)].table.has_value();
    });
}

/// The stretches of whole lines that are looked through at once.
template <typename Visit>
void forEachStretch(QStringView text, Visit visit)
{
    constexpr qsizetype length = 1 << 15;
    for (qsizetype start = 0; start < text.size();) {
        // Goes on to the first line feed after 32768 units, so a longer line makes a longer
        // stretch instead of being divided.
        const qsizetype feed = text.indexOf(u'\n', std::min(start + length, text.size()));
        const qsizetype end = feed < 0 ? text.size() : feed + 1;
        if (!visit(text.sliced(start, end - start), start))
            return;
        start = end;
    }
}

} // namespace

QList<TextRange> SearchText::ranges(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit, bool ignoreJapaneseSpaces)
{
    if (isNothing(terms, text, from, limit))
        return {};
    QList<TextRange> hits = plainHits(terms, text, from, limit);
    if (ignoreJapaneseSpaces) {
        // Blanks include line feeds, so these hits can go on in the next line, which plain ones
        // can't.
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
        // In "東 京 a" the first blank is left out and the second one stays. The term "東京" then
        // matches, and its range is traced back to {0, 3}, the blank included.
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
    // With several terms this is the earliest hit of any of them, not that of the first term.
    const QList<TextRange> hits = ranges(terms, text, from, 1);
    return hits.isEmpty() ? std::nullopt : std::optional(hits.first());
}

QList<TextRange> SearchText::eachIgnoringMarkdown(const QString &term, QStringView text, qsizetype limit)
{
    QList<TextRange> hits;
    if (term.isEmpty())
        return hits;
    const bool hasBar = term.contains(u'|');
    const qsizetype wanted = limit;
    if (hasBar) // those in tables go again
        limit = text.size();
    const AcrossMarkers acrossMarkers(term);
    forEachStretch(text, [&](QStringView stretch, qsizetype location) {
        const Folded fold = SearchText::folded(stretch);
        const QString &folded = fold.text;
        // Equal sizes only suggest equal offsets, but are quick to compare: hitsInLine checks its
        // hits, and the loop below checks each line it comes to.
        bool isInPlace = folded.size() == stretch.size();
        QList<TextRange> plain = isInPlace ? hitsInLine(stretch, fold, {term}, limit) : plainHits({term}, stretch, 0, limit);
        QList<TextRange> across;
        for (qsizetype at = 0, from = 0; at < stretch.size();) {
            // While offsets agree, one folded text serves to jump to the next line worth a look.
            // Otherwise the lines come in turn, and each is folded by itself further down.
            at = isInPlace ? acrossMarkers.next(folded, at) : at;
            if (at < 0)
                break;
            const Lines::Bounds line = Lines::lineBounds(stretch, {at, 0});
            // What grew and what shrank above may make up for each other further down only.
            if (isInPlace && line != Lines::lineBounds(folded, {at, 0})) {
                // Goes back to the first line not yet dealt with, since places passed over on the
                // way here may have been judged by shifted offsets.
                isInPlace = false;
                at = from;
                continue;
            }
            at = from = line.end;
            const QStringView content = stretch.sliced(line.start, line.contentEnd - line.start);
            if (!isInPlace && acrossMarkers.next(SearchText::fold(content), 0) < 0)
                continue;
            for (const TextRange hit : hitsAcrossMarkers(term, content))
                across.append(hit.shifted(line.start));
        }
        // What stands there as it is written goes first.
        auto next = plain.cbegin();
        // Both lists are in order, so `next` never has to go back. In "**a**aa" the term "aa"
        // stands plainly at 5 to 7, and the hit across the marker, from 2 to 6, is dropped because
        // the two overlap.
        across.removeIf([&](TextRange hit) {
            next = std::find_if(next, plain.cend(), [hit](TextRange other) { return other.end() > hit.location; });
            return next != plain.cend() && next->intersects(hit);
        });
        const qsizetype known = hits.size();
        plain += across;
        for (TextRange &hit : plain)
            hit.location += location;
        hits += plain;
        // Earlier stretches lie wholly before this one, so only the new hits need sorting, and
        // without any across markers they are in order already.
        if (!across.isEmpty())
            std::sort(hits.begin() + known, hits.end(), [](TextRange left, TextRange right) { return left.location < right.location; });
        return hits.size() < limit;
    });
    if (hasBar)
        removeBarsOfTables(hits, text);
    // The caller's own limit, since the other one may have been raised for terms with a bar.
    return first(wanted, hits);
}

QList<TextRange> SearchText::rangesIgnoringMarkdown(const QStringList &terms, QStringView text, qsizetype from, qsizetype limit)
{
    if (isNothing(terms, text, from, limit))
        return {};
    QList<TextRange> hits;
    for (const QString &term : terms) {
        // The search sees only the text from the offset on, so its hits have to be moved back by
        // as much. Each term may need the full limit, as it alone may have the earliest hits.
        for (const TextRange hit : eachIgnoringMarkdown(term, text.sliced(from), limit))
            hits.append(hit.shifted(from));
    }
    return first(limit, mergeRanges(hits));
}

QList<TextRange> SearchText::mergeRanges(QList<TextRange> ranges)
{
    ranges.removeIf([](TextRange range) { return range.length <= 0; });
    std::sort(ranges.begin(), ranges.end(), [](TextRange left, TextRange right) { return left.location < right.location; });
    QList<TextRange> merged;
    for (const TextRange range : ranges) {
        // The comparison includes equality, so ranges that merely touch become one: {0, 3}, {3, 2}
        // and {7, 1} give {0, 5} and {7, 1}. Because of the sorting, only the last range can meet
        // the next one.
        if (!merged.isEmpty() && range.location <= merged.last().end())
            merged.last() = merged.last().united(range);
        else
            merged.append(range);
    }
    return merged;
}
