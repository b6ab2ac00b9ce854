/*
 * Draws a label's text itself and asks for the colour at each paint, so that a new appearance
 * needs only a repaint.
 */
#pragma once

#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QLabel>
#include <QPainter>

/// A plain text in one of the program's colours, in every appearance.
class ThemedLabel : public QLabel {
public:
    ThemedLabel(const QString &text, const QFont &font, ThemedColor colour = Palette::secondaryText, QWidget *parent = nullptr)
        : QLabel(text, parent), m_colour(colour)
    {
        // Otherwise QLabel could take a text with tags for rich text and measure something other
        // than what is drawn below.
        setTextFormat(Qt::PlainText);
        setFont(font);
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setPen(m_colour());
        painter.drawText(contentsRect(), int(alignment()) | (wordWrap() ? Qt::TextWordWrap : 0), text());
    }

private:
    const ThemedColor m_colour;
};
