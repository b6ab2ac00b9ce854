/*
 * Reads a part of a text into letters, each with the marks around it from the outermost to the
 * innermost, and works out what stands between two neighbours. Spans become ranges of marks and of
 * what these hold; one pass then leaves out the marks and notes for each letter what is open
 * there. A joint closes and opens what differs between two lists of marks and remembers each place
 * in between, from which marksAt() tells what lies around a caret.
 */
#include "core/markdown/Letters.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/InlineAnalyzer.h"

#include <algorithm>

using Kind = InlineSpan::Kind;

namespace {

/// A mark, and the letters that it lies around.
struct Around {
    TextRange inside;
    TextRange whole;
    Letters::Mark mark;
};

// Bold and italic can share a run of three stars, which is split here. For "***x***" at 0, bold
// gets 0 to 1 and 5 to 6, and italic, if its range is the x, gets 2 and 4.
Around around(const InlineSpan &span, QStringView text)
{
    TextRange open = span.open, close = span.close;
    if (span.kind == Kind::Italic && open.isEmpty()) { // the third star of bold text around it
        open = {span.range.location - 1, 1};
        close = {span.range.end(), 1};
    } else if (span.kind == Kind::Bold && open.length == 3) {
        open.length = 2;
        close = {close.location + 1, 2};
    }
    // Taken from the span and not from the split marks, so that bold doesn't hold the stars of
    // italic.
    TextRange inside = TextRange::between(span.open.end(), std::max(span.open.end(), span.close.location));
    const QStringView code = text.sliced(inside.location, inside.length);
    // Blanks that only keep a backtick in code from the marks belong to these.
    if (span.kind == Kind::Code && code.size() > 2 && code.startsWith(u' ') && code.endsWith(u' ') && code.contains(u'`')) {
        // In "`` `a ``" the letters are those at 3 and 4, and each mark has three units with its
        // blank.
        inside = {inside.location + 1, inside.length - 2};
        open = TextRange::between(open.location, inside.location);
        close = TextRange::between(inside.end(), close.end());
    }
    const auto part = [text](TextRange mark) { return text.sliced(mark.location, mark.length).toString(); };
    // The start of the opening mark identifies the stretch, so that alike marks of two stretches
    // can be told apart.
    return {inside, open.united(close), {span.kind, part(open), part(close), open.location}};
}

/// What is seen of marks.
struct Look {
    explicit Look(const Letters::Marks &marks)
    {
        // Styles become bits, so neither their order nor their signs matter: bold in italic looks
        // like italic in bold. Code counts without the length of its marks, and a backslash not at
        // all. Other marks go in with their full text, so a link with another target looks
        // different.
        for (const Letters::Mark &mark : marks) {
            if (mark.kind == Kind::Code)
                holders += u'`';
            else if (LetterRules::isStyle(mark.kind))
                styles |= 1 << int(mark.kind);
            else if (mark.kind != Kind::Escape)
                holders += mark.open + mark.close;
        }
    }
    int styles = 0;
    QString holders;
    friend bool operator==(const Look &, const Look &) = default;
};

} // namespace

bool LetterRules::isStyle(Kind kind) { return kind == Kind::Bold || kind == Kind::Italic || kind == Kind::Strike || kind == Kind::Highlight; }
bool LetterRules::isIn(const Letters::Letter &letter, Kind kind) { return std::ranges::find(letter.marks, kind, &Letters::Mark::kind) != letter.marks.end(); }
bool LetterRules::isBlank(char16_t unit) { return CharacterClasses::isSpace(unit); }

// Whether a mark can go on from one letter to the next. Styles with the same signs can, even from
// two stretches; a link just within its own. A span of -1 identifies nothing.
bool LetterRules::areOne(const Letters::Mark &one, const Letters::Mark &other)
{
    if (one.kind != other.kind)
        return false;
    return (one.span != -1 && one.span == other.span) || one.kind == Kind::Code // no marks could tell two apart
        || (isStyle(one.kind) && one.open == other.open && one.close == other.close);
}

QList<InlineSpan> Letters::spans(QStringView text, TextRange part, Rules rules)
{
    QList<InlineSpan> spans = rules.marks == Rules::None ? QList<InlineSpan>() : InlineAnalyzer::inParagraph(text, part, rules.underscores);
    // The other spans are dropped after the analysis, so their signs turn up as letters.
    if (rules.marks == Rules::Code)
        spans.removeIf([](const InlineSpan &span) { return span.kind != Kind::Code && span.kind != Kind::Escape; });
    return spans;
}

// Stricter than areOne: two bold stretches side by side stay two, so marksAt() can find the place
// between them.
bool LetterRules::areOneAsRead(const Letters::Mark &one, const Letters::Mark &other) { return one.span == other.span && one.kind == other.kind; }

Letters Letters::read(QStringView text, TextRange part, Rules rules)
{
    std::vector<Around> all;
    std::vector<char> isMark(size_t(part.length));
    for (const InlineSpan &span : spans(text, part, rules)) {
        // A span without marks hides nothing. Italic is the exception, as its stars may be counted
        // with those of bold.
        if (span.open.isEmpty() && span.close.isEmpty() && span.kind != Kind::Italic)
            continue;
        all.push_back(around(span, text));
        const Around &last = all.back();
        const auto at = [&](qsizetype place) { return isMark.begin() + (place - part.location); };
        std::fill(at(last.whole.location), at(last.inside.location), true);
        std::fill(at(last.inside.end()), at(last.whole.end()), true);
    }
    // Of two marks that begin together the longer comes first, which puts the outer before the
    // inner in each letter's list. `open` points into `all`, so that must not grow from here on.
    std::ranges::stable_sort(all, {}, [](const Around &around) { return std::pair(around.whole.location, -around.whole.length); });

    Letters result{text, part, rules, {}, 0};
    std::vector<const Around *> open;
    Marks marks;
    auto next = all.cbegin();
    qsizetype gap = part.location;
    for (qsizetype place = part.location; place < part.end(); ++place) {
        if (isMark[size_t(place - part.location)])
            continue;
        bool isOther = std::erase_if(open, [place](const Around *around) { return around->inside.end() <= place; }) > 0;
        for (; next != all.cend() && next->whole.location <= place; ++next) {
            if (next->inside.contains(place)) {
                open.push_back(&*next);
                isOther = true;
            }
        }
        // The list is built anew just where something opens or ends. Letters in between share its
        // data, which sayTheSame() makes use of.
        if (isOther) {
            marks.clear();
            for (const Around *around : open)
                marks += around->mark;
        }
        // The fourth value counts the units of marks before the letter: in "a**b**" it is 0 for a
        // and 2 for b, and `behind` becomes 2.
        result.letters.push_back({text[place].unicode(), marks, place, place - gap, true});
        gap = place + 1;
    }
    result.behind = part.end() - gap;
    return result;
}

LetterJoint::LetterJoint(const Letters::Marks &before, const Letters::Marks &behind, bool (*areOne)(const Letters::Mark &, const Letters::Mark &), bool crosses)
    : ends(size_t(before.size()), true)
    , begins(size_t(behind.size()), true)
{
    // A mark goes on only where those do that it has to lie in.
    const auto mustLieIn = [crosses](const Letters::Mark &inner, const Letters::Mark &outer) {
        // Without `crosses` a mark ends with any mark around it. From struck bold to struck alone,
        // with bold outside, that writes "~~**~~"; with `crosses` the strike goes on and "**" is
        // enough. Links and code hold what is in them either way.
        return !crosses || !LetterRules::isStyle(outer.kind) || (inner.kind == Kind::Italic && outer.kind == Kind::Bold);
    };
    const auto isHeld = [&](const Letters::Marks &marks, qsizetype index, const std::vector<char> &isCut) {
        for (qsizetype i = 0; i < index; ++i) {
            if (isCut[size_t(i)] && mustLieIn(marks[index], marks[i]))
                return false;
        }
        return true;
    };
    for (qsizetype i = 0; i < before.size(); ++i) {
        for (qsizetype j = 0; j < behind.size(); ++j) {
            if (begins[size_t(j)] && areOne(before[i], behind[j]) && isHeld(before, i, ends) && isHeld(behind, j, begins)) {
                ends[size_t(i)] = begins[size_t(j)] = false;
                break;
            }
        }
    }
    // Marks close from the inside out and open from the outside in. The entry at 0 is there even
    // if nothing is written, so `places` is never empty.
    Letters::Marks around = before;
    places.append({0, around});
    for (qsizetype i = before.size() - 1; i >= 0; --i) {
        if (!ends[size_t(i)])
            continue;
        text += before[i].close;
        around.remove(i);
        places.append({text.size(), around});
    }
    for (qsizetype j = 0; j < behind.size(); ++j) {
        if (!begins[size_t(j)])
            continue;
        text += behind[j].open;
        around.insert(std::min(j, around.size()), behind[j]);
        places.append({text.size(), around});
    }
}

size_t Letters::indexAt(qsizetype place) const
{
    // A binary search, so the letters have to be in the order of their places, as read() gives
    // them. A place within marks gives the letter behind these.
    return size_t(std::ranges::lower_bound(letters, place, {}, &Letter::place) - letters.begin());
}

Letters::Marks Letters::marksAt(qsizetype place) const
{
    const size_t next = indexAt(place);
    const LetterJoint joint(next > 0 ? letters[next - 1].marks : Marks(), next < letters.size() ? letters[next].marks : Marks(), LetterRules::areOneAsRead);
    const qsizetype start = next > 0 ? letters[next - 1].place + 1 : part.location;
    // A place in the middle of a mark counts as behind it: in "a**b**" place 1 is outside of the
    // bold, 2 and 3 are in it.
    const auto found = std::ranges::find_if(joint.places, [&](const LetterJoint::Place &at) { return start + at.offset >= place; });
    return found == joint.places.end() ? joint.places.back().marks : found->marks;
}

bool Letters::sayTheSame(const Letters &other) const
{
    const Marks *one = nullptr, *two = nullptr; // those that were found alike last
    return std::ranges::equal(letters, other.letters, [&](const Letter &letter, const Letter &counterpart) {
        if (letter.unit != counterpart.unit)
            return false;
        // Marks around a blank don't count, so a style may end before or behind it.
        if (LetterRules::isBlank(letter.unit))
            return true;
        // If both lists are the ones compared last, the answer is known and no looks have to be
        // built.
        const bool isKnown = one && one->constData() == letter.marks.constData() && two->constData() == counterpart.marks.constData();
        one = &letter.marks;
        two = &counterpart.marks;
        return isKnown || Look(letter.marks) == Look(counterpart.marks);
    });
}
