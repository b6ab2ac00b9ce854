#pragma once

#include <QWidget>

class QLineEdit;
class QPushButton;

/// The small form over a text in which a link's label and address are written. It goes away by itself.
class LinkForm : public QWidget {
    Q_OBJECT
public:
    /// `original`: the Markdown that the link replaces.
    LinkForm(QWidget *window, const QString &label, const QString &address, const QString &original);

    /// Beside a place of the window, with the address ready to be written.
    void showAt(const QRect &place);
    void close();

signals:
    void applied(const QString &markdown);
    /// It had the keyboard, which is free now.
    void left();

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    std::optional<QString> link() const;
    void apply();

    QLineEdit *m_label;
    QLineEdit *m_address;
    QPushButton *m_cancel;
    QPushButton *m_apply;
    const QString m_labelBefore;
    const QString m_addressBefore;
    const QString m_original;
    bool m_isClosed = false;
};
