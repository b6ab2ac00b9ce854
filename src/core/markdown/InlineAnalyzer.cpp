/*
 * Finds the inline markup of a text and returns it as spans whose places count from the start of
 * the whole text. `spans` hands one line to a `LineScan`, which looks for code, escapes, links,
 * HTML, addresses and tags before emphasis; the units that each find takes are remembered and hold
 * back later ones. `inParagraph` does this line by line and adds the styles that `acrossLines`
 * finds over line ends, in a copy where the marks already used are blanked out. `cutToLine` then
 * divides such long spans among the lines. The plain dialect yields nothing.
 */
#include "core/markdown/InlineAnalyzer.h"

#include "base/Lines.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/DocumentStructure.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/InlineSyntax.h"
#include "core/markdown/MarkdownRegex.h"
#include "core/markdown/TagPlaces.h"
#include "core/markdown/WikiLinks.h"

#include <QHash>

#include <algorithm>
#include <array>

using Kind = InlineSpan::Kind;
using Match = Pattern::Match;

namespace {

// A count of 0 gives an empty range at the start, or at the end for `lastUnits`; spans without
// markers are built that way.
TextRange firstUnits(TextRange range, qsizetype count) { return {range.location, count}; }
TextRange lastUnits(TextRange range, qsizetype count) { return {range.end() - count, count}; }

/// Calls `visit` with each line of a paragraph, without its end.
template <typename Visit>
void forEachLine(QStringView text, TextRange paragraph, Visit visit)
{
    for (qsizetype start = paragraph.location; start < paragraph.end();) {
        const Lines::Bounds line = Lines::paragraphBounds(text, {start, 0});
        // The last line is cut at the end of the paragraph, even if the text goes on there.
        visit(TextRange::between(start, std::min(line.contentEnd, paragraph.end())));
        start = line.end;
    }
}

/// Parts of a line. Asking for one costs no more in a line with thousands of them.
class Places {
public:
    void add(TextRange range)
    {
        // Grows just as far as the last marked unit, with false in the gap. A line without finds
        // costs nothing, and `withoutTaken` has to look no further than `end()`.
        m_units.resize(std::max(m_units.size(), range.end()));
        std::fill_n(m_units.begin() + range.location, range.length, true);
    }
    bool has(qsizetype unit) const { return unit < m_units.size() && m_units[unit]; }
    bool meet(TextRange range) const
    {
        // Both ends are held to the size, as a range may lie behind the last marked unit.
        const auto from = m_units.begin() + std::min(range.location, m_units.size()), to = m_units.begin() + std::min(range.end(), m_units.size());
        return std::find(from, to, true) != to;
    }
    qsizetype end() const { return m_units.size(); }

private:
    QList<bool> m_units;
};

/// One line. Each construct is looked for in turn; what was found first forbids what would cut it.
class LineScan {
public:
    // Inside the class, places count from the start of the line; `add` shifts them into the text.
    // Spans that are already stored count from the text, so code that goes back to them must take
    // `m_offset` off.
    LineScan(QStringView text, TextRange line, Dialect dialect)
        : m_text(text)
        , m_line(text.sliced(line.location, line.length))
        , m_offset(line.location)
        , m_isClassic(dialect == Dialect::Classic)
    {
    }

    QList<InlineSpan> run(bool underscoreEmphasis)
    {
        // Most text has no markup at all: one look at it decides which constructs can be there.
        for (const QChar unit : m_line) {
            // These signs all lie below 128, the size of `m_has`. A construct that begins with a
            // new sign must be listed here, or its search is skipped.
            switch (unit.unicode()) {
            case u'`': case u'\\': case u'[': case u'<': case u'#': case u'*': case u'_': case u'~': case u'=': case u':':
                m_has[unit.unicode()] = true;
            }
        }
        // Code comes first, since nothing inside it counts as markup: what is found later asks
        // `m_protected`.
        if (m_has['`'])
            scan(MarkdownRegex::codeSpan(), [this](const Match &match) { codeSpan(match); });
        if (m_has['\\'] && !m_isClassic)
            scan(InlineSyntax::escapeRegex(), [this](const Match &match) { escape(match); });
        if (m_has['['])
            links();
        if (m_has['<'] && !m_isClassic) {
            scan(InlineSyntax::angleLinkRegex(), [this](const Match &match) { opaque(Kind::AngleLink, match, 1); });
            scan(InlineSyntax::htmlTagRegex(), [this](const Match &match) { opaque(Kind::Html, match, 0); });
        }
        if (m_has[':'] && m_line.contains(u"://"))
            scan(MarkdownRegex::autolink(), [this](const Match &match) { autolink(match); });
        if (m_has['#'])
            scan(MarkdownRegex::tag(), [this](const Match &match) { tag(match); });
        emphasis(underscoreEmphasis);
        // The result is moved out, so a scan can run just once.
        return std::move(m_found);
    }

private:
    template <typename AnyPattern, typename Take>
    void scan(const AnyPattern &pattern, Take take)
    {
        pattern.forEach(m_line, [&take](const Match &match) {
            take(match);
            return true;
        });
    }

    // One shared unit is enough.
    bool isProtected(TextRange range) const { return m_protected.meet(range); }
    bool isEscaped(TextRange range) const { return m_escaped.meet(range); }
    /// For what begins with a sign that a backslash can disarm.
    bool isRefused(TextRange range) const { return isProtected(range) || isEscaped(firstUnits(range, 1)); }

    // The reference points into `m_found` and holds until the next span is added.
    InlineSpan &add(Kind kind, TextRange range, TextRange open, TextRange close)
    {
        InlineSpan &span = m_found.emplaceBack();
        span.kind = kind;
        span.range = range.shifted(m_offset);
        span.open = open.shifted(m_offset);
        span.close = close.shifted(m_offset);
        return span;
    }
    InlineSpan &add(Kind kind, TextRange range, qsizetype markers)
    {
        return add(kind, range, firstUnits(range, markers), lastUnits(range, markers));
    }

    void codeSpan(const Match &match)
    {
        // Group 1 gives the length of the marker on both sides. The place is kept twice, because
        // `link` must tell code from other protected parts.
        add(Kind::Code, match.range(), match.text(1).size());
        m_protected.add(match.range());
        m_code.add(match.range());
    }

    void escape(const Match &match)
    {
        const TextRange range = match.range();
        if (isProtected(range))
            return;
        add(Kind::Escape, range, firstUnits(range, 1), lastUnits(range, 0));
        // Only the sign behind the backslash is marked. It can't open or close anything, but it
        // isn't protected, so a link may still hold it.
        m_escaped.add(lastUnits(range, 1));
    }

    /// Nothing else is found in it, except that emphasis may enclose it.
    void opaque(Kind kind, const Match &match, qsizetype markers)
    {
        if (isRefused(match.range()))
            return;
        InlineSpan &span = add(kind, match.range(), markers);
        if (kind == Kind::AngleLink)
            span.target = match.text(1).toString();
        m_protected.add(match.range());
    }

    void links()
    {
        // A bracket in code is no pair with one outside of it.
        const QString free = withoutTaken(m_code, [](QChar unit) { return unit == u'[' || unit == u']'; });
        // `m_line` points at the local copy while the links are read and must be set back before
        // the copy is gone. The copy has the same length, so places stay valid.
        const QStringView line = free.isEmpty() ? m_line : std::exchange(m_line, free);
        linksOutside();
        m_line = line;
    }

    void linksOutside()
    {
        // Footnotes, wiki links and embeds protect their places before the labelled links are
        // read, so the last can't claim the same brackets.
        if (m_line.contains(u"[^") && !m_isClassic)
            scan(DocumentStructure::footnoteReference(), [this](const Match &match) {
                if (isRefused(match.range()))
                    return;
                add(Kind::Footnote, match.range(), firstUnits(match.range(), 2), lastUnits(match.range(), 1)).target
                    = match.text(1).toString();
                m_protected.add(match.range());
            });
        if (m_line.contains(u"[["))
            scan(WikiLinks::regex(), [this](const Match &match) { wikiLink(match); });
        if (m_line.contains(u"![["))
            scan(MarkdownRegex::imageToken(), [this](const Match &match) { embed(match); });
        if (m_line.contains(u"]("))
            scan(MarkdownRegex::labelledLink(), [this](const Match &match) { link(match); });
    }

    void wikiLink(const Match &match)
    {
        const TextRange range = match.range();
        if (isRefused(range))
            return;
        const auto heading = match.group(2), alias = match.group(3);
        // The part that stays visible is a non-empty alias, or else the name with its heading. In
        // "[[Note|word]]" the opening marker is "[[Note|" and the closing one "]]"; in "[[Note]]"
        // just the brackets are markers.
        const TextRange shown = alias && !alias->isEmpty() ? *alias : TextRange::between(range.location + 2, (heading ? heading : match.group(1))->end());
        add(Kind::WikiLink, range, TextRange::between(range.location, shown.location), TextRange::between(shown.end(), range.end())).target
            = match.text(1).toString() + match.text(2).toString();
        m_protected.add(range);
    }

    void embed(const Match &match)
    {
        // The pattern finds other forms too, but those with a label in brackets are left to
        // `link`.
        if (!match.group(1) || m_line[match.range().location] != u'!' || isRefused(match.range()))
            return;
        const auto isSize = [](QStringView label) { return std::ranges::all_of(label, [](QChar unit) { return unit.isDigit() || unit == u'x'; }); };
        InlineSpan &span = add(Kind::Image, match.range(), 0);
        span.target = match.text(1).toString();
        // A label of digits and "x" gives a size, not a text, so the target serves as label:
        // "![[a.png|300x200]]" shows "a.png". An empty label passes the same test and ends the
        // same way.
        span.label = match.group(isSize(match.text(2)) ? 1 : 2)->shifted(m_offset);
        m_protected.add(match.range());
    }

    void link(const Match &match)
    {
        const TextRange range = match.range();
        const TextRange label = labelOf(match);
        // The classic dialect has no pictures here and treats them as links.
        const bool isLink = match.text(1).isEmpty() || m_isClassic;
        // Code may stand in a link's text.
        const auto isTaken = [&] {
            for (qsizetype unit = range.location; unit < range.end(); ++unit) {
                // One protected unit spoils the match, unless it is code inside the label of a
                // link. For pictures there is no such exception.
                if (m_protected.has(unit) && !(isLink && label.contains(TextRange{unit, 1}) && m_code.has(unit)))
                    return true;
            }
            return false;
        };
        if (isEscaped(firstUnits(range, 1)) || isTaken())
            return;
        if (isLink && !label.isEmpty()) {
            const TextRange open = TextRange::between(range.location, label.location);
            const TextRange close = TextRange::between(label.end(), range.end());
            add(Kind::Link, range, open, close).target = match.text(3).toString();
            // Just the two sides are protected, not the label, so tags and emphasis are still
            // found within it. The whole range goes to `m_links` for `takeLabels`.
            m_protected.add(open);
            m_protected.add(close);
            m_links += range;
            return;
        }
        // What has no label to show, or is a picture, becomes a single piece without markers, and
        // nothing is looked for inside.
        InlineSpan &span = add(label.isEmpty() && isLink ? Kind::PlainLink : Kind::ImageText, range, 0);
        span.target = match.text(3).toString();
        span.label = match.group(2)->shifted(m_offset);
        m_protected.add(range);
    }

    /// Of a picture that leads somewhere, what stands for it: "[![label](picture)](address)".
    TextRange labelOf(const Match &match) const
    {
        const TextRange label = *match.group(2);
        const QStringView text = match.text(2);
        if (!text.startsWith(u"![") || !text.endsWith(u')'))
            return label;
        const auto picture = MarkdownRegex::link().firstMatch(text);
        const bool isWhole = picture && picture->range() == TextRange{0, text.size()} && !picture->text(2).isEmpty();
        // The picture must fill the whole label and have a text. In "[![cat](c.png)](x)" the label
        // begins at 1 and "cat" at 2 within it, so the result is units 3 to 6, and all around it
        // is marker.
        return isWhole ? picture->group(2)->shifted(label.location) : label;
    }

    void autolink(const Match &match)
    {
        // Holds back addresses that already belong to a link or stand in code.
        if (isProtected(match.range()))
            return;
        add(Kind::Autolink, match.range(), 0).target = match.text().toString();
        m_protected.add(match.range());
    }

    void tag(const Match &match)
    {
        const auto name = MarkdownRegex::tagName(match);
        if (!name || isProtected(match.range()) || isEscaped(match.range()))
            return;
        // Worked out at the first candidate and kept for the rest of the line, in places of the
        // line like the matches.
        if (!m_tagPlace)
            m_tagPlace = TagPlaces::in(m_text, {m_offset, m_line.size()}).shifted(-m_offset);
        if (!m_tagPlace->contains(match.range()))
            return;
        add(Kind::Tag, match.range(), 0).target = name->toString();
        m_protected.add(match.range());
    }

    /// The line with other signs in place of those that the places hold; empty where they hold none.
    QString withoutTaken(const Places &places, bool (*isSign)(QChar)) const
    {
        QString line;
        for (qsizetype at = 0; at < places.end(); ++at) {
            if (!places.has(at) || !isSign(m_line[at]))
                continue;
            if (line.isEmpty())
                line = m_line.toString();
            // One unit replaces one unit, so that places found in the copy are true for the line
            // as well.
            line[at] = u'\u0001';
        }
        return line;
    }

    void emphasis(bool underscores)
    {
        // `m_line` is only a view, so the copy is kept in a member that lives as long as the scan.
        // After each change of `m_free`, `m_line` must be set anew.
        m_free = withoutTaken(m_protected, InlineStyles::isSign); // no emphasis begins or ends in code and addresses
        if (!m_free.isEmpty())
            m_line = m_free;
        const QString labels = m_isClassic ? QString() : takeLabels();
        // The first pass reads the line with the signs in link texts blanked out. The second reads
        // nothing but those links, so in "*a [b* c](d)" the two stars don't pair.
        styles(underscores);
        if (labels.isEmpty())
            return;
        m_free = labels;
        m_line = m_free;
        styles(underscores);
    }

    /// A sign in a link's text is no pair with one outside of it: the texts of links are read by themselves. Empty where no link has
    /// signs in its text.
    QString takeLabels()
    {
        QString labels;
        for (const TextRange link : std::as_const(m_links)) {
            const QStringView label = m_line.sliced(link.location, link.length);
            if (std::ranges::none_of(label, InlineStyles::isSign))
                continue;
            if (labels.isEmpty()) {
                // As long as the line, so that the links keep their places.
                labels = QString(m_line.size(), u'\n'); // which ends all that goes on
                m_free = m_line.toString();
                m_line = m_free;
            }
            for (qsizetype at = link.location; at < link.end(); ++at) {
                // The sign must be copied before it is blanked out in the other string.
                labels[at] = m_free[at];
                if (InlineStyles::isSign(m_free[at]))
                    m_free[at] = u'\u0001';
            }
        }
        m_line = m_free.isEmpty() ? m_line : m_free;
        return labels;
    }

    // The order matters: three signs are taken before two, and two before one. `takeBoldMarkers`
    // must run before the italic searches, or they would pair up stars that belong to bold.
    void styles(bool underscore)
    {
        underscore = underscore && m_has['_'];
        if (m_has['*'] || underscore) {
            triples(underscore);
            enclosed(Kind::Bold, underscore ? MarkdownRegex::bold() : MarkdownRegex::boldStar(), 2);
            takeBoldMarkers();
        }
        if (m_has['*'])
            enclosed(Kind::Italic, MarkdownRegex::italicStar(), 1);
        if (underscore)
            enclosed(Kind::Italic, MarkdownRegex::italicUnderscore(), 1);
        if (m_has['~'])
            enclosed(Kind::Strike, MarkdownRegex::strike(), 2);
        if (m_has['='])
            enclosed(Kind::Highlight, MarkdownRegex::highlight(), 2);
    }

    /// Only the markers count: emphasis may hold anything.
    bool hasFreeMarkers(TextRange range, qsizetype length) const
    {
        const TextRange open = firstUnits(range, length);
        const TextRange close = lastUnits(range, length);
        // There must be something between the markers: "****" has length 4, which isn't more than
        // 2 * 2, and is no bold.
        return range.length > 2 * length && !isProtected(open) && !isProtected(close) && !isEscaped(open) && !isEscaped(close);
    }

    void enclosed(Kind kind, const ScannedPattern &pattern, qsizetype marker)
    {
        scan(pattern, [this, kind, marker](const Match &match) {
            if (!hasFreeMarkers(match.range(), marker))
                return;
            InlineSpan &span = add(kind, match.range(), marker);
            // Done after adding, since `nest` may change both this span and an earlier bold one in
            // the list. It adds nothing itself, so its references hold.
            if (kind == Kind::Italic)
                nest(span);
        });
    }

    /// A star beside them is a marker like any other: in "***a** b*", all is italic.
    void takeBoldMarkers()
    {
        for (qsizetype i = 0; i < m_found.size(); ++i) {
            if (m_found[i].kind != Kind::Bold)
                continue;
            if (m_free.isEmpty())
                m_free = m_line.toString();
            for (const TextRange marker : {m_found[i].open, m_found[i].close}) {
                // An index is kept rather than a pointer, as the list still grows while the
                // italics are added.
                m_boldMarkers[marker.end()] = i;
                std::fill_n(m_free.begin() + marker.location - m_offset, marker.length, u'\u0001');
            }
        }
        if (!m_free.isEmpty())
            m_line = m_free;
    }

    /// Where their signs meet, those of the inner style stand beside the text: so each lies whole in the other. In "*a***b**", each
    /// has those at its own side.
    void nest(InlineSpan &italic)
    {
        // Looks for a bold marker that ends exactly where the italic one begins, which means that
        // their signs touch.
        const auto boldBefore = [this](TextRange marker) {
            const auto bold = m_boldMarkers.constFind(marker.location);
            return bold == m_boldMarkers.cend() ? nullptr : &m_found[*bold];
        };
        // The single sign moves to the front of the run and the double one steps back by one. The
        // run covers the same units as before; just the owners change.
        const auto passBy = [](TextRange &marker, InlineSpan &bold, TextRange InlineSpan::*before) {
            marker.location = (bold.*before).location;
            ++(bold.*before).location;
            bold.range = bold.open.united(bold.close);
        };
        // In "***a** b*", bold took units 0 and 1 and italic opens at 2. Bold ends first, so
        // italic gets 0 and bold 1 to 3, which puts bold inside.
        if (InlineSpan *bold = boldBefore(italic.open); bold && bold->open.end() == italic.open.location && bold->range.end() < italic.range.end())
            passBy(italic.open, *bold, &InlineSpan::open);
        // In "*a***b**", if bold opens at 2 and italic closes at 4, italic gets 2 and bold opens
        // at 3, so the two stand side by side.
        if (InlineSpan *bold = boldBefore(italic.close); bold && bold->open.end() == italic.close.location)
            passBy(italic.close, *bold, &InlineSpan::open);
        else if (bold && bold->range.location < italic.range.location)
            passBy(italic.close, *bold, &InlineSpan::close);
        italic.range = italic.open.united(italic.close);
    }

    void triples(bool underscore)
    {
        const QStringView line = m_line;
        const QString apart = m_isClassic ? QString() : withoutPartedTriples();
        // The view on the local copy lasts for this one search and is taken back below; the later
        // searches need the stars again.
        if (!apart.isEmpty())
            m_line = apart;
        scan(underscore ? MarkdownRegex::triple() : MarkdownRegex::tripleStar(), [this](const Match &match) { triple(match); });
        m_line = line;
    }

    /// Three stars may belong to two styles that begin or end by themselves: in "**a *b***c***d***", the first three are no pair with
    /// the next. The line with other signs in place of such; empty where there are none.
    QString withoutPartedTriples() const
    {
        QString line;
        const auto take = [&](qsizetype start) {
            if (line.isEmpty())
                line = m_line.toString();
            std::fill_n(line.begin() + start, 3, u'\u0001');
        };
        const auto isRoom = [this](qsizetype at) { return at < 0 || at >= m_line.size() || CharacterClasses::isSpace(m_line[at].unicode()); };
        bool isBold = false, isItalic = false;
        // The three stay under watch until both styles have ended. If one run of three ends them,
        // the pair is whole and nothing is blanked out.
        qsizetype begun = -1; // the three that began both
        for (qsizetype start = m_line.indexOf(u'*'), end = 0; start >= 0; start = m_line.indexOf(u'*', end)) {
            for (end = start + 1; end < m_line.size() && m_line[end] == u'*';)
                ++end;
            // Longer runs and escaped ones leave the state as it is.
            if (end - start > 3 || m_escaped.has(start))
                continue;
            // A run can end a style if no space stands before it, and begin one if none follows.
            // The edges of the line count as space.
            const bool canEnd = !isRoom(start - 1), canBegin = !isRoom(end);
            if (end - start == 3) {
                const bool ends = canEnd && (begun >= 0 || (isBold && isItalic));
                // Bold and italic were opened apart and end here together, so these three must not
                // open or close a triple.
                if (ends && begun < 0)
                    take(start);
                isBold = isItalic = !ends && canBegin;
                begun = isBold ? start : -1;
                continue;
            }
            bool &isOpen = end - start == 2 ? isBold : isItalic;
            // An open style stays open until a run that can end it; a closed one opens at a run
            // that can begin it.
            isOpen = isOpen ? !canEnd : canBegin;
            // The opening three were closed by separate runs, as in "***a** b*", so they have no
            // partner of three.
            if (begun >= 0 && !isBold && !isItalic)
                take(std::exchange(begun, -1));
        }
        return line;
    }

    void triple(const Match &match)
    {
        const TextRange range = match.range();
        if (!hasFreeMarkers(range, 3))
            return;
        // The three signs on either side are given to bold alone, and italic covers the bare text:
        // in "***a***", bold spans 0 to 7 and italic 3 to 4. Protecting the signs keeps the
        // searches for two and one from using them again.
        add(Kind::Bold, range, 3);
        add(Kind::Italic, {range.location + 3, range.length - 6}, 0);
        m_protected.add(firstUnits(range, 3));
        m_protected.add(lastUnits(range, 3));
    }

    // The whole text, needed beyond the line to find out where tags may stand.
    QStringView m_text;
    QStringView m_line;
    QString m_free; ///< The line as it is read for emphasis, where that isn't as it stands.
    qsizetype m_offset;
    bool m_isClassic;
    std::array<bool, 128> m_has{};
    // Units that belong to a find. Styles and escapes don't enter themselves here, apart from the
    // signs of a triple.
    Places m_protected;
    // A part of `m_protected`: code spans alone.
    Places m_code;
    Places m_escaped;
    QList<TextRange> m_links; ///< Those with a text, in their order.
    std::optional<TextRange> m_tagPlace;
    QHash<qsizetype, qsizetype> m_boldMarkers; ///< Of those that end there, which of the found ones they belong to.
    QList<InlineSpan> m_found;
};

// Code is left out although it is a style, because its content must be blanked out too, not just
// its marks.
bool isStyle(Kind kind) { return InlineStyles::of(kind) && kind != Kind::Code; }

/// A paragraph with other signs in place of those that belong to something in their own line: they open and close nothing beyond it.
QString withoutTakenMarks(QStringView text, TextRange paragraph, Dialect dialect)
{
    QString free = text.sliced(paragraph.location, paragraph.length).toString();
    const auto take = [&](TextRange part) { std::fill_n(free.begin() + (part.location - paragraph.location), part.length, u'\u0001'); };
    forEachLine(text, paragraph, [&](TextRange line) {
        for (const InlineSpan &span : InlineAnalyzer::spans(text, line, true, dialect)) {
            // Of a style just the marks go, so a longer style may still run through its text.
            // Links, code and the like go as a whole.
            for (const TextRange part : isStyle(span.kind) ? QList{span.open, span.close} : QList{span.range})
                take(part);
        }
    });
    return free;
}

} // namespace

QList<InlineSpan> InlineAnalyzer::spans(QStringView text, TextRange range, bool underscoreEmphasis, Dialect dialect)
{
    if (range.isEmpty() || range.end() > text.size() || dialect == Dialect::Plain)
        return {};
    return LineScan(text, range, dialect).run(underscoreEmphasis);
}

QList<InlineSpan> InlineAnalyzer::inParagraph(QStringView text, TextRange paragraph, bool underscoreEmphasis, Dialect dialect)
{
    QList<InlineSpan> found;
    // The caller's choice about underscores holds for the first line; the lines below it read them
    // in any case.
    forEachLine(text, paragraph, [&](TextRange line) { found += spans(text, line, underscoreEmphasis || line.location > paragraph.location, dialect); });
    found += acrossLines(text, paragraph, dialect);
    std::ranges::stable_sort(found, [](const InlineSpan &one, const InlineSpan &other) {
        // An enclosing span comes before what it holds, as the longer one goes first at the same
        // start. Equal ranges keep the order in which they were found.
        return one.range.location != other.range.location ? one.range.location < other.range.location : one.range.length > other.range.length;
    });
    return found;
}

QList<InlineSpan> InlineAnalyzer::acrossLines(QStringView text, TextRange paragraph, Dialect dialect)
{
    const std::pair<const ScannedPattern &, Kind> pairs[]{{MarkdownRegex::boldAcrossLines(), Kind::Bold},
                                                          {MarkdownRegex::strikeAcrossLines(), Kind::Strike},
                                                          {MarkdownRegex::highlightAcrossLines(), Kind::Highlight}};
    const QStringView content = text.sliced(paragraph.location, paragraph.length);
    QString free;
    QList<InlineSpan> found;
    if (dialect == Dialect::Plain)
        return found;
    for (const auto &[pattern, kind] : pairs) {
        const QStringView sign = InlineStyles::of(kind)->sign;
        const qsizetype first = content.contains(sign.front()) ? content.indexOf(sign) : -1; // a single letter is found in no time
        // Without a line feed between the first and the last sign, no pair can reach over a line
        // end. This also spares the copy for most paragraphs.
        if (first < 0 || !content.sliced(first, content.lastIndexOf(sign) - first).contains(u'\n'))
            continue;
        // Made once, at the first style that needs it, and shared by the others.
        if (free.isEmpty())
            free = withoutTakenMarks(text, paragraph, dialect);
        pattern.forEach(free, [&, kind = kind](const Match &match) {
            const TextRange range = match.range().shifted(paragraph.location);
            // Matches within one line are the business of `spans` and would be doubled here.
            if (match.text().contains(u'\n'))
                found.append({kind, range, firstUnits(range, 2), lastUnits(range, 2), {}});
            return true;
        });
    }
    return found;
}

QList<InlineSpan> InlineAnalyzer::cutToLine(const QList<InlineSpan> &acrossLines, TextRange line)
{
    QList<InlineSpan> cut;
    for (const InlineSpan &span : acrossLines) {
        const TextRange part = span.range.intersection(line);
        const TextRange open = span.open.intersection(line);
        const TextRange close = span.close.intersection(line);
        // A marker counts if both its signs are in the line; otherwise it is empty at the edge.
        // "**a\nb**" gives the first line an opening marker at 0 and an empty closing one, the
        // second the reverse. A line in the middle gets a part without markers.
        if (!part.isEmpty())
            cut.append({span.kind, part, open.length == 2 ? open : firstUnits(part, 0), close.length == 2 ? close : lastUnits(part, 0), {}});
    }
    return cut;
}
