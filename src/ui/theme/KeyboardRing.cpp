/*
 * Lays a child widget over an item view and decides in one place, follow(), where it stands and
 * whether it shows. The view's scroll, selection and model signals and its focus, activation and
 * resize events only start a timer, whose timeout runs follow() from the event loop. The view must
 * have its model and selection model before install(), because the connections go to those very
 * objects.
 */
#include "ui/theme/KeyboardRing.h"

#include "ui/theme/ControlPainting.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QScrollBar>
#include <QTimer>

namespace {

/// Over the rows, so that they can scroll below it.
class Ring : public QWidget {
public:
    explicit Ring(QAbstractItemView *list) : QWidget(list), m_list(list)
    {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        hide();
        m_later.setSingleShot(true);
        m_later.setInterval(0); // once for all that happens in a turn
        connect(&m_later, &QTimer::timeout, this, &Ring::follow);
        const auto later = qOverload<>(&QTimer::start);
        connect(list->verticalScrollBar(), &QScrollBar::valueChanged, &m_later, later);
        connect(list->selectionModel(), &QItemSelectionModel::selectionChanged, &m_later, later);
        connect(list->model(), &QAbstractItemModel::layoutChanged, &m_later, later);
        connect(list->model(), &QAbstractItemModel::rowsRemoved, &m_later, later);
        connect(list->model(), &QAbstractItemModel::modelReset, &m_later, later);
        list->installEventFilter(this);
    }

    bool eventFilter(QObject *, QEvent *event) override
    {
        switch (event->type()) {
        case QEvent::FocusIn:
        case QEvent::FocusOut:
        case QEvent::WindowActivate:
        case QEvent::WindowDeactivate:
        case QEvent::Resize:
            m_later.start();
            break;
        default:
            break;
        }
        // The ring only listens: true would keep the view from handling its own events.
        return false;
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        ControlPainting::focusRing(painter, rect(), ControlPainting::radius);
    }

private:
    void follow()
    {
        const QModelIndex row = m_list->currentIndex();
        // An invalid index is never selected, so an empty list counts as not seen and can get the
        // ring. A current row that isn't selected counts the same, even in plain sight.
        const bool isSeen = m_list->selectionModel()->isSelected(row) && m_list->visualRect(row).intersects(m_list->viewport()->rect());
        setGeometry(m_list->rect().adjusted(3, 1, -3, -1));
        const bool isOfUse = m_list->window()->testAttribute(Qt::WA_KeyboardFocusChange); // to those who go around with keys
        setVisible(m_list->hasFocus() && m_list->isActiveWindow() && !isSeen && isOfUse);
        // Siblings such as the viewport would cover the ring if they stood higher.
        raise();
    }

    QAbstractItemView *const m_list;
    QTimer m_later;
};

} // namespace

void KeyboardRing::install(QAbstractItemView *list) { new Ring(list); }
