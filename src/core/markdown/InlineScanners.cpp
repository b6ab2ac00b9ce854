/*
 * Scans text by hand for code spans, links, wiki links, images, tags and emphasis, and hands each
 * find to a visitor as a match with numbered groups. Where a scan goes on after a find, a visitor
 * that answers false stops it. LinkReader and WikiReader decide whether a construct starts at a
 * given bracket, while the scanners choose the brackets and go on behind each find. Searches that
 * look ahead keep their last answer, so the scanners must ask them for places from left to right.
 */
#include "core/markdown/InlineScanners.h"

#include "base/Trim.h"
#include "core/markdown/Ahead.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/InlineStyles.h"

#include <algorithm>
#include <vector>

using namespace CharacterClasses;
using Match = Pattern::Match;

namespace {

// Stands for a group that took no part, so that the groups after it keep their numbers. An empty
// group has a real location instead.
constexpr TextRange tookNoPart{-1, 0};

qsizetype nextLineEnd(QStringView text, qsizetype from)
{
    while (from < text.size() && !Trim::isNewline(text[from].unicode()))
        ++from;
    return from;
}

// Answers the line feed in front of the blank line, not the blank line itself: for "a\n \nb" that
// is 1. Spaces and tabs don't make a line less blank, but it must end in a line feed of its own.
// Without one the answer is the size of the text.
qsizetype nextBlankLine(QStringView text, qsizetype from)
{
    for (qsizetype feed = text.indexOf(u'\n', from); feed >= 0;) {
        qsizetype next = feed + 1;
        while (next < text.size() && Trim::isSpaceOrTab(text[next].unicode()))
            ++next;
        if (next < text.size() && text[next] == u'\n')
            return feed;
        feed = text.indexOf(u'\n', next);
    }
    return text.size();
}

bool has(QStringView text, qsizetype offset, char16_t unit)
{
    return offset < text.size() && text[offset] == unit;
}

// `closer` is an index into the list of runs, not an offset in the text.
struct BacktickRun {
    qsizetype start = 0;
    qsizetype length = 0;
    qsizetype closer = -1;    ///< the run that closes a code span opened here
    qsizetype openLength = 0; ///< how many of the backticks, counted from the last one, open it

    qsizetype end() const { return start + length; }
};

/// A run is closed by the next one on its line that is equally long, or else its last backticks by a shorter one.
void findClosers(std::vector<BacktickRun> &runs)
{
    qsizetype longest = 0;
    for (const BacktickRun &run : runs)
        longest = std::max(longest, run.length);
    std::vector<qsizetype> nextOfLength(longest + 1, -1);
    // Going backwards, nextOfLength holds for each length the nearest run further right. In
    // "```a``" the run of 3 finds no equal, drops to 2 and is closed by the second run, which
    // leaves its first backtick as text. Slot 0 is never filled, because no run is empty, so a run
    // that finds nothing gets -1.
    for (qsizetype index = qsizetype(runs.size()) - 1; index >= 0; --index) {
        BacktickRun &run = runs[index];
        run.openLength = run.length;
        while (run.openLength > 0 && nextOfLength[run.openLength] < 0)
            --run.openLength;
        run.closer = nextOfLength[run.openLength];
        // Entered only after the run's own search, or else it would close itself.
        nextOfLength[run.length] = index;
    }
}

std::vector<BacktickRun> backtickRuns(QStringView text, qsizetype start, qsizetype end)
{
    std::vector<BacktickRun> runs;
    for (qsizetype at = text.indexOf(u'`', start); at >= 0 && at < end; at = text.indexOf(u'`', at)) {
        const qsizetype runStart = at;
        while (has(text, at, u'`'))
            ++at;
        runs.push_back({.start = runStart, .length = at - runStart});
    }
    return runs;
}

/// Tells whether an address stands in parentheses behind double brackets: then these are a label with brackets. Asked for places
/// that only grow.
class AddressReader {
public:
    explicit AddressReader(QStringView text) : m_text(text) {}

    bool isAt(qsizetype start)
    {
        if (!has(m_text, start, u'('))
            return false;
        const qsizetype end = m_end.from(start + 1);
        // The address must be closed, not empty, and begin with "#" or hold a slash. So
        // "[[1]](#a)" is a link with the label "[1]", while "[[Note]](see)" stays a wiki link with
        // words behind it.
        return has(m_text, end, u')') && end > start + 1 && (m_text[start + 1] == u'#' || m_slash.from(start + 1) < end);
    }

private:
    QStringView m_text;
    Ahead<NextAnyOf> m_end{{m_text, u") \t\n\""}};
    Ahead<NextAnyOf> m_slash{{m_text, u"/"}};
};

/// Reads "[label](target "title")". Asked for places that only grow.
class LinkReader {
public:
    struct Link {
        TextRange label;
        TextRange target;
        TextRange title; ///< with its quotes; empty without one
        qsizetype end = 0;
    };

    /// `hasBrackets`: a label may hold "[...]", unless that is a link itself, pictures, and brackets that a backslash makes text.
    explicit LinkReader(QStringView text, bool hasBrackets = false)
        : m_text(text)
        , m_hasBrackets(hasBrackets)
    {
    }

    // There may be two ends for the label: the first "]", and one further out when brackets inside
    // belong to it. The outer one is tried first, because the first "]" in "[a [b] c](d)" ends
    // only the inner pair.
    std::optional<Link> at(qsizetype bracket)
    {
        const qsizetype labelEnd = m_labelEnd.from(bracket + 1);
        if (m_hasBrackets) {
            const qsizetype outer = outerLabelEnd(bracket + 1);
            // Two closing brackets side by side behind "[[" make a wiki link, unless an address
            // follows.
            const bool isWikiLink = has(m_text, bracket + 1, u'[') && outer == labelEnd + 1 && !m_address.isAt(outer + 1);
            if (outer > labelEnd && !isWikiLink) {
                // Trying the outer end may move m_failedUntil past the address behind the first
                // "]". Without putting it back, readTarget() would refuse that address unread.
                const qsizetype failedUntil = m_failedUntil;
                if (const auto link = withLabel(bracket + 1, outer))
                    return link;
                m_failedUntil = failedUntil; // the other target stands further ahead
            }
        }
        const auto link = withLabel(bracket + 1, labelEnd);
        // In "\[a [b](c)", only "b" is a link.
        const bool isText = link && CharacterClasses::isEscaped(m_text, bracket) && m_text.sliced(link->label.location, link->label.length).contains(u'[');
        return isText ? std::nullopt : link;
    }

private:
    // An end that wasn't found is the size of the text, and has() answers false for it.
    std::optional<Link> withLabel(qsizetype start, qsizetype end)
    {
        if (!has(m_text, end, u']') || !has(m_text, end + 1, u'('))
            return {};
        std::optional<Link> link = readTarget(end + 2);
        if (link)
            link->label = TextRange::between(start, end);
        return link;
    }

    /// Where the label ends when the brackets in it belong to it; -1 when they don't.
    qsizetype outerLabelEnd(qsizetype start) const
    {
        // This search starts afresh for each bracket, so it looks at no more than 999 units. A
        // longer label with brackets isn't recognised as one.
        const QStringView text = m_text.first(std::min(m_text.size(), start + longestLabel));
        const auto nextBracket = [text, next = NextAnyOf{text, u"[]\n"}](qsizetype from) {
            qsizetype at = next(from);
            while (at < text.size() && text[at] != u'\n' && isEscaped(text, at))
                at = next(at + 1);
            return at;
        };
        qsizetype at = nextBracket(start);
        // Goes over one inner pair per round. A second "[" inside a pair, or an inner pair that is
        // a link itself, means that the outer bracket has no such label. The "!" makes an
        // exception for pictures, as in "[![a](b)](c)".
        while (has(text, at, u'[')) {
            const qsizetype inner = nextBracket(at + 1);
            const bool isPicture = text[at - 1] == u'!';
            // Reads the full text here, because the cut one may end right at the inner bracket.
            if (!has(text, inner, u']') || (has(m_text, inner + 1, u'(') && !isPicture))
                return -1;
            at = nextBracket(inner + 1);
        }
        return has(text, at, u']') ? at : -1;
    }

    std::optional<Link> readTarget(qsizetype start)
    {
        if (const auto link = enclosedTarget(start))
            return link;
        // An earlier search ran up to this point without finding an end. One that starts inside
        // the same stretch would stop at the same place, so it is spared.
        if (start < m_failedUntil)
            return {};
        qsizetype lastGroupEnd = -1;
        qsizetype end = start;
        while (end < m_text.size() && m_text[end] != u')' && !isSpace(m_text[end].unicode())) {
            // Parentheses in an address may be nested one deep: "(a(b)c)" has the target "a(b)c".
            // If a group isn't closed before a blank or another "(", reading goes on from there
            // and the group doesn't count.
            if (m_text[end] == u'(') {
                qsizetype close = end + 1;
                while (close < m_text.size() && !isSpace(m_text[close].unicode()) && m_text[close] != u'(' && m_text[close] != u')')
                    ++close;
                if (has(m_text, close, u')'))
                    lastGroupEnd = close++;
                end = close;
            } else {
                ++end;
            }
        }
        if (end == start)
            return {};
        // The plain end comes first, then a title behind blanks; only when both fail is the last
        // inner group used.
        if (has(m_text, end, u')'))
            return Link{.target = TextRange::between(start, end), .end = end + 1};
        if (const auto title = titleAt(end))
            return Link{.target = TextRange::between(start, end), .title = *title, .end = title->end() + 1};
        // "(a(b) c)" ends at its first closing parenthesis.
        if (lastGroupEnd >= 0)
            return Link{.target = TextRange::between(start, lastGroupEnd), .end = lastGroupEnd + 1};
        m_failedUntil = end;
        return {};
    }

    /// "<a b.png>", which may hold blanks. The brackets are no part of it.
    std::optional<Link> enclosedTarget(qsizetype start) const
    {
        if (!has(m_text, start, u'<'))
            return {};
        // An empty "<>" or one without a ">" on the line gives nothing, and readTarget() then
        // reads the "<" as an ordinary character.
        const qsizetype end = NextAnyOf{m_text, u"<>\n"}(start + 1);
        if (end == start + 1 || !has(m_text, end, u'>'))
            return {};
        if (has(m_text, end + 1, u')'))
            return Link{.target = TextRange::between(start + 1, end), .end = end + 2};
        const auto title = titleAt(end + 1);
        return title ? std::optional(Link{.target = TextRange::between(start + 1, end), .title = *title, .end = title->end() + 1}) : std::nullopt;
    }

    // Needs at least one blank before the quote and the closing parenthesis right behind the
    // title. That is why callers take title->end() + 1 as the end of the link.
    std::optional<TextRange> titleAt(qsizetype blanks) const
    {
        const qsizetype quote = skipBlanks(m_text, blanks);
        if (quote == blanks || !has(m_text, quote, u'"'))
            return {};
        const qsizetype end = NextAnyOf{m_text, u"\"\n"}(quote + 1);
        if (!has(m_text, end, u'"') || !has(m_text, end + 1, u')'))
            return {};
        return TextRange::between(quote, end + 1);
    }

    static constexpr qsizetype longestLabel = 999;

    QStringView m_text;
    bool m_hasBrackets;
    // This and m_address are set up from m_text, which must therefore be declared before them.
    Ahead<NextAnyOf> m_labelEnd{{m_text, u"]\n"}};
    AddressReader m_address{m_text};
    qsizetype m_failedUntil = 0; ///< targets that begin before this have no end
};

/// Reads "[[target|label]]". Asked for places that only grow.
class WikiReader {
public:
    struct Link {
        TextRange target;
        TextRange label = tookNoPart;
        qsizetype end = 0;
    };

    explicit WikiReader(QStringView text)
        : m_text(text)
    {
    }

    std::optional<Link> at(qsizetype bracket)
    {
        if (!has(m_text, bracket + 1, u'['))
            return {};
        // An empty target is refused, but an empty label isn't: "[[a|]]" has a label of length 0,
        // "[[a]]" has tookNoPart.
        const qsizetype targetEnd = m_targetEnd.from(bracket + 2);
        if (targetEnd == bracket + 2)
            return {};
        Link link{.target = TextRange::between(bracket + 2, targetEnd), .end = targetEnd};
        if (has(m_text, targetEnd, u'|')) {
            link.end = m_labelEnd.from(targetEnd + 1);
            link.label = TextRange::between(targetEnd + 1, link.end);
        }
        // link.end stands at the first closing bracket here, whichever of the two searches found
        // it, and moves behind the second one afterwards.
        if (!has(m_text, link.end, u']') || !has(m_text, link.end + 1, u']'))
            return {};
        link.end += 2;
        return link;
    }

private:
    QStringView m_text;
    Ahead<NextAnyOf> m_targetEnd{{m_text, u"]|\n"}};
    Ahead<NextAnyOf> m_labelEnd{{m_text, u"]\n"}};
};

/// Where a construct with a bracket starts: at the "!" before it, unless that belongs to what went before.
qsizetype imageStart(QStringView text, qsizetype bracket, qsizetype previousEnd)
{
    // The comparison also covers a bracket at offset 0, where previousEnd is 0, so nothing before
    // the text is read.
    return bracket > previousEnd && text[bracket - 1] == u'!' ? bracket - 1 : bracket;
}

bool opensTag(char32_t before)
{
    // The size check keeps the cast from cutting a character beyond 16 bits down to one of these
    // signs.
    return before == none || isSpace(before) || (before < 0x10000 && QStringView(u"(（「『【[*~=").contains(QChar(char16_t(before))));
}

/// What stands before a marker. A backslash or a mark that is text has no say there: it is a sign like any other.
char32_t signBefore(QStringView text, qsizetype marker)
{
    const bool isText = marker > 0 && (text[marker - 1] == u'\\' || InlineStyles::isSign(text[marker - 1])) && isEscaped(text, marker - 1);
    return isText ? U'/' : before(text, marker);
}

/// The places where a marker can close emphasis.
struct NextCloser {
    QStringView text;
    QStringView marker;
    bool (*closes)(char32_t before, char32_t after);

    // Moves on by one unit, so in "***" the second pair of stars is tried when the first can't
    // close. The size of the text means that there is none.
    qsizetype operator()(qsizetype from) const
    {
        for (qsizetype place = text.indexOf(marker, from); place >= 0; place = text.indexOf(marker, place + 1)) {
            if (closes(signBefore(text, place), at(text, place + marker.size())))
                return place;
        }
        return text.size();
    }
};

/// The places that emphasis can't reach beyond.
struct NextBarrier {
    QStringView text;
    bool acrossLines;

    qsizetype operator()(qsizetype from) const { return acrossLines ? nextBlankLine(text, from) : nextLineEnd(text, from); }
};

struct Marker {
    QStringView text;
    Ahead<NextCloser> closer;
};

} // namespace

void InlineScanners::codeSpans(QStringView text, const Visitor &visit)
{
    for (qsizetype at = text.indexOf(u'`'); at >= 0;) {
        const qsizetype lineEnd = nextLineEnd(text, at);
        // Runs are gathered for one line at a time, which keeps a span from closing on another
        // line.
        std::vector<BacktickRun> runs = backtickRuns(text, at, lineEnd);
        findClosers(runs);
        for (size_t index = 0; index < runs.size(); ++index) {
            const BacktickRun &run = runs[index];
            if (run.closer < 0)
                continue;
            const BacktickRun &closer = runs[run.closer];
            const qsizetype start = run.end() - run.openLength;
            // The groups are the whole span, its opening backticks and the content. Backticks of a
            // longer run that don't open anything stay in front of the span.
            if (!visit(Match(text, {TextRange::between(start, closer.end()), {start, run.openLength},
                                    TextRange::between(run.end(), closer.start)})))
                return;
            // Runs between the two are content and open nothing; the loop's own step then passes
            // the closer, too.
            index = run.closer;
        }
        at = text.indexOf(u'`', lineEnd);
    }
}

namespace {

// The groups are the whole link, the "!" or an empty range, the label and the target. The reader
// is taken by value, so each scan begins with searches of its own.
void visitLinks(QStringView text, LinkReader reader, const InlineScanners::Visitor &visit)
{
    qsizetype previousEnd = 0;
    for (qsizetype bracket = text.indexOf(u'['); bracket >= 0;) {
        const auto link = reader.at(bracket);
        if (link) {
            const qsizetype start = imageStart(text, bracket, previousEnd);
            if (!visit(Match(text, {TextRange::between(start, link->end), TextRange::between(start, bracket), link->label,
                                    link->target})))
                return;
            previousEnd = link->end;
        }
        // After a failure only this one bracket is passed, so that a link that begins inside the
        // text just looked at is still found.
        bracket = text.indexOf(u'[', link ? link->end : bracket + 1);
    }
}

} // namespace

void InlineScanners::links(QStringView text, const Visitor &visit) { visitLinks(text, LinkReader(text), visit); }

void InlineScanners::labelledLinks(QStringView text, const Visitor &visit) { visitLinks(text, LinkReader(text, true), visit); }

void InlineScanners::everyLink(QStringView text, const Visitor &visit)
{
    labelledLinks(text, [&](const Match &link) {
        bool goesOn = true;
        // Pictures in a label are reported before the link around them, moved from places in the
        // label to places in the text. When the visitor stops at a picture, the link itself isn't
        // reported.
        if (link.text(2).contains(u"]("))
            links(link.text(2), [&](const Match &picture) { return goesOn = visit(picture.shifted(text, link.group(2)->location)); });
        return goesOn && visit(link);
    });
}

// Links without a "!" are reported as well. The match has five groups in either case: the whole,
// the target and label of a wiki link, then the label and target of an ordinary one; the pair that
// doesn't apply is tookNoPart.
void InlineScanners::imageTokens(QStringView text, const Visitor &visit)
{
    WikiReader wikiReader(text);
    LinkReader linkReader(text);
    qsizetype previousEnd = 0;
    for (qsizetype bracket = text.indexOf(u'['); bracket >= 0;) {
        const qsizetype start = imageStart(text, bracket, previousEnd);
        qsizetype next = bracket + 1;
        QList<TextRange> groups;
        if (const auto wiki = wikiReader.at(bracket)) {
            next = wiki->end;
            groups = {TextRange::between(start, next), wiki->target, wiki->label, tookNoPart, tookNoPart};
        } else if (const auto link = linkReader.at(bracket)) {
            next = link->end;
            groups = {TextRange::between(start, next), tookNoPart, tookNoPart, link->label, link->target};
        }
        if (!groups.isEmpty()) {
            previousEnd = next;
            if (!visit(Match(text, groups)))
                return;
        }
        bracket = text.indexOf(u'[', next);
    }
}

void InlineScanners::wikiLinks(QStringView text, const Visitor &visit)
{
    Ahead<NextAnyOf> targetEnd{{text, u"]|#\n"}};
    Ahead<NextAnyOf> headingEnd{{text, u"]|\n"}};
    Ahead<NextAnyOf> labelEnd{{text, u"]\n"}};
    AddressReader address(text);
    for (qsizetype bracket = text.indexOf(u'['); bracket >= 0;) {
        const qsizetype start = bracket + 2;
        // Moves on before the checks, so that each `continue` below goes to the next bracket. A
        // find sets it again, to a bracket behind the link.
        bracket = text.indexOf(u'[', bracket + 1);
        if (bracket != start - 1 || (start > 2 && text[start - 3] == u'!'))
            continue;
        const qsizetype target = targetEnd.from(start);
        // A part that is missing ends where the one before it ends. In "[[a#b|c]]" target, heading
        // and label end at 3, 5 and 7; in "[[a]]" all three are 3.
        const qsizetype heading = has(text, target, u'#') ? headingEnd.from(target + 1) : target;
        const qsizetype label = has(text, heading, u'|') ? labelEnd.from(heading + 1) : heading;
        // "[[#]]" is empty, too: the target ends at 2 and the heading at 3, which is no more than
        // 2 + 1.
        const bool isEmpty = target == start && heading <= target + 1; // "[[#Part]]" is a place in the same note
        if (isEmpty || !has(text, label, u']') || !has(text, label + 1, u']') || address.isAt(label + 2))
            continue;
        // The heading keeps its "#", while the label comes without its bar.
        const Match match(text, {TextRange::between(start - 2, label + 2), TextRange::between(start, target),
                                 heading > target ? TextRange::between(target, heading) : tookNoPart,
                                 label > heading ? TextRange::between(heading + 1, label) : tookNoPart});
        if (!visit(match))
            return;
        bracket = text.indexOf(u'[', label + 2);
    }
}

// Visits at most once, and only if nothing but blanks stands around the image. The match begins at
// 0 and so takes in the blanks.
void InlineScanners::imageOnly(QStringView text, const Visitor &visit)
{
    const qsizetype start = skipBlanks(text, 0);
    if (!has(text, start, u'!') || !has(text, start + 1, u'['))
        return;
    const auto link = LinkReader(text).at(start + 1);
    if (!link)
        return;
    const qsizetype end = skipBlanks(text, link->end);
    if (isAtEnd(text, end))
        visit(Match(text, {TextRange::between(0, end), link->label, link->target}));
}

void InlineScanners::linkCardOnly(QStringView text, const Visitor &visit)
{
    const qsizetype start = skipBlanks(text, 0);
    if (!has(text, start, u'['))
        return;
    const auto link = LinkReader(text).at(start);
    // The title range holds its quotes, so they are part of the comparison. A link without a title
    // has an empty range and fails here.
    if (!link || text.sliced(link->title.location, link->title.length) != u"\"preview\"")
        return;
    const QStringView target = text.sliced(link->target.location, link->target.length);
    // 7 and 8 are the lengths of the two schemes, so an address that is only a scheme doesn't
    // count.
    const bool isWeb = (target.startsWith(u"http://") && target.size() > 7) || (target.startsWith(u"https://") && target.size() > 8);
    const qsizetype end = skipBlanks(text, link->end);
    if (isWeb && isAtEnd(text, end))
        visit(Match(text, {TextRange::between(0, end), link->label, link->target}));
}

void InlineScanners::tags(QStringView text, const Visitor &visit)
{
    for (qsizetype sign = text.indexOf(u'#'); sign >= 0;) {
        qsizetype end = sign + 1;
        // A "#" followed by one of these two is drawn as a keycap emoji and is no tag.
        const bool isKeycap = has(text, end, u'\uFE0F') || has(text, end, u'\u20E3');
        if (!isKeycap && opensTag(before(text, sign))) {
            // A slash may divide a name but not begin it: "#a/b" is a tag, "#/a" isn't. Characters
            // outside the basic plane move the end by two units.
            for (char32_t next = at(text, end); isTagCharacter(next) || (next == '/' && end > sign + 1); next = at(text, end))
                end += U16_LENGTH(next);
            if (end > sign + 1 && !visit(Match(text, {TextRange::between(sign, end), TextRange::between(sign + 1, end)})))
                return;
        }
        sign = text.indexOf(u'#', end);
    }
}

// The markers are tried at each place in the order of the rule, and the first that fits wins. Each
// has a search for its closer of its own, because they are asked at different places.
void InlineScanners::emphasis(const Emphasis &rule, QStringView text, const Visitor &visit)
{
    std::vector<Marker> markers;
    for (const QStringView marker : rule.markers)
        markers.push_back({marker, Ahead(NextCloser{text, marker, rule.closes})});
    Ahead barrier(NextBarrier{text, rule.acrossLines});
    // Kept over all places, so that a long row of the same sign is walked through just once.
    qsizetype runEnd = 0;

    for (qsizetype place = 0; place < text.size(); ++place) {
        for (Marker &marker : markers) {
            if (text[place] != marker.text[0] || !text.sliced(place).startsWith(marker.text))
                continue;
            const qsizetype content = place + marker.text.size();
            // The same sign directly before or behind the marker means that it is part of a longer
            // row, which a rule with opensAlone turns down.
            const auto isAmongMore = [&] { return signBefore(text, place) == text[place].unicode() || has(text, content, text[place].unicode()); };
            if (!rule.opens(signBefore(text, place), at(text, content)) || (rule.opensAlone && isAmongMore()))
                continue;
            // A line drawn with signs, "======" or "Name: ________", is no emphasis of itself.
            for (runEnd = std::max(runEnd, place); runEnd < text.size() && text[runEnd] == text[place];)
                ++runEnd;
            if (const char32_t next = at(text, runEnd); next == none || isSpace(next))
                continue;
            // Starting one behind the row leaves at least one character as content. In "**a**" the
            // row ends at 2, the search begins at 3 and finds the closer there, so the match has 5
            // units and the content is "a".
            const qsizetype closer = marker.closer.from(runEnd + 1);
            if (closer >= text.size() || closer > barrier.from(content))
                continue;
            QList<TextRange> groups{TextRange::between(place, closer + marker.text.size())};
            // With this the content is group 2, otherwise group 1.
            if (rule.capturesMarker)
                groups.append({place, marker.text.size()});
            groups.append(TextRange::between(content, closer));
            if (!visit(Match(text, groups)))
                return;
            // The loop adds one, so the next place is right behind the match. Leaving the inner
            // loop is needed because `place` has changed under the remaining markers.
            place = groups.first().end() - 1;
            break;
        }
    }
}
