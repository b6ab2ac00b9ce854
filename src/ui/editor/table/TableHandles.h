#pragma once

#include <QAbstractButton>

/// The two small buttons at a table's edge that stand for the row and the column of the open cell.
class TableHandles : public QObject {
    Q_OBJECT
public:
    explicit TableHandles(QWidget &note);

    /// `cell` and the table's upper left corner, both in the note.
    void place(const QRectF &cell, QPointF corner);
    void hide();

    QAbstractButton *row() const { return m_row; }
    QAbstractButton *column() const { return m_column; }

signals:
    void rowPressed();
    void columnPressed();

private:
    QAbstractButton *m_row;
    QAbstractButton *m_column;
};
