/*
 * Repairs the marks around a line's letters after an edit, so that they still work as Markdown.
 * Each letter carries its own list of marks, and neighbours that share a mark form its run; the
 * steps drop or rewrite marks letter by letter. `kept` tells for a joint, the place between two
 * letters, whether the marks read there still stand, and such marks are left alone. A step that
 * alters a letter clears its `isKept`, so that later steps see the joints beside it as changed.
 */
#include "core/markdown/FittingMarks.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/InlineSyntax.h"
#include "core/markdown/WikiLinks.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::areOne;
using LetterRules::isBlank;
using LetterRules::isStyle;

namespace {

// Stands for the neighbour beyond either end of the line, so that `before` and `behind` can return
// references.
const Letters::Marks none;

/// The longest run of backticks in some letters.
qsizetype longestFence(const Letters &line, size_t first, size_t end)
{
    qsizetype longest = 0, run = 0;
    for (size_t i = first; i < end; ++i) {
        run = line.letters[i].unit == u'`' ? run + 1 : 0;
        longest = std::max(longest, run);
    }
    return longest;
}

qsizetype codeIn(const Letters::Marks &marks)
{
    // Gives the size of the list when there is no code, so whoever uses it as an index needs a
    // letter with code.
    return std::ranges::find(marks, Kind::Code, &Letters::Mark::kind) - marks.begin();
}

/// Where the code around a letter ends.
size_t codeEnd(const Letters &line, size_t first)
{
    const Letters::Mark code = line.letters[first].marks[codeIn(line.letters[first].marks)];
    size_t end = first + 1;
    for (; end < line.letters.size(); ++end) {
        const Letters::Marks &marks = line.letters[end].marks;
        const qsizetype index = codeIn(marks);
        // Code also ends where the marks listed before it change, since their signs would be plain
        // text between its backticks.
        if (index == marks.size() || !areOne(code, marks[index]) || !std::ranges::equal(marks.first(index), line.letters[end - 1].marks.first(codeIn(line.letters[end - 1].marks)), areOne))
            break;
    }
    return end;
}

void setFence(Letters &line, size_t first, size_t end, qsizetype length)
{
    // A backtick in the code could run into the fence, so a blank goes inside on both sides: "a`b"
    // with a length of 2 becomes "`` a`b ``".
    const bool needsRoom = longestFence(line, first, end) > 0;
    const QString fence(length, u'`'), room = needsRoom ? u" "_s : QString();
    for (size_t i = first; i < end; ++i) {
        Letters::Mark &code = line.letters[i].marks[codeIn(line.letters[i].marks)];
        code = {Kind::Code, fence + room, room + fence, -1};
        line.letters[i].isKept = false;
    }
}

/// Code whose text changed gets marks that it can't be taken for.
void fitCode(Letters &line)
{
    auto &letters = line.letters;
    for (size_t first = 0; first < letters.size(); ++first) {
        if (codeIn(letters[first].marks) == letters[first].marks.size())
            continue;
        const size_t end = codeEnd(line, first);
        bool isKept = true;
        // The joints on both sides of the code count too, hence `end` is included.
        for (size_t i = first; i <= end && isKept; ++i)
            isKept = FittingMarks::kept(line, i).has_value();
        const Letters::Mark code = letters[first].marks[codeIn(letters[first].marks)];
        const bool isEven = std::all_of(letters.begin() + std::ptrdiff_t(first), letters.begin() + std::ptrdiff_t(end), [&code](const Letters::Letter &letter) {
            return letter.marks[codeIn(letter.marks)].open == code.open;
        });
        const qsizetype longest = longestFence(line, first, end), fence = code.open.count(u'`');
        const bool hasRoom = code.open.endsWith(u' '), touches = letters[first].unit == u'`' || letters[end - 1].unit == u'`';
        const bool looksRoomy = letters[first].unit == u' ' && letters[end - 1].unit == u' ';
        // The fence must be longer than any run of backticks inside. Blanks within the fence fit
        // only where there are such backticks. Without them, "a`b" fits in two backticks, but "`a"
        // doesn't, as three would stand in a row.
        const bool fits = isEven && fence > longest && (hasRoom ? longest > 0 : longest == 0 || !(touches || looksRoomy));
        if (!isKept && !fits)
            setFence(line, first, end, longest + 1);
        first = end - 1;
    }
}

/// Whether an address or a note's name still is one, and all of it is seen.
bool leadsSomewhere(const Letters::Mark &mark, const QString &written)
{
    const auto match = mark.kind == Kind::WikiLink ? WikiLinks::regex().firstMatch(written) : InlineSyntax::angleLinkRegex().firstMatch(written);
    // "[[a|b]]" shows only what is behind the bar, so a bar among the letters would hide those
    // before it.
    const bool hidesName = mark.kind == Kind::WikiLink && mark.open.size() == 2 && written.contains(u'|');
    return match && match->range().length == written.size() && !hidesName;
}

/// Half an address has no brackets, nor has a name with signs that none can have.
void fitAddresses(Letters &line)
{
    auto &letters = line.letters;
    const auto isAddress = [](const Letters::Mark &mark) { return mark.kind == Kind::AngleLink || mark.kind == Kind::WikiLink; };
    for (size_t first = 0; first < letters.size(); ++first) {
        const auto mark = std::ranges::find_if(letters[first].marks, isAddress);
        if (mark == letters[first].marks.end())
            continue;
        // A copy, since `removeIf` below changes the list that `mark` points into.
        const Letters::Mark address = *mark;
        QString written = address.open;
        bool isKept = FittingMarks::kept(line, first).has_value();
        size_t end = first;
        for (; end < letters.size() && std::ranges::any_of(letters[end].marks, [&address](const Letters::Mark &mark) { return areOne(mark, address); }); ++end) {
            written += QChar(letters[end].unit);
            isKept = isKept && FittingMarks::kept(line, end + 1);
        }
        written += address.close;
        // An address with all its joints kept stays unchecked. A changed one must match as a
        // whole, or all its letters lose the brackets.
        const bool stays = isKept || leadsSomewhere(address, written);
        for (size_t i = first; i < end && !stays; ++i) {
            letters[i].marks.removeIf(isAddress);
            letters[i].isKept = false;
        }
        first = end - 1;
    }
}

/// Underscores mark only whole words.
void fitWords(Letters &line)
{
    auto &letters = line.letters;
    const auto isWord = [&letters](size_t index) { return index < letters.size() && CharacterClasses::isWord(letters[index].unit); };
    // `mark` is a copy, as the letter it comes from is the first to be changed. Going back from
    // index 0 wraps round to a huge number, so the one test of `i` ends the loop in both
    // directions.
    const auto withStars = [&letters](size_t first, const Letters::Mark mark, int step) {
        for (size_t i = first; i < letters.size(); i += size_t(step)) {
            const auto same = std::ranges::find_if(letters[i].marks, [&mark](const Letters::Mark &other) { return areOne(mark, other); });
            if (same == letters[i].marks.end())
                break;
            same->open = same->close = u"*"_s;
            letters[i].isKept = false;
        }
    };
    const auto isUnderscore = [](const Letters::Mark &mark) { return mark.open == u"_"; };
    for (size_t i = 1; i < letters.size(); ++i) {
        // An underscore between two word letters is no mark in Markdown: "_foo_bar" has to become
        // "*foo*bar". Where one mark ends and another begins at the same joint, both stay as they
        // are.
        if (FittingMarks::kept(line, i) || !isWord(i - 1) || !isWord(i))
            continue;
        const LetterJoint joint(letters[i - 1].marks, letters[i].marks, areOne);
        const auto ended = std::ranges::find(joint.ends, true), begun = std::ranges::find(joint.begins, true);
        const bool hasEnded = ended != joint.ends.end(), hasBegun = begun != joint.begins.end();
        if (hasEnded && !hasBegun && isUnderscore(letters[i - 1].marks[ended - joint.ends.begin()]))
            withStars(i - 1, letters[i - 1].marks[ended - joint.ends.begin()], -1);
        else if (hasBegun && !hasEnded && isUnderscore(letters[i].marks[begun - joint.begins.begin()]))
            withStars(i, letters[i].marks[begun - joint.begins.begin()], 1);
    }
}

/// No mark holds beside a blank: all end before it. Who has just deleted a word at the end of code goes on in that.
void fitBlanks(Letters &line, std::optional<size_t> caretInCode, bool crosses)
{
    auto &letters = line.letters;
    const auto isRoom = [&letters](size_t index) { return isBlank(letters[index].unit); };
    const auto dropCut = [](Letters::Letter &letter, const std::vector<char> &isCut, bool keepsCode) {
        bool isDropped = false;
        // Goes from the back, so that a removal doesn't shift the marks still to come against
        // `isCut`.
        for (qsizetype i = letter.marks.size() - 1; i >= 0; --i) {
            const Kind kind = letter.marks[i].kind;
            // The letters of a bare address or note name are the target itself, so its marks
            // aren't cut here.
            const bool isNamedLink = kind == Kind::Link || (kind == Kind::WikiLink && letter.marks[i].open.size() > 2);
            if (isCut[size_t(i)] && (isStyle(kind) || isNamedLink || (kind == Kind::Code && !keepsCode))) {
                letter.marks.remove(i);
                isDropped = true;
            }
        }
        letter.isKept = letter.isKept && !isDropped;
        return isDropped;
    };
    for (size_t joint = 0; joint <= letters.size(); ++joint) {
        if (FittingMarks::kept(line, joint))
            continue;
        const bool keepsCode = joint == caretInCode;
        // A mark's end moves inwards blank by blank: if bold covers "foo ", the blank loses it,
        // and the walk ends at the "o". It also ends at a blank that had nothing to drop.
        for (size_t i = joint; i > 0 && isRoom(i - 1); --i) {
            if (!dropCut(letters[i - 1], LetterJoint(letters[i - 1].marks, FittingMarks::behind(line, i), areOne, crosses).ends, keepsCode))
                break;
        }
        for (size_t i = joint; i < letters.size() && isRoom(i); ++i) {
            if (!dropCut(letters[i], LetterJoint(FittingMarks::before(line, i), letters[i].marks, areOne, crosses).begins, keepsCode))
                break;
        }
    }
}

} // namespace

const Letters::Marks &FittingMarks::before(const Letters &line, size_t index) { return index > 0 ? line.letters[index - 1].marks : none; }
const Letters::Marks &FittingMarks::behind(const Letters &line, size_t index) { return index < line.letters.size() ? line.letters[index].marks : none; }

std::optional<TextRange> FittingMarks::kept(const Letters &line, size_t index)
{
    const auto &letters = line.letters;
    if ((index > 0 && !letters[index - 1].isKept) || (index < letters.size() && !letters[index].isKept))
        return {};
    // The marks must begin right behind the letter before. If that is at 4 and the next one at 7
    // with 2 signs before it, they begin at 5 and are kept; if the letter at 4 is gone and the one
    // before is at 3, 4 isn't 5. An empty range still means kept.
    const qsizetype start = index > 0 ? letters[index - 1].place + 1 : line.part.location;
    const TextRange marks = index < letters.size() ? TextRange{letters[index].place - letters[index].before, letters[index].before}
                                                   : TextRange{line.part.end() - line.behind, line.behind};
    return marks.location == start ? std::optional(marks) : std::nullopt;
}

void FittingMarks::fit(Letters &line, std::optional<size_t> caretInCode, bool crosses)
{
    // Code comes last: `fitBlanks` can take letters out of it, and the fence depends on those that
    // are left.
    fitAddresses(line);
    fitBlanks(line, caretInCode, crosses);
    fitWords(line);
    fitCode(line);
}

void FittingMarks::lengthen(Letters &line, size_t letter)
{
    // The letter must have code. Each call adds one backtick to the fence.
    const Letters::Marks &marks = line.letters[letter].marks;
    setFence(line, letter, codeEnd(line, letter), marks[codeIn(marks)].open.count(u'`') + 1);
}
