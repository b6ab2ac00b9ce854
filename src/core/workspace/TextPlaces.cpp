/*
 * Finds which lines and letters of an old text still stand in a new one, and where. TextLines cuts
 * both into lines that aren't blank; `lines` pairs the equal ones, then looks for changed ones in
 * each gap between them. `letters` does the same within a pair of lines, around the longest part
 * they share. Both answer with the new place for each old one, or -1 for what is gone, and `left`
 * puts both together into what remains of the old text. The lines are views, so the texts have to
 * outlive them.
 */
#include "core/workspace/TextPlaces.h"

#include "base/RowChanges.h"
#include "core/markdown/MarkdownTable.h"
#include "core/notes/NoteWords.h"
#include "core/notes/SearchText.h"

#include <QHash>

#include <algorithm>
#include <numeric>

using namespace TextPlaces;

namespace {

using Line = TextLines::Line;

/// How much two lines begin and end alike with, in whole words.
struct Ends {
    qsizetype start, end;

    Ends(QStringView one, QStringView other)
    {
        const qsizetype most = std::min(one.size(), other.size());
        start = std::mismatch(one.begin(), one.begin() + most, other.begin()).first - one.begin();
        // Only what the start has left over in the shorter text may count for the end, so that the
        // two don't overlap: "aa" and "aaa" give a start of 2 and an end of 0.
        end = std::mismatch(one.rbegin(), one.rbegin() + (most - start), other.rbegin()).first - one.rbegin();
        // Steps back to where a word begins: "red car" and "red cat" share six letters, but
        // `start` becomes 4. It stops at 0 at the latest, as the edge of a text is not within a
        // word.
        while (isWithinWord(one, start) || isWithinWord(other, start))
            --start;
        while (isWithinWord(one, one.size() - end) || isWithinWord(other, other.size() - end))
            --end;
    }
    QStringView between(QStringView text) const { return text.sliced(start).chopped(end); }
};

/// The longest part that two texts share.
struct Shared {
    qsizetype place = 0, otherPlace = 0, size = 0;

    static Shared of(QStringView one, QStringView other)
    {
        constexpr qsizetype patience = 20'000; // letters, for which it takes some milliseconds
        Shared longest;
        // A size of 0 makes `findLetters` fall back on how the texts begin and end.
        if (one.isEmpty() || other.isEmpty() || one.size() + other.size() > patience)
            return longest;
        struct Rest {
            QStringView text;
            bool isOther;
        };
        QList<Rest> rests; // in the order of the alphabet, those that begin alike stand side by side
        for (qsizetype i = 0; i < one.size(); ++i)
            rests.append({one.sliced(i), false});
        for (qsizetype i = 0; i < other.size(); ++i)
            rests.append({other.sliced(i), true});
        std::ranges::sort(rests, [](const Rest &one, const Rest &other) { return std::pair(one.text, one.isOther) < std::pair(other.text, other.isOther); });
        for (qsizetype i = 1; i < rests.size(); ++i) {
            const Rest &here = rests[i - 1], &there = rests[i];
            // Neighbours from the same text say nothing, and a pair that differs at `longest.size`
            // can't be longer than what is known. The sizes are compared first, so that this index
            // exists in both.
            if (here.isOther == there.isOther || std::min(here.text.size(), there.text.size()) <= longest.size || here.text[longest.size] != there.text[longest.size])
                continue;
            const qsizetype size = std::mismatch(here.text.begin(), here.text.end(), there.text.begin(), there.text.end()).first - here.text.begin();
            // A rest's length tells where it begins: for "abx" and "yab", the neighbours "ab" and
            // "abx" give size 2, place 3 - 3 = 0 and otherPlace 3 - 2 = 1.
            if (size > longest.size)
                longest = {one.size() - (here.isOther ? there : here).text.size(), other.size() - (here.isOther ? here : there).text.size(), size};
        }
        return longest;
    }
};

/// `start`, `newStart`: where these parts of a line begin in it.
void findLetters(QStringView old, QStringView now, qsizetype start, qsizetype newStart, Places &places)
{
    const auto stay = [&](qsizetype from, qsizetype to, qsizetype size) { std::iota(places.begin() + start + from, places.begin() + start + from + size, newStart + to); };
    const auto find = [&](qsizetype from, qsizetype to, qsizetype newFrom, qsizetype newTo) {
        findLetters(old.sliced(from, to - from), now.sliced(newFrom, newTo - newFrom), start + from, newStart + newFrom, places);
    };
    constexpr qsizetype soonCompared = 500;
    const Ends alike(old, now);
    const qsizetype ends = alike.start + alike.end, most = std::min(old.size(), now.size());
    // Either the shorter text stands whole at the ends of the longer one, which also ends the
    // search when one is empty, or both are long and mostly alike there, which saves sorting all
    // their rests.
    if (ends == most || (ends > 0 && most > soonCompared && 2 * ends > most)) {
        stay(0, 0, alike.start);
        stay(old.size() - alike.end, now.size() - alike.end, alike.end);
        if (ends < most)
            find(alike.start, old.size() - alike.end, alike.start, now.size() - alike.end);
        return;
    }
    auto [place, newPlace, size] = Shared::of(old, now);
    // The shared part shrinks to whole words from both sides; both places move together, so they
    // still point to the same letters.
    for (; size > 0 && (isWithinWord(old, place) || isWithinWord(now, newPlace)); --size)
        ++place, ++newPlace;
    while (size > 0 && (isWithinWord(old, place + size) || isWithinWord(now, newPlace + size)))
        --size;
    // Fewer than four letters prove nothing, nor does a small share of both: with lengths of 20
    // and 22, six shared letters are chance (36 < 42), seven are not. A shorter text that is
    // shared whole is spared the second test.
    const bool isByChance = !isMuch(old.sliced(place, size)) || (size < most && 6 * size < old.size() + now.size());
    if (size <= std::max(alike.start, alike.end) || isByChance) {
        size = std::max(alike.start, alike.end);
        place = alike.start == size ? 0 : old.size() - size;
        newPlace = alike.start == size ? 0 : now.size() - size;
    }
    if (size == 0)
        return;
    stay(place, newPlace, size); // the longest first: new words may begin or end as old ones do
    find(0, place, 0, newPlace);
    find(place + size, old.size(), newPlace + size, now.size());
}

/// The letters of a line, each with those before it in its word; in Japanese, with the one before it. They soon tell how much of a line stands
/// in another one.
class Letters {
public:
    // Each letter is mixed with all before it in its word, so "cat" and "car" share two of three,
    // while "cart" and "art" share none. Sorting lets `countIn` walk through both lists once.
    explicit Letters(QStringView line)
    {
        size_t before = 0;
        for (const QChar unit : line) {
            if (!NoteWords::isInWord(unit)) {
                before = 0;
                continue;
            }
            m_letters.append(before * 31 + unit.unicode());
            before = SearchText::isJapanese(unit.unicode()) ? unit.unicode() : m_letters.last();
        }
        std::ranges::sort(m_letters);
    }
    qsizetype count() const { return m_letters.size(); }
    qsizetype countIn(const Letters &other) const
    {
        qsizetype count = 0;
        // Steps past the smaller value, or past both when they are equal, so that repeated letters
        // are matched one to one: 2, 2, 5 and 2, 5, 5 share two.
        for (auto here = m_letters.cbegin(), there = other.m_letters.cbegin(); here != m_letters.cend() && there != other.m_letters.cend();) {
            const size_t letter = std::min(*here, *there);
            const bool isHere = *here == letter, isThere = *there == letter;
            count += isHere && isThere;
            here += isHere;
            there += isThere;
        }
        return count;
    }

private:
    QList<size_t> m_letters;
};

/// How many letters of an old line stand in a new one; none when that is rather another line.
class Staying {
public:
    Staying(const QList<Line> &old, const QList<Line> &now) : m_old(old), m_now(now)
    {
        constexpr qsizetype soonCompared = 1'000'000; // letters, each line with each
        const auto size = [](const QList<Line> &lines) { return std::accumulate(lines.begin(), lines.end(), qsizetype(0), [](qsizetype sum, const Line &line) { return sum + line.text.size(); }); };
        // A hundred lines of 60 letters on each side make 1,200,000 and are too many; 90 make
        // 972,000 and are compared. `m_before` stays empty then, by which `count` knows that it
        // has to look at the ends.
        if (size(old) * now.size() + size(now) * old.size() > soonCompared)
            return; // then they have to begin or end alike
        for (const Line &line : old)
            m_before.append(Letters(line.text));
        for (const Line &line : now)
            m_after.append(Letters(line.text));
    }
    qsizetype count(qsizetype i, qsizetype j) const
    {
        const QStringView old = m_old[i].text, now = m_now[j].text;
        if (m_before.isEmpty()) {
            const Ends alike(old, now);
            return known(alike.start + alike.end, std::min(old.size(), now.size()));
        }
        const Letters &before = m_before[i], &after = m_after[j];
        // Without any letters of words there is nothing to count; two table rules still pair, with
        // the least weight of 1.
        if (before.count() + after.count() == 0)
            return isTableRule(old) && isTableRule(now);
        return known(before.countIn(after), std::min(before.count(), after.count()));
    }

private:
    // Less than half of the shorter line is no match: 3 of 7 give 0, but 4 of 8 give 4. A single
    // letter counts only if the shorter line has no more.
    static qsizetype known(qsizetype count, qsizetype all) { return 2 * count < all || (count == 1 && all > 1) ? 0 : count; }

    const QList<Line> &m_old, &m_now;
    QList<Letters> m_before, m_after;
};

/// Among lines that aren't there any more, or are new: those that somebody has only changed.
void findChanged(const QList<Line> &old, const QList<Line> &now, qsizetype start, qsizetype newStart, Places &places)
{
    const Staying staying(old, now);
    // The extra row and column of zeros stand for no lines left, so the loop below needs no check
    // at the edge.
    QList<QList<qsizetype>> most(old.size() + 1, QList<qsizetype>(now.size() + 1, 0)); // letters that can stay, from these lines on
    for (qsizetype i = old.size() - 1; i >= 0; --i) {
        for (qsizetype j = now.size() - 1; j >= 0; --j)
            most[i][j] = std::max({most[i + 1][j], most[i][j + 1], most[i + 1][j + 1] + staying.count(i, j)});
    }
    for (qsizetype i = 0, j = 0; i < old.size() && j < now.size();) {
        // A line is skipped whenever that loses nothing, so a pair is made only if its lines share
        // something. Pairs never cross.
        if (most[i][j] == most[i + 1][j])
            ++i;
        else if (most[i][j] == most[i][j + 1])
            ++j;
        else
            places[start + i++] = newStart + j++;
    }
}

} // namespace

// Blank lines go into `above` of the next line, or into `end`. "a\n\nb\n" gives "a", then "b" with
// one line feed above, and an `end` that begins with the line feed of "b" itself, hence `above -
// 1`. In a text of blank lines, `end` is everything.
TextLines::TextLines(QStringView text)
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

std::optional<Places> TextPlaces::lines(const QList<Line> &old, const QList<Line> &now)
{
    if (old.isEmpty() || now.isEmpty())
        return Places(old.size(), -1);
    constexpr int most = 1000; // versions that differ in more lines are other texts
    QHash<QStringView, qint64> known;
    // Both versions are numbered from the same hash, so equal lines get equal numbers in both.
    const auto numbered = [&known](const QList<Line> &lines) {
        QList<qint64> numbers;
        for (const Line &line : lines)
            numbers.append(known.contains(line.text) ? known.value(line.text) : *known.insert(line.text, known.size()));
        return numbers;
    };
    const QList<qint64> before = numbered(old), after = numbered(now);
    const auto changes = RowChanges::between(before, after, most);
    if (!changes)
        return {};
    Places places(old.size(), -1);
    auto removed = changes->removed.cbegin(), inserted = changes->inserted.cbegin();
    // Lines removed and inserted at one spot make a gap, and only where it has both can a line
    // have been changed. After it, the lines at `i` and `j` are equal.
    for (qsizetype i = 0, j = 0; i < old.size() || j < now.size();) {
        const qsizetype start = i, newStart = j;
        for (; removed != changes->removed.cend() && *removed == i; ++removed)
            ++i;
        for (; inserted != changes->inserted.cend() && *inserted == j; ++inserted)
            ++j;
        if (i > start && j > newStart)
            findChanged(old.sliced(start, i - start), now.sliced(newStart, j - newStart), start, newStart, places);
        if (i < old.size())
            places[i++] = j++;
    }
    return places;
}

Places TextPlaces::letters(QStringView old, QStringView now)
{
    Places places(old.size(), -1);
    const auto [shorter, longer] = std::minmax(old, now, [](QStringView one, QStringView other) { return one.size() < other.size(); });
    // So "hel" stays whole in "hello", though it ends within a word. After a digit this doesn't
    // hold, as 1 and 12 are different numbers.
    if (longer.startsWith(shorter) && !shorter.isEmpty() && !shorter.back().isNumber()) { // perhaps somebody was in the middle of a word
        std::iota(places.begin(), places.begin() + shorter.size(), 0);
        return places;
    }
    findLetters(old, now, 0, 0, places);
    return places;
}

// Nothing new gets in: of "red car", changed to "red cat", "red " is left. Lines come with the
// blank ones that were above them in the old text.
QString TextPlaces::left(const QString &old, const QString &now)
{
    const TextLines before(old), after(now);
    const auto places = lines(before.lines, after.lines);
    QString left;
    for (qsizetype i = 0; places && i < places->size(); ++i) {
        if (places->at(i) < 0)
            continue;
        const QStringView line = before.lines[i].text;
        const Places stay = letters(line, after.lines[places->at(i)].text);
        left += before.lines[i].above;
        for (qsizetype letter = 0; letter < line.size(); ++letter) {
            if (stay[letter] >= 0)
                left += line[letter];
        }
        left += u'\n';
    }
    // The last line feed added goes, since `before.end` brings its own.
    return left.chopped(left.isEmpty() ? 0 : 1).append(before.end);
}

bool TextPlaces::isMuch(QStringView text)
{
    constexpr qsizetype few = 4;
    // Han characters count twice, so two of them are as much as four other letters.
    return std::accumulate(text.begin(), text.end(), qsizetype(0), [](qsizetype sum, QChar unit) { return sum + (unit.script() == QChar::Script_Han ? 2 : 1); }) >= few;
}

// Equal lines cancel out wherever they stand, so moving one costs nothing. The rest is compared by
// letters: "cat" and "car" differ by 3 + 3 - 2 * 2 = 2.
qsizetype TextPlaces::difference(QStringView one, QStringView other)
{
    QHash<QStringView, int> lines; // how many more the one has of each
    for (const Line &line : TextLines(one).lines)
        ++lines[line.text];
    for (const Line &line : TextLines(other).lines)
        --lines[line.text];
    QString onlyHere, onlyThere;
    for (const auto &[line, count] : lines.asKeyValueRange()) {
        for (int i = 0; i < std::abs(count); ++i)
            (count > 0 ? onlyHere : onlyThere).append(line).append(u'\n');
    }
    const Letters here(onlyHere), there(onlyThere);
    return here.count() + there.count() - 2 * here.countIn(there);
}

bool TextPlaces::areAlike(QStringView one, QStringView other)
{
    // The common end is left out of the search for a shared part, but the letters are counted in
    // the whole texts. There, more than two thirds of the shorter one's have to match: 2 of 3 are
    // too few.
    const qsizetype end = Ends(one, other).end;
    const QStringView here = one.chopped(end), there = other.chopped(end);
    const Shared shared = Shared::of(here, there);
    const Letters letters(one), otherLetters(other);
    return isMuch(here.sliced(shared.place, shared.size)) || 3 * letters.countIn(otherLetters) > 2 * std::min(letters.count(), otherLetters.count());
}

bool TextPlaces::isWithinWord(QStringView text, qsizetype place)
{
    // Japanese puts no spaces between words, so a text may be cut between any two of its letters.
    const auto isInWord = [](QChar unit) { return NoteWords::isInWord(unit) && !SearchText::isJapanese(unit.unicode()); };
    return place > 0 && place < text.size() && isInWord(text[place - 1]) && isInWord(text[place]);
}

// The bar is asked for since a plain row of dashes would otherwise pass as a table with one
// column.
bool TextPlaces::isTableRule(QStringView line) { return line.contains(u'|') && std::ranges::all_of(MarkdownTable::cells(line), MarkdownTable::isRule); }
