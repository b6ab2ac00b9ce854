#pragma once

#include <QSplitter>

/// Columns beside each other with a thin line between them, equally thin at every scale.
class ColumnSplitter : public QSplitter {
    Q_OBJECT
public:
    explicit ColumnSplitter(QWidget *parent = nullptr);

protected:
    QSplitterHandle *createHandle() override;
};
