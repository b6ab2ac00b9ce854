/*
 * Turns parsed spans of Markdown into character styles on the paragraph of one line. styleInline
 * builds a SpanStyler for one span, which moves the span's document offsets to offsets in the
 * line, restyles the content by kind and then recolours or hides the markers. Spans may overlap,
 * so a later one changes styles that an earlier one has left, and some kinds look at what is
 * already there. spaceBoxes reads the finished runs and widens signs at the edges of boxes, so it
 * has to come after all spans. Replaced signs keep their place in the line, so offsets stay valid
 * throughout.
 */
#include "ui/writing/InlineStyling.h"

#include "core/markdown/CodeTokenizer.h"
#include "core/markdown/InlineSyntax.h"
#include "ui/writing/InlineIcons.h"
#include "ui/writing/LineDrawing.h"
#include "ui/media/FileSymbol.h"
#include "ui/text/TextMeasure.h"

#include <QHash>
#include <QTextBoundaryFinder>

#include <algorithm>
#include <cmath>

using namespace Qt::StringLiterals;
using Kind = InlineSpan::Kind;

namespace {

/// Bold or italic versions, each made once: a font of its own for every run would be looked up every time.
const QFont &withTrait(const QFont &font, bool bold)
{
    // The hashes live as long as the program and have no lock, so calls have to come from one
    // thread. The returned reference points into a hash that a later call may grow: copy the font
    // before calling again.
    static QHash<QFont, QFont> boldFonts;
    static QHash<QFont, QFont> italicFonts;
    QHash<QFont, QFont> &fonts = bold ? boldFonts : italicFonts;
    auto known = fonts.find(font);
    if (known == fonts.end()) {
        QFont changed = font;
        if (bold)
            changed.setWeight(std::max(font.weight(), QFont::Bold));
        else
            changed.setItalic(true);
        known = fonts.insert(font, changed);
    }
    return *known;
}

// Styles one span during one call. It holds references to the span, the look and the base font, so
// it mustn't outlive them.
class SpanStyler {
public:
    SpanStyler(const EditorStyle &style, StyledParagraph &paragraph, qsizetype lineStart, const InlineSpan &span, const QFont &base,
               const SpanLook &look)
        : m_style(style)
        , m_look(look)
        , m_paragraph(paragraph)
        , m_span(span)
        , m_base(base)
        , m_whole(span.range.shifted(-lineStart))
        , m_open(span.open.shifted(-lineStart))
        , m_close(span.close.shifted(-lineStart))
        , m_content(TextRange::between(m_open.end(), m_close.location))
    {
    }

    void run()
    {
        // Cases that break go on to the common handling of the markers below; cases that return
        // have dealt with the whole span themselves.
        switch (m_span.kind) {
        case Kind::Bold:
        case Kind::Italic:
            change(m_content, [this](CharStyle &style) {
                if (!style.hidden)
                    style.font = withTrait(style.font, m_span.kind == Kind::Bold);
            });
            break;
        case Kind::Code:
            code();
            break;
        case Kind::Strike:
            change(m_content, [this](CharStyle &style) {
                style.strike = true;
                style.color = m_style.secondary;
            });
            break;
        case Kind::Highlight:
            change(m_content, [this](CharStyle &style) {
                // A background that is already there stays, so inline code styled before keeps its
                // own box inside a highlight.
                if (!style.background)
                    style.background = InlineBackground{m_style.highlight, pad()};
                // Text dimmed before, as by a strike, gets the full text colour back on the
                // highlight.
                if (style.color == m_style.secondary)
                    style.color = m_style.text;
            });
            break;
        case Kind::Link:
            // The badge needs a unit of the opening marker to stand in. Without one, the link
            // looks like any other.
            if (m_look.missing && !m_open.isEmpty())
                return missingLink();
            link(m_content);
            break;
        case Kind::WikiLink:
        case Kind::AngleLink:
            link(m_content);
            break;
        case Kind::Autolink:
            link(m_whole);
            return;
        case Kind::Tag:
            change(m_whole, [this](CharStyle &style) {
                style.color = m_style.tag;
                style.unbroken = true;
            });
            return;
        case Kind::PlainLink:
            recolor(m_whole, m_style.marker);
            return;
        case Kind::Footnote:
            footnote();
            return;
        case Kind::Escape:
            break;
        case Kind::Html:
            tag();
            return;
        case Kind::ImageText:
            picture();
            return;
        case Kind::Image: // as written
            if (m_look.missing)
                picture();
            return;
        }
        // This has to come before the loop, which would hide the markers that the isolating signs
        // are about to replace.
        if (m_span.kind == Kind::Code && !m_look.isRevealed && m_look.isInRightToLeft)
            return keepLeftToRight();
        for (const TextRange marker : {m_open, m_close}) {
            if (m_look.isRevealed)
                recolor(marker, m_style.marker);
            else if (!marker.isEmpty())
                m_paragraph.hide(marker);
        }
    }

private:
    /// Among Arabic, "--help" would read "help--". Signs without ink stand in place of its marks.
    void keepLeftToRight()
    {
        // U+2066 starts a left-to-right isolate and U+2069 ends one. They fill the markers instead
        // of being inserted, so the content doesn't move.
        m_paragraph.fill(m_open, QChar(0x2066));
        m_paragraph.fill(m_close, QChar(0x2069));
    }

    template <typename Change>
    void change(TextRange range, Change change)
    {
        // An empty range, such as the content between two adjoining markers, has nothing to
        // restyle.
        if (range.length > 0)
            m_paragraph.restyle(range, change);
    }
    void recolor(TextRange range, const QColor &color)
    {
        change(range, [&color](CharStyle &style) { style.color = color; });
    }
    /// Hidden markers leave the box more room.
    qreal pad() const { return m_look.isRevealed ? 1 : 4; }

    void link(TextRange range)
    {
        change(range, [this](CharStyle &style) {
            style.color = m_style.link;
            style.underline = true;
            style.underlineColor = m_style.linkUnderline;
        });
    }

    void code()
    {
        QFont font = m_style.code;
        // In larger text, code grows in proportion: with a body of 16, code of 14 becomes 21 in a
        // heading of 24. In smaller text it keeps its size.
        if (m_base.pixelSize() > m_style.bodySize)
            font.setPixelSize(int(std::round(font.pixelSize() * m_base.pixelSize() / m_style.bodySize)));
        change(m_content, [&](CharStyle &style) {
            style.font = font;
            style.color = m_style.inlineCodeText;
            style.background = InlineBackground{m_style.inlineCodeBackground, pad()};
        });
    }

    /// In the colours of code, so that what stands between tags can be read.
    void tag()
    {
        static constexpr std::pair<int, CodeTokenizer::Kind> parts[]{
            {1, CodeTokenizer::Kind::Type}, {2, CodeTokenizer::Kind::Number}, {3, CodeTokenizer::Kind::String}};
        // The expression sees only the tag, so its groups count from the tag's start and are
        // shifted back before recolouring.
        InlineSyntax::htmlPartRegex().forEach(QStringView(m_paragraph.text()).sliced(m_whole.location, m_whole.length), [this](const Pattern::Match &match) {
            for (const auto &[group, kind] : parts) {
                if (const auto part = match.group(group))
                    recolor(part->shifted(m_whole.location), m_style.codeColors[int(kind)]);
            }
            return true;
        });
    }

    void put(const std::shared_ptr<const TextAttachment> &icon, qsizetype place, qreal space)
    {
        // An attachment needs one unit of text to hang on. What was written there gives way to the
        // replacement sign, and the length stays the same.
        m_paragraph.fill({place, 1}, QChar::ObjectReplacementCharacter);
        change({place, 1}, [&](CharStyle &style) {
            // Callers may have hidden the whole marker or span before; without this the icon would
            // vanish with it. So hiding has to come first and put() last.
            style.hidden = false;
            style.attachment = icon;
            style.kern = space;
        });
    }

    /// What is wrong stands in place of the opening marker; where that shows, too, before it.
    void missingLink()
    {
        recolor(m_content, m_style.secondary);
        for (const TextRange marker : {m_open, m_close}) {
            if (m_look.isRevealed)
                recolor(marker, m_style.marker);
            else if (!marker.isEmpty())
                m_paragraph.hide(marker);
        }
        // The badge takes the place of the bracket itself, so with markers showing the bracket is
        // drawn again as the badge's suffix.
        const QString marker = m_look.isRevealed ? u"["_s : QString();
        put(InlineIcons::badge(m_look.missing->symbol, m_look.missing->problem(), m_base, m_style.secondary, {marker, m_style.marker}),
            m_open.location, m_look.isRevealed ? 0 : 4);
    }

    /// As it is written, with a symbol in front; of a missing one, only what is missing shows.
    void picture()
    {
        if (m_whole.length < 3)
            return;
        const auto &missing = m_look.missing;
        // With its source showing, a missing picture names just the problem, as the rest can be
        // read beside it; otherwise the badge carries the whole text.
        auto icon = missing ? InlineIcons::badge(missing->symbol, m_look.isRevealed ? missing->problem() : missing->text, m_base, m_style.secondary)
                            : InlineIcons::symbol(fileSymbol(m_span.target.value_or(QString())), m_base, m_style.secondary);
        if (missing && !m_look.isRevealed) {
            m_paragraph.hide(m_whole);
        } else {
            recolor(m_whole, m_style.secondary);
        }
        put(icon, m_whole.location, missing && !m_look.isRevealed ? 0 : 2);
    }

    /// A raised number in place of the reference.
    void footnote()
    {
        // Without a number the reference stays as it is written, since hiding it would leave
        // nothing to see.
        if (m_look.footnote.isEmpty())
            return;
        QFont font = m_base;
        font.setPixelSize(std::max(1, int(std::lround(m_base.pixelSize() * 0.7))));
        m_paragraph.hide(m_whole);
        // The reference is hidden, but its first unit carries the number and, as kerning, the room
        // for it: a number 5.3 wide gets 6 + 2 = 8. For a base of 16 pixels the number has 11 and
        // is raised by 6.
        m_paragraph.restyle({m_whole.location, 1}, [&](CharStyle &style) {
            style.footnoteMark = FootnoteMark{m_look.footnote, font, m_style.link, std::round(m_base.pixelSize() * 0.35)};
            style.kern = std::ceil(TextMeasure::width(m_look.footnote, font)) + 2;
        });
    }

    const EditorStyle &m_style;
    const SpanLook &m_look;
    StyledParagraph &m_paragraph;
    const InlineSpan &m_span;
    const QFont &m_base;
    TextRange m_whole;
    TextRange m_open;
    TextRange m_close;
    TextRange m_content;
};

/// All units of the last sign in a part of a text: one alone has no look.
TextRange lastSign(QStringView text, TextRange part)
{
    // Only the last 40 units are searched, so that a long run doesn't cost a search through all of
    // it.
    constexpr qsizetype longest = 40;
    constexpr char16_t joiner = 0x200D;
    const QStringView end = text.sliced(part.location, part.length).last(std::min(part.length, longest));
    QTextBoundaryFinder signs(QTextBoundaryFinder::Grapheme, end.data(), end.size());
    signs.toEnd();
    qsizetype start = signs.toPreviousBoundary();
    // A joiner before the boundary means that the sign goes on to the left, as in an emoji made of
    // several, so the search steps back further.
    while (start > 1 && end[start - 1] == joiner)
        start = signs.toPreviousBoundary();
    // The boundary counts from the searched end, not from the part. For a part from 10 to 60 and a
    // boundary at 38 of 40, the sign is 58 to 60. Having found no boundary gives -1, which becomes
    // 0.
    return TextRange::between(part.end() - end.size() + std::max<qsizetype>(0, start), part.end());
}

} // namespace

void styleInline(const EditorStyle &style, StyledParagraph &paragraph, qsizetype lineStart, const InlineSpan &span, const QFont &base,
                 const SpanLook &look)
{
    SpanStyler(style, paragraph, lineStart, span, base, look).run();
}

void spaceBoxes(StyledParagraph &paragraph)
{
    const QList<StyledParagraph::Run> &runs = paragraph.runs();
    if (std::ranges::none_of(runs, [](const StyledParagraph::Run &run) { return run.style.background.has_value(); }))
        return;
    // Places are collected first and restyled afterwards, because restyling changes the very runs
    // that the loop goes through.
    QList<TextRange> spaced;
    const StyledParagraph::Run *before = nullptr;
    for (const StyledParagraph::Run &run : runs) {
        // Hidden markers between a box and its neighbour are passed over, so that "before" is the
        // run that is seen next to this one.
        if (run.style.hidden)
            continue;
        // Just one of the two has a background, so a box begins or ends here. Two boxes side by
        // side are no such edge.
        if (before && before->style.background.has_value() != run.style.background.has_value()) {
            const InlineBackground &box = before->style.background ? *before->style.background : *run.style.background;
            // "beside" is the unit outside the box: the first of this run when the box ends here,
            // the last of the run before when it begins here.
            const qsizetype last = before->range.end() - 1, beside = before->style.background ? run.range.location : last;
            // A pad of 1 means that the markers show and part the box from the text already. The
            // room goes behind the last sign before the edge, which lies inside the box when the
            // box ends there.
            if (box.pad > 1 && LineDrawing::needsRoom(paragraph.text()[beside], beside == last))
                spaced += lastSign(paragraph.text(), before->range);
        }
        before = &run;
    }
    for (const TextRange sign : std::as_const(spaced))
        paragraph.restyle(sign, [](CharStyle &style) { style.kern = LineDrawing::roomForBox; });
}
