/*
 * Lays a line edit over a row and follows the row by watching the viewport's paint events. Each
 * way out ends in finish() or dismiss(), and one flag lets only the first of them count.
 */
#include "ui/navigation/RowNameField.h"

#include "ui/text/ComposedLetters.h"

#include <QAbstractScrollArea>
#include <QFocusEvent>
#include <QKeyEvent>

#include <utility>

RowNameField::RowNameField(QAbstractScrollArea &view, const QString &name, std::function<QRect()> place)
    : ListField(view.viewport(), name)
    , m_view(view)
    , m_place(std::move(place))
    , m_given(name)
{
    setAccessibleName(name);
    setTextMargins(-4, 0, -4, 0); // the letters stay where the row has them
    connect(this, &ListField::confirmed, this, [this] { finish(text()); });
    connect(this, &ListField::cancelled, this, [this] { finish({}); });
    view.viewport()->installEventFilter(this);
    follow();
    show();
    setFocus(Qt::OtherFocusReason);
    selectAll();
}

bool RowNameField::eventFilter(QObject *, QEvent *event)
{
    // Whatever moves rows paints them anew.
    if (event->type() == QEvent::Paint && m_place() != geometry())
        QMetaObject::invokeMethod(this, &RowNameField::follow, Qt::QueuedConnection);
    // Only listens; the viewport still has to handle the event.
    return false;
}

void RowNameField::follow()
{
    const QRect place = m_place();
    // An empty place means that the row is gone, and nothing is renamed.
    if (place.isEmpty())
        finish({});
    else
        setGeometry(place);
}

void RowNameField::keyPressEvent(QKeyEvent *event)
{
    ListField::keyPressEvent(event);
    event->accept(); // none of them is for the rows below
}

void RowNameField::focusOutEvent(QFocusEvent *event)
{
    ListField::focusOutEvent(event);
    // Menus and other windows give the keyboard back.
    if (event->reason() != Qt::PopupFocusReason && event->reason() != Qt::ActiveWindowFocusReason && event->reason() != Qt::MenuBarFocusReason)
        finish(text());
}

bool RowNameField::focusNextPrevChild(bool)
{
    // Returning true keeps Qt from moving the focus on.
    finish(text());
    return true;
}

void RowNameField::dismiss()
{
    // The flag is set before focus moves and the field hides: both bring a focusOutEvent, whose
    // finish() must then do nothing.
    if (std::exchange(m_isFinished, true))
        return;
    if (hasFocus())
        m_view.setFocus(Qt::OtherFocusReason);
    hide();
    deleteLater();
}

void RowNameField::finish(const std::optional<QString> &name)
{
    if (m_isFinished)
        return;
    dismiss();
    // The field can still be read here, since deleteLater() waits for the event loop.
    emit finished(name ? std::optional(ComposedLetters::written(*this, m_given)) : name);
}
