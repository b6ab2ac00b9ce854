/*
 * Rewrites the style marks of a stretch of letters so that they nest in one fixed order. The
 * stretch first grows over neighbours with styles or links. In a copy of it, line breaks lose
 * their marks, blanks at the edges of styles lose those styles, and each letter gets fresh marks,
 * with links placed among them. The copy keeps its number of letters, so it can be laid back over
 * the old ones.
 */
#include "core/markdown/StylesInOrder.h"

#include "core/markdown/InlineStyles.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::areOne;
using LetterRules::isBlank;
using LetterRules::isIn;
using LetterRules::isStyle;

namespace {

bool has(const Letters &line, size_t index, Kind kind) { return index < line.letters.size() && isIn(line.letters[index], kind); }

/// Where italic begins or ends at the edge of a bold run, stars would run into each other.
QString boldMark(const Letters &line, size_t first, size_t end)
{
    // Where underscores are allowed, italic `a` before bold `b` gives `*a*__b__`, and bold `ab`
    // with only `a` italic gives `__*a*b__`. If both styles cover the same letters, stars stay.
    // The run must not be empty, as its last letter is looked at.
    bool isAllItalic = true;
    for (size_t i = first; i < end; ++i)
        isAllItalic = isAllItalic && has(line, i, Kind::Italic);
    const bool continues = (first > 0 && has(line, first - 1, Kind::Italic)) || has(line, end, Kind::Italic);
    const bool touches = continues || has(line, first, Kind::Italic) || has(line, end - 1, Kind::Italic);
    return line.rules.underscores && touches && (continues || !isAllItalic) ? u"__"_s : u"**"_s;
}

/// The link around a letter.
qsizetype linkIn(const Letters::Marks &marks) { return std::ranges::find(marks, Kind::Link, &Letters::Mark::kind) - marks.begin(); }

/// Blanks at the ends of a style don't have it.
void trimStyle(Letters &line, Kind kind)
{
    auto &letters = line.letters;
    // Whether the style starts or stops between the letters `index - 1` and `index`. For italic,
    // an edge of bold counts as well.
    const auto ends = [&](size_t index) {
        const bool isCut = index == 0 || index == letters.size() || !has(line, index - 1, kind) || !has(line, index, kind);
        return isCut || (kind == Kind::Italic && has(line, index - 1, Kind::Bold) != has(line, index, Kind::Bold));
    };
    const auto drop = [&](size_t index) { letters[index].marks.removeIf([kind](const Letters::Mark &mark) { return mark.kind == kind; }); };
    // Each dropped blank puts the next one at the edge, so this pass clears blanks from the left
    // and the one below from the right. Of ` a b ` only the blank in the middle keeps the style.
    for (size_t i = 0; i < letters.size(); ++i) {
        if (has(line, i, kind) && isBlank(letters[i].unit) && ends(i))
            drop(i);
    }
    for (size_t i = letters.size(); i-- > 0;) {
        if (has(line, i, kind) && isBlank(letters[i].unit) && ends(i + 1))
            drop(i);
    }
}

/// The marks of the styles that each letter has.
std::vector<Letters::Marks> marksOf(const Letters &line)
{
    std::vector<Letters::Marks> marks(line.letters.size());
    // The order of this list becomes the order of each letter's marks, outermost first.
    for (const InlineStyle &style : InlineStyles::all) {
        for (size_t start = 0; isStyle(style.kind) && start < marks.size(); ++start) {
            size_t end = start;
            while (has(line, end, style.kind))
                ++end;
            const QString mark = style.kind == Kind::Bold && end > start ? boldMark(line, start, end) : style.sign.toString();
            for (; start < end; ++start)
                marks[start].append({style.kind, mark, mark});
        }
    }
    return marks;
}

/// Where the link around a letter ends, or the letter where none does.
size_t linkEnd(const Letters &line, size_t start)
{
    const Letters::Marks &marks = line.letters[start].marks;
    const qsizetype link = linkIn(marks);
    size_t end = start + 1;
    const auto isSame = [&](const Letters::Marks &other) { return linkIn(other) < other.size() && areOne(marks[link], other[linkIn(other)]); };
    while (link < marks.size() && end < line.letters.size() && isSame(line.letters[end].marks))
        ++end;
    return end;
}

/// A link lies in the styles that all of its text has, and around the others.
void putAround(Letters &line, const std::vector<Letters::Marks> &styles, size_t start, size_t end)
{
    // Blanks are passed over, since they may have lost the style at its edge although all other
    // letters of the link have it.
    const auto isAroundAll = [&](const Letters::Mark &style) {
        for (size_t i = start; i < end; ++i) {
            if (!isBlank(line.letters[i].unit) && !isIn(line.letters[i], style.kind))
                return false;
        }
        return true;
    };
    // With bold on all of `ab` the link goes inside, as in `**[ab](x)**`; with bold on `a` alone
    // it goes around, as in `[**a**b](x)`. A letter outside of links keeps all its styles in
    // `outer`.
    const bool isLink = isIn(line.letters[start], Kind::Link);
    std::vector<Letters::Marks> all;
    for (size_t i = start; i < end; ++i) {
        Letters::Marks outer, inner;
        for (const Letters::Mark &style : styles[i])
            (!isLink || isAroundAll(style) ? outer : inner).append(style);
        // Of the old marks, only links and those that are no styles are taken over. The style
        // marks come from `styles`.
        for (const Letters::Mark &mark : std::as_const(line.letters[i].marks)) {
            if (mark.kind == Kind::Link)
                outer += mark;
            else if (!isStyle(mark.kind))
                inner += mark;
        }
        all.push_back(outer + inner);
    }
    for (size_t i = start; i < end; ++i) {
        line.letters[i].marks = all[i - start];
        line.letters[i].isKept = false;
    }
}

} // namespace

Letters StylesInOrder::written(Letters line, size_t first, size_t end)
{
    const auto isTouching = [&line](size_t index) { // a mark there would stand beside the others, or be one of them
        return std::ranges::any_of(line.letters[index].marks, [](const Letters::Mark &mark) { return isStyle(mark.kind) || mark.kind == Kind::Link; });
    };
    // Goes on until a letter has neither style nor link, so a change to one letter may rewrite
    // many on both sides.
    while (first > 0 && isTouching(first - 1))
        --first;
    while (end < line.letters.size() && isTouching(end))
        ++end;
    const auto start = line.letters.begin() + std::ptrdiff_t(first), stop = line.letters.begin() + std::ptrdiff_t(end);
    Letters part = line;
    part.letters.assign(start, stop);
    // Done before the trimming, so that blanks beside a line break are at the edge of their style.
    for (Letters::Letter &letter : part.letters) {
        if (letter.unit == u'\n') // each line has marks of its own
            letter.marks.clear();
    }
    // Bold has to be trimmed before italic, whose edges depend on it.
    for (const InlineStyle &style : InlineStyles::all)
        trimStyle(part, style.kind);
    const std::vector<Letters::Marks> marks = marksOf(part);
    for (size_t i = 0; i < part.letters.size();) {
        const size_t next = linkEnd(part, i);
        putAround(part, marks, i, next);
        i = next;
    }
    std::ranges::copy(part.letters, start);
    return line;
}
