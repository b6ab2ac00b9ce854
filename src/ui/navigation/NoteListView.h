#pragma once

#include "ui/commands/Commands.h"
#include "ui/navigation/NoteListModel.h"
#include "ui/navigation/NoteRowPainter.h"

#include <QListView>
#include <QTimer>
#include <QVariantAnimation>

#include <functional>

class NoteThumbnails;
class QMenu;
class QPainter;

/// The rows of the note list, and which of them the user has selected.
///
/// The view itself knows where its rows stand: that costs nothing with ten thousand of them, and rows that come, go and
/// move can do so calmly.
class NoteListView : public QListView, public CommandTarget {
    Q_OBJECT
public:
    explicit NoteListView(QWidget *parent = nullptr);

    /// What is read stays where it is, whatever changes around it. `mayAnimate`: the user still looks at the same place.
    void showList(const VisibleList &list, bool mayAnimate);
    /// For another question than the one that these rows answer. `revealsSelected`: from there to the selected note, if it has a row.
    void scrollToStart(bool revealsSelected);
    /// Selects the first note as if somebody had clicked it; false without one.
    bool selectFirst();
    /// Rows name the date by which they are sorted.
    void setShownDate(SortKey key);
    void setHomeFolder(const QString &folder);
    void setUnsaved(const QStringList &notes);

    /// Selects the rows of these notes and no others, as far as there are any. A single one that wasn't selected before is
    /// scrolled into view, as soon as it has a row.
    void setSelectedNotes(const QStringList &paths);
    QStringList selectedNotes() const;
    /// Where a new title of the note is typed, once it is scrolled into view; empty when it has no row.
    QRect nameField(const QString &note) const;
    void revealNote(const QString &note);
    bool isInSight(const QString &note) const;
    /// Fills the menu for the notes that were clicked.
    std::function<void(QMenu &menu, const QStringList &notes)> fillMenu;

    QRect visualRect(const QModelIndex &index) const override;
    QModelIndex indexAt(const QPoint &point) const override;
    void scrollTo(const QModelIndex &index, ScrollHint hint = EnsureVisible) override;
    void doItemsLayout() override;
    /// Typed letters belong to no row.
    void keyboardSearch(const QString &) override {}

    bool performCommand(Command command) override;
    std::optional<CommandState> commandState(Command command) const override;

signals:
    /// The user selected one or several notes; never none.
    void notesSelected(const QStringList &paths);
    /// Return or Tab: on to the note's text.
    void editorRequested();
    /// The delete key: always the notes that are shown selected.
    void deletionRequested(const QStringList &notes);
    /// A click on the header of the pinned notes.
    void pinnedToggled();

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    int horizontalOffset() const override { return 0; }
    int verticalOffset() const override;
    void setSelection(const QRect &rect, QItemSelectionModel::SelectionFlags command) override;
    QRegion visualRegionForSelection(const QItemSelection &selection) const override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;
    void selectionChanged(const QItemSelection &selected, const QItemSelection &deselected) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;
    void paintEvent(QPaintEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;
    void startDrag(Qt::DropActions) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    /// Rows on their way from where they stood. All heights are those of the content as it is now.
    struct Motion {
        struct Gone {
            NoteListItem item;
            QString folder;
            int top;
        };
        RowChanges changes;
        std::vector<int> oldTops;
        QList<Gone> gone;
    };

    const std::vector<int> &tops() const;
    /// The row at a height of the content, or the nearest one; -1 when there are none.
    int rowNear(int y) const;
    int firstInSight() const;
    /// The next note from a row on, itself included, upwards or downwards; -1 without one.
    int noteFrom(int row, int step) const;
    void reveal(int row);
    void mark(const QStringList &notes);
    void choose(const QStringList &notes);
    /// Scrolls the list to where a row that was read before still stands at its old height.
    void keepPlace(const QStringList &read, const QList<int> &heights);
    /// Keeps what is on the screen where it is, and lets the rows move to their new places.
    void startMotion(Motion motion);
    bool isSelected(int row) const { return selectionModel()->isSelected(m_model.index(row)); }
    NoteRowPainter::Look look(int row) const;
    void paintRow(QPainter &painter, int row) const;

    NoteListModel m_model;
    NoteThumbnails *const m_thumbnails;
    /// Where each row begins in the content, and where the last one ends. Empty: to be worked out.
    mutable std::vector<int> m_tops;
    QStringList m_selectedNotes; ///< what the program wants selected
    bool m_isSelecting = false;  ///< the program changes the selection, not the user
    bool m_mustReveal = false;   ///< the selected note is still to be scrolled into view
    int m_pressedHeader = -1;
    std::optional<QStringList> m_pressed; ///< while the mouse is, with the notes that this has marked
    bool m_showsCreation = false;
    QPersistentModelIndex m_marked; ///< the row whose menu is open
    std::optional<Motion> m_motion;
    QVariantAnimation m_progress;
    QTimer m_clock;
};
