/*
 * Turns inline styles on and off for a selection and tells which of them it has. chosen() cuts the
 * selection into parts, each holding letters with their marks and one flag per letter; haveAll()
 * reads from these whether a style is on, and restyled() changes the marks and writes all parts
 * back as one replacement. toggle() and state() share that choice of letters, so both pass over
 * the same kinds of lines. toggleAtCaret() needs no parts: it only moves the caret over the signs
 * of a span. CodePositions must be filled from the start of the text to its end before it is
 * asked.
 */
#include "core/markdown/InlineFormatting.h"

#include "base/Lines.h"
#include "base/Trim.h"
#include "core/markdown/CharacterClasses.h"
#include "core/markdown/EditedText.h"
#include "core/markdown/FencedCode.h"
#include "core/markdown/InlineAnalyzer.h"
#include "core/markdown/InlineStyles.h"
#include "core/markdown/LetterEdits.h"
#include "core/markdown/MarkdownParser.h"
#include "core/markdown/MarkdownRegex.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;
using LetterRules::isIn;

namespace {

/// What a selection takes of some letters.
struct Chosen {
    Letters line;
    // Runs parallel to line.letters, index by index. Code that inserts a letter has to insert a
    // flag at the same place, as makeCode() does.
    std::vector<char> isChosen;

    // Without a chosen letter this is the number of letters, while end() is 0, so first() < end()
    // holds only if something is chosen. The parts that chosen() returns have at least one chosen
    // letter, which restyled() relies on when it uses both as indices.
    size_t first() const { return size_t(std::ranges::find(isChosen, true) - isChosen.begin()); }
    size_t end() const { return size_t(std::find(isChosen.rbegin(), isChosen.rend(), true).base() - isChosen.begin()); }
    // Blanks have no say: with "**a** **b**" chosen whole, the blank between the words doesn't
    // stop the text from counting as bold. With nothing chosen the answer is true.
    template<typename Is> bool areAll(Is is) const
    {
        for (size_t i = 0; i < isChosen.size(); ++i) {
            if (isChosen[i] && !LetterRules::isBlank(line.letters[i].unit) && !is(line.letters[i]))
                return false;
        }
        return true;
    }
};

/// A selection that ends within a link or the like takes it whole, and so does one within code. A part of a link's text can be code.
TextRange widened(TextRange selection, const Letters &line, Kind kind)
{
    const QList<InlineSpan> spans = InlineAnalyzer::inParagraph(line.text, line.part, line.rules.underscores);
    const auto isAround = [selection](const InlineSpan &span) { return span.kind == Kind::Code && span.range.contains(selection); };
    if (kind == Kind::Code && std::ranges::any_of(spans, isAround)) // what is code already can be a part of an address, and be taken off again
        return selection;
    // Spans that can't be taken in part. For styles other than code these are code, links and
    // whatever else is not a style, an escape or HTML; for code, other code and links may be cut.
    const auto isWhole = [kind](const InlineSpan &span) {
        return !LetterRules::isStyle(span.kind) && span.kind != Kind::Escape && span.kind != Kind::Html && (kind != Kind::Code || (span.kind != Kind::Code && span.kind != Kind::Link));
    };
    // Goes round until a pass adds nothing, since a selection that grew over one span can now cut
    // into another that was checked earlier in the same pass.
    for (bool grew = true; std::exchange(grew, false);) {
        for (const InlineSpan &span : spans) {
            if (isWhole(span) && span.range.intersects(selection) && !selection.contains(span.range)) {
                selection = selection.united(span.range);
                grew = true;
            }
        }
    }
    return selection;
}

/// Lines that a selection of several lines passes over.
bool isSkippedAmongOthers(QStringView content)
{
    const QStringView trimmed = Trim::blanks(content);
    return trimmed.isEmpty() || trimmed.startsWith(u'|') || MarkdownRegex::horizontalRule().occursIn(content)
        || MarkdownRegex::imageOnly().occursIn(content)
        || MarkdownRegex::wikiImageOnly().occursIn(content) || MarkdownRegex::linkCardOnly().occursIn(content);
}

/// The letters that a selection takes, paragraph by paragraph. `read`: those of the line at a place.
template<typename IsCode, typename Read>
std::vector<Chosen> chosen(TextRange given, QStringView text, bool hasTitle, Kind kind, IsCode isCode, Read read)
{
    std::vector<Chosen> parts;
    // Front matter never takes part. Line feeds at the end are dropped before the test for several
    // lines, so that one line selected with its line end still counts as one line.
    const TextRange selection = EditedText::withoutTrailingLineFeeds(EditedText::withoutFrontMatter(EditedText::within(given, text), text), text);
    if (selection.isEmpty())
        return parts;
    // Titles, tables, rules and images are passed over only in a selection of several lines.
    // Selected alone, such a line is styled like any other; code lines are passed over in both
    // cases.
    const bool isMultiLine = text.sliced(selection.location, selection.length).contains(u'\n');
    const auto title = EditedText::titleLine(text, hasTitle);
    for (qsizetype start = Lines::paragraphRange(text, {selection.location, 0}).location; start < selection.end();) {
        const Lines::Bounds bounds = Lines::paragraphBounds(text, {start, 0});
        const QStringView content = text.sliced(start, bounds.contentEnd - start);
        const bool isTitle = title && title->contains(start), isPassed = isCode(start) || (isMultiLine && (isTitle || isSkippedAmongOthers(content)));
        // What leads the line stays outside the body, so marks are not put before it.
        const TextRange body = TextRange::between(start + EditedText::leadLength(content), bounds.contentEnd);
        // Moves on before the tests below, as their continue would otherwise meet the same line
        // again without end.
        start = bounds.end;
        if (isPassed || !body.intersects(selection))
            continue;
        // read may return the letters of more than the line asked for. If the previous part
        // already covers this line, its flags are added to that part; a second part for the same
        // text would write it twice.
        const bool goesOn = !parts.empty() && parts.back().line.part.contains(body);
        Chosen part = goesOn ? std::move(parts.back()) : Chosen{read(body, isTitle), {}};
        if (goesOn)
            parts.pop_back();
        // A new part starts with no letter chosen. One that goes on keeps the flags of its earlier
        // lines, as its size stays the same.
        part.isChosen.resize(part.line.letters.size());
        const TextRange whole = widened(body.intersection(selection), part.line, kind);
        const auto &letters = part.line.letters;
        size_t first = part.line.indexAt(whole.location), end = part.line.indexAt(whole.end());
        // A backslash at a line's end stays there: in other programs it breaks the line.
        const bool isAtLineEnd = end == letters.size() || letters[end].unit == u'\n';
        // Takes one letter off the end if the condition holds: of the four letters of "foo\", only
        // the first three are chosen. A backslash that has a mark, as an escaped one does, remains
        // chosen.
        end -= kind != Kind::Code && isAtLineEnd && end > first && letters[end - 1].unit == u'\\' && letters[end - 1].marks.isEmpty();
        const bool hasText = std::any_of(letters.begin() + std::ptrdiff_t(first), letters.begin() + std::ptrdiff_t(end), [](const Letters::Letter &letter) { return !LetterRules::isBlank(letter.unit); });
        if (hasText)
            std::fill(part.isChosen.begin() + std::ptrdiff_t(first), part.isChosen.begin() + std::ptrdiff_t(end), true);
        // A line with nothing but blanks chosen adds no part. A part that goes on must be put back
        // even then, since it was taken off the list above and holds the choice of earlier lines.
        if (hasText || goesOn)
            parts.push_back(std::move(part));
    }
    return parts;
}

// One letter without the style, in whichever part, makes this false, so a mixed selection gains
// the style at the first toggle and loses it at the next. An empty list would give true; the
// callers return before that.
bool haveAll(const std::vector<Chosen> &parts, Kind kind)
{
    return std::ranges::all_of(parts, [kind](const Chosen &part) { return part.areAll([kind](const Letters::Letter &letter) { return isIn(letter, kind); }); });
}

/// In bold and italic, whose blanks look like any, those up to a neighbour that has it already belong to them, so that both become one
/// piece; what is written with underscores keeps its marks.
void joinNeighbours(Chosen &part, Kind kind)
{
    const auto &letters = part.line.letters;
    const auto isAlike = [&](size_t index) {
        const auto mark = std::ranges::find(letters[index].marks, kind, &Letters::Mark::kind);
        return mark != letters[index].marks.end() && !mark->open.startsWith(u'_');
    };
    size_t first = part.first(), end = part.end();
    // The search stops at line feeds, so pieces are joined within a line only.
    while (first > 0 && letters[first - 1].unit != u'\n' && LetterRules::isBlank(letters[first - 1].unit))
        --first;
    while (end < letters.size() && letters[end].unit != u'\n' && LetterRules::isBlank(letters[end].unit))
        ++end;
    // With "**a** b" and only "b" chosen, the blank before it is taken too because "a" is bold
    // with asterisks. All three letters then share the mark and can be written as "**a b**".
    if (first > 0 && isAlike(first - 1))
        std::fill(part.isChosen.begin() + std::ptrdiff_t(first), part.isChosen.begin() + std::ptrdiff_t(part.first()), true);
    if (end < letters.size() && isAlike(end))
        std::fill(part.isChosen.begin() + std::ptrdiff_t(part.end()), part.isChosen.begin() + std::ptrdiff_t(end), true);
}

/// In code, marks are letters: only an address is worth that. Around it stay the styles that all of it has.
void makeCode(Chosen &part)
{
    auto &letters = part.line.letters;
    // Tells which marks are worth keeping as letters: footnotes, and those with a letter or digit
    // in their signs. A link closed by "](page)" keeps its signs as text, while signs of
    // punctuation alone are dropped.
    const auto isText = [](const Letters::Mark &mark) {
        return mark.kind == Kind::Footnote || std::ranges::any_of(QString(mark.open + mark.close), [](QChar unit) { return unit.isLetterOrNumber(); });
    };
    // Inserts the units as chosen letters without marks and keeps the flags parallel to the
    // letters.
    const auto put = [&part, &letters](size_t index, const QString &text) {
        for (const QChar unit : text) {
            letters.insert(letters.begin() + std::ptrdiff_t(index), {unit.unicode()});
            part.isChosen.insert(part.isChosen.begin() + std::ptrdiff_t(index++), true);
        }
        return index;
    };
    for (size_t i = 0; i < letters.size(); ++i) {
        if (!part.isChosen[i])
            continue;
        // Walks over a copy, since the marks of this very letter are removed within the loop.
        for (const Letters::Mark &mark : Letters::Marks(letters[i].marks)) {
            const auto isSame = [&mark](const Letters::Letter &letter) { return std::ranges::any_of(letter.marks, [&mark](const Letters::Mark &other) { return LetterRules::areOne(mark, other); }); };
            if (LetterRules::isStyle(mark.kind) || mark.kind == Kind::Escape || mark.kind == Kind::Code)
                continue;
            // Looks for all letters under the same mark, in both directions from this one.
            size_t first = i, end = i;
            while (first > 0 && isSame(letters[first - 1]))
                --first;
            while (end < letters.size() && isSame(letters[end]))
                ++end;
            // A mark that also covers letters outside the choice stays a mark, because turning it
            // into text would change what was not selected.
            if (!std::all_of(part.isChosen.begin() + std::ptrdiff_t(first), part.isChosen.begin() + std::ptrdiff_t(end), [](char is) { return is; }))
                continue;
            for (size_t at = first; at < end; ++at)
                letters[at].marks.removeIf([&mark](const Letters::Mark &other) { return LetterRules::areOne(mark, other); });
            if (isText(mark)) {
                // The closing sign goes in first: inserting the opening one moves all later
                // letters, and end would no longer be right.
                put(end, mark.close);
                put(first, mark.open);
            }
        }
    }
    for (const InlineStyle &style : InlineStyles::all) {
        // With all of "a **b** c" chosen, bold is not on every letter and is removed; with "**a
        // b**" it is, and stays around the code. Code marks are removed in either case, because
        // styled() puts a new one on afterwards. Escapes go as well, since a backslash within code
        // is a plain letter.
        const bool isAround = part.areAll([&style](const Letters::Letter &letter) { return isIn(letter, style.kind); });
        for (size_t i = 0; i < letters.size(); ++i) {
            if (part.isChosen[i] && (!isAround || style.kind == Kind::Code))
                letters[i].marks.removeIf([&style](const Letters::Mark &mark) { return mark.kind == style.kind || mark.kind == Kind::Escape; });
        }
    }
}

// Gives nothing if the marks can't be written. Turning code on changes part itself, as its letters
// can become more and the caller's indices must fit what was written; blanks joined to a neighbour
// are flagged only in a copy, so the caller's selection doesn't grow by them.
std::optional<LetterMarks::Written> styled(Chosen &part, const InlineStyle &style, bool isOn)
{
    const QString sign = style.sign.toString();
    const bool isCode = style.kind == Kind::Code;
    if (isOn && isCode)
        makeCode(part);
    Chosen grown = part;
    if (isOn && (style.kind == Kind::Bold || style.kind == Kind::Italic))
        joinNeighbours(grown, style.kind);
    auto &letters = grown.line.letters;
    for (size_t i = 0; i < letters.size(); ++i) {
        // Line feeds carry no mark of the style, even in a part of several lines.
        if (!grown.isChosen[i] || letters[i].unit == u'\n')
            continue;
        // Takes off the old mark before adding a new one, so a letter that already had the style,
        // perhaps with other signs, doesn't get it twice.
        letters[i].marks.removeIf([&style](const Letters::Mark &mark) { return mark.kind == style.kind; });
        letters[i].isKept = false;
        if (isOn)
            letters[i].marks.append({style.kind, sign, sign});
    }
    return isCode ? LetterMarks::written(grown.line) : LetterMarks::renewed(grown.line, grown.first(), grown.end());
}

/// The chosen letters with a style, or without it. Where marks can't say it, they stay as they are.
EditResult restyled(const std::vector<Chosen> &parts, const InlineStyle &style, bool isOn, QStringView text)
{
    // The parts are in the order of the text, so first and last give the whole range. Passed-over
    // lines between them are copied as they stand.
    const TextRange replaced = parts.front().line.part.united(parts.back().line.part);
    QString output;
    qsizetype copied = replaced.location;
    TextRange after;
    for (const Chosen &chosen : parts) {
        const TextRange body = chosen.line.part;
        output += text.sliced(copied, body.location - copied);
        Chosen part = chosen;
        auto written = styled(part, style, isOn);
        if (!written) {
            // Goes back to the untouched part, because a failed attempt may have left letters or
            // marks changed in it.
            part = chosen;
            written = LetterMarks::asMeant(part.line);
        }
        // The place of this part in the new text: output holds what was written before it,
        // including signs added in earlier parts.
        const qsizetype start = replaced.location + output.size();
        if (&chosen == &parts.front())
            after.location = start + written->startOf[part.first()] - isIn(part.line.letters[part.first()], Kind::Escape); // a sign goes with its backslash
        // With a single part both branches run, and this one needs the location set just above.
        if (&chosen == &parts.back())
            after.length = std::max<qsizetype>(0, start + written->endOf(part.end() - 1) - after.location);
        output += written->text;
        copied = body.end();
    }
    // Nothing changed, so there is no edit, only the selection. toggle() takes the absent edit as
    // the sign that the style could not be added.
    if (output == text.sliced(replaced.location, replaced.length))
        return {{}, after};
    return {TextReplacement{replaced, output}, after};
}

} // namespace

// Ranges must come in ascending order, as only the last one is compared. Touching ranges merge,
// too: {0, 5} and then {5, 3} become {0, 8}. This keeps the list sorted and without overlaps for
// intersects().
void InlineFormatting::CodePositions::add(TextRange range)
{
    if (!m_ranges.isEmpty() && m_ranges.back().end() >= range.location)
        m_ranges.back() = m_ranges.back().united(range);
    else
        m_ranges += range;
}

bool InlineFormatting::CodePositions::intersects(TextRange range) const
{
    // Finds the first range that ends after the given place. Earlier ones end too soon, and later
    // ones start further on, so testing this one is enough.
    const auto next = std::ranges::upper_bound(m_ranges, range.location, {}, &TextRange::end);
    return next != m_ranges.end() && next->intersects(range);
}

InlineFormatting::CodePositions InlineFormatting::codePositions(QStringView text)
{
    CodePositions result;
    // Front matter counts as code here, and comes first because add() needs ascending ranges.
    if (const qsizetype end = TitleLine::frontMatterEnd(text))
        result.add({0, end});
    // Spares parsing the lines where no fence can be.
    if (!text.contains(u"```") && !text.contains(u"~~~"))
        return result;
    const QList<MarkdownLine> lines = MarkdownParser::lines(text);
    const auto isCode = [](const MarkdownLine &line) { return line.kind.type == LineKind::CodeFence || line.kind.type == LineKind::Code; };
    for (const MarkdownLine &line : lines) {
        if (isCode(line))
            result.add(line.range);
    }
    const MarkdownLine &last = lines.back();
    // After a line end, the end of the text lies on a new, empty line, which is code only if the
    // fence is still open. Without one it belongs to the last line and is code if that is.
    const bool hasTerminator = last.range != last.contentRange;
    // A range of one place past the text, so that a caret at its very end is found within an open
    // block.
    if (hasTerminator ? last.endsInsideFence() : isCode(last))
        result.add({text.size(), 1});
    return result;
}

// Gives nothing if the marker names no style or no letters with text are chosen. The style is
// removed if all chosen letters have it, and added otherwise.
std::optional<EditResult> InlineFormatting::toggle(const QString &marker, TextRange selection, QStringView text, bool hasTitle, bool seesMarks)
{
    const InlineStyle *style = InlineStyles::written(marker);
    if (!style)
        return {};
    const DocumentStructure structure(text, TitleLine::frontMatterEnd(text));
    const LetterEdits::Note note = LetterEdits::Note::of(text, structure, hasTitle);
    const auto isCode = [&](qsizetype place) { // an item can open a block, too
        const StructureLine line = structure.lines[structure.lineIndex(place)];
        return line.codeBlock || FencedCode().read(text.sliced(line.start, line.contentLength)).type == FencedCode::Line::Opens;
    };
    // Reads either all marks or code alone. In the second case the signs of other marks are
    // letters like any, and become part of the code.
    const auto chosen = [&](bool readsAll) {
        return ::chosen(selection, text, hasTitle, style->kind, isCode, [&](TextRange body, bool isTitle) {
            return readsAll ? LetterEdits::lettersAt(note, body.end()) : Letters::read(text, body, {!isTitle, Letters::Rules::Code});
        });
    };
    // Who sees the marks of a text that becomes code means these, too.
    std::vector<Chosen> parts = chosen(style->kind != Kind::Code || !seesMarks);
    if (parts.empty())
        return {};
    const bool removes = haveAll(parts, style->kind);
    // Taking code off needs the other marks as marks again, so the text is read anew in full.
    if (removes && style->kind == Kind::Code)
        parts = chosen(true);
    // Asks whether at least one part has a letter with the style, so the test is turned round
    // twice: not all letters are without it.
    const EditResult result = restyled(parts, *style, !removes, text);
    // Some lines refuse a style that Markdown can't write there. They have no say in whether the others lose it.
    const bool isOn = std::ranges::any_of(parts, [style](const Chosen &part) {
        return !part.areAll([style](const Letters::Letter &letter) { return !isIn(letter, style->kind); });
    });
    // Take a bold line and one that can't become bold: adding changes nothing, and would do so at
    // each further toggle. As one line has the style, it is removed instead.
    return !removes && isOn && !result.edit ? restyled(parts, *style, false, text) : result;
}

// For "**ab**" at the start of a text, the caret goes from 6 to 4, from 4 or 5 to 6, from 2 to 0,
// and from 0 or 1 to 2. At 3, within the words, and outside such a span there is no result.
std::optional<EditResult> InlineFormatting::toggleAtCaret(const QString &marker, qsizetype given, QStringView text)
{
    const InlineStyle *style = InlineStyles::written(marker);
    if (!style || given < 0 || given > text.size())
        return {};
    const qsizetype caret = EditedText::within({given, 0}, text).location;
    const EditedText::Line line = EditedText::line(caret, text);
    const TextRange body = TextRange::between(line.range.location + EditedText::leadLength(line.text), line.contentsEnd);
    const QList<InlineSpan> spans = InlineAnalyzer::spans(text, body, true);
    // Both ends count as inside, so a caret right before or after the signs finds its span. Spans
    // without an opening sign have nothing to step over.
    const auto span = std::ranges::find_if(spans, [&](const InlineSpan &span) {
        return span.kind == style->kind && !span.open.isEmpty() && span.range.location <= caret && caret <= span.range.end();
    });
    if (span == spans.end())
        return {};
    const auto moved = [](qsizetype to) { return EditResult{{}, {to, 0}}; };
    // The order of these tests matters: the end of the span also lies at or after the closing
    // sign, and would otherwise lead to itself.
    if (caret == span->range.end())
        return moved(span->close.location);
    if (caret >= span->close.location)
        return moved(span->range.end());
    if (caret == span->open.end())
        return moved(span->range.location);
    if (caret < span->open.end())
        return moved(span->open.end());
    return {};
}

// Takes from a line the styles that the given spans already have, by kind. If the rest can't be
// written, the line comes back unchanged.
QString InlineFormatting::withoutStyles(const QList<InlineSpan> &around, const QString &line)
{
    Letters content = Letters::read(line, {0, line.size()}, {});
    for (Letters::Letter &letter : content.letters) {
        const auto isAround = [&around](const Letters::Mark &mark) { return LetterRules::isStyle(mark.kind) && std::ranges::find(around, mark.kind, &InlineSpan::kind) != around.end(); };
        // Only letters that lost no mark are kept as they were written.
        letter.isKept = letter.marks.removeIf(isAround) == 0;
    }
    const auto written = LetterMarks::written(content);
    return written ? written->text : line;
}

// Gives nothing if no letters with text are chosen. A style is set only if every part has it
// throughout, blanks aside.
std::optional<InlineStyles::Set> InlineFormatting::state(TextRange selection, QStringView text, const QList<MarkdownLine> &codeLines, bool hasTitle)
{
    const auto isCode = [&codeLines](qsizetype start) {
        // A binary search, so codeLines must be sorted by location. Only a line that starts
        // exactly at the given place counts.
        const auto line = std::ranges::lower_bound(codeLines, start, {}, [](const MarkdownLine &line) { return line.range.location; });
        return line != codeLines.end() && line->range.location == start
            && (line->kind.type == LineKind::CodeFence || line->kind.type == LineKind::Code);
    };
    // Bold stands for all styles but code here, as widened() and chosen() treat those alike.
    const std::vector<Chosen> parts = chosen(selection, text, hasTitle, Kind::Bold, isCode, [text](TextRange body, bool isTitle) { return Letters::read(text, body, {!isTitle}); });
    if (parts.empty())
        return {};
    InlineStyles::Set styles;
    // Code is always reported as off, even for a selection that lies wholly within it.
    for (const InlineStyle &style : InlineStyles::all)
        styles.set(style.kind, style.kind != Kind::Code && haveAll(parts, style.kind));
    return styles;
}
