/*
 * Shows the headings of the open note as indented rows that lead to their text and fold. The
 * note's outline is the source: its signals run showItems, which hands the visible entries to the
 * model, or showCurrent, which marks the heading being read. Clicks and keys go the other way, to
 * the session's editor, and a fold made there comes back through the outline's signals. The
 * delegate paints from the model, and painting, tooltips and clicks share foldButton, so that they
 * agree on where the mark is.
 */
#include "ui/inspector/OutlineList.h"

#include "base/Characters.h"
#include "base/InterfaceText.h"
#include "core/markdown/FileNamer.h"
#include "core/session/DocumentSession.h"
#include "ui/inspector/PanelList.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/SymbolIcon.h"
#include "ui/theme/ThemedLabel.h"

#include <QHelpEvent>
#include <QKeyEvent>
#include <QToolTip>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int rowHeight = 26;
constexpr int margin = 16;
constexpr int foldSize = 20;

// QRect::right() is one less than the real edge, hence the + 1. In a row from 0 to 200 wide, the
// button starts at 200 - 10 - 20 = 170 and leaves 10 free at the right.
QRect foldButton(const QRect &row) { return {row.right() + 1 - 10 - foldSize, row.center().y() - foldSize / 2 + 1, foldSize, foldSize}; }

QString title(const OutlineItem &item)
{
    return item.title.isEmpty() ? interfaceText(u"（無題の見出し）") : Characters::prefix(item.title, FileNamer::longestDisplayTitle).toString();
}

class Rows : public PanelRows {
public:
    Rows(const OutlineModel &model, QObject *parent) : PanelRows(parent), m_model(model) {}

    // The gap is part of the item's height, so code that needs the painted row has to take it off
    // again.
    QSize sizeHint(const QStyleOptionViewItem &, const QModelIndex &) const override { return {80, rowHeight + PanelList::rowGap}; }

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const OutlineEntry &entry = m_model.entry(index.row());
        const int depth = m_model.depth(index.row());
        const bool isCurrent = m_model.isCurrent(index.row());
        const bool canFold = entry.isFolded || entry.hasChildren;
        const QRect row = PanelRows::row(option);
        painter->save();
        paintBackground(*painter, option, isCurrent);

        // Each level moves the text by one margin: depth 0 starts at 16, depth 2 at 48. A row that
        // can fold gives up a second margin at the right, also while its mark is hidden, so the
        // text doesn't jump under the pointer.
        const QRect text = row.adjusted(margin + margin * std::max(depth, 0), 0, canFold ? -2 * margin : -margin, 0);
        painter->setFont(Fonts::interface(depth < 2 ? 13 : 12, depth <= 0 ? QFont::DemiBold : QFont::Normal));
        // The first match wins: the current heading keeps its accent even when folded, and a
        // folded one is dimmed whatever its depth.
        painter->setPen(isCurrent ? Palette::selectedAccentText() : entry.isFolded ? Palette::tertiaryText() : depth < 2 ? Palette::text() : Palette::secondaryText());
        paintName(*painter, text, title(entry.item));

        // A folded row shows its mark all the time, as the sign that something is hidden; an open
        // one only under the pointer or with the focus.
        if (entry.isFolded || (canFold && option.state & (QStyle::State_MouseOver | QStyle::State_HasFocus))) {
            const QColor colour = isCurrent ? Palette::selectedAccentText.faded(0.75f)() : Palette::tertiaryText();
            SymbolIcon::paint(*painter, QRectF(foldButton(row)).adjusted(3, 3, -3, -3), entry.isFolded ? u"chevron.right"_s : u"chevron.down"_s, colour);
        }
        painter->restore();
    }

    bool helpEvent(QHelpEvent *event, QAbstractItemView *view, const QStyleOptionViewItem &option, const QModelIndex &index) override
    {
        if (!index.isValid())
            return false;
        const OutlineEntry &entry = m_model.entry(index.row());
        QString text;
        if ((entry.isFolded || entry.hasChildren) && foldButton(row(option)).contains(event->pos()))
            text = entry.isFolded ? interfaceText(u"広げる") : interfaceText(u"折りたたむ");
        // Away from the mark the text is empty, which makes QToolTip hide a tip that is still up.
        QToolTip::showText(event->globalPos(), text, view);
        return true;
    }

private:
    const OutlineModel &m_model;
};

} // namespace

void OutlineModel::show(const QList<OutlineEntry> &entries, int leastLevel)
{
    // Same headings in the same order means that only their contents may differ. A reset would
    // cost the view its current row, and with it the place of somebody going through the list by
    // keyboard, so then dataChanged has to do.
    const bool isSameSet = std::equal(entries.begin(), entries.end(), m_entries.begin(), m_entries.end(),
                                      [](const OutlineEntry &left, const OutlineEntry &right) { return left.item.id == right.item.id; });
    if (!isSameSet)
        beginResetModel();
    m_entries = entries;
    m_leastLevel = leastLevel;
    if (!isSameSet)
        endResetModel();
    else if (!m_entries.isEmpty())
        emit dataChanged(index(0), index(rowCount() - 1));
}

void OutlineModel::setCurrent(std::optional<qsizetype> heading)
{
    // The list holds the old heading and then the new one, and m_current is already replaced when
    // the signals go out. So the old row is repainted without its mark and the new one with it. A
    // heading that is folded away matches no row and emits nothing.
    for (const std::optional<qsizetype> &changed : {std::exchange(m_current, heading), heading}) {
        for (int row = 0; changed && row < rowCount(); ++row) {
            if (m_entries[row].item.id == *changed)
                emit dataChanged(index(row), index(row));
        }
    }
}

QModelIndex OutlineModel::current() const
{
    // While m_current is empty it equals no id, so the search ends without a row.
    const auto entry = std::ranges::find_if(m_entries, [this](const OutlineEntry &entry) { return entry.item.id == m_current; });
    return entry == m_entries.end() ? QModelIndex() : index(int(entry - m_entries.begin()));
}

QVariant OutlineModel::data(const QModelIndex &index, int role) const
{
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::AccessibleTextRole))
        return {};
    const OutlineEntry &entry = m_entries[index.row()];
    // A screen reader can't see the mark, so a folded heading gets the word added to its name.
    return role == Qt::AccessibleTextRole && entry.isFolded ? title(entry.item) + u"、"_s + interfaceText(u"広げる") : title(entry.item);
}

OutlineList::OutlineList(QWidget *parent)
    : QStackedWidget(parent)
    , m_model(new OutlineModel(this))
    , m_list(new PanelList)
    , m_message(new ThemedLabel({}, Fonts::interface(13, QFont::Medium)))
{
    m_list->setModel(m_model);
    m_list->setItemDelegate(new Rows(*m_model, m_list));
    m_list->setAccessibleName(interfaceText(u"目次"));
    m_list->installEventFilter(this);
    m_list->viewport()->installEventFilter(this);
    m_message->setAlignment(Qt::AlignCenter);
    m_message->setWordWrap(true);
    m_message->setMargin(16);
    // showItems picks the pages by number: the message must stay 0 and the list 1.
    addWidget(m_message);
    addWidget(m_list);
    setFocusProxy(m_list);
    connect(m_list, &PanelList::chosen, this, &OutlineList::choose);
}

void OutlineList::setSession(DocumentSession *session)
{
    // The connections below have the outline as their sender, not the session, so that is where
    // they are cut. Otherwise the old note would go on refreshing this list.
    if (m_session)
        disconnect(&m_session->outline(), nullptr, this, nullptr);
    m_session = session;
    if (session) {
        const NoteOutline &outline = session->outline();
        connect(&outline, &NoteOutline::itemsChanged, this, &OutlineList::showItems);
        connect(&outline, &NoteOutline::readyChanged, this, &OutlineList::showItems);
        connect(&outline, &NoteOutline::foldedHeadingsChanged, this, &OutlineList::showItems);
        connect(&outline, &NoteOutline::currentHeadingChanged, this, &OutlineList::showCurrent);
    }
    showItems();
}

void OutlineList::showItems()
{
    const bool isReady = m_session && m_session->outline().isReady();
    const QList<OutlineItem> items = isReady ? m_session->outline().items() : QList<OutlineItem>();
    // Taken from all headings, folded ones included, so that folding doesn't shift the
    // indentation. In a note with the levels 2, 3 and 3 the least is 2, and the depths are 0, 1
    // and 1. Without headings it is 1.
    const auto least = std::min_element(items.begin(), items.end(), [](const OutlineItem &left, const OutlineItem &right) { return left.level < right.level; });
    m_model->show(isReady ? m_session->outline().visible() : QList<OutlineEntry>(), least == items.end() ? 1 : least->level);
    // Comes after the new rows, since the mark is looked up among them.
    showCurrent();
    // An outline that isn't ready gets an empty message, so "no headings" isn't claimed before it
    // is known.
    m_message->setText(!m_session ? interfaceText(u"目次はありません") : isReady ? interfaceText(u"見出しがありません") : QString());
    setCurrentIndex(items.isEmpty() ? 0 : 1);
}

void OutlineList::showCurrent()
{
    const QModelIndex before = m_model->current();
    m_model->setCurrent(m_session ? m_session->outline().currentHeading() : std::nullopt);
    // Nobody is led away from the headings they are looking through.
    if (const QModelIndex now = m_model->current(); now != before && !m_list->underMouse())
        m_list->scrollTo(now);
}

void OutlineList::choose(const QModelIndex &index)
{
    if (m_session)
        m_session->editor().revealText(m_model->entry(index.row()).item.range);
}

bool OutlineList::toggleFold(const QModelIndex &index)
{
    if (!index.isValid() || !m_session)
        return false;
    // A copy, because folding can lead to showItems, which replaces the model's entries.
    const OutlineEntry entry = m_model->entry(index.row());
    if (!entry.isFolded && !entry.hasChildren)
        return false;
    m_session->editor().toggleFoldAtLine(entry.item.id);
    return true;
}

// Watches both the list, for its keys, and its viewport, for the mouse. True keeps the event from
// them.
bool OutlineList::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_list->viewport() && event->type() == QEvent::MouseButtonPress) {
        const QPoint point = static_cast<QMouseEvent *>(event)->position().toPoint();
        const QModelIndex index = m_list->indexAt(point);
        // Without the gap, or the button's middle would lie lower than where it is painted.
        const QRect row = m_list->visualRect(index).adjusted(0, 0, 0, -PanelList::rowGap);
        // A press on the mark of a row that folds ends here, so the list doesn't see a click and
        // choose doesn't move the editor. Any other press goes on to the list.
        return index.isValid() && foldButton(row).contains(point) && toggleFold(index);
    }
    if (watched == m_list && event->type() == QEvent::KeyPress && m_list->currentIndex().isValid()) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        const bool isFolded = m_model->entry(m_list->currentIndex().row()).isFolded;
        // Left folds an open heading and Right opens a folded one. If the row can't fold,
        // toggleFold returns false and the list gets the key.
        if ((key == Qt::Key_Left && !isFolded) || (key == Qt::Key_Right && isFolded))
            return toggleFold(m_list->currentIndex());
    }
    return QStackedWidget::eventFilter(watched, event);
}
