/*
 * Watches the application's events for windows with a parent that the program shows, and passes
 * them to WaylandDesktop::openOverParent().
 */
#include "ui/desktop/DialogPlaces.h"

#include "ui/desktop/WaylandDesktop.h"

#include <QEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>

namespace {

class Filter : public QObject {
public:
    using QObject::QObject;
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Spontaneous events come from the window system and not from a call of show(). The filter
        // answers false throughout, so that each event still reaches its widget.
        if (event->type() != QEvent::Show || event->spontaneous() || !watched->isWidgetType())
            return false;
        auto *const window = static_cast<QWidget *>(watched);
        const Qt::WindowType type = window->windowType();
        // With the window as context, the call is dropped if it is destroyed first.
        if (window->parentWidget() && (type == Qt::Window || type == Qt::Dialog || type == Qt::Tool))
            QTimer::singleShot(0, window, [window] { // told to show by then
                if (QWindow *const handle = window->windowHandle())
                    WaylandDesktop::openOverParent(*handle);
            });
        return false;
    }
};

} // namespace

void DialogPlaces::follow(QObject &application)
{
    if (WaylandDesktop::isHere() && WaylandDesktop::isGnome())
        application.installEventFilter(new Filter(&application));
}
