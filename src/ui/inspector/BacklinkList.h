#pragma once

#include "core/workspace/Backlinks.h"

#include <QAbstractListModel>
#include <QStackedWidget>

class BacklinkModel;

/// The notes that link to the open one. A click opens them.
class BacklinkList : public QStackedWidget {
    Q_OBJECT
public:
    explicit BacklinkList(Workspace &workspace, QWidget *parent = nullptr);

    /// A linking line as a row shows it: without its list mark, quote mark or hashes, and links by the text that they show.
    struct Context {
        QString text;
        QList<TextRange> links;
        TextRange link = {}; ///< the one that leads to the note: a row shows the text around it
        friend bool operator==(const Context &, const Context &) = default;
    };
    /// `link`: the one that leads to the note.
    static Context context(const QString &line, TextRange link = {});

private:
    void showItems();

    Workspace &m_workspace;
    Backlinks m_backlinks;
    BacklinkModel *m_model;
};

/// Its rows.
class BacklinkModel : public QAbstractListModel {
    Q_OBJECT
public:
    struct Entry {
        QString path;
        QString title;
        QString folder; ///< only where another note has the same title
        BacklinkList::Context context;
        friend bool operator==(const Entry &, const Entry &) = default;
    };

    using QAbstractListModel::QAbstractListModel;

    void show(const QList<Entry> &entries);
    const Entry &entry(int row) const { return m_entries[row]; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_entries.size()); }
    QVariant data(const QModelIndex &index, int role) const override;

private:
    QList<Entry> m_entries;
};
