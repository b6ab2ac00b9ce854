/*
 * Adapts the list in Qt's file panel while the panel is open, and undoes this when it finishes.
 * The name column takes the spare room, the type column goes, and a delegate writes sizes and
 * dates anew from the model's raw values in the program's locale. A panel without such a list is
 * left as it is.
 */
#include "ui/theme/FilePanelColumns.h"

#include <QAction>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QLocale>
#include <QStyledItemDelegate>
#include <QTreeView>

namespace {

enum Column { Name, Size, Type, Date };

class FactDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

private:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        const auto *files = qobject_cast<const QFileSystemModel *>(index.model());
        // Cells that the model leaves blank stay blank, and so does the text of any other model.
        if (!files || option->text.isEmpty())
            return;
        option->text = index.column() == Date ? QLocale().toString(files->lastModified(index), QLocale::ShortFormat)
                                              : QLocale().formattedDataSize(files->size(index), 1, QLocale::DataSizeSIFormat);
    }
};

} // namespace

void fitPanelColumns(QFileDialog &panel)
{
    auto *list = panel.findChild<QTreeView *>();
    if (!list || list->header()->count() <= Date)
        return;
    QHeaderView *header = list->header();
    // Qt keeps the columns for the panels of all programs: only the order is theirs, too.
    QObject::connect(&panel, &QDialog::finished, header, [header, before = header->saveState()] {
        // The sort order is read first because restoreState would overwrite it with the old one.
        const int column = header->sortIndicatorSection();
        const Qt::SortOrder order = header->sortIndicatorOrder();
        header->restoreState(before);
        header->setSortIndicator(column, order);
    });
    header->setStretchLastSection(false);
    header->setSectionResizeMode(Name, QHeaderView::Stretch);
    header->hideSection(Type);
    // The menu has no entry for the names, so each column's action sits one place before its
    // number.
    if (QAction *shownType = header->actions().value(Type - 1)) // of its menu
        shownType->setVisible(false);
    for (const Column column : {Size, Date}) {
        header->setSectionResizeMode(column, QHeaderView::ResizeToContents);
        list->setItemDelegateForColumn(column, new FactDelegate(list));
    }
}
