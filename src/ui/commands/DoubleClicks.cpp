/*
 * Drops the double click on buttons and menus before they see it, by a filter on the application.
 * Check boxes, buttons in file dialogs and buttons marked through `countAll` still get theirs.
 */
#include "ui/commands/DoubleClicks.h"

#include <QApplication>
#include <QCheckBox>
#include <QFileDialog>
#include <QMenu>
#include <QMouseEvent>

namespace {

constexpr auto countsAll = "countsAllClicks";

bool isMeantOnce(const QObject *clicked, const QMouseEvent &click)
{
    // Only outside its rectangle: a double click on an item goes through.
    if (const auto *menu = qobject_cast<const QMenu *>(clicked)) // that the first click has opened, and the second would close
        return !menu->rect().contains(click.position().toPoint());
    const auto *button = qobject_cast<const QAbstractButton *>(clicked);
    return button && !qobject_cast<const QCheckBox *>(button) && !button->property(countsAll).toBool()
        && !qobject_cast<const QFileDialog *>(button->window()); // there they step from folder to folder
}

class Filter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Qt sends the second press as a double click instead of a press. Without it the button
        // isn't down, and the release that follows clicks nothing.
        return event->type() == QEvent::MouseButtonDblClick && isMeantOnce(watched, *static_cast<QMouseEvent *>(event));
    }
};

} // namespace

void DoubleClicks::ignore(QObject *owner) { qApp->installEventFilter(new Filter(owner)); }
void DoubleClicks::countAll(QAbstractButton &button) { button.setProperty(countsAll, true); }
