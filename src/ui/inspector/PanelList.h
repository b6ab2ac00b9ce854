#pragma once

#include <QListView>
#include <QStyledItemDelegate>

/// A list in the inspector: rows without a selection, of which one may be the current place. A click or Return chooses.
class PanelList : public QListView {
    Q_OBJECT
public:
    explicit PanelList(QWidget *parent = nullptr);

    /// Between two rows; part of the upper row's height.
    static constexpr int rowGap = 4;

signals:
    void chosen(const QModelIndex &index);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
};

/// What the rows of all such lists have behind them.
class PanelRows : public QStyledItemDelegate {
    Q_OBJECT
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    /// The row without the gap below it.
    static QRect row(const QStyleOptionViewItem &option) { return option.rect.adjusted(0, 0, 0, -PanelList::rowGap); }
    static void paintBackground(QPainter &painter, const QStyleOptionViewItem &option, bool isCurrent);
};
