#pragma once

#include "ui/navigation/OpenBranches.h"
#include "ui/navigation/SidebarModel.h"
#include "ui/navigation/SidebarRowPainter.h"

#include <QPointer>
#include <QTimer>
#include <QTreeView>
#include <QVariantAnimation>

class QPainter;
class RowNameField;
class Workspace;

/// The places, folders and tags whose notes the list can show.
class SidebarView : public QTreeView {
    Q_OBJECT
public:
    explicit SidebarView(Workspace &workspace, QWidget *parent = nullptr);

    const SidebarRow &row(const QModelIndex &index) const { return m_model.row(index); }
    /// All that can be seen of the folders, their header included.
    QRect foldersRect() const;

    QRect visualRect(const QModelIndex &index) const override;
    QModelIndex indexAt(const QPoint &point) const override;
    void scrollTo(const QModelIndex &index, ScrollHint hint = EnsureVisible) override;
    /// Typed letters belong to no row.
    void keyboardSearch(const QString &) override {}
    /// No row changes its height. Asking where each changed row stands takes long with thousands of them.
    void dataChanged(const QModelIndex &, const QModelIndex &, const QList<int> &) override { viewport()->update(); }

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    bool viewportEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    /// A row as it can be seen.
    struct VisibleRow {
        QPersistentModelIndex index;
        SidebarRow row;
        SidebarRowPainter::Look look;
        QRect rect;
    };

    void showBranches();
    /// Opens all that hides the folder and scrolls there, as soon as it has a row.
    void reveal(const QString &folder);
    /// The field for the name of the folder that gets another one.
    void showNaming();
    /// Opens and closes the rows below `parent` as the user left them.
    void restoreOpen(const QModelIndex &parent);
    /// Selects the row of the chosen place, and answers it when it wasn't selected. While none can be seen, none is selected.
    QModelIndex showPlace();
    /// Who has scrolled down reads there: rows that come and go above don't push the others away.
    void keepInPlace(const QList<VisibleRow> &rows);
    void toggle(const QModelIndex &index);
    void remember(const QModelIndex &index, bool isOpen);

    bool isShown(const QModelIndex &index) const;
    int depth(const QModelIndex &index) const;
    QModelIndex lastShown() const;
    /// The next row up or down that can be selected; `index` itself without one.
    QModelIndex next(const QModelIndex &index, int step) const;
    /// The row that a click there opens or closes.
    QModelIndex togglerAt(const QPoint &point) const;

    QList<VisibleRow> visibleRows() const;
    /// Lets the rows go from where they stood to where they stand now. New ones appear, others fade.
    void moveFrom(const QList<VisibleRow> &rows);
    void paintMotion(QPainter &painter, qreal progress) const;

    Workspace &m_workspace;
    QList<SidebarBranch> m_branches; ///< what to show next, or already shown
    SidebarModel m_model;
    OpenBranches m_open;
    QTimer m_update; ///< one for all that changes at a time
    bool m_hasOtherRows = false;
    bool m_isShowing = false; ///< the program changes rows or the selection, not the user
    QPersistentModelIndex m_pressedToggler;
    QPoint m_pressed;               ///< where a folder may be dragged from
    quint64 m_pressTime = 0;
    QPersistentModelIndex m_marked; ///< the row whose menu is open
    QString m_revealed;             ///< the folder that is still to be scrolled to
    QString m_named;
    QPointer<RowNameField> m_name;
    QList<VisibleRow> m_movingFrom;
    QVariantAnimation m_motion;
};
