/*
 * Draws a web page as a card of fixed size, and asks for its preview when painting, so that pages
 * nobody scrolls to are not fetched by this block.
 */
#include "ui/writing/embeds/LinkCardBlock.h"

#include "ui/writing/embeds/EmbedPainting.h"
#include "ui/media/LinkCard.h"
#include "ui/media/LinkPreviews.h"

LinkCardBlock::LinkCardBlock(EditorHost &host, const EmbedLine::WebPage &page)
    : DrawnCard(host, {560, 80})
    , m_page(page)
{
}

void LinkCardBlock::paint(QPainter &painter, const QRectF &rect) const
{
    LinkPreviews::shared().fetch(m_page.address); // somebody sees it now
    EmbedPainting::paintCard(painter, rect);
    LinkCard::paint(painter, rect, m_page.address, m_page.title);
}
