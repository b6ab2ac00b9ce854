/*
 * Presents the rows of long item views to assistive technology, making an interface for a row only
 * when one is asked for. The factory set up by install() gives matching views an AccessibleRows,
 * whose child() creates the row objects and registers them with Qt. Their ids stay in m_rows, so
 * the same row yields the same object again until it leaves the model or the view's interface is
 * destroyed. Focus changes travel separately, as events that name a row by its number.
 */
#include "ui/navigation/AccessibleRows.h"

#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

class AccessibleRow : public QAccessibleInterface {
public:
    AccessibleRow(const QAbstractItemView &list, const QModelIndex &row) : m_list(&list), m_row(row) {}

    const QPersistentModelIndex &row() const { return m_row; }

    // The persistent index follows its row when others are inserted or removed, and turns invalid
    // once the row itself is gone; the guarded pointer does the same for the view.
    bool isValid() const override { return m_list && m_row.isValid(); }
    QObject *object() const override { return nullptr; }
    QAccessibleInterface *parent() const override
    {
        return m_list ? QAccessible::queryAccessibleInterface(const_cast<QAbstractItemView *>(m_list.data())) : nullptr;
    }
    QAccessibleInterface *child(int) const override { return nullptr; }
    QAccessibleInterface *childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface *) const override { return -1; }

    QAccessible::Role role() const override { return QAccessible::TreeItem; }
    void setText(QAccessible::Text, const QString &) override {}
    QString text(QAccessible::Text kind) const override
    {
        if (kind == QAccessible::Description)
            return m_row.data(Qt::AccessibleDescriptionRole).toString();
        if (kind != QAccessible::Name)
            return {};
        // A row without a spoken text of its own is named by what it displays.
        const QString spoken = m_row.data(Qt::AccessibleTextRole).toString();
        return spoken.isEmpty() ? m_row.data(Qt::DisplayRole).toString() : spoken;
    }
    QRect rect() const override
    {
        if (!isValid())
            return {};
        const QRect shown = m_list->visualRect(m_row);
        // visualRect() counts from the viewport, while screen readers expect screen coordinates.
        return {m_list->viewport()->mapToGlobal(shown.topLeft()), shown.size()};
    }
    QAccessible::State state() const override
    {
        QAccessible::State state;
        state.invalid = !isValid();
        // Everything below dereferences the view, so a dead row has to stop here.
        if (state.invalid)
            return state;
        state.selectable = state.focusable = m_row.flags() & Qt::ItemIsSelectable;
        state.selected = m_list->selectionModel()->isSelected(m_row);
        state.focused = m_list->hasFocus() && m_list->currentIndex() == m_row;
        state.offscreen = !m_list->viewport()->rect().intersects(m_list->visualRect(m_row));
        return state;
    }

private:
    const QPointer<const QAbstractItemView> m_list;
    const QPersistentModelIndex m_row;
};

} // namespace

void AccessibleRows::install()
{
    static const bool done = [] {
        QAccessible::installFactory([](const QString &name, QObject *object) -> QAccessibleInterface * {
            // The cast below relies on both names belonging to item views; for other classes null
            // lets Qt go on looking.
            const bool isLong = name == "NoteListView"_L1 || name == "GalleryView"_L1;
            return isLong ? new AccessibleRows(static_cast<QAbstractItemView *>(object)) : nullptr;
        });
        return true;
    }();
    Q_UNUSED(done);
}

void AccessibleRows::announce(QWidget &list, const QModelIndex &row)
{
    if (!QAccessible::isActive() || !row.isValid() || !list.hasFocus())
        return;
    QAccessibleEvent focused(&list, QAccessible::Focus);
    // Listeners get the row through child() with this number, so both must count alike.
    focused.setChild(row.row());
    QAccessible::updateAccessibility(&focused);
}

void AccessibleRows::announceFocused(QAbstractItemView &list)
{
    // The current row is looked up when the event loop gets to it, not now. With the view as
    // context, the call is dropped if the view dies first.
    QMetaObject::invokeMethod(&list, [&list] { announce(list, list.currentIndex()); }, Qt::QueuedConnection);
}

AccessibleRows::~AccessibleRows()
{
    for (const QAccessible::Id row : std::as_const(m_rows))
        QAccessible::deleteAccessibleInterface(row);
}

int AccessibleRows::childCount() const { return list().model() ? list().model()->rowCount() : 0; }

QAccessibleInterface *AccessibleRows::child(int row) const
{
    const QModelIndex index = list().model() ? list().model()->index(row, 0) : QModelIndex();
    if (!index.isValid())
        return nullptr;
    if (const QAccessible::Id known = m_rows.value(index))
        return QAccessible::accessibleInterface(known);
    // Ids of removed rows are cleared out only when a new row is made, which keeps lookups of
    // known ones quick.
    m_rows.removeIf([](const auto &made) {
        if (!made.key().isValid())
            QAccessible::deleteAccessibleInterface(made.value());
        return !made.key().isValid();
    });
    auto *made = new AccessibleRow(list(), index);
    m_rows.insert(index, QAccessible::registerAccessibleInterface(made));
    return made;
}

QAccessibleInterface *AccessibleRows::childAt(int x, int y) const
{
    const QModelIndex index = list().indexAt(list().viewport()->mapFromGlobal(QPoint(x, y)));
    return index.isValid() ? child(index.row()) : nullptr;
}

int AccessibleRows::indexOfChild(const QAccessibleInterface *child) const
{
    const auto *row = dynamic_cast<const AccessibleRow *>(child);
    // A removed row has no model any more, and so gives -1.
    return row && row->row().model() == list().model() ? row->row().row() : -1;
}
