#pragma once

#include <QButtonGroup>
#include <QWidget>

/// A few choices side by side, of which one holds.
class SegmentedPicker : public QWidget {
    Q_OBJECT
public:
    explicit SegmentedPicker(QWidget *parent = nullptr);

    void addChoice(int value, const QString &symbol, const QString &title);
    void choose(int value);

signals:
    void chosen(int value);

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QButtonGroup m_choices;
};
