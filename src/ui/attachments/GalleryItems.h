#pragma once

#include "core/workspace/AttachmentLists.h"

#include <QAbstractListModel>
#include <QHash>

/// The files of the gallery for its view: one row each.
class GalleryItems : public QAbstractListModel {
    Q_OBJECT
public:
    using QAbstractListModel::QAbstractListModel;

    void show(const QList<ListedAttachment> &files);
    const ListedAttachment &file(int row) const { return m_files[row]; }
    /// -1 for a file that isn't shown.
    int row(const QString &path) const { return m_rows.value(path, -1); }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_files.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    QList<ListedAttachment> m_files;
    QHash<QString, int> m_rows;
};
