/*
 * Chooses what is painted beside or behind the text of a line. linePainter first asks
 * PainterChoice, which goes by title, drawn block and then the kind of the line, and fills a new
 * painter with colours, fonts and measures from the style. If that gives none, lines with inline
 * backgrounds or footnote marks share one common painter, and others get nothing. What a painter
 * shows, such as a fold or the active line, is copied when it is made, so a change of these needs
 * a new painter.
 */
#include "ui/note-editor/LinePainters.h"

#include "ui/note-editor/LineBlocks.h"
#include "ui/writing/LineMarks.h"
#include "ui/writing/LineDrawing.h"

using namespace Qt::StringLiterals;
using Kind = StructureLineKind;
using Painter = std::shared_ptr<const LinePainter>;

namespace {

/// Marks grow with the text.
qreal scale(const EditorStyle &style)
{
    // An indent unit of 24 gives 1, and one of 48 gives 2.
    return style.indentUnit / 24;
}

// Made for one line and used at once: it refers to the context, style and structure, which must
// outlive it.
class PainterChoice {
public:
    PainterChoice(const EditorContext &context, qsizetype index)
        : m_context(context)
        , m_style(context.style)
        , m_structure(context.lines.structure())
        , m_index(index)
        , m_line(m_structure.lines[index])
    {
    }

    Painter run() const
    {
        // The title goes before all else, so a title line written as a heading gets no fold mark,
        // even when its placeholder isn't needed.
        if (m_context.lines.isTitle(m_line))
            return titlePlaceholder();
        // A block that is drawn in place of its text is itself the painter and is shared, not made
        // anew.
        if (const PlacedBlock *placed = m_context.reveal.drawnBlock(m_line))
            return placed->block;
        switch (m_line.kind.type) {
        case Kind::Heading: return foldMark();
        case Kind::Bullet: return bullet();
        case Kind::Task: return task();
        case Kind::Quote: return m_line.callout ? callout(m_structure.callout(*m_line.callout)) : quote();
        case Kind::Footnote: return footnote();
        case Kind::Fence: case Kind::Code: return code();
        case Kind::Ordered: case Kind::Blank: case Kind::Body: case Kind::ImageRow: case Kind::TableRow: case Kind::TableRule:
        case Kind::Rule:
            break;
        }
        return {};
    }

private:
    bool showsMarker() const { return m_context.reveal.showsLineMarker(m_line); }
    bool isActive() const { return m_context.reveal.activeLine() == m_line.start; }

    Painter titlePlaceholder() const
    {
        // There is a title line here, because run has checked this line with isTitle.
        const TitleLine::Location &title = *m_context.lines.titleLine();
        // The placeholder stands in only as long as nothing is written behind the marker.
        if (m_context.titlePlaceholder.isEmpty() || title.marker.end() != title.line.end())
            return {};
        auto mark = std::make_shared<TitlePlaceholder>();
        mark->text = m_context.titlePlaceholder;
        mark->font = m_style.headingFont(1);
        mark->color = m_style.placeholder;
        mark->markerLength = title.marker.length;
        // A marker of one character or none leaves a gap of 0.3 of the font size, so 6 pixels at
        // 20; a longer one leaves none.
        mark->gap = title.marker.length > 1 ? 0 : mark->font.pixelSize() * 0.3;
        return mark;
    }

    Painter foldMark() const
    {
        if (!m_structure.sectionBody(m_index))
            return {};
        auto mark = std::make_shared<FoldMark>();
        mark->isFolded = m_context.folds.isFolded(m_line);
        // An open section shows its mark only on the active line; a folded one keeps it in view,
        // since text is hidden there.
        mark->isShown = mark->isFolded || isActive();
        mark->offset = m_style.foldMarkerOffset;
        mark->color = mark->isFolded ? m_style.accent : m_style.marker;
        return mark;
    }

    Bullet bullet(int level, qreal x) const { return {level, x, scale(m_style), m_style.accent}; }

    Painter bullet() const
    {
        auto mark = std::make_shared<BulletMark>();
        mark->bullet = bullet(m_line.level, m_line.level * m_style.indentUnit);
        return mark;
    }

    Painter task() const
    {
        auto mark = std::make_shared<TaskMark>();
        mark->isChecked = m_line.kind.checked;
        mark->x = m_line.level * m_style.indentUnit;
        mark->scale = scale(m_style);
        mark->fill = m_style.accent;
        mark->outline = m_style.secondary;
        return mark;
    }

    /// That of an item in a quote whose text begins at `x`.
    std::optional<Bullet> quotedBullet(qreal x) const
    {
        if (!m_line.quote || m_line.quote->list != QuoteNesting::List::Bullet)
            return {};
        // The level counts from where the quote's text begins: with that at 48, level 1 and a unit
        // of 24, the bullet's x is 72.
        return bullet(m_line.quote->listLevel, x + m_line.quote->listLevel * m_style.indentUnit);
    }

    /// The box of code in a quote whose text begins at `x`.
    Painter quotedCode(qreal x) const
    {
        if (!m_line.codeBlock)
            return {};
        // Compares the code block itself, as LineBlocks::edges would tell the ends of the quote or
        // callout around it, not those of the code.
        const auto isInBlock = [this](qsizetype line) {
            return line >= 0 && line < m_structure.lines.size() && m_structure.lines[line].codeBlock == m_line.codeBlock;
        };
        auto box = std::make_shared<CodeBox>();
        box->isFirst = !isInBlock(m_index - 1);
        box->isLast = !isInBlock(m_index + 1);
        box->left = x;
        box->color = m_style.codeBackground;
        return box;
    }

    // A quote line without nesting counts as one level deep.
    static int depth(const StructureLine &line) { return line.quote ? line.quote->depth : 1; }

    Painter quote() const
    {
        auto bars = std::make_shared<QuoteBars>();
        bars->depth = depth(m_line);
        // Bars join only lines of the same block; at its ends, the depth above or below keeps its
        // default.
        if (m_index > 0 && LineBlocks::areTogether(m_structure.lines[m_index - 1], m_line))
            bars->depthAbove = depth(m_structure.lines[m_index - 1]);
        if (m_index + 1 < m_structure.lines.size() && LineBlocks::areTogether(m_line, m_structure.lines[m_index + 1]))
            bars->depthBelow = depth(m_structure.lines[m_index + 1]);
        bars->step = m_style.indentUnit;
        bars->color = m_style.quoteBar;
        bars->font = m_style.body;
        // The text begins behind one indent step for each bar, which is where bullets and code
        // boxes start: at depth 2 and a unit of 24, that is 48.
        bars->bullet = quotedBullet(bars->depth * m_style.indentUnit);
        bars->ground = quotedCode(bars->depth * m_style.indentUnit);
        return bars;
    }

    Painter callout(const CalloutBlock &callout) const
    {
        const EditorStyle::Callout &colors = m_style.callout(callout.kind);
        auto marks = std::make_shared<CalloutMarks>();
        marks->isFirst = m_index == callout.firstLine;
        marks->isLast = m_index == callout.lastLine;
        marks->barColor = colors.accent;
        marks->iconColor = colors.text;
        marks->font = m_style.body;
        marks->indent = m_style.indentUnit;
        marks->scale = scale(m_style);
        // A callout has a single bar, so what is in it begins one step in.
        marks->bullet = quotedBullet(m_style.indentUnit);
        marks->ground = quotedCode(m_style.indentUnit);
        // The lines below the first have only bar, bullet and code box; symbol and title belong to
        // the first.
        if (!marks->isFirst)
            return marks;
        marks->symbol = EditorStyle::calloutSymbol(callout.kind);
        // A title is painted only while the marker is hidden and nothing is written behind it, as
        // it would otherwise lie over text. It is the one for the kind, or the name as written if
        // the kind isn't known. On the active line of a focused editor it takes the placeholder's
        // colour, because a title can be typed there.
        if (!showsMarker() && m_line.kind.marker >= m_line.contentLength) {
            const bool isBeingWritten = isActive() && m_context.reveal.isFocused();
            marks->title = {callout.kind ? Callout::title(*callout.kind) : callout.name, m_style.boldBody,
                            isBeingWritten ? m_style.placeholder : colors.text, m_line.kind.marker};
        }
        return marks;
    }

    Painter footnote() const
    {
        auto mark = std::make_shared<FootnoteNumber>();
        const auto number = m_structure.footnoteNumbers.constFind(m_structure.footnoteName(m_index));
        // Answers a mark without text rather than none, if the marker shows or the name has no
        // number. The line still has a painter then, so linePainter doesn't go on to the marks for
        // text.
        if (showsMarker() || number == m_structure.footnoteNumbers.cend())
            return mark;
        mark->text = QString::number(*number) + u'.';
        mark->font = m_style.footnote;
        mark->color = m_style.secondary;
        mark->indent = m_style.footnoteIndent(*number);
        return mark;
    }

    Painter code() const
    {
        const LineBlocks::Edges edges = LineBlocks::edges(m_structure, m_index);
        auto box = std::make_shared<CodeBox>();
        box->isFirst = edges.first;
        box->isLast = edges.last;
        // Only the last line has the padding below, so that the box has no gaps between its lines.
        box->bottomPadding = edges.last ? m_style.codeBottomPadding : 0;
        box->overhang = m_style.codeOverhang;
        box->color = m_style.codeBackground;
        return box;
    }

    const EditorContext &m_context;
    const EditorStyle &m_style;
    const DocumentStructure &m_structure;
    qsizetype m_index;
    const StructureLine m_line;
};

} // namespace

std::shared_ptr<const LinePainter> linePainter(const EditorContext &context, qsizetype line, const StyledParagraph &paragraph)
{
    if (Painter painter = PainterChoice(context, line).run())
        return painter;
    if (!LineDrawing::hasInlineBackgrounds(paragraph) && !LineDrawing::hasFootnoteMarks(paragraph))
        return {};
    // Holds nothing of any one line, so a single instance serves them all.
    static const Painter textMarks = std::make_shared<TextMarks>();
    return textMarks;
}
