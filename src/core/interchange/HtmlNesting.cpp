/*
 * Keeps a stack of the open elements while it reads HTML, and mends missing, crossed and surplus
 * end tags on the way. A subclass gets the result through text(), place(), enter() and leave().
 * Every enter() is followed by one leave() for the same element, since read() finally closes what
 * is still open. The text style in force is derived from the whole stack and changes with it.
 */
#include "core/interchange/HtmlNesting.h"

#include <algorithm>

using enum HtmlElement;

namespace {

/// Deeper than any text that people read; what nests deeper is read as if it didn't.
constexpr qsizetype deepest = 500;

bool isOfTable(HtmlElement element) { return element == Table || element == Row || element == Cell; }

/// The style of the text in an element, given the style around it.
RunStyle within(const OpenElement &open, RunStyle style)
{
    style.bold |= open.element == Bold;
    style.italic |= open.element == Italic;
    style.strike |= open.element == Strike;
    style.code |= open.element == Code;
    if (!open.style.link.isEmpty())
        style.link = open.style.link;
    // Headings stand out by themselves.
    if (open.element != Heading && open.tag.name != u"th")
        open.style.applyTo(style);
    return style;
}

} // namespace

void HtmlNesting::read(QStringView html)
{
    HtmlReader reader(html);
    for (auto token = reader.next(); token != HtmlReader::Token::End; token = reader.next()) {
        if (token == HtmlReader::Token::Tag)
            reader.tag().isClosing ? close(reader.tag()) : open(reader.tag());
        else if (m_open.isEmpty() || m_open.last().element != Head)
            text(reader.text());
    }
    leaveTo(0);
}

void HtmlNesting::open(const HtmlTag &tag)
{
    const HtmlElement element = htmlElement(tag.name);
    // Comes before all else, so that the new element is placed and styled in the surroundings it
    // will really have.
    closeImplied(element);
    if (isVoid(element)) {
        place(element, tag);
        return;
    }
    if (m_open.size() == deepest) {
        // Elements beyond the limit are only counted, so that close() can pass over as many end
        // tags. A self-closing one has no end tag to wait for.
        m_ignored += !tag.isSelfClosing;
        return;
    }
    const HtmlStyle style = HtmlStyle::of(tag);
    // A tag that is just Block or Inline takes the kind that its style names, if that kind is of
    // the same sort. Any other tag keeps its own.
    const bool isByStyle = element == (isBlock(style.element) ? Block : Inline);
    OpenElement open{tag, isByStyle ? style.element : element, style};
    // The subclass may change the style here, so the element is stored and its style applied only
    // afterwards.
    enter(open);
    m_open.append(open);
    m_style = within(open, m_style);
    if (tag.isSelfClosing)
        leaveTo(m_open.size() - 1);
}

void HtmlNesting::close(const HtmlTag &tag)
{
    if (m_ignored > 0) {
        --m_ignored;
        return;
    }
    const HtmlElement element = htmlElement(tag.name);
    // Looks from the innermost element outwards. Any heading's end tag ends an open heading,
    // whatever its level. An end tag that finds nothing is dropped.
    for (qsizetype i = m_open.size() - 1; i >= 0; --i) {
        const OpenElement &open = m_open[i];
        if (open.tag.name == tag.name || (element == Heading && open.element == Heading)) {
            // The end of a block, or of Ruby, takes along all that was opened in it. The end of
            // other inline elements removes just that one, and what was opened inside stays in
            // force.
            isBlock(element) || element == Ruby ? leaveTo(i) : remove(i);
            return;
        }
        // What stands in a cell can't end what stands around it, nor can a row end one of the table around.
        if ((open.element == Cell && !isOfTable(element)) || (open.element == Table && isOfTable(element)))
            return;
    }
}

/// Ends what can't go on when an element of this kind begins.
void HtmlNesting::closeImplied(HtmlElement next)
{
    const auto isLast = [this](HtmlElement element) { return !m_open.isEmpty() && m_open.last().element == element; };
    if ((isLast(Head) && next != Void) || (isLast(Paragraph) && next == Paragraph))
        leaveTo(m_open.size() - 1);
    // A link can't hold another. Only the earlier link is taken out; bold or italic opened in it
    // goes on.
    if (next == Link && innermost(Link))
        remove(innermost(Link) - m_open.data());
    else if (next == Item)
        closeWithin(Item, List);
    else if (next == Row || next == Cell)
        closeWithin(next, Table);
}

// The search stops at the nearest `around` or table. An item in an inner list therefore leaves the
// item that holds this list open.
void HtmlNesting::closeWithin(HtmlElement element, HtmlElement around)
{
    for (qsizetype i = m_open.size() - 1; i >= 0 && m_open[i].element != around && m_open[i].element != Table; --i) {
        if (m_open[i].element == element) {
            leaveTo(i);
            return;
        }
    }
}

void HtmlNesting::leaveTo(qsizetype count)
{
    while (m_open.size() > count)
        remove(m_open.size() - 1);
}

/// Ends an element, which others that were opened in it may outlive, as in "<b><i></b></i>".
void HtmlNesting::remove(qsizetype index)
{
    // leave() runs between the two updates: the element is already off the stack, but style()
    // still includes it.
    const OpenElement closed = m_open.takeAt(index);
    leave(closed);
    // The style is built anew from the outermost element, because what one element added can't be
    // subtracted from the sum.
    m_style = {};
    for (const OpenElement &open : std::as_const(m_open))
        m_style = within(open, m_style);
}

// The pointer leads into m_open and holds only until an element is opened or closed.
OpenElement *HtmlNesting::innermost(HtmlElement element)
{
    for (qsizetype i = m_open.size() - 1; i >= 0 && m_open[i].element != Cell; --i) {
        if (m_open[i].element == element)
            return &m_open[i];
    }
    return nullptr;
}

// The innermost element that says anything about the width decides, even across the border of a
// cell.
bool HtmlNesting::isFixedWidth() const
{
    const auto named = std::find_if(m_open.rbegin(), m_open.rend(), [](const OpenElement &open) { return open.style.isFixedWidth.has_value(); });
    return named != m_open.rend() && *named->style.isFixedWidth;
}

qsizetype HtmlNesting::count(HtmlElement element) const
{
    // The cell or footnote at the border isn't counted itself, so a count of Cell is always 0.
    const auto around = std::find_if(m_open.rbegin(), m_open.rend(), [](const OpenElement &open) { return open.element == Cell || open.footnote; });
    return std::count_if(m_open.rbegin(), around, [element](const OpenElement &open) { return open.element == element; });
}
