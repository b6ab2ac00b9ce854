/*
 * Turns letters, each with the marks meant to lie around it, back into text, and checks the result
 * by reading it again. A try fits the marks, joins kept gaps and newly built ones, and compares
 * what the text reads as with what was meant. Where they differ, misread signs get a backslash or
 * other marks, and the next try goes on from the letters so changed. If that leads nowhere, the
 * styles are written anew, first around the changed stretch and then around all letters.
 */
#include "core/markdown/LetterMarks.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/FittingMarks.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/StylesInOrder.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::areOne;
using LetterRules::isBlank;
using LetterRules::isIn;
using LetterRules::isStyle;

namespace LetterMarks {
namespace {

/// Where a caret stands that had some marks around it; as far inside as these are still there.
qsizetype placeAmong(const LetterJoint &joint, Letters::Marks marks)
{
    // Styles match by kind alone, whatever signs they are written with. Each round without a match
    // gives up the innermost mark, so a caret in bold and italic settles for bold where italic has
    // gone.
    for (;; marks.removeLast()) {
        const auto isAlike = [](const Letters::Mark &one, const Letters::Mark &other) { return isStyle(one.kind) ? one.kind == other.kind : areOne(one, other); };
        const auto place = std::ranges::find_if(joint.places, [&](const LetterJoint::Place &at) { return std::ranges::equal(at.marks, marks, isAlike); });
        if (place != joint.places.end())
            return place->offset;
        if (marks.isEmpty())
            return 0;
    }
}

// There is one gap more than there are letters, so the last round writes what follows the final
// letter. A kept gap is copied from the old text, any other is built from the marks of its two
// neighbours.
Written put(const Letters &line, const Caret &caret, bool crosses)
{
    Written result;
    result.startOf.reserve(line.letters.size());
    for (size_t i = 0; i <= line.letters.size(); ++i) {
        const auto kept = FittingMarks::kept(line, i);
        const qsizetype start = result.text.size();
        if (!kept || i == caret.letter) {
            // For a kept gap the joint just tells where the caret goes; its text isn't used.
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
        // Taken after the gap, so it points at the letter itself: 2 for a letter behind an opening
        // "**" at the start.
        result.startOf.push_back(result.text.size());
        result.text += QChar(line.letters[i].unit);
    }
    return result;
}

// The backslash is the innermost mark, so it lands right before the letter. areOne never joins
// marks with a span of -1 here, so two escaped letters in a row get a backslash each.
void disarm(Letters::Letter &letter)
{
    letter.marks.append({Kind::Escape, u"\\"_s, {}, -1});
    letter.isKept = false;
}

/// Signs that are text, but are read as marks where they stand now.
class MisreadSigns {
public:
    MisreadSigns(Letters &line, const Written &written)
        : m_line(line)
        , m_text(written.text)
        , m_spans(Letters::spans(written.text, {0, written.text.size()}, line.rules))
        , m_letterAt(size_t(written.text.size()), mark)
    {
        // Every unit counts as a mark until a letter claims it here. All the steps below tell text
        // from marks by this table.
        for (size_t i = 0; i < written.startOf.size(); ++i)
            m_letterAt[size_t(written.startOf[i])] = int(i);
    }

    /// Gives them backslashes, or longer marks to the code that they are taken for a mark of. Whether there were any.
    bool disarm()
    {
        disarmBrackets();
        for (const InlineSpan &span : m_spans) {
            if (span.kind == Kind::Autolink)
                endAddress(span.range);
            else
                disarmMark(span);
        }
        // Or they stand beside a mark, and are taken for a part of it; or what they might begin hides a mark further on.
        if (!m_hasDisarmed)
            disarmAll([this](qsizetype place) { return isMark(place - 1, m_text[place]) || isMark(place + 1, m_text[place]); });
        // The last resort takes every sign left as text, and runs just when nothing narrower
        // changed a letter, so that few backslashes are added.
        if (!m_hasDisarmed)
            disarmAll([this](qsizetype place) { return m_text[place] != u'`' && !isInAddress(place); });
        // False tells readable() that another try would give the same text.
        return m_hasDisarmed;
    }

private:
    static constexpr int mark = -1;

    bool isMark(qsizetype place, QChar sign) const { return place >= 0 && place < m_text.size() && m_letterAt[size_t(place)] == mark && m_text[place] == sign; }
    bool isInAddress(qsizetype place) const
    {
        // Styles are left out because an italic span can have an empty opening too, when its star
        // belongs to a run shared with bold.
        return std::ranges::any_of(m_spans, [place](const InlineSpan &span) { return !isStyle(span.kind) && span.open.isEmpty() && span.range.contains(place); });
    }

    int letterIn(TextRange range) const
    {
        const auto start = m_letterAt.begin() + range.location, found = std::find_if(start, start + range.length, [](int letter) { return letter != mark; });
        return found == start + range.length ? mark : *found;
    }

    // Escaped letters are passed over, so repeated tries don't pile up backslashes, and in code a
    // backslash would be text. Neither counts as a change, so disarm() goes on to its broader
    // steps.
    void take(int index)
    {
        Letters::Letter &letter = m_line.letters[size_t(index)];
        if (isIn(letter, Kind::Escape) || isIn(letter, Kind::Code))
            return;
        LetterMarks::disarm(letter);
        m_hasDisarmed = true;
    }

    template<typename Is> void disarmAll(Is isMisread)
    {
        for (qsizetype place = 0; place < m_text.size(); ++place) {
            if (m_letterAt[size_t(place)] != mark && (InlineStyles::isSign(m_text[place]) || m_text[place] == u'`') && isMisread(place))
                take(m_letterAt[size_t(place)]);
        }
    }

    /// In the text of a link, those without a partner there have ended it.
    void disarmBrackets()
    {
        // Letters that the new text does read as part of a link. Their brackets didn't end it, so
        // they are left alone below.
        std::vector<char> isWhole(m_line.letters.size());
        for (const InlineSpan &span : m_spans) {
            for (qsizetype place = span.open.end(); span.kind == Kind::Link && place < span.close.location; ++place) {
                if (m_letterAt[size_t(place)] != mark)
                    isWhole[size_t(m_letterAt[size_t(place)])] = true;
            }
        }
        // Opening brackets that wait for a partner in the current link. Those left when it ends
        // get a backslash: the one in "a[b", but none in "a[b]".
        std::vector<int> open;
        const auto end = [&] {
            for (const int letter : std::exchange(open, {}))
                take(letter);
        };
        std::optional<Letters::Mark> link;
        for (int i = 0; i < int(m_line.letters.size()); ++i) {
            const Letters::Letter &letter = m_line.letters[size_t(i)];
            const auto own = std::ranges::find(letter.marks, Kind::Link, &Letters::Mark::kind);
            const bool isInLink = own != letter.marks.end();
            if (link && !(isInLink && areOne(*link, *own)))
                end();
            link = isInLink ? std::optional(*own) : std::nullopt;
            if (!isInLink || isWhole[size_t(i)] || isIn(letter, Kind::Escape) || isIn(letter, Kind::Code))
                continue;
            // A closing bracket with none open before it would end the link early, as in "a]b", so
            // it is taken at once.
            if (letter.unit == u'[')
                open.push_back(i);
            else if (letter.unit == u']' && open.empty())
                take(i);
            else if (letter.unit == u']')
                open.pop_back();
        }
        end();
    }

    // If no letter serves as a mark, the span is one that was written on purpose. Otherwise
    // disarming one end is enough, since a pair needs both.
    void disarmMark(const InlineSpan &span)
    {
        const int first = letterIn(span.open), last = letterIn(span.close);
        if (first == mark && last == mark)
            return;
        // A backtick of the text has paired with the opening mark of real code. In "`a`x`", where
        // just x is code, marks of two give "`a``x``", and the first backtick has no partner any
        // more.
        if (span.kind == Kind::Code) // no backslash makes a backtick text
            return last == mark ? lengthenCode(span.close.end()) : void();
        // What was there before stays as it is, if it can.
        const bool isLast = first == mark || (last != mark && m_line.letters[size_t(first)].place >= 0 && m_line.letters[size_t(last)].place < 0);
        // If both ends are letters, the last is taken when it has no place in the old text and the
        // first has one, otherwise the first.
        take(isLast ? last : first);
    }

    void lengthenCode(qsizetype place)
    {
        // The letter behind the close has to be code; if it isn't, the close was no opening mark
        // and nothing changes.
        const int letter = letterIn(TextRange::between(place, m_text.size()));
        if (letter == mark || !isIn(m_line.letters[size_t(letter)], Kind::Code))
            return;
        FittingMarks::lengthen(m_line, size_t(letter));
        m_hasDisarmed = true;
    }

    /// An address takes marks behind it for its own, unless it has brackets.
    void endAddress(TextRange address)
    {
        // A mark within the range means that the address ran into it. The letters before it get
        // brackets as one link: they share a span made from the location, so 5 gives -7, which is
        // neither the -1 of new marks nor a place in a text.
        const auto start = m_letterAt.begin() + address.location, end = start + address.length, behind = std::find(start, end, mark);
        for (auto letter = start; behind != end && letter != behind; ++letter) {
            m_line.letters[size_t(*letter)].marks.append({Kind::AngleLink, u"<"_s, u">"_s, -2 - address.location});
            m_line.letters[size_t(*letter)].isKept = false;
            m_hasDisarmed = true;
        }
    }

    Letters &m_line;
    const QString m_text;
    const QList<InlineSpan> m_spans;
    std::vector<int> m_letterAt; ///< for each unit of the text
    bool m_hasDisarmed = false;
};

/// The first letter of a line that would open a code block or be a rule from now on, as "~~~x~~".
std::optional<size_t> blockBegun(const Letters &line, const Written &written)
{
    if (line.rules.marks == Letters::Rules::None) // code
        return {};
    // The part may begin in the middle of a line. What stands before it there can make a block
    // together with the new text.
    const qsizetype start = Lines::paragraphRange(line.text, {line.part.location, 0}).location;
    const QStringView lead = line.text.sliced(start, line.part.location - start);
    const auto isBlock = [](const QString &text) {
        const QStringView body = Trim::blanks(text);
        if (!body.contains(u"~~~") && !body.contains(u"```") && !body.contains(u"***") && !body.contains(u"___"))
            return false;
        return FencedCode().read(text).type == FencedCode::Line::Opens || MarkdownParser::isRule(text);
    };
    const auto &letters = line.letters;
    for (size_t first = 0; first < letters.size();) {
        const size_t end = size_t(std::ranges::find(letters.begin() + std::ptrdiff_t(first), letters.end(), u'\n', &Letters::Letter::unit) - letters.begin());
        // The range takes in the marks before the first letter, since these count for a block as
        // well: a struck "~x" is written as "~~~x~~", which opens a fence.
        const qsizetype from = first == 0 ? 0 : written.endOf(first - 1), to = end < letters.size() ? written.startOf[end] : written.text.size();
        const QString text = (first == 0 ? lead.toString() : QString()) % written.text.sliced(from, to - from);
        // A first line that was a block before is not a new one, so it is left as it is.
        const bool wasBlock = first == 0 && isBlock(lead % line.text.sliced(line.part.location, line.part.length).split(u'\n').first());
        if (!wasBlock && isBlock(text)) {
            // The backslash has to go before the first sign, so blanks at the start are skipped.
            while (first + 1 < end && isBlank(letters[first].unit))
                ++first;
            return first;
        }
        first = end + 1;
    }
    return {};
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
    // The changes add up from round to round, as one backslash can bring out another misreading.
    // It gives up after five rounds, or earlier if there is nothing left to change.
    for (int tries = 0; tries < 5; ++tries) {
        FittingMarks::fit(line, codeAt(caret), crosses);
        const Written written = put(line, caret, crosses);
        const auto block = blockBegun(line, written);
        if (!block && Letters::read(written.text, {0, written.text.size()}, line.rules).sayTheSame(line))
            return written;
        // For "~~~x~~" with the third tilde as text, this gives "~~\~x~~". A line that starts with
        // anything else, or is escaped already, is left to MisreadSigns.
        if (block && !isIn(line.letters[*block], Kind::Escape) && QStringView(u"*_~`").contains(QChar(line.letters[*block].unit)))
            disarm(line.letters[*block]);
        else if (!MisreadSigns(line, written).disarm())
            break;
    }
    return {};
}

} // namespace

std::optional<Written> written(const Letters &letters, const Caret &caret)
{
    if (const auto result = readable(letters, caret))
        return result;
    // Narrows the stretch to what lies between the first and the last gap that changed. The gap
    // behind the last letter counts too, so `end` can be the number of letters.
    size_t first = 0, end = letters.letters.size();
    while (first < end && FittingMarks::kept(letters, first))
        ++first;
    while (end > first && FittingMarks::kept(letters, end))
        --end;
    // From here on a style may go on where another one around it ends, instead of being closed and
    // opened again.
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

// Nothing is read back and no backslashes are added, so unlike written() this has a result in any
// case.
Written asMeant(Letters letters, const Caret &caret)
{
    FittingMarks::fit(letters, codeAt(caret));
    return put(letters, caret, false);
}

} // namespace LetterMarks
