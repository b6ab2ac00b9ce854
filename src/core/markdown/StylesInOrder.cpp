#include "core/markdown/StylesInOrder.h"

#include "core/markdown/InlineStyles.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::areOne;
using LetterRules::isBlank;
using LetterRules::isStyle;

namespace {

bool has(const Letters &line, size_t index, Kind kind) { return index < line.letters.size() && LetterRules::isIn(line.letters[index], kind); }

/// Where italic begins or ends at the edge of a bold run, stars would run into each other.
QString boldMark(const Letters &line, size_t first, size_t end)
{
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
    const auto ends = [&](size_t index) {
        const bool isCut = index == 0 || index == letters.size() || !has(line, index - 1, kind) || !has(line, index, kind);
        return isCut || (kind == Kind::Italic && has(line, index - 1, Kind::Bold) != has(line, index, Kind::Bold));
    };
    const auto drop = [&](size_t index) { letters[index].marks.removeIf([kind](const Letters::Mark &mark) { return mark.kind == kind; }); };
    for (size_t i = 0; i < letters.size(); ++i) {
        if (has(line, i, kind) && isBlank(letters[i].unit) && ends(i))
            drop(i);
    }
    for (size_t i = letters.size(); i-- > 0;) {
        if (has(line, i, kind) && isBlank(letters[i].unit) && ends(i + 1))
            drop(i);
    }
}

} // namespace

Letters StylesInOrder::written(Letters line, size_t first, size_t end)
{
    auto &letters = line.letters;
    const auto isTouching = [&](size_t index) { // a mark there would stand beside the others, or be one of them
        const Letters::Marks &marks = letters[index].marks;
        return std::ranges::any_of(marks, [](const Letters::Mark &mark) { return isStyle(mark.kind) || mark.kind == Kind::Link; });
    };
    while (first > 0 && isTouching(first - 1))
        --first;
    while (end < letters.size() && isTouching(end))
        ++end;
    Letters part = line;
    part.letters.assign(letters.begin() + std::ptrdiff_t(first), letters.begin() + std::ptrdiff_t(end));
    for (Letters::Letter &letter : part.letters) {
        if (letter.unit == u'\n') // each line has marks of its own
            letter.marks.clear();
    }
    for (const InlineStyle &style : InlineStyles::all)
        trimStyle(part, style.kind);
    std::vector<Letters::Marks> marks(part.letters.size());
    for (const auto &[kind, sign, otherSign, element, command] : InlineStyles::all) {
        for (size_t start = 0; start < marks.size(); ++start) {
            size_t stop = start;
            while (isStyle(kind) && stop < marks.size() && has(part, stop, kind))
                ++stop;
            const QString written = kind == Kind::Bold && stop > start ? boldMark(part, start, stop) : sign.toString();
            for (; start < stop; ++start)
                marks[start].append({kind, written, written, -1});
        }
    }
    // A link lies in the styles that all of its text has, and around the others.
    for (size_t start = 0; start < marks.size(); ++start) {
        const Letters::Marks &holders = part.letters[start].marks;
        const qsizetype link = linkIn(holders);
        size_t stop = start + 1;
        const auto isSame = [&](const Letters::Marks &other) { return linkIn(other) < other.size() && areOne(holders[link], other[linkIn(other)]); };
        while (link < holders.size() && stop < marks.size() && isSame(part.letters[stop].marks))
            ++stop;
        const auto isAround = [&](const Letters::Mark &style) {
            for (size_t i = start; i < stop; ++i) {
                if (!isBlank(part.letters[i].unit) && !has(part, i, style.kind))
                    return false;
            }
            return true;
        };
        for (size_t i = start; i < stop; ++i) {
            Letters::Marks outer, inner;
            for (const Letters::Mark &style : std::as_const(marks[i]))
                (link == holders.size() || isAround(style) ? outer : inner).append(style);
            if (link < holders.size())
                outer += part.letters[i].marks[linkIn(part.letters[i].marks)];
            outer += inner;
            for (const Letters::Mark &mark : std::as_const(part.letters[i].marks)) {
                if (!isStyle(mark.kind) && mark.kind != Kind::Link)
                    outer += mark;
            }
            letters[first + i].marks = outer;
            letters[first + i].isKept = false;
        }
        start = stop - 1;
    }
    return line;
}
