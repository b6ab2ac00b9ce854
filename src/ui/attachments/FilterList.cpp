/*
 * Shows the gallery's filters as rows with icon, name and count, and makes the chosen row the
 * gallery's filter. A choice goes from currentItemChanged to setFilter(); the gallery's signals
 * come back to showFilters(), which builds all rows anew with the list's own signals blocked, so
 * that the way doesn't become a circle. Header and gap are items without flags and without a
 * Filter value; by this, selection and painting tell them from filters.
 */
#include "ui/attachments/FilterList.h"

#include "base/InterfaceText.h"
#include "ui/attachments/GalleryModel.h"
#include "ui/navigation/SelectedRow.h"
#include "ui/theme/Fonts.h"
#include "ui/theme/KnobScroller.h"
#include "ui/theme/NamePainting.h"
#include "ui/theme/SymbolIcon.h"

#include <QPainter>
#include <QSignalBlocker>
#include <QStyledItemDelegate>

using namespace Qt::StringLiterals;

namespace {

enum Role { Filter = Qt::UserRole, Count };

constexpr int rowHeight = 28, headerHeight = 24, gapHeight = 12;
constexpr int padding = 8; ///< within the background of a selected row
constexpr int iconSize = 18, gap = 6;

class Rows : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        const QRect box = option.rect.adjusted(SelectedRow::margin, 0, -SelectedRow::margin, 0);
        QRect content = box.adjusted(padding, 0, -padding, 0);
        const QString title = index.data().toString();
        const QVariant filter = index.data(Filter);
        if (!filter.isValid()) {
            painter->setFont(Fonts::interface(11, QFont::DemiBold));
            painter->setPen(Palette::secondaryText());
            return painter->drawText(content, Qt::AlignVCenter | Qt::AlignLeft, title);
        }
        // The strong colours need all three: the row selected, the window active and the list
        // focused. Background, icon and text share this one answer, so that they change together.
        const bool isSelected = option.state & QStyle::State_Selected, isTurned = isSelected && option.state & QStyle::State_Active && option.widget->hasFocus();
        if (isSelected)
            ControlPainting::box(*painter, box, SelectedRow::radius, SelectedRow::background(isTurned));
        const QRect icon(content.left(), content.top() + (content.height() - iconSize) / 2, iconSize, iconSize);
        SymbolIcon::paint(*painter, icon, FilterList::symbol(filter.value<AttachmentFilter>()), isTurned ? Palette::onSelectedContent() : Palette::sidebarPlaceIcon(2)());
        // right() is the last pixel inside, hence the + 1: an icon at 0 ends at 17, and the name
        // starts at 17 + 1 + 6 = 24.
        content.setLeft(icon.right() + 1 + gap);
        // Zero isn't drawn. Otherwise the name ends before the number: with the right edge at 200
        // and a number 14 wide, at 200 - 14 - 6 = 180.
        if (const int count = index.data(Count).toInt()) {
            const QString text = QString::number(count);
            painter->setFont(Fonts::interface(12));
            painter->setPen(isTurned ? Palette::onSelectedContentSub() : isSelected ? Palette::text() : Palette::secondaryText());
            painter->drawText(content, Qt::AlignVCenter | Qt::AlignRight, text);
            content.setRight(content.right() - painter->fontMetrics().horizontalAdvance(text) - gap);
        }
        painter->setFont(Fonts::interface());
        painter->setPen(isTurned ? Palette::onSelectedContent() : Palette::text());
        paintName(*painter, content, title);
    }
};

} // namespace

FilterList::FilterList(GalleryModel &gallery, QWidget *parent) : QListWidget(parent), m_gallery(gallery)
{
    setAccessibleName(interfaceText(u"種類"));
    setFrameShape(NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(ScrollPerPixel);
    viewport()->setAutoFillBackground(false);
    setItemDelegate(new Rows(this));
    KnobScroller::install(this);
    // showFilters() deletes all items. Called directly out of setFilter(), it could delete the
    // very item that currentItemChanged is still reporting.
    connect(&gallery, &GalleryModel::filterChanged, this, &FilterList::showFilters, Qt::QueuedConnection); // a click on a row may still go on
    connect(&gallery, &GalleryModel::listsChanged, this, &FilterList::showFilters);
    // The item is null when no row is current; the gallery keeps its filter then.
    connect(this, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem *item) {
        if (item)
            m_gallery.setFilter(item->data(Filter).value<AttachmentFilter>());
    });
    showFilters();
}

QList<AttachmentFilter> FilterList::shown(const GalleryModel &gallery)
{
    QList<AttachmentFilter> shown;
    for (const AttachmentFilter filter : AttachmentFilters::all) {
        // The current filter stays even at a count of 0; otherwise showFilters() would find no row
        // to make current.
        if (filter == AttachmentFilter::All || filter == gallery.filter() || gallery.count(filter) > 0)
            shown.append(filter);
    }
    return shown;
}

QString FilterList::symbol(AttachmentFilter filter)
{
    switch (filter) {
    case AttachmentFilter::All: return u"square.grid.2x2"_s;
    case AttachmentFilter::Image: return u"photo"_s;
    case AttachmentFilter::Pdf: return u"doc.richtext"_s;
    case AttachmentFilter::Video: return u"film"_s;
    case AttachmentFilter::Audio: return u"music.note"_s;
    case AttachmentFilter::Other: return u"doc"_s;
    case AttachmentFilter::Unused: return u"circle.dashed"_s;
    case AttachmentFilter::Trash: return u"trash"_s;
    }
    // Getting here is undefined behaviour, so a filter that is added to the enum needs a case
    // above.
    Q_UNREACHABLE();
}

QModelIndex FilterList::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    const QModelIndex index = QListWidget::moveCursor(action, modifiers);
    return index.row() == 0 ? index.siblingAtRow(1) : index; // below the header
}

/// There is always a filter: a click beside the rows, or on a header, leaves it.
QItemSelectionModel::SelectionFlags FilterList::selectionCommand(const QModelIndex &index, const QEvent *) const
{
    // An invalid index, as from a click beside the rows, has no flags and so ends in NoUpdate,
    // too.
    return index.flags().testFlag(Qt::ItemIsSelectable) ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::NoUpdate;
}

void FilterList::showFilters()
{
    // Otherwise clear() and setCurrentItem() would report a change of row, and the latter would
    // set the gallery's filter again. The model behind the list isn't blocked, so the rows still
    // appear.
    const QSignalBlocker blocker(this); // nobody chooses anything here
    clear();
    const auto addText = [this](const QString &text, int height) {
        auto *item = new QListWidgetItem(text, this);
        item->setFlags(Qt::NoItemFlags);
        item->setSizeHint({0, height});
    };
    addText(interfaceText(u"種類"), headerHeight);
    bool isAmongTypes = true;
    for (const AttachmentFilter filter : shown(m_gallery)) {
        // exchange() lets the gap in only once, before the first filter from Unused on. This
        // relies on the enum's order, with the file types below Unused.
        if (filter >= AttachmentFilter::Unused && std::exchange(isAmongTypes, false))
            addText({}, gapHeight);
        auto *item = new QListWidgetItem(AttachmentFilters::label(filter), this);
        item->setSizeHint({0, rowHeight});
        item->setData(Filter, QVariant::fromValue(filter));
        item->setData(Count, m_gallery.count(filter));
        item->setData(Qt::AccessibleDescriptionRole, interfaceText(u"%1 件のファイル").arg(m_gallery.count(filter)));
        if (filter == m_gallery.filter())
            setCurrentItem(item);
    }
}
