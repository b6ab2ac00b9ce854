/*
 * Reads a line of Markdown into characters that carry style bits, and writes such characters back
 * with markers. emphasis() and code() are the two readers: both leave the markers out of the units
 * and note the spans they found. The way back goes through trimmed(), which takes styles off outer
 * white space, then through withEmphasis() or withCode(), and ends in readsBackFrom(), which reads
 * the new text again and turns it down if a character or a style differs. codeMode and
 * allowUnderscore travel with the line because that check has to use the same reader.
 */
#include "core/markdown/InlineLine.h"

#include "core/markdown/CharacterClasses.h"
#include "core/markdown/MarkdownRegex.h"

#include <QStringBuilder>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

/// Offsets of one line that share something.
class Marks {
public:
    // One flag for each UTF-16 unit of the body. Ranges aren't checked against the size, so they
    // must lie within the body.
    explicit Marks(qsizetype size) : m_marked(size_t(size)) {}
    void add(TextRange range) { std::fill(begin(range), begin(range) + range.length, true); }
    // An empty range holds no marked offset, so this is false for it while all() is true.
    bool any(TextRange range) const { return std::find(begin(range), begin(range) + range.length, true) != begin(range) + range.length; }
    bool all(TextRange range) const { return std::find(begin(range), begin(range) + range.length, false) == begin(range) + range.length; }

private:
    std::vector<char>::iterator begin(TextRange range) { return m_marked.begin() + range.location; }
    std::vector<char>::const_iterator begin(TextRange range) const { return m_marked.begin() + range.location; }
    std::vector<char> m_marked;
};

/// Where a star is no marker: in code, in images and links, in addresses.
Marks protectedFromReading(QStringView body)
{
    Marks marks(body.size());
    const auto whole = [&marks](const Pattern::Match &match) { marks.add(match.range()); return true; };
    MarkdownRegex::codeSpan().forEach(body, whole);
    MarkdownRegex::imageToken().forEach(body, whole); // wiki links among them
    MarkdownRegex::autolink().forEach(body, whole);
    // Only the third group, the address, is shut off here. The label stays open, so that
    // "[**a**](b)" can hold bold text.
    MarkdownRegex::everyLink().forEach(body, [&marks](const Pattern::Match &match) { marks.add(*match.group(3)); return true; });
    return marks;
}

// The labels of links that have no "!" before them. emphasis() keeps the signs in them readable
// even where a label overlaps protected text.
Marks linkTexts(QStringView body)
{
    Marks marks(body.size());
    MarkdownRegex::labelledLink().forEach(body, [&marks](const Pattern::Match &match) {
        if (match.text(1).isEmpty())
            marks.add(*match.group(2));
        return true;
    });
    return marks;
}

// One reading step of emphasis(). The pattern is held by reference, so it has to outlive the pass.
struct Pass {
    const ScannedPattern &pattern;
    qsizetype markerLength;
    quint8 layers;
};

// The order counts: three signs are looked for before two, and two before one. Each pass blanks
// out the markers it takes, so a shorter marker is sought only in what the longer ones left over.
std::vector<Pass> passes(bool allowUnderscore)
{
    using Line = InlineLine;
    std::vector<Pass> result = {
        {allowUnderscore ? MarkdownRegex::triple() : MarkdownRegex::tripleStar(), 3, Line::Bold | Line::Italic},
        {allowUnderscore ? MarkdownRegex::bold() : MarkdownRegex::boldStar(), 2, Line::Bold},
        {MarkdownRegex::italicStar(), 1, Line::Italic},
    };
    if (allowUnderscore)
        result.push_back({MarkdownRegex::italicUnderscore(), 1, Line::Italic});
    result.push_back({MarkdownRegex::strike(), 2, Line::Strike});
    result.push_back({MarkdownRegex::highlight(), 2, Line::Highlight});
    return result;
}

/// Takes a style from white space at the ends of its runs. A run also ends where `cut` says so.
template <typename Cut>
void trimRuns(std::vector<InlineLine::Unit> &units, quint8 layer, Cut cut)
{
    // Works in place on one layer and leaves the others alone. A run of nothing but white space
    // loses the layer altogether, because the first inner loop then reaches the end of the run.
    // `cut` is asked only for indices behind the start of a run, so it may look at the unit
    // before.
    const size_t count = units.size();
    for (size_t start = 0; start < count;) {
        size_t end = start + 1;
        if (units[start].layers & layer) {
            while (end < count && (units[end].layers & layer) && !cut(end))
                ++end;
            size_t first = start;
            size_t last = end;
            while (first < last && InlineLine::isWhite(units[first].character))
                units[first++].layers &= ~layer;
            while (last > first && InlineLine::isWhite(units[last - 1].character))
                units[--last].layers &= ~layer;
        }
        start = end;
    }
}

qsizetype longestBacktickRun(const std::vector<InlineLine::Unit> &units, size_t start, size_t end)
{
    qsizetype longest = 0;
    qsizetype run = 0;
    for (size_t index = start; index < end; ++index) {
        run = units[index].character == u'`' ? run + 1 : 0;
        longest = std::max(longest, run);
    }
    return longest;
}

} // namespace

bool InlineLine::isWhite(char16_t unit) { return CharacterClasses::isSpace(unit) && !Trim::isNewline(unit); }

InlineLine InlineLine::emphasis(QStringView body, bool allowUnderscore)
{
    const Marks isProtected = protectedFromReading(body);
    Marks markers(body.size());
    // Styles by offset in the body, markers included; the offsets of markers are dropped when the
    // units are built.
    std::vector<quint8> layers(size_t(body.size()));
    QString working = body.toString();
    const Marks labels = linkTexts(body);
    for (qsizetype offset = 0; offset < working.size(); ++offset) {
        // The placeholder is one unit long like the sign it replaces, so offsets in the working
        // copy stay those of the body.
        if (isProtected.any({offset, 1}) && !labels.any({offset, 1}) && QStringView(u"*_~=").contains(working[offset]))
            working[offset] = u'\u0001'; // a star in code is no pair with one outside of it
    }
    InlineLine line;
    for (const Pass &pass : passes(allowUnderscore)) {
        const qsizetype length = pass.markerLength;
        for (const Pattern::Match &match : pass.pattern.matches(working)) {
            const TextRange range = match.range();
            const TextRange open{range.location, length};
            const TextRange close{range.end() - length, length};
            // A match counts only with something between its markers: "****" has length 4, which
            // is no more than 2 * 2. It is also dropped when a marker touches protected text or
            // was taken as a whole before.
            if (range.length <= 2 * length || isProtected.any(open) || isProtected.any(close) || markers.all(open) || markers.all(close))
                continue;
            line.spans.push_back(range);
            for (const TextRange marker : {open, close}) {
                markers.add(marker);
                // No later pass may read it again.
                std::fill_n(working.begin() + marker.location, length, QChar(u'\u0001'));
            }
            // Layers add up over the passes. In "~~a **b**~~" the bold pass gives "b" its bit
            // first, then the strike pass adds its own to everything between the tildes, so "b"
            // ends with both and "a" with Strike alone.
            for (qsizetype offset = open.end(); offset < close.location; ++offset)
                layers[size_t(offset)] |= pass.layers;
        }
    }

    line.allowUnderscore = allowUnderscore;
    // Characters are taken from the body and not from the working copy, so the placeholders never
    // reach the units.
    for (qsizetype offset = 0; offset < body.size(); ++offset) {
        if (!markers.any({offset, 1}))
            line.units.push_back({offset, body[offset].unicode(), layers[size_t(offset)]});
    }
    return line;
}

InlineLine InlineLine::code(QStringView body)
{
    InlineLine line;
    line.codeMode = true;
    line.allowUnderscore = true;
    // Everything before `next` is either copied into the units or skipped as a marker. Moving it
    // by hand is how the backticks, and the blanks that belong to them, are left out.
    qsizetype next = 0;
    const auto take = [&](qsizetype end, quint8 layers) {
        for (; next < end; ++next)
            line.units.push_back({next, body[next].unicode(), layers});
    };
    MarkdownRegex::codeSpan().forEach(body, [&](const Pattern::Match &match) {
        TextRange content = *match.group(2);
        // Blanks that only keep the text's own backticks from the markers belong to the markers.
        const QStringView text = match.text(2);
        // In "`` `a` ``" the content is " `a` " with 5 units; it shrinks to the 3 units "`a`".
        // withCode() puts these blanks back, so the two must agree on when they are there.
        if (text.size() > 2 && text.startsWith(u' ') && text.endsWith(u' ') && text.contains(u'`'))
            content = {content.location + 1, content.length - 2};
        line.spans.push_back(match.range());
        take(match.range().location, 0);
        next = content.location;
        take(content.end(), Code);
        next = match.range().end();
        return true;
    });
    take(body.size(), 0);
    return line;
}

InlineLine InlineLine::trimmed() const
{
    InlineLine line = *this;
    const auto never = [](size_t) { return false; };
    if (codeMode) {
        trimRuns(line.units, Code, never);
        return line;
    }
    trimRuns(line.units, Bold, never);
    // withEmphasis() closes and reopens italic wherever bold changes, so white space on either
    // side of such a place is at the end of a run, too. With "a b" in italic and only "b" in bold,
    // the blank loses italic and the text becomes "*a* ***b***". Bold has to be trimmed before
    // this, since the cut compares the final bold bits.
    trimRuns(line.units, Italic, [&line](size_t index) {
        return ((line.units[index].layers ^ line.units[index - 1].layers) & Bold) != 0;
    });
    trimRuns(line.units, Strike, never);
    trimRuns(line.units, Highlight, never);
    return line;
}

InlineLine::Written InlineLine::withEmphasis() const
{
    const size_t count = units.size();
    const auto has = [&](size_t index, quint8 layer) { return index < count && (units[index].layers & layer); };
    const auto before = [&](size_t index, quint8 layer) { return index > 0 && has(index - 1, layer); };
    // Italic is split at these places so that its stars nest inside the bold markers or stay
    // outside of them.
    const auto isBoldBoundary = [&](size_t index) { return index > 0 && index < count && has(index, Bold) != has(index - 1, Bold); };

    // Where italic begins or ends at the edge of a bold run, stars would run into each other.
    const auto boldMarker = [&](size_t start) {
        // For "abc" all in bold with only "c" in italic, the run touches italic at its end but
        // isn't italic throughout, so the result is "__ab*c*__" where underscores are allowed. A
        // run that is italic from end to end, with no italic beyond it, keeps the stars.
        size_t end = start;
        bool isAllItalic = true;
        for (; has(end, Bold); ++end)
            isAllItalic = isAllItalic && has(end, Italic);
        const bool continues = before(start, Italic) || has(end, Italic);
        const bool touches = continues || has(start, Italic) || has(end - 1, Italic);
        return allowUnderscore && touches && (continues || !isAllItalic) ? u"__"_s : u"**"_s;
    };

    Written result;
    result.startOf.reserve(count);
    result.endOf.reserve(count);
    QString bold;
    // Runs once more than there are units, so that the last pass can close what is still open.
    // Each round first closes styles after the previous unit, from italic out to highlight, then
    // opens those of the current one in the reverse order.
    for (size_t index = 0;; ++index) {
        if (index > 0) {
            result.endOf.push_back(result.text.size());
            if (before(index, Italic) && (!has(index, Italic) || isBoldBoundary(index)))
                result.text += u'*';
            if (before(index, Bold) && !has(index, Bold))
                result.text += bold;
            if (before(index, Strike) && !has(index, Strike))
                result.text += u"~~";
            if (before(index, Highlight) && !has(index, Highlight))
                result.text += u"==";
        }
        if (index == count)
            return result;
        if (has(index, Highlight) && !before(index, Highlight))
            result.text += u"==";
        if (has(index, Strike) && !before(index, Strike))
            result.text += u"~~";
        // The chosen marker is kept in `bold`, because the closing one must be the same.
        if (has(index, Bold) && !before(index, Bold))
            result.text += bold = boldMarker(index);
        if (has(index, Italic) && (!before(index, Italic) || isBoldBoundary(index)))
            result.text += u'*';
        result.startOf.push_back(result.text.size());
        result.text += QChar(units[index].character);
    }
}

InlineLine::Written InlineLine::withCode(qsizetype shortestFence) const
{
    const size_t count = units.size();
    Written result;
    QString closer;
    for (size_t index = 0;; ++index) {
        const bool isCode = index < count && (units[index].layers & Code);
        const bool wasCode = index > 0 && (units[index - 1].layers & Code);
        if (index > 0) {
            result.endOf.push_back(result.text.size());
            if (wasCode && !isCode)
                result.text += closer;
        }
        if (index == count)
            return result;
        if (isCode && !wasCode) {
            size_t end = index;
            while (end < count && (units[end].layers & Code))
                ++end;
            // The fence is longer than any run of backticks inside, so none of them can close it.
            // The code "a`b" has a longest run of 1 and is written as "`` a`b ``", with a blank on
            // each side.
            const qsizetype inside = longestBacktickRun(units, index, end);
            const QString fence(std::max(shortestFence, inside + 1), u'`');
            const QString pad = inside > 0 ? u" "_s : QString();
            result.text += fence + pad;
            closer = pad + fence;
        }
        result.startOf.push_back(result.text.size());
        result.text += QChar(units[index].character);
    }
}

// Offsets aren't compared, as they belong to different texts; characters and styles must match one
// by one.
bool InlineLine::readsBackFrom(QStringView text) const
{
    const InlineLine read = codeMode ? code(text) : emphasis(text, allowUnderscore);
    return std::ranges::equal(units, read.units, [](const Unit &one, const Unit &other) {
        return one.character == other.character && one.layers == other.layers;
    });
}

// Code gets a second try. For "a` b" with only "b" as code, the first try "a` `b`" pairs the wrong
// backticks; the second uses a fence of 1 + 1 and gives "a` ``b``".
std::optional<InlineLine::Written> InlineLine::written() const
{
    const InlineLine line = trimmed();
    Written result = codeMode ? line.withCode(1) : line.withEmphasis();
    if (line.readsBackFrom(result.text))
        return result;
    if (!codeMode)
        return {};
    // A backtick outside the code pairs up with the markers: longer ones don't.
    result = line.withCode(longestBacktickRun(units, 0, units.size()) + 1);
    return line.readsBackFrom(result.text) ? std::optional(result) : std::nullopt;
}

// The units keep their offsets in the text that was read. Spans are not copied.
InlineLine InlineLine::unitsIn(TextRange part) const
{
    InlineLine line;
    line.codeMode = codeMode;
    line.allowUnderscore = allowUnderscore;
    std::ranges::copy_if(units, std::back_inserter(line.units), [part](const Unit &unit) { return part.contains(unit.offset); });
    return line;
}

// `text` has to be the one this line was read from, because spans and offsets point into it.
std::optional<InlineLine::Written> InlineLine::written(QStringView text, TextRange part) const
{
    const auto meets = [&part](TextRange span) { return span.location <= part.end() && part.location <= span.end() && !part.contains(span); };
    // The part grows over every span that it overlaps or merely touches, so that no marker is cut
    // in half. The search starts over after each step, since the wider part may now meet another
    // span; it ends because a span that was taken in no longer counts.
    for (auto span = std::ranges::find_if(spans, meets); span != spans.end(); span = std::ranges::find_if(spans, meets))
        part = part.united(*span);
    const InlineLine renewed = unitsIn(part).trimmed();
    const Written inside = codeMode ? renewed.withCode(1) : renewed.withEmphasis();

    Written result{text.first(part.location) % inside.text % text.sliced(part.end()), {}, {}};
    // What follows the part moves by this much, which may be negative. If 1 unit becomes "**b**",
    // growth is 4 and a unit from offset 3 now begins at 7.
    const qsizetype growth = inside.text.size() - part.length;
    size_t index = 0;
    for (const Unit &unit : units) {
        const bool isInside = part.contains(unit.offset);
        const qsizetype outside = unit.offset < part.location ? unit.offset : unit.offset + growth;
        // `index` counts only the units inside the part. They come in the same order as in
        // `renewed`, so both lists stay in step.
        result.startOf.push_back(isInside ? part.location + inside.startOf[index] : outside);
        result.endOf.push_back(isInside ? part.location + inside.endOf[index++] : outside + 1);
    }
    // The whole line is read again, not just the part, because new markers may pair up with signs
    // outside of it.
    return trimmed().readsBackFrom(result.text) ? std::optional(result) : std::nullopt;
}
