#pragma once

#include "core/workspace/AttachmentLists.h"

#include <QListWidget>

class GalleryModel;

/// The kinds of files that the gallery can show, and how many there are of each. The selected row is the gallery's filter.
class FilterList : public QListWidget {
    Q_OBJECT
public:
    explicit FilterList(GalleryModel &gallery, QWidget *parent = nullptr);

    /// Those with a row. What isn't there has none, unless it is chosen.
    static QList<AttachmentFilter> shown(const GalleryModel &gallery);
    static QString symbol(AttachmentFilter filter);

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override;

private:
    void showFilters();

    GalleryModel &m_gallery;
};
