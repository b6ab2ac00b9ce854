/*
 * Shows the notes as rows of differing height, scrolls them and slides them into place when the
 * list changes. `tops` holds the row positions on which hit testing, scrolling and painting rest,
 * in place of QListView's own layout. Rows change through `showList`, which measures the old
 * places first and then animates or keeps the reader's place. What `mark` selects runs under
 * `m_isSelecting` and stays silent; what the user selects reaches `choose`, which remembers it and
 * emits `notesSelected`. With the mouse that waits for the release, and `m_pressed` holds the
 * notes until then.
 */
#include "ui/navigation/NoteListView.h"

#include "base/InterfaceText.h"
#include "ui/commands/CommandTable.h"
#include "ui/commands/HeldKeys.h"
#include "ui/navigation/AccessibleRows.h"
#include "ui/navigation/FileDrag.h"
#include "ui/navigation/NoteThumbnails.h"
#include "ui/navigation/RowMenu.h"
#include "ui/navigation/RowSelection.h"
#include "ui/theme/KeyboardRing.h"
#include "ui/theme/KnobScroller.h"

#include <QKeyEvent>
#include <QMenu>
#include <QPainter>
#include <QScopedValueRollback>

#include <algorithm>

namespace {

constexpr int spaceAbove = 12;
constexpr int spaceBelow = 8;
constexpr int motionTime = 250; // ms
/// What stays visible beyond a row that is scrolled into view.
constexpr int revealMargin = 8;
/// How far a new row slides into its place.
constexpr int slide = 24;

// Runs from `from` at progress 0 to `to` at 1 in whole pixels: 100 to 148 at 0.25 gives 112.
int between(int from, int to, qreal progress) { return from + int(std::lround((to - from) * progress)); }

} // namespace

NoteListView::NoteListView(QWidget *parent) : QListView(parent), m_thumbnails(new NoteThumbnails(this))
{
    AccessibleRows::install();
    setFrameShape(NoFrame);
    setSelectionMode(ExtendedSelection);
    setDragEnabled(true);
    setEditTriggers(NoEditTriggers);
    setVerticalScrollMode(ScrollPerPixel);
    setAutoScroll(false); // half a second after a click it would throw back who has scrolled on
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setBackgroundRole(QPalette::AlternateBase); // opaque: what scrolls is moved on the screen
    KnobScroller::install(this, NoteRowPainter::boxMargin);

    // Connected before `setModel`, because Qt calls slots in the order of their connection: the
    // view's own handlers must already find the old positions gone.
    const auto forgetTops = [this] { m_tops.clear(); };
    connect(&m_model, &QAbstractItemModel::modelReset, this, forgetTops);
    connect(&m_model, &QAbstractItemModel::rowsInserted, this, forgetTops);
    connect(&m_model, &QAbstractItemModel::rowsRemoved, this, forgetTops);
    setModel(&m_model);
    KeyboardRing::install(this);

    connect(m_thumbnails, &NoteThumbnails::changed, viewport(), qOverload<>(&QWidget::update));

    // "Just now" doesn't stay true.
    m_clock.start(std::chrono::minutes(1));
    connect(&m_clock, &QTimer::timeout, viewport(), qOverload<>(&QWidget::update));

    m_progress.setDuration(motionTime);
    m_progress.setStartValue(0.0);
    m_progress.setEndValue(1.0);
    m_progress.setEasingCurve(QEasingCurve::InOutQuad);
    connect(&m_progress, &QVariantAnimation::valueChanged, viewport(), qOverload<>(&QWidget::update));
    connect(&m_progress, &QVariantAnimation::finished, this, [this] { m_motion.reset(); });
}

void NoteListView::setHomeFolder(const QString &folder)
{
    m_model.setHomeFolder(folder);
    viewport()->update();
}

void NoteListView::setUnsaved(const QStringList &notes)
{
    m_model.setUnsaved(notes);
    viewport()->update();
}

void NoteListView::showList(const VisibleList &list, bool mayAnimate)
{
    const QScopedValueRollback selecting(m_isSelecting, true);
    // Stopping midway emits no `finished`, so the motion is dropped by hand. Its row numbers
    // belong to the rows that are about to be replaced.
    m_progress.stop();
    m_motion.reset();

    // A copy, since `show` has the cache behind `tops` cleared when rows change.
    const std::vector<int> oldTops = tops();
    const int offset = verticalOffset();
    // Whatever goes is shown until it has faded.
    const int firstShown = std::max(0, rowNear(offset));
    const int bottom = offset + viewport()->height();
    QList<Motion::Gone> shown;
    QStringList read;
    QList<int> heights;
    for (int row = firstShown; row < m_model.rowCount() && oldTops[size_t(row)] < bottom; ++row) {
        // Taken before `show`, after which the model answers for the new rows.
        shown.append({m_model.item(row), m_model.folderLabel(m_model.item(row)), oldTops[size_t(row)]});
        if (m_model.isNote(row)) {
            read.append(m_model.item(row).note->path);
            heights.append(oldTops[size_t(row)] - offset);
        }
    }

    const std::optional<RowChanges> changes = m_model.show(list, mayAnimate);
    // Lays out at once, so that the scroll bar has the range of the new rows; otherwise it would
    // clamp the values set below to the old range.
    executeDelayedItemsLayout();
    // After a reset there is nothing to animate. A list that was scrolled keeps the notes being
    // read at their height; one at its start stays there and shows what is new at the top.
    if (!changes) {
        if (offset > 0)
            keepPlace(read, heights);
        return;
    }
    // No row came or went, and the model has already reported the changed contents.
    if (*changes == RowChanges())
        return;
    Motion motion{.changes = *changes, .oldTops = oldTops};
    for (const int row : changes->removed) {
        // Removed rows that weren't in sight need no fading. With `firstShown` 10 and 8 rows
        // shown, row 12 is `shown[2]`.
        if (row >= firstShown && row < firstShown + shown.size())
            motion.gone.append(shown[row - firstShown]);
    }
    startMotion(std::move(motion));
}

void NoteListView::scrollToStart(bool revealsSelected)
{
    // Waits until `mark` finds exactly one row to scroll to, unless a choice by the user or the
    // wheel clears it before.
    m_mustReveal = revealsSelected;
    verticalScrollBar()->setValue(0);
}

bool NoteListView::selectFirst()
{
    const int first = noteFrom(0, 1);
    if (first < 0)
        return false;
    // Making the selected note current again wouldn't change the selection, so nobody would hear
    // of it; hence the signal by hand. Otherwise `setCurrentIndex` selects the note, and
    // `selectionChanged` passes it on to `choose`.
    if (const QStringList note(m_model.item(first).note->path); selectedNotes() == note)
        emit notesSelected(note); // it may be shown elsewhere than where the search found something
    else
        setCurrentIndex(m_model.index(first));
    return true;
}

void NoteListView::setShownDate(SortKey key)
{
    if (std::exchange(m_showsCreation, key == SortKey::Created) != m_showsCreation)
        viewport()->update();
}

void NoteListView::keepPlace(const QStringList &read, const QList<int> &heights)
{
    // The first note that is still in the list decides. If it stood 40 below the upper edge and
    // now begins at 500, the list scrolls to 460. If none is left, the scroll position stays as it
    // is.
    for (qsizetype index = 0; index < read.size(); ++index) {
        const int row = m_model.row(read[index]);
        if (row >= 0)
            return verticalScrollBar()->setValue(tops()[size_t(row)] - heights[index]);
    }
}

void NoteListView::startMotion(Motion motion)
{
    // Who has scrolled down reads there: rows that come and go above don't push the others away.
    const int offset = verticalOffset();
    if (offset > 0) {
        for (int row = 0; row < m_model.rowCount(); ++row) {
            // Looks for the first row that was there before and whose old lower edge, the next
            // entry in `oldTops`, lies below the upper edge of the view.
            const int oldRow = motion.changes.oldRow(row);
            if (oldRow < 0 || motion.oldTops[size_t(oldRow) + 1] <= offset)
                continue;
            const int shift = tops()[size_t(row)] - motion.oldTops[size_t(oldRow)];
            verticalScrollBar()->setValue(offset + shift);
            break;
        }
    }
    // The shift that really happened, since the scroll bar may have clamped it. The old places
    // move along, so that the motion starts where the rows stood on the screen: with two new rows
    // of 60 above, offset 300 becomes 420 and an old top of 330 becomes 450, both times 30 below
    // the edge.
    const int shift = verticalOffset() - offset;
    for (int &top : motion.oldTops)
        top += shift;
    for (Motion::Gone &gone : motion.gone)
        gone.top += shift;
    // A hidden list needs no motion: without `m_motion` the rows are painted at their final
    // places.
    if (!isVisible())
        return;
    m_motion = std::move(motion);
    m_progress.start();
}

// Upper edges of the rows in content coordinates, plus the lower edge of the last one, so that
// `row + 1` gives the end of any row. Heights of 30 and 60 give 12, 42 and 102; without rows there
// is 12 alone. Built on demand, so the contents of the reference don't outlast a change of rows.
const std::vector<int> &NoteListView::tops() const
{
    if (m_tops.empty()) {
        int top = spaceAbove;
        m_tops.reserve(size_t(m_model.rowCount()) + 1);
        for (int row = 0; row < m_model.rowCount(); ++row) {
            m_tops.push_back(top);
            top += NoteRowPainter::height(m_model.item(row));
        }
        m_tops.push_back(top);
    }
    return m_tops;
}

// The last row that begins at or above `y`, clamped to the rows there are; -1 without any. With
// tops of 12, 42 and 102, a `y` of 50 gives row 1, 5 gives row 0 and 200 gives row 1.
int NoteListView::rowNear(int y) const
{
    const int rows = int(tops().size()) - 1;
    const int row = int(std::upper_bound(tops().begin(), tops().end(), y) - tops().begin()) - 1;
    return rows == 0 ? -1 : std::clamp(row, 0, rows - 1);
}

// The first row whose upper edge isn't cut off. Without one it is the row count, for which
// `noteFrom` gives -1.
int NoteListView::firstInSight() const
{
    return int(std::lower_bound(tops().begin(), tops().end() - 1, verticalOffset()) - tops().begin());
}

// Begins with `row` itself and passes over headers in the direction of `step`. A start outside the
// rows is allowed and gives -1.
int NoteListView::noteFrom(int row, int step) const
{
    while (row >= 0 && row < m_model.rowCount() && !m_model.isNote(row))
        row += step;
    return m_model.isNote(row) ? row : -1;
}

QRect NoteListView::visualRect(const QModelIndex &index) const
{
    if (!index.isValid())
        return {};
    const size_t row = size_t(index.row());
    return QRect(0, tops()[row] - verticalOffset(), width(), tops()[row + 1] - tops()[row]);
}

QModelIndex NoteListView::indexAt(const QPoint &point) const
{
    const int y = point.y() + verticalOffset();
    // `rowNear` would clamp to a row, so the space above and below is ruled out first. Without
    // rows both ends are equal and no point hits anything.
    return y < tops().front() || y >= tops().back() ? QModelIndex() : m_model.index(rowNear(y));
}

int NoteListView::verticalOffset() const { return verticalScrollBar()->value(); }

void NoteListView::scrollTo(const QModelIndex &index, ScrollHint)
{
    if (index.isValid())
        reveal(index.row());
}

void NoteListView::currentChanged(const QModelIndex &current, const QModelIndex &previous)
{
    QAbstractItemView::currentChanged(current, previous);
    AccessibleRows::announce(*this, current);
    // While the program changes rows, Qt's idea of a current row wanders, and the list must not go with it.
    if (!m_isSelecting && hasFocus())
        scrollTo(current);
}

// Scrolls as little as needed, and not at all for a row that is in sight with its margin. With row
// edges at 500 and 560, offset 300 and a height of 200, the 568 wanted lies beyond 500, so the
// view moves to 368.
void NoteListView::reveal(int row)
{
    executeDelayedItemsLayout();
    const int bottom = tops()[size_t(row) + 1];
    // With the header above it, and at the ends with the space beyond.
    int top = tops()[size_t(row > 0 && !m_model.isNote(row - 1) ? row - 1 : row)];
    top -= top == spaceAbove ? spaceAbove : revealMargin;
    const int height = viewport()->height();
    if (top < verticalOffset())
        verticalScrollBar()->setValue(top);
    else if (bottom + revealMargin > verticalOffset() + height)
        verticalScrollBar()->setValue(bottom + revealMargin - height);
}

void NoteListView::revealNote(const QString &note)
{
    if (const int row = m_model.row(note); row >= 0)
        reveal(row);
}

bool NoteListView::isInSight(const QString &note) const
{
    // A note without a row gives an invalid index and an empty rectangle, which intersects
    // nothing. A partly visible row counts as in sight.
    return viewport()->rect().intersects(visualRect(m_model.index(m_model.row(note))));
}

QRect NoteListView::nameField(const QString &note) const
{
    const int row = m_model.row(note);
    return row < 0 ? QRect() : NoteRowPainter::nameField(visualRect(m_model.index(row)), m_model.item(row), look(row));
}

// Goes past QListView's placing of items, since `tops` does that. The base class still calls
// `updateGeometries`, which sets the scroll bar.
void NoteListView::doItemsLayout() { QAbstractItemView::doItemsLayout(); }

void NoteListView::updateGeometries()
{
    const int height = viewport()->height();
    verticalScrollBar()->setSingleStep(32);
    verticalScrollBar()->setPageStep(height);
    // Rows that end at 1002 in a view of 400 give a range up to 610; a list that fits gives 0 and
    // can't be scrolled.
    verticalScrollBar()->setRange(0, std::max(0, tops().back() + spaceBelow - height));
    // Not QListView's version, which would derive the range from its own layout.
    QAbstractItemView::updateGeometries();
}

void NoteListView::scrollContentsBy(int dx, int dy)
{
    // While rows move, what is on the screen is outdated anyway and is painted anew. Otherwise the
    // pixels are moved, and just the strip that comes into view needs painting.
    if (m_motion)
        viewport()->update();
    else
        viewport()->scroll(dx, dy);
}

// Selection

QStringList NoteListView::selectedNotes() const
{
    QStringList paths;
    // A selected range may span headers, which stand for no note.
    for (const int row : RowSelection::rows(selectionModel()->selection())) {
        if (m_model.isNote(row))
            paths.append(m_model.item(row).note->path);
    }
    return paths;
}

void NoteListView::setSelectedNotes(const QStringList &paths)
{
    // Added to rather than set, so that a reveal still waiting from `scrollToStart` isn't lost.
    // The same notes once more don't ask for scrolling.
    m_mustReveal |= m_selectedNotes != paths;
    m_selectedNotes = paths;
    const QStringList pressed = m_pressed.value_or(QStringList());
    mark(pressed.isEmpty() ? paths : pressed); // whoever is just clicking a row has its note in a moment
}

// Brings the selection in line with `paths` without emitting `notesSelected`, as
// `selectionChanged` returns early under `m_isSelecting`. Paths without a row are passed over.
void NoteListView::mark(const QStringList &paths)
{
    QList<int> rows;
    for (const QString &path : paths) {
        if (const int row = m_model.row(path); row >= 0)
            rows.append(row);
    }
    const QScopedValueRollback selecting(m_isSelecting, true);
    if (rows.isEmpty()) // keys start anew, at the first in sight or the last note
        setCurrentIndex({});
    // Equal numbers, with all these rows selected, mean that the selection is right already and
    // can be left alone.
    if (rows.size() != selectedNotes().size()
        || !std::all_of(rows.begin(), rows.end(), [this](int row) { return isSelected(row); }))
        selectionModel()->select(RowSelection::of(m_model, rows), QItemSelectionModel::ClearAndSelect);
    if (rows.size() == 1) {
        // This moves the current row without touching the selection, because `selectionCommand`
        // answers `NoUpdate` under `m_isSelecting`.
        setCurrentIndex(m_model.index(rows.first()));
        if (std::exchange(m_mustReveal, false))
            reveal(rows.first());
    }
}

void NoteListView::selectionChanged(const QItemSelection &selected, const QItemSelection &deselected)
{
    QAbstractItemView::selectionChanged(selected, deselected);
    if (m_isSelecting)
        return;
    const QStringList paths = selectedNotes();
    // When the user deselects the last note, say with a Ctrl click, the remembered notes are
    // marked again. They are passed as a copy, because `setSelectedNotes` assigns to
    // `m_selectedNotes`.
    if (paths.isEmpty())
        return setSelectedNotes(QStringList(m_selectedNotes));
    // While the mouse button is down the notes are just recorded; `mouseReleaseEvent` decides
    // about them.
    if (m_pressed)
        m_pressed = paths;
    else
        choose(paths);
}

void NoteListView::choose(const QStringList &notes)
{
    // Set before the signal, so that a listener handing the same notes back to `setSelectedNotes`
    // causes no scrolling.
    m_selectedNotes = notes;
    m_mustReveal = false; // who chose it has seen it
    emit notesSelected(notes);
}

void NoteListView::setSelection(const QRect &rect, QItemSelectionModel::SelectionFlags command)
{
    // A rectangle drawn upwards has its corners swapped. Just the heights count, since a row takes
    // the whole width.
    const QRect area = rect.normalized();
    const int top = area.top() + verticalOffset(), bottom = area.bottom() + verticalOffset();
    QItemSelection selection;
    if (bottom >= tops().front() && top < tops().back())
        selection.select(m_model.index(rowNear(top)), m_model.index(rowNear(bottom)));
    selectionModel()->select(selection, command);
}

QRegion NoteListView::visualRegionForSelection(const QItemSelection &selection) const
{
    // The whole view, because a row's look also depends on whether the rows above and below it are
    // selected.
    return selection.isEmpty() ? QRegion() : QRegion(viewport()->rect());
}

QItemSelectionModel::SelectionFlags NoteListView::selectionCommand(const QModelIndex &index, const QEvent *event) const
{
    // `mark` needs `NoUpdate` to keep several rows selected; `selectFirst` and the Enter key need
    // `ClearAndSelect` to select the row they make current.
    if (!event) // the program itself, whatever keys are held
        return m_isSelecting ? QItemSelectionModel::NoUpdate : QItemSelectionModel::ClearAndSelect;
    // A click beside the notes leaves the selection alone.
    if ((event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonRelease || event->type() == QEvent::MouseMove)
        && !(index.isValid() && m_model.isNote(index.row())))
        return QItemSelectionModel::NoUpdate;
    return QListView::selectionCommand(index, event);
}

// Mouse and keys

void NoteListView::wheelEvent(QWheelEvent *event)
{
    m_mustReveal = false; // who has scrolled stays there
    QListView::wheelEvent(event);
}

/// A row that is pressed is marked at once, but may be about to be dragged into the open note, which has to stay for that.
void NoteListView::mousePressEvent(QMouseEvent *event)
{
    m_pressedHeader = -1;
    if (event->button() != Qt::LeftButton)
        return;
    const QModelIndex index = indexAt(event->position().toPoint());
    if (index.isValid() && m_model.item(index.row()).collapsible)
        m_pressedHeader = index.row();
    // An empty list means pressed with nothing newly selected yet. It has to exist before the base
    // class handles the press, which may call `selectionChanged` right away.
    m_pressed.emplace();
    QListView::mousePressEvent(event);
}

void NoteListView::mouseReleaseEvent(QMouseEvent *event)
{
    const int row = indexAt(event->position().toPoint()).row();
    const int header = std::exchange(m_pressedHeader, -1);
    // Runs while `m_pressed` still exists, since the release may itself change the selection, for
    // instance from several rows to the one clicked.
    QListView::mouseReleaseEvent(event);
    const bool isNew = m_pressed && !m_pressed->isEmpty();
    // One that is open already may be shown elsewhere than where the search found something.
    const bool isAgain = m_pressed && row >= 0 && isSelected(row) && !event->modifiers();
    // Cleared before `choose`, whose listeners may call `setSelectedNotes`; that would otherwise
    // mark the pressed notes instead of the given ones.
    m_pressed.reset();
    if (const QStringList notes = selectedNotes(); (isNew && !notes.isEmpty()) || (isAgain && notes.size() == 1))
        choose(notes);
    // Counts as a click only if the button went down and up on the same header.
    if (header >= 0 && row == header)
        emit pinnedToggled();
}

void NoteListView::keyPressEvent(QKeyEvent *event)
{
    // The Enter key of the number pad carries the keypad modifier and has to count as plain.
    const bool isPlain = !(event->modifiers() & ~Qt::KeypadModifier);
    if (isPlain && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)) {
        // The open note may not be among these: nobody means to write there.
        if (!selectionModel()->hasSelection() && noteFrom(0, 1) >= 0)
            setCurrentIndex(m_model.index(noteFrom(0, 1)));
        else if (const QStringList selected = selectedNotes(); selected.size() == 1)
            emit notesSelected(selected);
        // Follows the selection, so that the note has been announced before the editor is asked
        // for. With several notes selected, this is the only signal.
        emit editorRequested();
    } else if (CommandTable::ofKey(*event, KeyScope::Menu) == Command::trashSelection) {
        // A key held down deletes once: its repeats are swallowed here and don't reach the base
        // class either.
        if (const QStringList notes = selectedNotes(); !notes.isEmpty() && !HeldKeys::isRepeat())
            emit deletionRequested(notes);
    } else {
        QListView::keyPressEvent(event);
    }
}

void NoteListView::contextMenuEvent(QContextMenuEvent *event)
{
    const int row = RowMenu::row(*this, *event).row();
    if (!fillMenu || !m_model.isNote(row))
        return;
    const QStringList selected = selectedNotes();
    const QString clicked = m_model.item(row).note->path;
    auto *menu = new QMenu(this);
    // A menu opened on a selected note is for the whole selection, one opened beside it for the
    // clicked note alone. The selection itself stays as it is.
    fillMenu(*menu, selected.contains(clicked) ? selected : QStringList(clicked));
    RowMenu::open(menu, *this, *event, m_marked);
}

void NoteListView::startDrag(Qt::DropActions)
{
    const QStringList notes = selectedNotes();
    // Forgets the press, so that letting go after the drag chooses nothing. The notes were read
    // before that.
    m_pressed.reset();
    if (notes.isEmpty())
        return;
    const QString label = notes.size() == 1 ? m_model.item(m_model.row(notes.first())).note->title
                                            : interfaceText(u"%1 件のメモ").arg(notes.size());
    FileDrag::start(*this, notes, label);
    mark(m_selectedNotes); // the open one, again
}

void NoteListView::focusInEvent(QFocusEvent *event)
{
    const QScopedValueRollback selecting(m_isSelecting, true); // nothing scrolls to that row
    QListView::focusInEvent(event);
    // Qt makes the first row the current one without selecting it; the next Down would pass it by.
    if (!selectionModel()->hasSelection())
        selectionModel()->clearCurrentIndex();
    AccessibleRows::announceFocused(*this);
}

/// Nobody may hear of it when the mouse is let go.
void NoteListView::focusOutEvent(QFocusEvent *event)
{
    // If the focus goes while the button is down, the pressed rows give way to the remembered
    // notes. The later release finds no press and emits no selection.
    if (std::exchange(m_pressed, {}))
        mark(m_selectedNotes);
    QListView::focusOutEvent(event);
}

bool NoteListView::focusNextPrevChild(bool next)
{
    // Tab leads to the editor, while Shift+Tab takes Qt's usual way. True tells Qt that the focus
    // change has been dealt with.
    if (!next)
        return QListView::focusNextPrevChild(next);
    emit editorRequested();
    return true;
}

QModelIndex NoteListView::moveCursor(CursorAction action, Qt::KeyboardModifiers)
{
    const int last = m_model.rowCount() - 1;
    const QModelIndex current = currentIndex();
    const int row = current.row();
    // Stays at the current row for Left and Right. A negative target, as when no note lies further
    // on, also ends at the current index.
    int target = row;
    switch (action) {
    case MoveUp:
    case MovePrevious:
        target = noteFrom(current.isValid() ? row - 1 : last, -1);
        break;
    case MoveDown:
    case MoveNext:
        target = noteFrom(current.isValid() ? row + 1 : firstInSight(), 1); // who archives one after another stays where they are
        break;
    case MoveHome:
        target = noteFrom(0, 1);
        break;
    case MoveEnd:
        target = noteFrom(last, -1);
        break;
    case MovePageUp:
    case MovePageDown: {
        const int direction = action == MovePageUp ? -1 : 1;
        const int from = current.isValid() ? tops()[size_t(row)] : verticalOffset();
        // One view height from the row's upper edge, clamped to the list: from 412 in a view of
        // 400, Page Down goes to the row at 812.
        target = rowNear(from + direction * viewport()->height());
        // If only headers lie further on, the search turns round: Page Up that lands on a header
        // in row 0 ends at the first note below it.
        if (const int note = noteFrom(target, direction); note >= 0)
            target = note;
        else
            target = noteFrom(target, -direction);
        break;
    }
    case MoveLeft:
    case MoveRight:
        break;
    }
    return target < 0 ? current : m_model.index(target);
}

bool NoteListView::performCommand(Command command)
{
    if (command != Command::selectAll)
        return false;
    selectAll();
    return true;
}

std::optional<CommandState> NoteListView::commandState(Command command) const
{
    return command == Command::selectAll ? std::optional(CommandState{m_model.rowCount() > 0}) : std::nullopt;
}

// Painting

NoteRowPainter::Look NoteListView::look(int row) const
{
    const NoteListItem &item = m_model.item(row);
    NoteRowPainter::Look look;
    look.selected = isSelected(row);
    look.isSelectedAbove = row > 0 && isSelected(row - 1);
    look.isSelectedBelow = row + 1 < m_model.rowCount() && isSelected(row + 1);
    look.emphasised = hasFocus() && isActiveWindow();
    look.isUnsaved = m_model.isUnsaved(item);
    // Keys with Ctrl go on to a row without selecting it.
    look.isMarked = (m_marked.isValid() && m_marked.row() == row) || (look.emphasised && !look.selected && currentIndex().row() == row);
    look.folder = m_model.folderLabel(item);
    look.showsCreation = m_showsCreation;
    // Headers have no note to take a picture from. The size is in device pixels, rounded up: a
    // side of 41 at a ratio of 1.5 asks for 62.
    if (item.kind == NoteListItem::Kind::Note)
        look.thumbnail = m_thumbnails->thumbnail(item.note, qCeil(NoteRowPainter::thumbnailSide * devicePixelRatioF()));
    return look;
}

void NoteListView::paintRow(QPainter &painter, int row) const
{
    const NoteListItem &item = m_model.item(row);
    int top = tops()[size_t(row)];
    const int height = tops()[size_t(row) + 1] - top;
    // The painter is shared, and the row before may have left it half transparent.
    painter.setOpacity(1);
    if (m_motion) {
        const qreal progress = m_progress.currentValue().toReal();
        const int oldRow = m_motion->changes.oldRow(row);
        // A new row fades in while it comes down from `slide` above its place: for a top of 200 it
        // is at 188 halfway, at half opacity. A row that stays moves at full opacity from its old
        // top, from 140 to 200 by way of 170.
        painter.setOpacity(oldRow < 0 ? progress : 1);
        top = between(oldRow < 0 ? top - slide : m_motion->oldTops[size_t(oldRow)], top, progress);
    }
    NoteRowPainter::paint(painter, QRect(0, top - verticalOffset(), width(), height), item, look(row));
}

void NoteListView::paintEvent(QPaintEvent *event)
{
    // `rowNear` would give -1 here. No fading is missed, since the model resets when it becomes
    // empty, and then there is no motion.
    if (m_model.rowCount() == 0)
        return;
    QPainter painter(viewport());
    int first = rowNear(event->rect().top() + verticalOffset());
    int last = rowNear(event->rect().bottom() + verticalOffset());
    if (m_motion) {
        // Rows that have gone are painted first and fade out at their old places, from what
        // `showList` kept of them.
        painter.setOpacity(1 - m_progress.currentValue().toReal());
        for (const Motion::Gone &gone : std::as_const(m_motion->gone)) {
            const QRect rect(0, gone.top - verticalOffset(), width(), NoteRowPainter::height(gone.item));
            NoteRowPainter::paint(painter, rect, gone.item, {.folder = gone.folder});
        }
        // Rows from beyond the edges pass through.
        const int passing = int(m_motion->changes.inserted.size() + m_motion->changes.removed.size());
        // Each row that came or went can displace the others by one place. With two new and one
        // gone, rows 10 to 20 widen to 7 to 23, within the ends of the list.
        first = std::max(0, first - passing);
        last = std::min(m_model.rowCount() - 1, last + passing);
        for (const int row : m_motion->changes.inserted) {
            if (row >= first && row <= last)
                paintRow(painter, row);
        }
    }
    // Above what comes and goes, what stays.
    for (int row = first; row <= last; ++row) {
        if (!m_motion || !m_motion->changes.inserted.contains(row))
            paintRow(painter, row);
    }
}
