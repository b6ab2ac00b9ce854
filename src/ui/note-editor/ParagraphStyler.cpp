/*
 * Turns one line of the structure into a styled paragraph. The line as a whole comes first: its
 * kind settles font, colour, indents and spacing, and the edges of its block or a drawn block may
 * then change the spacing. That result becomes the base for the text, in which markers are hidden,
 * recoloured or filled with a tab before inline spans and spelling marks are laid over it. Offsets
 * inside the text count from the start of the line, those of spans and caret from the start of the
 * note, hence the many shifts. Syntax colours for code are a separate pass over a finished
 * paragraph.
 */
#include "ui/note-editor/ParagraphStyler.h"

#include "core/markdown/CodeFence.h"
#include "core/markdown/InlineSyntax.h"
#include "base/ReadingDirection.h"
#include "base/Trim.h"
#include "ui/text/TextMeasure.h"
#include "ui/writing/EnglishSpelling.h"
#include "ui/writing/InlineStyling.h"
#include "ui/note-editor/EditorManner.h"
#include "ui/note-editor/LineBlocks.h"
#include "ui/note-editor/TableLines.h"

#include <cmath>
#include <utility>

using Kind = StructureLineKind;

namespace {

// Serves one line and a single call of `run`, which moves `m_paragraph` out. The line is a copy,
// but context, style and structure are references and have to outlive it.
class LineStyler {
public:
    LineStyler(const EditorContext &context, qsizetype index, qreal width)
        : m_context(context)
        , m_style(context.style)
        , m_structure(context.lines.structure())
        , m_index(index)
        , m_line(m_structure.lines[index])
        , m_width(width)
    {
    }

    StyledParagraph run()
    {
        // Defaults of a body line. Kinds that need nothing else, such as blank lines and rules,
        // keep them.
        m_font = m_style.body;
        m_color = m_style.text;
        m_paragraph.lineHeight = m_style.lineHeight;
        m_paragraph.spaceAfter = m_style.bodySpaceAfter;
        m_paragraph.tabInterval = m_style.indentUnit;
        m_paragraph.direction = direction();
        styleParagraph();
        // Has to follow `styleParagraph`, since it replaces the spacing set there at the edges of
        // a block. A placed block comes after both and has the last word.
        spaceBlock();
        const PlacedBlock *placed = m_context.blocks.at(m_line.start);
        if (placed)
            placed->block->setSpacing(m_paragraph);

        // The font is known only now, after the kind of the line has chosen it. From here on
        // `m_font` and `m_color` may still be read, `m_paragraph` no longer.
        m_paragraph.font = m_font;
        StyledParagraph styled(m_context.store.view(m_line.range()).toString(), {.font = m_font, .color = m_color});
        styled.style = std::move(m_paragraph);
        if (m_context.reveal.drawnBlock(m_line))
            placed->block->replaceText(styled, m_line.contentLength, m_width);
        else if (placed)
            recolor(styled, {0, m_line.contentLength}, m_style.marker);
        else if (TableLines::mode(m_context, m_line) != TableMode::Grid)
            TableLines::style(m_context, m_index, m_width, styled);
        else if (m_line.contentLength > 0)
            styleText(styled);
        return styled;
    }

private:
    qreal unit() const { return m_style.indentUnit; }
    bool showsMarker() const { return m_context.reveal.showsLineMarker(m_line); }
    std::optional<CalloutBlock> callout() const { return m_line.callout ? std::optional(m_structure.callout(*m_line.callout)) : std::nullopt; }

    // The line as a whole

    ParagraphStyle::Direction direction() const
    {
        using Direction = ParagraphStyle::Direction;
        // Code reads from left to right whatever letters stand in it, also inside a quote.
        if (m_line.codeBlock)
            return Direction::LeftToRight;
        return LineBlocks::startsAtRight(m_structure, m_index, m_context.store.text()) ? Direction::TextOrRightToLeft : Direction::Text;
    }

    void styleParagraph()
    {
        switch (m_line.kind.type) {
        case Kind::Heading: heading(); break;
        case Kind::Bullet: case Kind::Task: item(m_line.level * unit()); break;
        case Kind::Ordered: orderedItem(); break;
        case Kind::Quote:
            callout() ? calloutLine(*callout()) : quote();
            // Comes second because it builds on the indent that the quote or callout has just set.
            if (m_line.codeBlock)
                quotedCode();
            break;
        case Kind::Footnote: footnote(); break;
        case Kind::Fence: case Kind::Code: code(); break;
        case Kind::Body:
            if (m_line.kind.ofFootnote)
                restOfFootnote();
            break;
        case Kind::Blank: case Kind::Rule: case Kind::ImageRow: case Kind::TableRow: case Kind::TableRule: break;
        }
    }

    void indent(qreal first, qreal others)
    {
        m_paragraph.firstLineIndent = first;
        m_paragraph.headIndent = others;
    }

    /// The text of a list item stands at a tab stop behind its mark, and its further lines below it.
    void item(qreal start)
    {
        // With a unit of 24, an item at level 1 has its mark at 24 and its text at 48. `marker`
        // turns the blank behind the mark into the tab that leads there.
        indent(start, start + unit());
        m_paragraph.tabStops = {start + unit()};
        m_paragraph.spaceAfter = m_style.listSpaceAfter;
    }

    /// Numbers end where their texts begin, unless they are too wide for that.
    void orderedItem()
    {
        const qreal start = m_line.level * unit();
        item(start);
        // The last unit of the marker is the blank, which is left out here; the `max` keeps the
        // range from turning negative.
        const TextRange digits = TextRange::between(m_line.kind.indent, std::max(m_line.kind.indent, m_line.kind.marker - 1));
        const qreal number = m_style.numberWidth(m_context.store.view(digits.shifted(m_line.start)));
        const qreal width = number + m_style.spaceWidth;
        // With a unit of 24, a number 14 wide and a space of 4, the number starts at 6, ends at 20
        // and its text stands at 24. A number 30 wide starts at 0 and pushes its text to 34.
        m_paragraph.firstLineIndent = start + std::max(0.0, unit() - width);
        m_paragraph.headIndent = start + (number + unit() / 24 <= unit() ? unit() : width); // up to 99: the point leaves some room itself
        m_paragraph.tabStops = {m_paragraph.headIndent};
    }

    void heading()
    {
        const int level = m_line.kind.level;
        m_font = m_style.headingFont(level);
        m_paragraph.lineHeight = m_style.headingLineHeight(level);
        // The first line of a note has nothing above it to keep away from.
        m_paragraph.spaceBefore = m_index == 0 ? 0 : m_style.headingSpaceBefore[EditorStyle::headingIndex(level)];
        m_paragraph.spaceAfter = m_style.headingSpaceAfter;
    }

    void quote()
    {
        m_color = m_style.secondary;
        // A quote without nesting counts as one level deep. With a unit of 24, depth 2 starts at
        // 48; a list at level 1 in it has its mark at 72 and its text at 96.
        const qreal start = (m_line.quote ? m_line.quote->depth : 1) * unit();
        indent(start, start);
        quotedItem(start);
    }

    void quotedItem(qreal start)
    {
        // Without a list in the quote, the indents the caller has set stay as they are.
        if (!m_line.quote || !m_line.quote->list)
            return;
        start += m_line.quote->listLevel * unit();
        indent(start, start + unit());
        m_paragraph.tabStops = {start + unit()};
    }

    void calloutLine(const CalloutBlock &callout)
    {
        const bool isHead = m_index == callout.firstLine;
        // Further rows of a long head go back to one unit, below the icon.
        indent(isHead ? 2 * unit() : unit(), unit()); // the head's icon
        quotedItem(unit());
        if (isHead) {
            m_font = m_style.boldBody;
            m_color = m_style.callout(callout.kind).text;
            // A callout of a single line needs no gap between head and text.
            if (callout.lastLine > callout.firstLine)
                m_paragraph.spaceAfter = 4;
        } else if (m_index != callout.lastLine && !m_line.codeBlock && m_line.kind.marker >= m_line.contentLength) {
            // A line with nothing behind its quote marker is a mere gap between paragraphs, so it
            // is lower: a line height of 26 becomes 12. Code keeps its full lines.
            m_paragraph.lineHeight = std::round(m_style.lineHeight * 0.45);
        }
    }

    void quotedCode()
    {
        m_font = m_style.code;
        m_paragraph.lineHeight = m_style.codeLineHeight;
        // Both arguments are worked out before `indent` stores anything, so both add to the same
        // old value: 24 becomes 36 twice.
        indent(m_paragraph.headIndent + unit() / 2, m_paragraph.headIndent + unit() / 2);
    }

    void footnoteText()
    {
        m_font = m_style.footnote;
        m_color = m_style.secondary;
        m_paragraph.lineHeight = std::round(m_style.lineHeight * 0.88);
        m_paragraph.spaceAfter = m_style.listSpaceAfter;
    }

    void footnote()
    {
        footnoteText();
        // With the marker shown, the text follows it in the line, and no room is kept for a
        // number.
        if (showsMarker())
            return;
        // A footnote that has no number gets the indent of number 1.
        const int number = m_structure.footnoteNumbers.value(m_structure.footnoteName(m_index), 1);
        const qreal start = m_style.footnoteIndent(number);
        indent(start, start);
    }

    /// Further paragraphs stand below the first one.
    void restOfFootnote()
    {
        footnoteText();
        const QStringView text = m_context.store.view(m_line.contentRange());
        const qreal start = m_style.footnoteIndent(1);
        // The blanks stay in the text and take up width, so the first row is indented by the rest
        // alone: 8 when the text starts at 20 and the blanks measure 12. A tab gets there by the
        // tab stop, so nothing is added.
        const qreal blanks = text.startsWith(u'\t') ? start : TextMeasure::width(Trim::leadingSpacesAndTabs(text).toString(), m_font);
        indent(std::max(0.0, start - blanks), start);
        m_paragraph.tabStops = {start};
    }

    void code()
    {
        m_font = m_style.code;
        m_paragraph.lineHeight = m_style.codeLineHeight;
        m_paragraph.spaceAfter = 0;
        m_paragraph.tailIndent = -m_style.codeTailIndent;
        indent(m_style.codeIndent, m_style.codeIndent);
        if (m_line.kind.type != Kind::Fence)
            return;
        m_color = m_style.marker;
        // The block above is compared, not just whether there is one: two code blocks may follow
        // each other directly.
        const bool opens = m_index == 0 || m_structure.lines[m_index - 1].codeBlock != m_line.codeBlock;
        if (opens && !m_context.reveal.showsFence(m_index))
            indent(0, 0);
    }

    /// What stands between a block and the text around it.
    void spaceBlock()
    {
        const bool isQuote = m_line.kind.type == Kind::Quote;
        if (!m_line.codeBlock && !isQuote && !m_line.kind.isListItem())
            return;
        const LineBlocks::Edges edges = LineBlocks::edges(m_structure, m_index);
        // Items come before the test for code and quotes: they get a gap below the last one, and
        // none above the first.
        if (m_line.kind.isListItem()) {
            if (edges.last)
                m_paragraph.spaceAfter = m_style.listBlockSpaceAfter;
            return;
        }
        // Code in a quote is spaced as a quote, without the padding of a box. A block of one line
        // is first and last and gets both gaps.
        const EditorTheme::Spacing space = isQuote ? m_style.quoteBlockSpace : m_style.boxSpace;
        if (edges.first)
            m_paragraph.spaceBefore = space.before;
        if (edges.last)
            m_paragraph.spaceAfter = space.after + (isQuote ? 0 : m_style.codeBottomPadding);
    }

    // Its text

    static void recolor(StyledParagraph &styled, TextRange range, const QColor &color)
    {
        if (range.length > 0)
            styled.restyle(range, [&color](CharStyle &style) { style.color = color; });
    }

    void hide(StyledParagraph &styled, qsizetype start, qsizetype end) const
    {
        if (end > start)
            styled.hide(TextRange::between(start, end));
    }

    void styleText(StyledParagraph &styled) const
    {
        // The kinds that return here have no inline syntax to style; a fence is at most hidden.
        switch (m_line.kind.type) {
        case Kind::Fence:
            if (!m_context.reveal.showsFence(m_index))
                hide(styled, 0, m_line.contentLength);
            return;
        case Kind::Code: case Kind::Blank: case Kind::Rule: case Kind::TableRow: case Kind::TableRule:
            return;
        default:
            break;
        }
        // Markers come first, because the spans are styled on top of what is left of the line.
        marker(styled);
        // The quote marker has been dealt with above, so just the fence behind it vanishes. It
        // holds no prose, and spans and spelling are skipped.
        if (m_line.kind.isQuotedFence && !m_context.reveal.showsFence(m_index))
            return hide(styled, m_line.kind.marker, m_line.contentLength);
        if (m_line.kind.type == Kind::Bullet || m_line.kind.type == Kind::Ordered)
            fenceOfItem(styled);
        const QList<InlineSpan> spans = m_context.reveal.inlineSpans(m_line);
        // Must come before the spans are styled; afterwards the cuts would save nothing.
        cutAtMarkers(styled, spans);
        const bool isInRightToLeft = !spans.isEmpty() && readingDirection(styled.text()) == Qt::RightToLeft;
        for (const InlineSpan &span : spans)
            styleInline(m_style, styled, m_line.start, span, m_font,
                        {m_context.reveal.isRevealed(span), footnoteNumber(span), missingFile(span), isInRightToLeft});
        spaceBoxes(styled);
        if (m_style.checksSpelling && !m_line.codeBlock)
            markMistakes(styled, spans);
    }

    /// An item that begins with code has nothing else to show beside its marker.
    void fenceOfItem(StyledParagraph &styled) const
    {
        const TextRange text = TextRange::between(m_line.kind.marker, m_line.contentLength);
        // What follows the marker is tested as if it were a line of its own. An ordinary item is
        // left as it is.
        if (!CodeFence::opening(m_context.store.view(text.shifted(m_line.start))))
            return;
        styled.restyle(text, [this](CharStyle &style) {
            style.font = m_style.code;
            style.color = m_style.marker;
        });
    }

    /// Only prose is checked, and no word that is still being written: the caret stands behind it.
    void markMistakes(StyledParagraph &styled, const QList<InlineSpan> &spans) const
    {
        const TextRange caret = m_context.caret.selection;
        // The line break is cut off. The words count from the start of the line: `place` is for
        // comparing with spans and caret, `word` for styling.
        for (const TextRange &word : EnglishSpelling::mistakes(QStringView(styled.text()).first(m_line.contentLength))) {
            const TextRange place = word.shifted(m_line.start);
            const bool isProse = std::none_of(spans.begin(), spans.end(), [&](const InlineSpan &span) {
                using Span = InlineSpan::Kind;
                const bool isText = span.kind == Span::Bold || span.kind == Span::Italic || span.kind == Span::Strike || span.kind == Span::Highlight;
                // Ranges that merely touch don't overlap: a word at 5 to 9 is still prose beside a
                // code span that starts at 9. Emphasis doesn't count, as its text is prose too.
                return !isText && span.range.location < place.end() && place.location < span.range.end();
            });
            // A selection spares no word, nor does a caret inside one; the caret must stand
            // exactly at its end.
            if (!isProse || (caret.isEmpty() && caret.location == place.end()))
                continue;
            styled.restyle(word, [this](CharStyle &style) {
                style.underline = style.wavy = true;
                style.underlineColor = m_style.mistake;
            });
        }
    }

    std::optional<MissingFile> missingFile(const InlineSpan &span) const
    {
        return m_context.manner.marksMissingFiles ? MissingFile::behind(span, m_context.store.view(m_line.contentRange()), m_context.folder) : std::nullopt;
    }

    QString footnoteNumber(const InlineSpan &span) const
    {
        // Empty for other spans, and where syntax is always shown. Each footnote span must carry a
        // target, which is read below without a test.
        if (span.kind != InlineSpan::Kind::Footnote || m_context.reveal.mode() == SyntaxReveal::Mode::Always)
            return {};
        const auto number = m_structure.footnoteNumbers.constFind(*span.target);
        // A mark whose footnote is not in the table shows its own name instead of a number.
        return number == m_structure.footnoteNumbers.cend() ? *span.target : QString::number(*number);
    }

    /// Spans come by precedence, not in order: in a line with thousands, each would move all the runs behind it.
    void cutAtMarkers(StyledParagraph &styled, const QList<InlineSpan> &spans) const
    {
        if (spans.size() < 100)
            return;
        QList<qsizetype> edges;
        edges.reserve(5 * spans.size());
        for (const InlineSpan &span : spans) {
            // For `**word**` at 4 these are 4, 5, 6, 10 and 12: the start, the unit behind it,
            // both inner ends of the markers and the end.
            const qsizetype start = span.range.location - m_line.start;
            // The first unit may carry a symbol.
            edges << start << start + 1 << span.open.end() - m_line.start << span.close.location - m_line.start << start + span.range.length;
            // Markup in HTML has parts inside the tag that are styled apart, so their edges are
            // cut as well. Matches count from the start of the span, hence the added `start`.
            if (span.kind != InlineSpan::Kind::Html)
                continue;
            InlineSyntax::htmlPartRegex().forEach(QStringView(styled.text()).sliced(start, span.range.length), [&](const Pattern::Match &match) {
                for (int group = 1; group <= 3; ++group) {
                    if (const auto part = match.group(group))
                        edges << start + part->location << start + part->end();
                }
                return true;
            });
        }
        // The edges are neither sorted nor unique here: `*a*` at 0 gives 0, 1, 1, 2 and 3.
        styled.cut(std::move(edges));
    }

    void marker(StyledParagraph &styled) const
    {
        // For `  - item` these are 2 and 4: the blanks at 0 and 1 are hidden, the mark at 2 turns
        // transparent, the blank at 3 becomes a tab, and the text begins at 4.
        const qsizetype indent = m_line.kind.indent;
        const qsizetype end = m_line.kind.marker;
        switch (m_line.kind.type) {
        case Kind::Heading:
        case Kind::Footnote:
            if (showsMarker())
                recolor(styled, {0, end}, m_style.marker);
            else
                hide(styled, 0, end);
            return;
        case Kind::Bullet:
            hide(styled, 0, indent);
            recolor(styled, {indent, 1}, Qt::transparent); // the mark is drawn
            // Takes the place of the blank, one unit for one, so offsets behind it stay right. The
            // text jumps to the tab stop of the paragraph.
            styled.fill({end - 1, 1}, u'\t');
            return;
        case Kind::Ordered:
            hide(styled, 0, indent);
            recolor(styled, TextRange::between(indent, end), m_style.accent);
            styled.fill({end - 1, 1}, u'\t');
            return;
        case Kind::Task:
            // Hides indentation, mark and box in one go, leaving the last unit for the tab.
            hide(styled, 0, end - 1);
            styled.fill({end - 1, 1}, u'\t');
            // An item that is checked but still empty has no text to strike out.
            if (m_line.kind.checked && m_line.contentLength > end)
                styled.restyle(TextRange::between(end, m_line.contentLength), [this](CharStyle &style) {
                    style.color = m_style.secondary;
                    style.strike = true;
                });
            return;
        case Kind::Quote:
            quoteMarker(styled, end);
            return;
        default:
            return;
        }
    }

    void quoteMarker(StyledParagraph &styled, qsizetype end) const
    {
        const auto keyword = m_context.reveal.calloutMarker(m_line);
        if (keyword && showsMarker()) {
            // The keyword's place counts from the start of the note. What stands before it is
            // hidden even while the keyword is shown.
            const qsizetype start = keyword->location - m_line.start;
            hide(styled, 0, start);
            if (end > start)
                styled.restyle(TextRange::between(start, end), [this](CharStyle &style) {
                    style.color = m_style.marker;
                    // The head of a callout is bold; its keyword goes back to the body font while
                    // it is shown.
                    style.font = m_style.body;
                });
            return;
        }
        // Without a list there is nothing to keep of the marker. A callout's keyword that isn't
        // shown vanishes with it.
        if (!m_line.quote || !m_line.quote->list || keyword)
            return hide(styled, 0, end);
        const qsizetype mark = m_line.quote->listMarkStart;
        hide(styled, 0, mark);
        // As in a list outside a quote, a bullet keeps its place unseen, while a number shows in
        // the accent colour.
        if (*m_line.quote->list == QuoteNesting::List::Bullet)
            recolor(styled, {mark, 1}, Qt::transparent);
        else
            recolor(styled, TextRange::between(mark, end - 1), m_style.accent);
        styled.fill({end - 1, 1}, u'\t');
    }

    const EditorContext &m_context;
    const EditorStyle &m_style;
    const DocumentStructure &m_structure;
    qsizetype m_index;
    const StructureLine m_line;
    qreal m_width;

    QFont m_font;
    QColor m_color;
    ParagraphStyle m_paragraph;
};

} // namespace

// `line` must be an index into the current lines. Nothing is kept between calls, so a change of
// caret, style or structure shows as soon as the line is asked for again.
StyledParagraph styledLine(const EditorContext &context, qsizetype line, qreal width)
{
    return LineStyler(context, line, width).run();
}

// Works on a paragraph that `styledLine` has made, and changes nothing but colours, so the
// measured width of the text stays the same.
void colorCode(const EditorContext &context, qsizetype index, StyledParagraph &styled)
{
    const StructureLine &line = context.lines.lines()[index];
    if (line.kind.type != StructureLineKind::Code)
        return;
    const QList<QColor> &colors = context.style.codeColors;
    for (const CodeColors::Run &run : context.codeColors.runs(index)) {
        // A kind without a colour in the style keeps the base colour. A run that reaches past the
        // content is left out as a whole, not cut short.
        if (run.kind >= 0 && run.kind < colors.size() && run.range.end() <= line.contentLength)
            styled.restyle(run.range, [&](CharStyle &style) { style.color = colors[run.kind]; });
    }
}
