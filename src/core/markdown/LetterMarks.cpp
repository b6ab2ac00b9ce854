#include "core/markdown/LetterMarks.h"

#include "base/Lines.h"
#include "core/markdown/FittingMarks.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/StylesInOrder.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::areOne;
using LetterRules::isIn;
using LetterRules::isStyle;

namespace LetterMarks {
namespace {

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
        const auto kept = FittingMarks::kept(line, i);
        const qsizetype start = result.text.size();
        if (!kept || i == caret.letter) {
            const LetterJoint joint(FittingMarks::before(line, i), FittingMarks::behind(line, i), areOne, crosses);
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
            FittingMarks::lengthen(line, size_t(*next));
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

/// The place of a caret in code.
std::optional<size_t> codeAt(const Caret &caret)
{
    const bool isInCode = std::ranges::find(caret.marks, Kind::Code, &Letters::Mark::kind) != caret.marks.end();
    return isInCode ? std::optional(caret.letter) : std::nullopt;
}

/// Signs that are text get backslashes until it reads as what was meant.
std::optional<Written> readable(Letters line, const Caret &caret, bool crosses = false)
{
    for (int tries = 0; tries < 5; ++tries) {
        FittingMarks::fit(line, codeAt(caret), crosses);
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

} // namespace

std::optional<Written> written(const Letters &letters, const Caret &caret)
{
    if (const auto result = readable(letters, caret))
        return result;
    size_t first = 0, end = letters.letters.size();
    while (first < end && FittingMarks::kept(letters, first))
        ++first;
    while (end > first && FittingMarks::kept(letters, end))
        --end;
    if (const auto result = readable(StylesInOrder::written(letters, first, end), caret, true))
        return result;
    return readable(StylesInOrder::written(letters, 0, letters.letters.size()), caret, true);
}

std::optional<Written> renewed(const Letters &letters, size_t first, size_t end)
{
    if (const auto result = readable(StylesInOrder::written(letters, first, end), {}, true))
        return result;
    return readable(StylesInOrder::written(letters, 0, letters.letters.size()), {}, true);
}

Written asMeant(Letters letters, const Caret &caret)
{
    FittingMarks::fit(letters, codeAt(caret));
    return put(letters, caret, false);
}

} // namespace LetterMarks
