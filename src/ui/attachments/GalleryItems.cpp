/*
 * Keeps a copy of the listed files together with a hash from path to row; both are replaced within
 * one model reset, so rows and paths agree whenever a view asks.
 */
#include "ui/attachments/GalleryItems.h"

#include "base/DateText.h"

void GalleryItems::show(const QList<ListedAttachment> &files)
{
    beginResetModel();
    m_files = files;
    m_rows.clear();
    m_rows.reserve(files.size());
    for (int row = 0; row < int(files.size()); ++row)
        m_rows.insert(files[row].file.path, row);
    endResetModel();
}

QVariant GalleryItems::data(const QModelIndex &index, int role) const
{
    // The row is read before the role is looked at, so even for an unknown role the index must be
    // valid.
    const AttachmentFile &file = m_files[index.row()].file;
    switch (role) {
    case Qt::DisplayRole:
    case Qt::ToolTipRole: return file.name;
    case Qt::AccessibleDescriptionRole: return DateText::list(file.modified.dateTime());
    default: return {};
    }
}

Qt::ItemFlags GalleryItems::flags(const QModelIndex &index) const
{
    return index.isValid() ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled : Qt::NoItemFlags;
}
