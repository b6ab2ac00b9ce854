#pragma once

#include "core/notes/NoteSummary.h"

#include <QAbstractListModel>
#include <QStyledItemDelegate>

#include <functional>

/// What quick open has found.
class QuickOpenResults : public QAbstractListModel {
    Q_OBJECT
public:
    struct Result {
        NoteSummary note;
        std::optional<QString> snippet; ///< the text around the first hit
        QString name = {}; ///< of the file, where the title doesn't tell which note this is; `show` finds it
    };

    using QAbstractListModel::QAbstractListModel;

    /// `terms` are the folded words to mark.
    void show(QList<Result> results, const QStringList &terms);
    const Result &result(int row) const { return m_results[row]; }
    const QStringList &terms() const { return m_terms; }

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(m_results.size()); }
    QVariant data(const QModelIndex &index, int role) const override;

private:
    QList<Result> m_results;
    QStringList m_terms;
};

/// Draws them: pin, title, the file's name where it helps, folder and date, and a second line with the first hit.
class QuickOpenRows : public QStyledItemDelegate {
    Q_OBJECT
public:
    QuickOpenRows(const QuickOpenResults &results, std::function<bool(const QString &note)> isPinned, QObject *parent);

    QSize sizeHint(const QStyleOptionViewItem &option, const QModelIndex &index) const override;
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override;

private:
    const QuickOpenResults &m_results;
    const std::function<bool(const QString &note)> m_isPinned;
};
