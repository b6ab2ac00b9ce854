#pragma once

#include "core/markdown/MarkdownText.h"

#include <QAbstractListModel>
#include <QPointer>
#include <QStackedWidget>

class DocumentSession;
class OutlineModel;
class PanelList;
class ThemedLabel;

/// The headings of an open note: a click goes there, the mark at the right end folds.
class OutlineList : public QStackedWidget {
    Q_OBJECT
public:
    explicit OutlineList(QWidget *parent = nullptr);

    /// None is allowed.
    void setSession(DocumentSession *session);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void showItems();
    void showCurrent();
    void choose(const QModelIndex &index);
    /// Whether the row folds at all.
    bool toggleFold(const QModelIndex &index);

    QPointer<DocumentSession> m_session;
    OutlineModel *m_model;
    PanelList *m_list;
    ThemedLabel *m_message;
};

/// Its rows.
class OutlineModel : public QAbstractListModel {
    Q_OBJECT
public:
    using QAbstractListModel::QAbstractListModel;

    void show(const QList<OutlineEntry> &entries, int leastLevel);
    void setCurrent(std::optional<qsizetype> heading);
    const OutlineEntry &entry(int row) const { return m_entries[row]; }
    bool isCurrent(int row) const { return m_current == m_entries[row].item.id; }
    /// Invalid while none is, or while it is folded away.
    QModelIndex current() const;
    int depth(int row) const { return m_entries[row].item.level - m_leastLevel; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_entries.size()); }
    QVariant data(const QModelIndex &index, int role) const override;

private:
    QList<OutlineEntry> m_entries;
    int m_leastLevel = 1;
    std::optional<qsizetype> m_current;
};
