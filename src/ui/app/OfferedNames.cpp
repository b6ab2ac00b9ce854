/*
 * Turns the completion list of a file panel into a window that takes no focus, and filters the
 * events of the field it belongs to. While the list is open, the filter sends it the keys, and
 * hides it when the field loses focus, is hidden or an input method begins to compose.
 */
#include "ui/app/OfferedNames.h"

#include <QCompleter>
#include <QCoreApplication>
#include <QFileDialog>
#include <QInputMethodEvent>
#include <QLineEdit>

void OfferedNames::standBesideField(QFileDialog &panel)
{
    for (QLineEdit *field : panel.findChildren<QLineEdit *>()) {
        if (!field->completer())
            continue;
        QAbstractItemView *const list = field->completer()->popup();
        list->setWindowFlags(Qt::ToolTip);
        field->installEventFilter(new OfferedNames(field, list));
    }
}

bool OfferedNames::eventFilter(QObject *, QEvent *event)
{
    if (!m_list || !m_list->isVisible())
        return false;
    switch (event->type()) {
    case QEvent::KeyPress: // the list passes on to the field what isn't for itself
        QCoreApplication::sendEvent(m_list, event);
        event->accept();
        // The field mustn't get the key again: its share has already come through the list.
        return true;
    case QEvent::InputMethod:
        if (!static_cast<QInputMethodEvent *>(event)->preeditString().isEmpty())
            m_list->hide(); // the input method offers words there
        break;
    case QEvent::FocusOut:
    case QEvent::Hide:
        m_list->hide();
        break;
    default:
        break;
    }
    return false;
}
