#pragma once

#include "ui/attachments/GalleryItems.h"
#include "ui/attachments/TileGrid.h"
#include "ui/attachments/TilePainter.h"
#include "ui/commands/Commands.h"

#include <QElapsedTimer>
#include <QListView>
#include <QTimer>

#include <functional>

class GalleryModel;
class QMenu;

/// The files of the gallery as tiles. Which of them are selected, the gallery's model knows.
class GalleryView : public QListView, public CommandTarget {
    Q_OBJECT
public:
    explicit GalleryView(GalleryModel &gallery, QWidget *parent = nullptr);

    /// The selected file that keys are for; empty without a selection.
    QString focusedFile() const;
    /// Fills the menu for the selected files; `clicked` is one of them.
    std::function<void(QMenu &menu, const ListedAttachment &clicked)> fillMenu;

    QRect visualRect(const QModelIndex &index) const override;
    QModelIndex indexAt(const QPoint &point) const override;
    void scrollTo(const QModelIndex &index, ScrollHint hint = EnsureVisible) override;
    void doItemsLayout() override;
    void keyboardSearch(const QString &) override {}

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;

signals:
    /// Return or a double click.
    void openRequested(const QString &file);
    /// The space bar: look at it, or no longer.
    void lookToggled(const QString &file);
    /// An arrow key has led to another file.
    void steppedTo(const QString &file);
    void deletionRequested();

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    int horizontalOffset() const override { return 0; }
    int verticalOffset() const override;
    void setSelection(const QRect &rect, QItemSelectionModel::SelectionFlags command) override;
    QRegion visualRegionForSelection(const QItemSelection &selection) const override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void startDrag(Qt::DropActions) override;
    void focusInEvent(QFocusEvent *event) override;

private:
    /// `fromStart`: these files answer another question than those before.
    void showFiles(bool fromStart);
    void showSelection();
    void selectOnly(int row);
    void layOut();
    /// The row of the focused file; nothing without one.
    std::optional<int> focusedRow() const;

    GalleryModel &m_gallery;
    GalleryItems m_items;
    TileGrid m_grid;
    bool m_isSelecting = false; ///< the program changes the selection, not the user
    QPoint m_bandStart; ///< in the content
    QRect m_band; ///< that the mouse draws around files, in the content
    QPersistentModelIndex m_marked; ///< the file whose menu is open
    TilePainter m_painter;
    QElapsedTimer m_sinceScrolling;
    QTimer m_rushing; ///< runs while tiles pass by too fast to be seen
};
