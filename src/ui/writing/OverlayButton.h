#pragma once

#include <QAbstractButton>

/// A small button over the text: a symbol, or a word with an arrow for a menu. The text keeps the focus.
class OverlayButton : public QAbstractButton {
    Q_OBJECT
public:
    explicit OverlayButton(QWidget *parent);

    void setSymbol(const QString &name, bool isAccented = false);
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_symbol;
    bool m_isAccented = false;
};
