/*
 * A line edit that shows a short note at its right end and reports Return through confirmed().
 * While an input method has preedit text, Return and Escape are held back.
 */
#include "ui/writing/FindField.h"

#include "ui/text/ComposedLetters.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/Palette.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

constexpr int noteMargin = 8;

} // namespace

FindField::FindField(const QString &prompt, QWidget *parent) : QLineEdit(parent)
{
    setValidator(new ComposedLetters(this));
    setFont(Fonts::interface());
    setPlaceholderText(prompt);
    setAccessibleName(prompt);
    setMinimumWidth(100);
}

void FindField::setNote(const QString &note)
{
    m_note = note;
    setAccessibleDescription(note);
    // Measured in the font that paintEvent() draws with, so the typed text ends before the note. A
    // note 40 wide takes a margin of 48; an empty one takes none.
    const int width = QFontMetrics(Fonts::interface(11)).horizontalAdvance(note);
    setTextMargins(0, 0, note.isEmpty() ? 0 : width + noteMargin, 0);
    update();
}

void FindField::paintEvent(QPaintEvent *event)
{
    QLineEdit::paintEvent(event);
    QPainter painter(this);
    painter.setFont(Fonts::interface(11));
    painter.setPen(Palette::secondaryText());
    painter.drawText(rect().adjusted(0, 0, -noteMargin, 0), Qt::AlignRight | Qt::AlignVCenter, m_note);
}

void FindField::keyPressEvent(QKeyEvent *event)
{
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // The event stays accepted, so Escape doesn't travel up and close the bar.
    if (m_isComposing && (isReturn || event->key() == Qt::Key_Escape))
        return; // some input methods let their keys through
    if (isReturn)
        emit confirmed(event->modifiers());
    else
        QLineEdit::keyPressEvent(event); // Escape goes on to the bar
}

void FindField::inputMethodEvent(QInputMethodEvent *event)
{
    // An empty preedit means that the text was committed or given up.
    m_isComposing = !event->preeditString().isEmpty();
    QLineEdit::inputMethodEvent(event);
}

void FindField::focusOutEvent(QFocusEvent *event)
{
    // If the flag stayed set after leaving, the field would swallow the next Return.
    m_isComposing = false;
    QLineEdit::focusOutEvent(event);
}
