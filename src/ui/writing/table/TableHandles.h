#pragma once

#include <QAbstractButton>

/// The small buttons at a table's edge for the row and the column of the open cell: one for each, or one for both.
class TableHandles : public QObject {
    Q_OBJECT
public:
    explicit TableHandles(QWidget &note);

    /// `cell` and `table` as far as they are seen, both in the note.
    void place(const QRectF &cell, const QRectF &table, bool inOne);
    void hide();

    QAbstractButton *row() const { return m_row; }
    QAbstractButton *column() const { return m_column; }
    QAbstractButton *both() const { return m_both; }

signals:
    void rowPressed();
    void columnPressed();
    void bothPressed();

private:
    QAbstractButton *m_row;
    QAbstractButton *m_column;
    QAbstractButton *m_both;
};
