#include "core/workspace/TwoVersions.h"

#include "base/RowChanges.h"
#include "core/markdown/MarkdownTable.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SearchText.h"

#include <QHash>

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

/// Versions that differ in more lines than this are other texts.
constexpr int mostLines = 200;
/// So many pairs of letters take about a tenth of a second, and somebody may be typing meanwhile.
constexpr qsizetype mostComparisons = 50'000'000;

/// One that says something, with the empty ones above it.
struct Line {
    QStringView above;
    QStringView text;
};
struct Text {
    QList<Line> lines;
    QStringView end; ///< the empty lines below

    explicit Text(QStringView text)
    {
        qsizetype above = 0;
        for (qsizetype start = 0; start < text.size();) {
            const qsizetype lineFeed = text.indexOf(u'\n', start), lineEnd = lineFeed < 0 ? text.size() : lineFeed;
            if (!text.sliced(start, lineEnd - start).trimmed().isEmpty()) {
                lines.append({text.sliced(above, start - above), text.sliced(start, lineEnd - start)});
                above = lineEnd + 1;
            }
            start = lineEnd + 1;
        }
        end = text.sliced(std::clamp<qsizetype>(above - 1, 0, text.size()));
    }
};

/// As many letters stand in two texts by chance.
constexpr qsizetype few = 4;

qsizetype letters(QStringView text) { return std::ranges::count_if(text, NoteWords::isInWord); }

/// Nobody writes blanks between Japanese words: there, any letter may begin one.
bool isWithinWord(QStringView text, qsizetype place)
{
    const auto isInWord = [](QChar unit) { return NoteWords::isInWord(unit) && !SearchText::isJapanese(unit.unicode()); };
    return place > 0 && place < text.size() && isInWord(text[place - 1]) && isInWord(text[place]);
}

/// How much two lines begin and end alike with, in whole words.
struct Ends {
    qsizetype start, end;

    Ends(QStringView one, QStringView other)
    {
        const qsizetype most = std::min(one.size(), other.size());
        start = std::mismatch(one.begin(), one.begin() + most, other.begin()).first - one.begin();
        end = std::mismatch(one.rbegin(), one.rbegin() + (most - start), other.rbegin()).first - one.rbegin();
        while (isWithinWord(one, start) || isWithinWord(other, start))
            --start;
        while (isWithinWord(one, one.size() - end) || isWithinWord(other, other.size() - end))
            --end;
    }
    QStringView between(QStringView text) const { return text.sliced(start).chopped(end); }
};

/// Where each line or letter of an older text is in a newer one; -1 for what is gone.
using Places = QList<qsizetype>;

/// The longest part that two texts share.
struct Shared {
    qsizetype place = 0, otherPlace = 0, size = 0;

    static Shared of(QStringView one, QStringView other)
    {
        constexpr qsizetype patience = 250'000; // much else may be to compare
        Shared longest;
        if (one.size() * other.size() > patience)
            return longest;
        QList<qsizetype> sizes(other.size() + 1, 0); // of what ends here
        for (qsizetype i = 0; i < one.size(); ++i) {
            for (qsizetype j = other.size(); j > 0; --j) {
                sizes[j] = one[i] == other[j - 1] ? sizes[j - 1] + 1 : 0;
                if (sizes[j] > longest.size)
                    longest = {i + 1 - sizes[j], j - sizes[j], sizes[j]};
            }
        }
        return longest;
    }
};

/// `start`, `newStart`: where these parts of a line begin in it.
void findLetters(QStringView old, QStringView now, qsizetype start, qsizetype newStart, Places &places)
{
    const auto stay = [&](qsizetype from, qsizetype to, qsizetype size) { std::iota(places.begin() + start + from, places.begin() + start + from + size, newStart + to); };
    const Ends alike(old, now);
    stay(0, 0, alike.start);
    stay(old.size() - alike.end, now.size() - alike.end, alike.end);
    const QStringView gone = alike.between(old), come = alike.between(now);
    auto [place, newPlace, size] = Shared::of(gone, come);
    for (; size > 0 && (isWithinWord(gone, place) || isWithinWord(come, newPlace)); --size)
        ++place, ++newPlace;
    while (size > 0 && (isWithinWord(gone, place + size) || isWithinWord(come, newPlace + size)))
        --size;
    if (size < few)
        return;
    findLetters(gone.first(place), come.first(newPlace), start + alike.start, newStart + alike.start, places);
    findLetters(gone.sliced(place), come.sliced(newPlace), start + alike.start + place, newStart + alike.start + newPlace, places);
}

Places lettersIn(QStringView old, QStringView now)
{
    Places places(old.size(), -1);
    findLetters(old, now, 0, 0, places);
    // A new word has a blank on either side: whoever else wrote the same there shall have it behind the same one.
    for (qsizetype i = 1; i < old.size(); ++i) {
        const qsizetype next = places[i - 1] + 1;
        if (next > 0 && places[i] > next && !NoteWords::isInWord(old[i]) && now[next] == old[i])
            places[i] = next;
    }
    return places;
}

/// How many letters of a line somebody has kept in another one.
qsizetype kept(QStringView line, QStringView now)
{
    const auto [shorter, longer] = std::minmax(line, now, [](QStringView one, QStringView other) { return one.size() < other.size(); });
    if (longer.startsWith(shorter) && !shorter.back().isNumber())
        return letters(shorter); // perhaps somebody was in the middle of a word
    const Places places = lettersIn(line, now);
    qsizetype count = 0;
    for (qsizetype i = 0; i < line.size(); ++i)
        count += places[i] >= 0 && NoteWords::isInWord(line[i]);
    return count;
}

/// The line below the first row of a table. It has no words, but is written anew when a column grows, and a second one breaks the table.
bool isTableRule(QStringView line) { return line.contains(u'|') && std::ranges::all_of(MarkdownTable::cells(line), MarkdownTable::isRule); }

/// Whether a line is the other one, written on.
bool says(QStringView line, QStringView other)
{
    if (isTableRule(line) && isTableRule(other))
        return line.count(u'|') >= other.count(u'|');
    if (line.startsWith(other) && !other.back().isNumber())
        return true;
    const Places places = lettersIn(other, line);
    for (qsizetype i = 0; i < other.size(); ++i) {
        if (places[i] < 0 && !other[i].isSpace())
            return false;
    }
    return true;
}

/// Among lines that aren't there any more, or are new: those that somebody has only changed.
void findChanged(const QList<Line> &old, const QList<Line> &now, qsizetype start, qsizetype newStart, Places &places)
{
    const auto stay = [](QStringView line, QStringView other) {
        if (isTableRule(line) && isTableRule(other))
            return qsizetype(1);
        const qsizetype count = kept(line, other);
        return 2 * count < std::min(letters(line), letters(other)) ? 0 : count; // it is rather another line
    };
    QList<QList<qsizetype>> most(old.size() + 1, QList<qsizetype>(now.size() + 1, 0)); // letters that can stay, from these lines on
    for (qsizetype i = old.size() - 1; i >= 0; --i) {
        for (qsizetype j = now.size() - 1; j >= 0; --j)
            most[i][j] = std::max({most[i + 1][j], most[i][j + 1], most[i + 1][j + 1] + stay(old[i].text, now[j].text)});
    }
    for (qsizetype i = 0, j = 0; i < old.size() && j < now.size();) {
        if (most[i][j] == most[i + 1][j])
            ++i;
        else if (most[i][j] == most[i][j + 1])
            ++j;
        else
            places[start + i++] = newStart + j++;
    }
}

/// Nothing for another text.
std::optional<Places> findLines(const QList<Line> &old, const QList<Line> &now)
{
    QHash<QStringView, qint64> known;
    const auto numbered = [&known](const QList<Line> &lines) {
        QList<qint64> numbers;
        for (const Line &line : lines)
            numbers.append(known.contains(line.text) ? known.value(line.text) : *known.insert(line.text, known.size()));
        return numbers;
    };
    const QList<qint64> before = numbered(old), after = numbered(now);
    const auto changes = RowChanges::between(before, after, mostLines);
    if (!changes)
        return {};
    Places places(old.size(), -1);
    const auto size = [](const QList<Line> &lines) { return std::accumulate(lines.begin(), lines.end(), qsizetype(0), [](qsizetype sum, const Line &line) { return sum + line.text.size(); }); };
    qsizetype comparisons = 0;
    auto removed = changes->removed.cbegin(), inserted = changes->inserted.cbegin();
    for (qsizetype i = 0, j = 0; i < old.size() || j < now.size();) {
        const qsizetype start = i, newStart = j;
        for (; removed != changes->removed.cend() && *removed == i; ++removed)
            ++i;
        for (; inserted != changes->inserted.cend() && *inserted == j; ++inserted)
            ++j;
        if (i > start && j > newStart) {
            const QList<Line> gone = old.sliced(start, i - start), come = now.sliced(newStart, j - newStart);
            comparisons += size(gone) * size(come);
            if (comparisons > mostComparisons)
                return {};
            findChanged(gone, come, start, newStart, places);
        }
        if (i < old.size())
            places[i++] = j++;
    }
    return places;
}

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

template <typename Value> Value changed(const Value &old, const Value &one, const Value &other) { return one == old ? other : one; }

/// What both have made of a part of a line, which follows `before`. Nothing when they worded the same otherwise.
std::optional<QString> joined(QStringView before, QStringView old, QStringView one, QStringView other)
{
    if (one == old || other == old || one == other)
        return changed(old, one, other).toString();
    if (one.isEmpty() || other.isEmpty())
        return one.toString().append(other); // deleted here, and written on there
    // The source may be an older one: then some of what is new stands in both.
    const Ends alike(one, other);
    const bool isOneMore = alike.between(one).isEmpty() || alike.between(other).isEmpty();
    const qsizetype start = isOneMore || alike.start >= few ? alike.start : 0, end = isOneMore || alike.end >= few ? alike.end : 0;
    if (start + end > 0) {
        const QStringView same = one.first(start);
        const auto rest = joined(same.isEmpty() ? before : same, old, one.sliced(start).chopped(end), other.sliced(start).chopped(end));
        return rest ? std::optional(same.toString().append(*rest).append(one.last(end))) : std::nullopt;
    }
    if (Shared::of(one, other).size >= few)
        return {}; // who has changed what?
    const auto mayFollow = [before](QStringView first, QStringView next) {
        static const QString ends = u"。！？.!?"_s;
        return !NoteWords::isInWord(next.front()) || (!before.isEmpty() && ends.contains(before.back()) && ends.contains(first.back()));
    };
    for (const auto &[first, next] : {std::pair(one, other), std::pair(other, one)}) {
        if (old.isEmpty() && letters(first) > 0 && letters(next) > 0 && mayFollow(first, next))
            return first.toString().append(next);
    }
    return {};
}

/// A line that both have changed.
std::optional<QString> merged(QStringView old, QStringView one, QStringView other)
{
    if (one == old || other == old)
        return changed(old, one, other).toString();
    if (isTableRule(one) && isTableRule(other))
        return (says(one, other) ? one : other).toString();
    const Places places = lettersIn(old, one), otherPlaces = lettersIn(old, other);
    QString merged;
    bool isReworded = false, isOtherReworded = false;
    for (const Part &part : Part::all(places, one.size(), otherPlaces, other.size())) {
        const bool areOtherWords = letters(part.old.of(old)) > 0 && part.one.of(one) != part.other.of(other);
        isReworded |= areOtherWords && part.one.of(one) != part.old.of(old);
        isOtherReworded |= areOtherWords && part.other.of(other) != part.old.of(old);
        if (isReworded && isOtherReworded)
            return {}; // from 10:00 to 11:00, and to 10:30: nobody wants 11:30
        const auto both = joined(merged, part.old.of(old), part.one.of(one), part.other.of(other));
        if (!both)
            return {};
        merged += *both;
        if (part.old.end < old.size())
            merged += old[part.old.end];
    }
    return merged;
}

/// Lines that both have added in one place: those of the one above those of the other. Nothing when a line would stand there in two wordings.
std::optional<QList<Line>> joined(const QList<Line> &one, const QList<Line> &other)
{
    if (one.isEmpty() || other.isEmpty())
        return one + other;
    const auto places = findLines(one, other);
    if (!places)
        return {};
    QList<Line> all;
    qsizetype start = 0, otherStart = 0;
    const auto add = [&](qsizetype end, qsizetype otherEnd) {
        all += one.sliced(start, end - start) + other.sliced(otherStart, otherEnd - otherStart);
        start = end + 1;
        otherStart = otherEnd + 1;
    };
    for (qsizetype i = 0; i < one.size(); ++i) {
        if (places->at(i) < 0)
            continue;
        const Line &here = one[i], &there = other[places->at(i)];
        const bool isHere = says(here.text, there.text);
        if (!isHere && !says(there.text, here.text)) {
            if (kept(here.text, there.text) >= few)
                return {};
            continue; // one of each
        }
        add(i, places->at(i));
        all.append(isHere ? here : there);
    }
    add(one.size(), other.size());
    return all;
}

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

/// Whether no word got lost, and none stands there twice since one has moved what the other one changed. No `source`: nobody knows it.
bool isAllThereOnce(const QList<Line> &lines, const Text *source, const Text &first, const Text &second)
{
    const QHash<QStringView, int> now = wordCounts(lines), one = wordCounts(first.lines), other = wordCounts(second.lines), before = source ? wordCounts(source->lines) : now;
    const auto fits = [&](QStringView word) {
        // Both may have added or deleted the same one, or each another one; and one may have got longer.
        const int here = one.value(word), there = other.value(word), same = std::max(here, there), each = source ? here + there - before.value(word) : std::min(here, there);
        return now.value(word) >= std::min(same, each) && now.value(word) <= std::max(same, each);
    };
    return std::ranges::all_of(QList{now, one, other}, [&](const auto &counts) { return std::all_of(counts.keyBegin(), counts.keyEnd(), fits); });
}

/// Whether a line stands there twice that neither has twice: somebody has moved it.
bool isAnyTwice(const QList<Line> &lines, const Text &one, const Text &other)
{
    const auto count = [](const QList<Line> &lines) {
        QHash<QStringView, int> counts;
        for (const Line &line : lines)
            ++counts[line.text];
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
std::optional<QString> text(const QList<Line> &lines, QStringView end, const Text *source, const Text &one, const Text &other)
{
    if (!isAllThereOnce(lines, source, one, other) || isAnyTwice(lines, one, other) || (!areTablesWhole(lines) && areTablesWhole(one.lines) && areTablesWhole(other.lines)))
        return {};
    QString text;
    for (const Line &line : lines)
        text.append(line.above).append(line.text).append(u'\n');
    return text.chopped(lines.isEmpty() ? 0 : 1).append(end);
}

} // namespace

std::optional<QString> TwoVersions::merged(const QString &source, const QString &one, const QString &other)
{
    if (other < one) // each computer has another one first, and both shall write the same
        return merged(source, other, one);
    const Text old(source), here(one), there(other);
    const auto places = findLines(old.lines, here.lines), otherPlaces = findLines(old.lines, there.lines);
    if (!places || !otherPlaces)
        return {};
    QList<Line> all;
    QStringList changedLines; // they own their text
    for (const Part &part : Part::all(*places, here.lines.size(), *otherPlaces, there.lines.size())) {
        // What one has deleted goes, unless the other one has written on there.
        const auto added = [&](const QList<Line> &lines, const Part::Range &range, const Places &places) {
            QList<Line> added = range.of(lines);
            for (qsizetype i = part.old.end - 1; i >= part.old.start; --i) {
                if (places[i] >= 0 && lines[places[i]].text == old.lines[i].text)
                    added.removeAt(places[i] - range.start);
            }
            return added;
        };
        const auto both = joined(added(here.lines, part.one, *places), added(there.lines, part.other, *otherPlaces));
        if (!both)
            return {};
        all += *both;
        if (part.old.end == old.lines.size())
            break;
        const Line &before = old.lines[part.old.end], &line = here.lines[part.one.end], &otherLine = there.lines[part.other.end];
        const auto merged = ::merged(before.text, line.text, otherLine.text);
        if (!merged)
            return {};
        changedLines.append(*merged);
        all.append({changed(before.above, line.above, otherLine.above), changedLines.last()});
    }
    return text(all, changed(old.end, here.end, there.end), &old, here, there);
}

bool TwoVersions::holds(const QString &text, const QString &other)
{
    const Text here(text), there(other);
    const auto places = findLines(there.lines, here.lines);
    if (!places)
        return false;
    for (qsizetype i = 0; i < places->size(); ++i) {
        const QStringView line = there.lines[i].text;
        if (places->at(i) < 0 || !says(here.lines[places->at(i)].text, line))
            return false;
    }
    return true;
}

std::optional<QString> TwoVersions::united(const QString &one, const QString &other)
{
    if (other < one)
        return united(other, one);
    const Text here(one), there(other);
    const auto all = joined(here.lines, there.lines);
    return all ? text(*all, here.end, nullptr, here, there) : std::nullopt;
}
