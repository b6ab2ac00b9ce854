/*
 * Turns a read-only text editor into a label that wraps, selects and grows with its text. It has
 * no scroll bars, so the layout must ask heightForWidth for the room that the wrapped lines need,
 * and tell asks for a new layout after a change.
 */
#include "ui/inspector/FactText.h"

#include <QApplication>
#include <QEvent>

#include <cmath>
#include <memory>

FactText::FactText(const QFont &font, QPalette::ColorRole colour) : m_colour(colour)
{
    setFont(font);
    setReadOnly(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    setFocusPolicy(Qt::ClickFocus);
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    document()->setDocumentMargin(0);
    viewport()->setAutoFillBackground(false);
    QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    takeColour();
}

void FactText::tell(const QString &text)
{
    // Setting the same text again would drop the selection.
    if (text == toPlainText())
        return;
    setPlainText(text);
    updateGeometry();
}

int FactText::heightForWidth(int width) const
{
    const std::unique_ptr<QTextDocument> text(document()->clone()); // the shown one keeps its lines
    text->setTextWidth(width);
    // Rounded up, as 30.2 pixels cut to 30 would clip the last line.
    return int(std::ceil(text->size().height()));
}

void FactText::changeEvent(QEvent *event)
{
    QTextEdit::changeEvent(event);
    if (event->type() == QEvent::PaletteChange)
        takeColour();
}

void FactText::takeColour()
{
    const QColor colour = QApplication::palette(this).color(m_colour);
    // setPalette brings another PaletteChange and so another call of this method; the comparison
    // ends that circle.
    if (palette().color(QPalette::Text) == colour)
        return;
    QPalette own; // the rest follows the appearance
    own.setColor(QPalette::Text, colour);
    setPalette(own);
}
