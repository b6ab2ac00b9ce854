#include "core/markdown/LetterMarks.h"

#include "base/Lines.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/InlineSyntax.h"
#include "core/markdown/MarkdownParser.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::areOne;
using LetterRules::isBlank;
using LetterRules::isStyle;

namespace LetterMarks {
namespace {

const Letters::Marks none;

const Letters::Marks &marksBefore(const Letters &letters, size_t index) { return index > 0 ? letters.letters[index - 1].marks : none; }
const Letters::Marks &marksOf(const Letters &letters, size_t index) { return index < letters.letters.size() ? letters.letters[index].marks : none; }

/// The marks before a letter, or behind the last one, where they are still what they were.
std::optional<TextRange> keptMarks(const Letters &line, size_t index)
{
    const auto &letters = line.letters;
    if ((index > 0 && !letters[index - 1].isKept) || (index < letters.size() && !letters[index].isKept))
        return {};
    const qsizetype start = index > 0 ? letters[index - 1].place + 1 : line.part.location;
    const TextRange marks = index < letters.size() ? TextRange{letters[index].place - letters[index].before, letters[index].before}
                                                   : TextRange{line.part.end() - line.behind, line.behind};
    return marks.location == start ? std::optional(marks) : std::nullopt;
}

// Marks that fit their text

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
        if (index == marks.size() || !areOne(code, marks[index]) || !std::ranges::equal(marks.first(index), line.letters[end - 1].marks.first(codeIn(line.letters[end - 1].marks)), areOne))
            break;
    }
    return end;
}

void setFence(Letters &line, size_t first, size_t end, qsizetype length)
{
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
        for (size_t i = first; i <= end && isKept; ++i)
            isKept = keptMarks(line, i).has_value();
        const Letters::Mark code = letters[first].marks[codeIn(letters[first].marks)];
        const bool isEven = std::all_of(letters.begin() + std::ptrdiff_t(first), letters.begin() + std::ptrdiff_t(end), [&code](const Letters::Letter &letter) {
            return letter.marks[codeIn(letter.marks)].open == code.open;
        });
        const qsizetype longest = longestFence(line, first, end), fence = code.open.count(u'`');
        const bool hasRoom = code.open.endsWith(u' '), touches = letters[first].unit == u'`' || letters[end - 1].unit == u'`';
        const bool looksRoomy = letters[first].unit == u' ' && letters[end - 1].unit == u' ';
        const bool fits = isEven && fence > longest && (hasRoom ? longest > 0 : longest == 0 || !(touches || looksRoomy));
        if (!isKept && !fits)
            setFence(line, first, end, longest + 1);
        first = end - 1;
    }
}

/// Half an address has no brackets.
void fitAddresses(Letters &line)
{
    auto &letters = line.letters;
    const auto isAddress = [](const Letters::Mark &mark) { return mark.kind == Kind::AngleLink; };
    for (size_t first = 0; first < letters.size(); ++first) {
        const auto mark = std::ranges::find_if(letters[first].marks, isAddress);
        if (mark == letters[first].marks.end())
            continue;
        const Letters::Mark address = *mark;
        QString written = address.open;
        bool isKept = keptMarks(line, first).has_value();
        size_t end = first;
        for (; end < letters.size() && std::ranges::any_of(letters[end].marks, [&address](const Letters::Mark &mark) { return areOne(mark, address); }); ++end) {
            written += QChar(letters[end].unit);
            isKept = isKept && keptMarks(line, end + 1);
        }
        written += address.close;
        const auto match = isKept ? std::nullopt : InlineSyntax::angleLinkRegex().firstMatch(written);
        for (size_t i = first; i < end && !isKept && (!match || match->range().length < written.size()); ++i) {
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
        if (keptMarks(line, i) || !isWord(i - 1) || !isWord(i))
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
void fitBlanks(Letters &line, const Caret &caret, bool crosses)
{
    auto &letters = line.letters;
    const auto isRoom = [&letters](size_t index) { return isBlank(letters[index].unit); };
    const bool isCaretInCode = codeIn(caret.marks) < caret.marks.size();
    const auto dropCut = [](Letters::Letter &letter, const std::vector<char> &isCut, bool keepsCode) {
        bool isDropped = false;
        for (qsizetype i = letter.marks.size() - 1; i >= 0; --i) {
            const Kind kind = letter.marks[i].kind;
            if (isCut[size_t(i)] && (isStyle(kind) || kind == Kind::Link || (kind == Kind::Code && !keepsCode))) {
                letter.marks.remove(i);
                isDropped = true;
            }
        }
        letter.isKept = letter.isKept && !isDropped;
        return isDropped;
    };
    for (size_t joint = 0; joint <= letters.size(); ++joint) {
        if (keptMarks(line, joint))
            continue;
        const bool keepsCode = isCaretInCode && joint == caret.letter;
        for (size_t i = joint; i > 0 && isRoom(i - 1); --i) {
            if (!dropCut(letters[i - 1], LetterJoint(letters[i - 1].marks, marksOf(line, i), areOne, crosses).ends, keepsCode))
                break;
        }
        for (size_t i = joint; i < letters.size() && isRoom(i); ++i) {
            if (!dropCut(letters[i], LetterJoint(marksBefore(line, i), letters[i].marks, areOne, crosses).begins, keepsCode))
                break;
        }
    }
}

/// Where a caret stands that had some marks around it; as far inside as these are still there.
qsizetype placeAmong(const LetterJoint &joint, Letters::Marks marks)
{
    for (;; marks.removeLast()) {
        const auto isAlike = [](const Letters::Mark &one, const Letters::Mark &other) { return isStyle(one.kind) ? one.kind == other.kind : areOne(one, other); };
        const auto place = std::ranges::find_if(joint.places, [&](const LetterJoint::Place &at) { return std::ranges::equal(at.marks, marks, isAlike); });
        if (place != joint.places.end())
            return place->offset;
        if (marks.isEmpty())
            return 0;
    }
}

Written put(const Letters &line, const Caret &caret, bool crosses)
{
    Written result;
    result.startOf.reserve(line.letters.size());
    for (size_t i = 0; i <= line.letters.size(); ++i) {
        const auto kept = keptMarks(line, i);
        const qsizetype start = result.text.size();
        if (!kept || i == caret.letter) {
            const LetterJoint joint(marksBefore(line, i), marksOf(line, i), areOne, crosses);
            if (i == caret.letter)
                result.caret = start + placeAmong(joint, caret.marks);
            if (!kept)
                result.text += joint.text;
        }
        if (kept)
            result.text += line.text.sliced(kept->location, kept->length);
        if (i == line.letters.size())
            break;
        result.startOf.push_back(result.text.size());
        result.text += QChar(line.letters[i].unit);
    }
    return result;
}

// Signs that are text

void disarm(Letters::Letter &letter)
{
    letter.marks.append({Kind::Escape, u"\\"_s, {}, -1});
    letter.isKept = false;
}

bool isIn(const Letters::Letter &letter, Kind kind) { return std::ranges::find(letter.marks, kind, &Letters::Mark::kind) != letter.marks.end(); }

/// Signs that would be read as marks get a backslash, or the code that they are taken for a mark of gets longer ones. Whether there
/// were any.
bool disarmSigns(Letters &line, const Written &written)
{
    constexpr int mark = -1;
    std::vector<int> letterAt(size_t(written.text.size()), mark);
    for (size_t i = 0; i < written.startOf.size(); ++i)
        letterAt[size_t(written.startOf[i])] = int(i);
    const auto letterIn = [&](TextRange range) {
        const auto start = letterAt.begin() + range.location, found = std::find_if(start, start + range.length, [](int letter) { return letter != mark; });
        return found == start + range.length ? mark : *found;
    };
    bool hasDisarmed = false;
    const auto take = [&](int index) {
        Letters::Letter &letter = line.letters[size_t(index)];
        if (isIn(letter, Kind::Escape) || isIn(letter, Kind::Code))
            return;
        disarm(letter);
        hasDisarmed = true;
    };
    const QList<InlineSpan> spans = Letters::spans(written.text, {0, written.text.size()}, line.rules);
    for (const InlineSpan &span : spans) {
        if (span.kind == Kind::Autolink && line.rules.marks == Letters::Rules::All) {
            // An address takes marks behind it for its own, unless it has brackets.
            const auto start = letterAt.begin() + span.range.location, end = start + span.range.length, behind = std::find(start, end, mark);
            for (auto letter = start; behind != end && letter != behind; ++letter) {
                line.letters[size_t(*letter)].marks.append({Kind::AngleLink, u"<"_s, u">"_s, -2 - span.range.location});
                line.letters[size_t(*letter)].isKept = false;
                hasDisarmed = true;
            }
        }
        const int first = letterIn(span.open), last = letterIn(span.close);
        if (first == mark && last == mark)
            continue;
        if (span.kind != Kind::Code) {
            // What was there before stays as it is, if it can.
            const bool isLast = first == mark || (last != mark && line.letters[size_t(first)].place >= 0 && line.letters[size_t(last)].place < 0);
            take(isLast ? last : first);
            continue;
        }
        // No backslash makes a backtick text.
        const auto next = std::find_if(letterAt.begin() + span.close.location, letterAt.end(), [](int letter) { return letter != mark; });
        if (last == mark && next != letterAt.end() && isIn(line.letters[size_t(*next)], Kind::Code)) {
            const size_t code = size_t(*next);
            setFence(line, code, codeEnd(line, code), line.letters[code].marks[codeIn(line.letters[code].marks)].open.count(u'`') + 1);
            hasDisarmed = true;
        }
    }
    // Or they stand beside a mark, and are taken for a part of it; or what they might begin hides a mark further on.
    const auto isBesideMark = [&](qsizetype place) {
        const auto isSame = [&](qsizetype at) { return at >= 0 && at < written.text.size() && letterAt[size_t(at)] == mark && written.text[at] == written.text[place]; };
        return isSame(place - 1) || isSame(place + 1);
    };
    const auto isInAddress = [&spans](qsizetype place) {
        return std::ranges::any_of(spans, [place](const InlineSpan &span) { return !isStyle(span.kind) && span.open.isEmpty() && span.range.contains(place); });
    };
    for (const bool isAnywhere : {false, true}) {
        if (hasDisarmed)
            break;
        for (size_t i = 0; i < line.letters.size(); ++i) {
            const qsizetype place = written.startOf[i];
            if ((isAnywhere ? u"*_~="_s : u"*_~=`"_s).contains(written.text[place]) && (isAnywhere ? !isInAddress(place) : isBesideMark(place)))
                take(int(i));
        }
    }
    return hasDisarmed;
}

/// A line that would open a code block or be a rule from now on, as "~~~x~~".
bool becomesBlock(const Letters &line, const Written &written)
{
    const QString &text = written.text;
    if (!text.startsWith(u"~~~") && !text.startsWith(u"```") && !text.startsWith(u"***") && !text.startsWith(u"___"))
        return false;
    const qsizetype start = Lines::paragraphRange(line.text, {line.part.location, 0}).location;
    const auto type = [lead = line.text.sliced(start, line.part.location - start)](QStringView body) {
        FencedCode code;
        return MarkdownParser::classify(QString(lead % body.left(body.indexOf(u'\n'))), code, false).type;
    };
    const LineKind::Type now = type(text);
    return (now == LineKind::CodeFence || now == LineKind::HorizontalRule) && now != type(line.text.sliced(line.part.location, line.part.length));
}

/// Signs that are text get backslashes until it reads as what was meant.
std::optional<Written> readable(Letters line, const Caret &caret, bool crosses = false)
{
    fitAddresses(line);
    for (int tries = 0; tries < 5; ++tries) {
        fitBlanks(line, caret, crosses);
        fitWords(line);
        fitCode(line);
        const Written written = put(line, caret, crosses);
        const bool isBlock = becomesBlock(line, written);
        if (!isBlock && Letters::read(written.text, {0, written.text.size()}, line.rules).sayTheSame(line))
            return written;
        if (isBlock && !line.letters.empty() && !isIn(line.letters.front(), Kind::Escape) && u"*_~`"_s.contains(QChar(line.letters.front().unit)))
            disarm(line.letters.front());
        else if (!disarmSigns(line, written))
            break;
    }
    return {};
}

// Styles in one order, so that no marks run into each other

bool has(const Letters &line, size_t index, Kind kind) { return index < line.letters.size() && isIn(line.letters[index], kind); }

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

/// Some letters with the styles that they have, but all marks of these new: highlight outermost, then strike-through, bold, and italic,
/// which ends wherever bold begins or ends.
Letters inOrder(Letters line, size_t first, size_t end)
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

} // namespace

std::optional<Written> written(const Letters &letters, const Caret &caret)
{
    if (const auto result = readable(letters, caret))
        return result;
    size_t first = 0, end = letters.letters.size();
    while (first < end && keptMarks(letters, first))
        ++first;
    while (end > first && keptMarks(letters, end))
        --end;
    if (const auto result = readable(inOrder(letters, first, end), caret, true))
        return result;
    return readable(inOrder(letters, 0, letters.letters.size()), caret, true);
}

std::optional<Written> renewed(const Letters &letters, size_t first, size_t end)
{
    if (const auto result = readable(inOrder(letters, first, end), {}, true))
        return result;
    return readable(inOrder(letters, 0, letters.letters.size()), {}, true);
}

Written asMeant(Letters letters, const Caret &caret)
{
    fitAddresses(letters);
    fitBlanks(letters, caret, false);
    fitWords(letters);
    fitCode(letters);
    return put(letters, caret, false);
}

} // namespace LetterMarks
