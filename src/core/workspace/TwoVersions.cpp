#include "core/workspace/TwoVersions.h"

#include "core/markdown/MarkdownTable.h"
#include "core/notes/NoteWords.h"
#include "core/workspace/TextPlaces.h"

#include <QHash>

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;
using namespace TextPlaces;

namespace {

using Text = TextLines;
using Line = Text::Line;

bool hasWords(QStringView text) { return std::ranges::any_of(text, NoteWords::isInWord); }

/// What stands between lines or letters that both versions have kept.
struct Part {
    struct Range {
        qsizetype start, end;
        template <typename List> List of(const List &list) const { return list.sliced(start, end - start); }
    };
    Range old, one, other;

    /// One before each of what both have kept, and one behind the last.
    static QList<Part> all(const Places &one, qsizetype size, const Places &other, qsizetype otherSize)
    {
        QList<Part> parts;
        Part next{};
        for (qsizetype i = 0; i < one.size(); ++i) {
            if (one[i] < 0 || other[i] < 0)
                continue;
            parts.append(Part{{next.old.start, i}, {next.one.start, one[i]}, {next.other.start, other[i]}});
            next = {{i + 1, 0}, {one[i] + 1, 0}, {other[i] + 1, 0}};
        }
        parts.append(Part{{next.old.start, one.size()}, {next.one.start, size}, {next.other.start, otherSize}});
        return parts;
    }
};

/// For each line or letter of the new text, where it was in the old one.
Places former(const Places &places, qsizetype size)
{
    Places former(size, -1);
    for (qsizetype i = 0; i < places.size(); ++i) {
        if (places[i] >= 0)
            former[places[i]] = i;
    }
    return former;
}

/// New words may end as those before them. Of the letters that are alike, both versions shall take the same ones for the old.
void agree(Places &old, const Places &oldInOther, const Places &otherInThis)
{
    const auto there = [&](qsizetype i) { return old[i] < 0 || oldInOther[i] < 0 ? -1 : otherInThis[oldInOther[i]]; };
    for (qsizetype i = old.size() - 1, next = std::numeric_limits<qsizetype>::max(); i >= 0; --i) {
        if (const qsizetype place = there(i); place > old[i] && place < next)
            old[i] = place;
        next = old[i] < 0 ? next : old[i];
    }
    for (qsizetype i = 0, last = -1; i < old.size(); ++i) {
        if (const qsizetype place = there(i); place >= 0 && place < old[i] && place > last)
            old[i] = place;
        last = std::max(last, old[i]);
    }
}

/// What both versions were made from. The known source may be too old for that: so all was there that they have alike, and of the source what one
/// of them still has.
struct Origin {
    Places old, one, other; ///< where each line or letter of it stands; -1 where it doesn't

    /// Where the source is in both, and the one version in the other.
    Origin(const Places &oldInOne, const Places &oldInOther, const Places &oneInOther, qsizetype otherSize)
    {
        const Places before = former(oldInOne, oneInOther.size()), otherBefore = former(oldInOther, otherSize);
        qsizetype next = 0, i = 0, j = 0; // of the source, and of both
        const auto isGone = [&](qsizetype place) { return place < oldInOne.size() && oldInOne[place] < 0 && oldInOther[place] < 0; };
        const auto add = [&](qsizetype place, qsizetype here, qsizetype there) {
            while (place < 0 && isGone(next))
                ++next; // what is new took its place
            for (; next < place; ++next) {
                if (isGone(next))
                    append(next, -1, -1);
            }
            next = std::max(next, place + 1);
            append(place, here, there);
        };
        const auto addOther = [&](qsizetype end) {
            for (; j < end; ++j) {
                if (otherBefore[j] >= 0 && oldInOne[otherBefore[j]] < 0)
                    add(otherBefore[j], -1, j);
            }
        };
        const auto addBoth = [&](qsizetype end, qsizetype otherEnd) {
            for (; i < end; ++i) {
                const qsizetype place = before[i], there = place < 0 ? -1 : oldInOther[place];
                if (there >= j && there < otherEnd) {
                    addOther(there);
                    add(place, i, j++);
                } else if (place >= 0) {
                    add(place, there < 0 ? i : -1, -1); // somebody has deleted or moved it
                }
            }
            addOther(otherEnd);
        };
        for (qsizetype here = 0; here < oneInOther.size(); ++here) {
            const qsizetype there = oneInOther[here], place = before[here], otherPlace = there < 0 ? -1 : otherBefore[there];
            if (there < 0 || (place >= 0 && otherPlace >= 0 && place != otherPlace))
                continue;
            addBoth(here, there);
            add(std::max(place, otherPlace), i++, j++);
        }
        addBoth(oneInOther.size(), otherSize);
        for (; next < oldInOne.size(); ++next) {
            if (isGone(next))
                append(next, -1, -1);
        }
    }

private:
    void append(qsizetype before, qsizetype here, qsizetype there)
    {
        old.append(before);
        one.append(here);
        other.append(there);
    }
};

template <typename Value> Value changed(const Value &old, const Value &one, const Value &other) { return one == old ? other : one; }

/// Whether another sentence may follow.
bool endsSentence(QStringView text)
{
    const QStringView end = text.trimmed();
    return !end.isEmpty() && (u"。！？"_s.contains(end.back()) || (end.size() < text.size() && u".!?"_s.contains(end.back())));
}

/// What somebody has written beside words that are still there. Nothing when he has written on in them.
std::optional<QString> writtenBeside(QStringView old, QStringView now)
{
    const qsizetype place = now.indexOf(old), end = place + old.size();
    const auto isApart = [now](qsizetype place) { return place == 0 || place == now.size() || !NoteWords::isInWord(now[place - 1]) || !NoteWords::isInWord(now[place]); };
    if (!hasWords(old) || place < 0 || !isApart(place) || !isApart(end))
        return {};
    const QString beside = now.first(place).toString().append(now.sliced(end));
    return beside.trimmed().isEmpty() ? QString() : beside;
}

/// What both have made of a part of a line, which follows `before`. Nothing when they worded the same otherwise.
std::optional<QString> joined(QStringView before, QStringView old, QStringView one, QStringView other)
{
    if (one == old || other == old || one == other)
        return changed(old, one, other).toString();
    for (const auto &[first, next] : {std::pair(one, other), std::pair(other, one)}) {
        if (first.trimmed().isEmpty())
            return writtenBeside(old, next).value_or(next.toString()); // deleted here, and written on there
    }
    if (areAlike(one, other))
        return {}; // who has changed what?
    const auto mayFollow = [before](QStringView first, QStringView next) {
        return (hasWords(before) && !NoteWords::isInWord(next.front()) && next.count(u'[') == next.count(u']')) || (endsSentence(before) && endsSentence(first));
    };
    for (const auto &[first, next] : {std::pair(one, other), std::pair(other, one)}) {
        if (!old.isEmpty() || !hasWords(first) || !hasWords(next) || !mayFollow(first, next))
            continue;
        const bool isApart = !before.endsWith(u' ') || first.endsWith(u' ') || next.startsWith(u' ');
        return first.toString().append(isApart ? u""_s : u" "_s).append(next);
    }
    return {};
}

/// Where the letters of a line that both have changed stand in both: those that were there before, and new ones when somebody has only written on
/// what the other one had already seen. Other new words may begin or end alike, but each has written his own.
Places sharedLetters(const Places &oldInOne, QStringView one, const Places &oldInOther, QStringView other, const Places &alike)
{
    Places shared(one.size(), -1);
    const Places before = former(oldInOne, one.size()), otherBefore = former(oldInOther, other.size()), otherAlike = former(alike, other.size());
    for (const Part &part : Part::all(oldInOne, one.size(), oldInOther, other.size())) {
        const auto isAlike = [](const Places &places, qsizetype i, const Part::Range &range) { return places[i] >= range.start && places[i] < range.end; };
        const auto hasOwnWords = [&](QStringView text, const Part::Range &range, const Places &before, const Places &alike, const Part::Range &otherRange) {
            for (qsizetype i = range.start; i < range.end; ++i) {
                if (NoteWords::isInWord(text[i]) && before[i] < 0 && !isAlike(alike, i, otherRange))
                    return true;
            }
            return false;
        };
        if (!hasOwnWords(one, part.one, before, alike, part.other) || !hasOwnWords(other, part.other, otherBefore, otherAlike, part.one)) {
            for (qsizetype i = part.one.start; i < part.one.end; ++i)
                shared[i] = isAlike(alike, i, part.other) ? alike[i] : -1;
        }
        if (part.one.end < one.size())
            shared[part.one.end] = part.other.end;
    }
    return shared;
}

/// Whether each bracket is closed.
bool areBracketsWhole(QStringView text)
{
    constexpr QStringView brackets = u"()[]{}（）「」『』【】";
    for (qsizetype i = 0; i < brackets.size(); i += 2) {
        if (text.count(brackets[i]) != text.count(brackets[i + 1]))
            return false;
    }
    return true;
}

/// A line that both have changed, and what it was before.
struct Merged {
    QString text, source;

    /// Nothing when both worded the same otherwise.
    static std::optional<Merged> of(QStringView old, QStringView one, QStringView other)
    {
        if (one == old || other == old)
            return Merged{changed(old, one, other).toString(), old.toString()};
        if (isTableRule(one) && isTableRule(other))
            return Merged{(one.count(u'|') < other.count(u'|') ? other : one).toString(), {}};
        Places places = letters(old, one), otherPlaces = letters(old, other);
        const Places alike = letters(one, other);
        agree(places, otherPlaces, former(alike, other.size()));
        agree(otherPlaces, places, alike);
        const Origin origin(places, otherPlaces, old.isEmpty() ? alike : sharedLetters(places, one, otherPlaces, other, alike), other.size());
        Merged merged;
        for (qsizetype i = 0; i < origin.old.size(); ++i)
            merged.source += origin.old[i] < 0 ? one[origin.one[i]] : old[origin.old[i]];
        bool isReworded = false, isOtherReworded = false;
        for (const Part &part : Part::all(origin.one, one.size(), origin.other, other.size())) {
            const QStringView before = part.old.of(QStringView(merged.source)), here = part.one.of(one), there = part.other.of(other);
            const bool areOtherWords = hasWords(before) && here != there;
            isReworded |= areOtherWords && !writtenBeside(before, here);
            isOtherReworded |= areOtherWords && !writtenBeside(before, there);
            if (old.isEmpty() && here != there && hasWords(here) && hasWords(there) && hasWords(QStringView(merged.source).sliced(part.old.end)))
                return {}; // do their words only end alike?
            const auto both = joined(merged.text, before, here, there);
            if (!both || (isReworded && isOtherReworded)) // from 10:00 to 11:00, and to 10:30: nobody wants 11:30
                return {};
            merged.text += *both;
            if (part.old.end < merged.source.size())
                merged.text += merged.source[part.old.end];
            if (endsSentence(merged.text))
                isReworded = isOtherReworded = false;
        }
        if (!areBracketsWhole(merged.text) && areBracketsWhole(one) && areBracketsWhole(other))
            return {};
        return merged;
    }
};

/// How often each word stands there.
QHash<QStringView, int> wordCounts(const QList<Line> &lines)
{
    QHash<QStringView, int> counts;
    for (const Line &line : lines) {
        for (qsizetype start = 0, end = 1; end <= line.text.size(); ++end) {
            if (isWithinWord(line.text, end))
                continue;
            if (NoteWords::isInWord(line.text[start]))
                ++counts[line.text.sliced(start, end - start)];
            start = end;
        }
    }
    return counts;
}

/// Whether no word got lost, and none stands there twice since one has moved what the other one changed.
bool isAllThereOnce(const QList<Line> &lines, const QList<Line> &source, const Text &old, const Text &first, const Text &second)
{
    const QHash<QStringView, int> now = wordCounts(lines), one = wordCounts(first.lines), other = wordCounts(second.lines), before = wordCounts(source), known = wordCounts(old.lines);
    const auto fits = [&](QStringView word) {
        // Both may have added or deleted the same one, or each another one; and one may have got longer.
        const int here = one.value(word), there = other.value(word), same = std::max(here, there), each = here + there - before.value(word);
        const bool isKept = here == there && known.value(word) <= here; // by both, though the source may seem to have had it more often
        return now.value(word) >= (isKept ? here : std::min(same, each)) && now.value(word) <= (old.lines.isEmpty() ? same : std::max(same, each));
    };
    return std::ranges::all_of(QList{now, one, other}, [&](const auto &counts) { return std::all_of(counts.keyBegin(), counts.keyEnd(), fits); });
}

/// Whether a line stands there twice that neither has twice: somebody has moved it.
bool isAnyTwice(const QList<Line> &lines, const Text &one, const Text &other)
{
    const auto count = [](const QList<Line> &lines) {
        QHash<QStringView, int> counts;
        for (const Line &line : lines)
            counts[line.text] += isMuch(line.text) && hasWords(line.text);
        return counts;
    };
    const QHash<QStringView, int> now = count(lines), here = count(one.lines), there = count(other.lines);
    return std::any_of(now.keyBegin(), now.keyEnd(), [&](QStringView line) { return now.value(line) > std::max({1, here.value(line), there.value(line)}); });
}

/// Whether each table has a rule below its first row only, and as many cells in each row.
bool areTablesWhole(const QList<Line> &lines)
{
    for (qsizetype start = 0, end = 0; start < lines.size(); start = end) {
        for (end = start + 1; end < lines.size() && lines[end].above.isEmpty();)
            ++end;
        while (start < end && !lines[start].text.startsWith(u'|'))
            ++start;
        for (qsizetype i = start; i < end; ++i) {
            if (end - start < 2 || isTableRule(lines[i].text) != (i == start + 1) || MarkdownTable::cells(lines[i].text).size() != MarkdownTable::cells(lines[start].text).size())
                return false;
        }
    }
    return true;
}

/// Nothing when something went wrong: then somebody has to choose.
std::optional<QString> text(const QList<Line> &lines, QStringView end, const QList<Line> &source, const Text &old, const Text &one, const Text &other)
{
    if (!isAllThereOnce(lines, source, old, one, other) || isAnyTwice(lines, one, other) || (!areTablesWhole(lines) && areTablesWhole(one.lines) && areTablesWhole(other.lines)))
        return {};
    QString text;
    for (const Line &line : lines)
        text.append(line.above).append(line.text).append(u'\n');
    return text.chopped(lines.isEmpty() ? 0 : 1).append(end);
}

/// Whether a line is the other one, written on; or worded otherwise, where that is enough.
bool says(QStringView line, QStringView other, bool orInOtherWords)
{
    if (isTableRule(line) && isTableRule(other))
        return line.count(u'|') >= other.count(u'|');
    const Places places = letters(other, line);
    qsizetype place = 0; // behind what stands in both
    for (qsizetype start = 0, end = 0; start < other.size(); start = end) {
        const bool isThere = places[start] >= 0;
        for (end = start + 1; end < other.size() && !isThere && places[end] < 0;)
            ++end;
        const qsizetype next = isThere ? places[start] : end < other.size() ? places[end] : line.size();
        const bool hasOtherWords = orInOtherWords && hasWords(line.sliced(place, std::max<qsizetype>(next - place, 0)));
        if (!isThere && !hasOtherWords && !other.sliced(start, end - start).trimmed().isEmpty())
            return false;
        place = isThere ? next + 1 : place;
    }
    return true;
}

bool saysAll(const QString &text, const QString &other, bool orInOtherWords)
{
    const Text here(text), there(other);
    const auto places = TextPlaces::lines(there.lines, here.lines);
    if (!places)
        return false;
    for (qsizetype i = 0; i < places->size(); ++i) {
        if (places->at(i) < 0 || !says(here.lines[places->at(i)].text, there.lines[i].text, orInOtherWords))
            return false;
    }
    return true;
}

} // namespace

std::optional<QString> TwoVersions::merged(const QString &source, const QString &one, const QString &other)
{
    if (other < one) // each computer has another one first, and both shall write the same
        return merged(source, other, one);
    const Text old(source), here(one), there(other);
    const auto places = TextPlaces::lines(old.lines, here.lines), otherPlaces = TextPlaces::lines(old.lines, there.lines), shared = TextPlaces::lines(here.lines, there.lines);
    if (!places || !otherPlaces || !shared)
        return {};
    const Origin origin(*places, *otherPlaces, *shared, there.lines.size());
    QList<Line> all, before;
    QStringList changedLines; // they own their text
    for (const Part &part : Part::all(origin.one, here.lines.size(), origin.other, there.lines.size())) {
        // What one has deleted goes, unless the other one has written on there.
        const auto add = [&](const QList<Line> &lines, const Part::Range &range, const Places &places) {
            QList<Line> added = range.of(lines);
            for (qsizetype i = part.old.end - 1; i >= part.old.start; --i) {
                if (places[i] >= 0 && lines[places[i]].text == old.lines[origin.old[i]].text)
                    added.removeAt(places[i] - range.start);
            }
            all += added;
        };
        add(here.lines, part.one, origin.one);
        add(there.lines, part.other, origin.other);
        for (const qsizetype line : part.old.of(origin.old))
            before += old.lines[line];
        if (part.old.end == origin.old.size())
            break;
        const Line &line = here.lines[part.one.end], &otherLine = there.lines[part.other.end];
        const qsizetype place = origin.old[part.old.end];
        const auto merged = Merged::of(place < 0 ? QStringView() : old.lines[place].text, line.text, otherLine.text);
        if (!merged)
            return {};
        changedLines += {merged->text, merged->source};
        all.append({changed(place < 0 ? line.above : old.lines[place].above, line.above, otherLine.above), *(changedLines.end() - 2)});
        before.append({{}, changedLines.last()});
    }
    return text(all, changed(old.end, here.end, there.end), before, old, here, there);
}

bool TwoVersions::holds(const QString &text, const QString &other) { return saysAll(text, other, false); }

bool TwoVersions::rewords(const QString &text, const QString &other) { return saysAll(text, other, true); }

std::optional<QString> TwoVersions::united(const QString &one, const QString &other)
{
    return merged({}, one, other);
}
