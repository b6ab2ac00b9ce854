/*
 * Turns the plain keys that belong to the list below into signals and leaves the others to
 * `QLineEdit`. While an input method is composing, those keys do nothing.
 */
#include "ui/navigation/ListField.h"

#include "ui/text/ComposedLetters.h"

#include <QKeyEvent>

#include <utility>

ListField::ListField(QWidget *parent, const QString &text) : QLineEdit(parent)
{
    setValidator(new ComposedLetters(this));
    setText(text);
}

void ListField::keyPressEvent(QKeyEvent *event)
{
    // Enter on the number pad carries the keypad modifier and still counts as plain. Shift+Up
    // doesn't: it becomes 0, matches no case and goes to the line edit.
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    switch (isPlain ? event->key() : 0) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
    case Qt::Key_Escape:
    case Qt::Key_Up:
    case Qt::Key_Down:
        // Some input methods let their keys through.
        if (m_isComposing)
            return;
        if (event->key() == Qt::Key_Escape)
            emit cancelled();
        else if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down)
            emit stepped(event->key() == Qt::Key_Up ? -1 : 1);
        else
            emit confirmed();
        return;
    default:
        QLineEdit::keyPressEvent(event);
    }
}

void ListField::inputMethodEvent(QInputMethodEvent *event)
{
    const bool wasComposing = std::exchange(m_isComposing, !event->preeditString().isEmpty());
    QLineEdit::inputMethodEvent(event);
    // After the base class, so that listeners find the committed text in the field.
    if (m_isComposing != wasComposing)
        emit composingChanged();
}

void ListField::focusInEvent(QFocusEvent *event)
{
    QLineEdit::focusInEvent(event);
    emit focusChanged(true);
}

void ListField::focusOutEvent(QFocusEvent *event)
{
    // Without `composingChanged`: listeners hear `focusChanged` below and find the state already
    // reset.
    m_isComposing = false;
    QLineEdit::focusOutEvent(event);
    emit focusChanged(false);
}
