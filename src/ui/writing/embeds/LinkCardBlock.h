#pragma once

#include "ui/writing/embeds/DrawnCard.h"
#include "ui/writing/embeds/EmbedLine.h"

/// A web page by its title and picture.
class LinkCardBlock : public DrawnCard {
public:
    LinkCardBlock(EditorHost &host, const EmbedLine::WebPage &page);

    const EmbedLine::WebPage &page() const { return m_page; }

protected:
    void paint(QPainter &painter, const QRectF &rect) const override;

private:
    const EmbedLine::WebPage m_page;
};
