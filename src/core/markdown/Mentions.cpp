/*
 * Finds the places where a Markdown text names a file, a note or a web address, and gives each as
 * ranges into that text. `all` runs five collectors over the text, then sorts their finds by
 * address and drops overlaps, so each may append in its own order. The brackets behind labels are
 * located once and shared by the collectors for links and for names. `outsideCode` takes that
 * sorted list and walks the lines beside it, leaving out what stands in code or heads a table.
 */
#include "core/markdown/Mentions.h"

#include "base/Lines.h"
#include "base/Pattern.h"
#include "base/Trim.h"
#include "core/markdown/Ahead.h"
#include "core/markdown/FileExtensions.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/TitleLine.h"
#include "core/markdown/UnitPair.h"

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;
using Form = Mention::Form;

namespace {

bool isBlank(QChar unit) { return unit == u' ' || unit == u'\t'; }
bool endsLine(QChar unit) { return unit == u'\n' || unit == u'\r' || unit == QChar::ParagraphSeparator; }

qsizetype skipBlanks(QStringView text, qsizetype at)
{
    while (at < text.size() && isBlank(text[at]))
        ++at;
    return at;
}

/// Calls `visit` with each place of a pair of units.
template <typename Visit> void forEachPair(QStringView text, char16_t first, char16_t second, Visit visit)
{
    // The search goes on one unit further, so pairs may overlap: "[[[a]]" is visited at 0 and at
    // 1.
    for (qsizetype at = text.indexOf(first); at >= 0 && at + 1 < text.size(); at = text.indexOf(first, at + 1)) {
        if (text[at + 1] == second)
            visit(at);
    }
}

struct Address {
    Form form;
    TextRange range;
    qsizetype end; ///< behind a closing ">"
};

/// "<path>", or one that ends at `end`.
std::optional<Address> addressAt(QStringView text, qsizetype start, qsizetype end)
{
    // A "<" makes the passed `end` void: the address runs to the ">" on the same line. "<a b.png>"
    // at 0 gives the range {1, 7} and the end 9. An empty or unclosed one gives nothing instead of
    // counting as a plain path.
    if (start < text.size() && text[start] == u'<') {
        end = start + 1;
        while (end < text.size() && text[end] != u'>' && text[end] != u'<' && !endsLine(text[end]))
            ++end;
        if (end == start + 1 || end == text.size() || text[end] != u'>')
            return {};
        return Address{Form::Enclosed, {start + 1, end - start - 1}, end + 1};
    }
    return end == start ? std::nullopt : std::optional(Address{Form::Path, {start, end - start}, end});
}

/// Behind the title that may follow an address: "a.png "a picture"".
qsizetype skipTitle(QStringView text, qsizetype at)
{
    const qsizetype start = skipBlanks(text, at);
    // Without a title, the result is the first unit behind the blanks, perhaps the ")" itself. A
    // quote that isn't closed on its line is returned as the place, so the callers' test for ")"
    // fails there.
    if (start == at || start == text.size() || !(text[start] == u'"' || text[start] == u'\''))
        return start;
    for (qsizetype end = start + 1; end < text.size() && !endsLine(text[end]); ++end) {
        if (text[end] == text[start])
            return skipBlanks(text, end + 1);
    }
    return start;
}

/// The brackets behind a label, as in "[label](path)".
struct Brackets {
    qsizetype label;       ///< where it begins; -1 when nothing does
    qsizetype start;       ///< of what stands in them
    qsizetype end = -1;    ///< of the path: where they are closed, or a blank follows
    qsizetype behind = -1; ///< the title that may follow
};

/// All of a text, in order. One walk finds their ends: thousands that nobody has closed would take one each.
std::vector<Brackets> bracketsOf(QStringView text)
{
    std::vector<Brackets> all;
    std::vector<qsizetype> open; // their places in `all`; -1 for other brackets
    // Settles the innermost open bracket. Tracking other brackets keeps "[a](b(c))" whole: the ")"
    // at 7 ends the inner pair, the one at 8 the path.
    const auto end = [&](qsizetype at, qsizetype behind) {
        if (open.back() >= 0) {
            all[size_t(open.back())].end = at;
            all[size_t(open.back())].behind = behind;
        }
        open.pop_back();
    };
    qsizetype label = -1;
    for (qsizetype at = 0; at < text.size(); ++at) {
        const QChar unit = text[at];
        if (unit == u'[') {
            label = at;
        } else if (unit == u'(') {
            const bool isBehindLabel = at > 0 && text[at - 1] == u']';
            open.push_back(isBehindLabel ? qsizetype(all.size()) : -1);
            // Added at the "(", not when it closes, so `start` ascends through `all`; the binary
            // search in `beginsLink` relies on that.
            if (isBehindLabel)
                all.push_back({label, at + 1});
        } else if (unit == u')' && !open.empty()) {
            end(at, at);
        } else if (unit.isSpace()) {
            // A blank ends all open paths at once, and the title behind it is looked up once for
            // them together. In "[a](b.png "c")", the blank at 9 sets `end` to 9 and `behind` to
            // 13, where the ")" stands.
            for (const qsizetype behind = open.empty() ? at : skipTitle(text, at); !open.empty();)
                end(at, behind);
            if (endsLine(unit))
                label = -1;
        }
    }
    // What is still open ends with the text, where `addLinks` can find no ")" and so makes no link
    // of it.
    while (!open.empty())
        end(text.size(), text.size());
    return all;
}

/// "[label](path)". The label may hold a picture with an address of its own.
void addLinks(QStringView text, const std::vector<Brackets> &links, QList<Mention> &mentions)
{
    for (const Brackets &link : links) {
        const auto address = link.label >= 0 ? addressAt(text, link.start, link.end) : std::nullopt;
        // `link.end` stops at the first blank, which an enclosed path may hold, so its title is
        // looked for again behind the ">".
        const qsizetype end = address && address->form == Form::Enclosed ? skipTitle(text, address->end) : link.behind;
        if (address && end < text.size() && text[end] == u')')
            mentions.append({address->form, TextRange::between(link.label, end + 1), address->range});
    }
}

/// "[label]: path", but no footnote.
void addDefinitions(QStringView text, QList<Mention> &mentions)
{
    qsizetype last = 0;
    forEachPair(text, u']', u':', [&](qsizetype at) {
        qsizetype start = at;
        // Goes back to the line's start, but not past the previous pair. The stretches don't
        // overlap, so a long line with many "]:" isn't read again for each.
        while (start > last && !endsLine(text[start - 1]))
            --start;
        const bool isFirst = start > last || last == 0; // of its line: a label holds no other
        last = at;
        if (!isFirst)
            return;
        const TextRange line = TextRange::between(start, at);
        while (start < at && (isBlank(text[start]) || text[start] == u'>'))
            ++start;
        const QStringView label = text.sliced(start, line.end() - start);
        // `label` has its "[" but not the closing "]": "[a" for "[a]: b". It needs at least one
        // unit behind the "[".
        if (label.size() < 2 || label[0] != u'[' || label[1] == u'^' || label.sliced(1).contains(u']'))
            return;
        const qsizetype place = skipBlanks(text, at + 2);
        const auto end = std::find_if(text.begin() + place, text.end(), [](QChar unit) { return unit.isSpace(); });
        // A line that ends behind the colon has an empty address here and gives no mention.
        if (const auto address = addressAt(text, place, end - text.begin()))
            mentions.append({address->form, TextRange::between(start, address->end), address->range});
    });
}

/// Behind "[[label]]": a Markdown link whose label stands in brackets.
bool beginsLink(QStringView text, qsizetype bracket, const std::vector<Brackets> &links, Ahead<NextAnyOf> &nextSlash)
{
    const auto link = std::ranges::lower_bound(links, bracket + 1, {}, &Brackets::start);
    // Only brackets that open directly at `bracket` count; the search may also land on later ones.
    const auto address = link != links.end() && link->start == bracket + 1 ? addressAt(text, link->start, link->end) : std::nullopt;
    if (!address || address->end >= text.size() || text[address->end] != u')')
        return false;
    // A name may merely be followed by a remark, so "[[a]](b)" stays a name, while "[[1]](#note)"
    // and "[[1]](x/y)" are links. `addressAt` gives no empty range, so there is a first unit to
    // read.
    return text[address->range.location] == u'#' || nextSlash.from(address->range.location) < address->range.end();
}

/// "[[name#heading|label]]". In a table, the label's line is escaped.
void addNames(QStringView text, const std::vector<Brackets> &links, QList<Mention> &mentions)
{
    Ahead nextSlash(NextAnyOf{text, u"/"});
    forEachPair(text, u'[', u'[', [&](qsizetype at) {
        const qsizetype start = at + 2;
        qsizetype end = start;
        while (end < text.size() && text[end] != u']' && text[end] != u'[' && !endsLine(text[end]))
            ++end;
        if (end + 1 >= text.size() || text[end] != u']' || text[end + 1] != u']' || beginsLink(text, end + 2, links, nextSlash))
            return;
        QStringView name = text.sliced(start, end - start);
        // The backslash that escapes the "|" is no part of the name. "![[a\|b]]" gives the address
        // {3, 1} and a range from 0 to 9, with the "!". When the label comes first, the name is
        // empty and is dropped below.
        if (const qsizetype label = name.indexOf(u'|'); label >= 0)
            name.truncate(label > 0 && name[label - 1] == u'\\' ? label - 1 : label);
        const bool isEmbed = at > 0 && text[at - 1] == u'!';
        if (!name.isEmpty())
            mentions.append({isEmbed ? Form::Embed : Form::Name, TextRange::between(at - isEmbed, end + 2), {start, name.size()}});
    });
}

void addAttributes(QStringView text, QList<Mention> &mentions)
{
    // A blank or a quote must stand before the attribute, so "data-src" doesn't count.
    static const Pattern attribute(uR"~([\s"'](?:src|href|poster)\s*=\s*(?:"([^"]+)"|'([^']+)'))~", Pattern::CaseInsensitive);
    for (qsizetype at = text.indexOf(u'<'); at >= 0; at = text.indexOf(u'<', at + 1)) {
        if (at + 1 == text.size() || !text[at + 1].isLetter())
            continue;
        qsizetype end = at + 1;
        while (end < text.size() && text[end] != u'>' && text[end] != u'<')
            ++end;
        const QStringView tag = text.sliced(at, end - at);
        if (!tag.contains(u'='))
            continue;
        attribute.forEach(tag, [&](const Pattern::Match &match) {
            const TextRange value = match.group(1) ? *match.group(1) : *match.group(2);
            // Matches count from the tag's start, hence the shift by `at`. Several attributes of
            // one tag share its range, which stops before the ">".
            mentions.append({Form::Attribute, TextRange::between(at, end), {at + value.location, value.length}});
            return true;
        });
    }
}

/// "banner: path" and "- path": only what has the ending of a file that notes show.
void addValues(QStringView text, QList<Mention> &mentions)
{
    const qsizetype end = TitleLine::frontMatterEnd(text);
    for (qsizetype start = 0; start < end;) {
        const Lines::Bounds line = Lines::lineBounds(text, {start, 0});
        start = line.end;
        QStringView value = text.sliced(line.start, line.contentEnd - line.start);
        const qsizetype colon = value.indexOf(u": "_s);
        const QStringView item = Trim::spacesAndTabs(value);
        // A list item is taken whole behind its "- "; another line counts from behind its first ":
        // " and is empty without one.
        value = Trim::spacesAndTabs(item.startsWith(u"- ") ? item.sliced(2) : value.sliced(colon < 0 ? value.size() : colon + 2));
        if (value.size() > 2 && (value.front() == u'"' || value.front() == u'\'') && value.back() == value.front())
            value = value.sliced(1, value.size() - 2);
        // Values with "[" are left out here, as `addNames` reads "[[name]]" in the front matter,
        // too.
        if (value.contains(u'.') && !value.contains(u'[') && !value.contains(u"://") && isCollectedMedia(value)) {
            // The distance between the iterators is the value's place only while `value` remains a
            // view into `text`.
            const TextRange range{value.begin() - text.begin(), value.size()};
            mentions.append({Form::Value, range, range});
        }
    }
}

/// Behind a block at the text's start that holds settings in whichever format; 0 when there is none.
qsizetype frontBlockEnd(QStringView text)
{
    static const Pattern block(uR"(\A(---|\+\+\+)\r?\n(?:.*\r?\n)*?\1[ \t]*(?:\r?\n|\z))");
    static const Pattern setting(uR"(^[\w-]+[ \t]*[:=])", Pattern::Multiline);
    const auto found = text.startsWith(u"---") || text.startsWith(u"+++") ? block.firstMatch(text) : std::nullopt;
    // Two rules with mere prose between them look like such a block, so at least one line must set
    // something, as "title: x" or "title = x" does.
    return found && setting.occursIn(found->text()) ? found->range().end() : 0;
}

} // namespace

QList<Mention> Mentions::all(QStringView text)
{
    QList<Mention> mentions;
    const std::vector<Brackets> links = UnitPair::hasLink(text) ? bracketsOf(text) : std::vector<Brackets>();
    addLinks(text, links, mentions);
    addDefinitions(text, mentions);
    addNames(text, links, mentions);
    addAttributes(text, mentions);
    addValues(text, mentions);
    const auto start = [](const Mention &mention) { return mention.address.location; };
    std::ranges::sort(mentions, {}, start);
    // One place may look like two ways, as "[[a]](b)" does.
    const auto overlapping = [](const Mention &left, const Mention &right) { return left.address.end() > right.address.location; };
    // Each mention is compared with the last one kept, which needs the sorted order. In "[a]:
    // [[b]]", the definition's address {5, 5} comes first, and the name at {7, 1} inside it is
    // dropped.
    mentions.erase(std::unique(mentions.begin(), mentions.end(), overlapping), mentions.end());
    return mentions;
}

QList<Mention> Mentions::outsideCode(QStringView text)
{
    const QList<Mention> mentions = all(text);
    // The walk below reads `mention` at once, so there has to be one.
    if (mentions.isEmpty())
        return {};
    const qsizetype body = frontBlockEnd(text);
    QList<Mention> outside;
    auto mention = mentions.begin();
    MarkdownParser::forEachLine(text, [&](const MarkdownParser::Visited &line) {
        const qsizetype end = line.range.end();
        // Lines before the next mention are passed over here, which spares them the search for
        // code spans.
        if (mention->address.location >= end)
            return true;
        const bool isCode = line.kind.type == LineKind::Code || line.kind.type == LineKind::CodeFence;
        const bool isTable = line.range.location < body && Trim::spacesAndTabs(line.text).startsWith(u"[[");
        const QList<Pattern::Match> code = isCode ? QList<Pattern::Match>() : MarkdownRegex::codeSpan().matches(line.text);
        for (; mention != mentions.end() && mention->address.location < end; ++mention) {
            const qsizetype place = mention->address.location - line.range.location;
            // Finds the first span whose last unit isn't before `place`. With spans over 2 to 4
            // and 8 to 11, place 5 leads to the second, which doesn't contain it.
            const auto span = std::ranges::lower_bound(code, place, {}, [](const Pattern::Match &span) { return span.range().end() - 1; });
            const bool isInSpan = span != code.end() && span->range().contains(place);
            if (!isCode && !isTable && !isInSpan)
                outside.append(*mention);
        }
        // Has to end the walk after the last mention, since the next visit would read past the
        // list.
        return mention != mentions.end();
    });
    return outside;
}
