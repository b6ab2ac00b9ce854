#pragma once

#include "base/SerialQueue.h"
#include "core/workspace/VisibleList.h"
#include "base/RowChanges.h"

#include <QAbstractListModel>

#include <vector>

/// The rows of the note list.
class NoteListModel : public QAbstractListModel {
    Q_OBJECT
public:
    using QAbstractListModel::QAbstractListModel;

    /// Shows another list. `mayStep`: few changes then come as single rows, which it answers; else everything is new.
    std::optional<RowChanges> show(const VisibleList &list, bool mayStep);

    const NoteListItem &item(int row) const { return *m_rows[size_t(row)]; }
    bool isNote(int row) const { return row >= 0 && row < rowCount() && item(row).kind == NoteListItem::Kind::Note; }
    /// The row of a note; -1 without one.
    int row(const QString &path) const { return int(m_list.rows.value(path, -1)); }

    /// Notes that lie in this folder needn't say where they are.
    void setHomeFolder(const QString &folder) { m_homeFolder = folder; }
    /// Notes that wait for the user's decision on a conflict.
    void setUnsaved(const QStringList &notes) { m_unsaved = notes; }
    bool isUnsaved(const NoteListItem &item) const;
    /// The name of the folder that the row names; empty when it names none.
    QString folderLabel(const NoteListItem &item) const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_rows.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    /// Headers can't be selected, and notes can be dragged.
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    using Rows = std::vector<const NoteListItem *>;

    void step(const RowChanges &changes, const Rows &rows);

    VisibleList m_list;
    /// Into `m_list`; while rows come and go one by one, into the old and the new list.
    Rows m_rows;
    QString m_homeFolder;
    QStringList m_unsaved;
    /// Freeing thousands of rows takes longer than the main thread has.
    SerialQueue m_released{QStringLiteral("NoteListModel")};
};
