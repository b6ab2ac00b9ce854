#pragma once

#include <QLineEdit>

/// A field of the find bar. Its keys leave an input method alone that is still composing.
class FindField : public QLineEdit {
    Q_OBJECT
public:
    explicit FindField(const QString &prompt, QWidget *parent = nullptr);

    /// Said at the field's end, in place of nothing.
    void setNote(const QString &note);

signals:
    void confirmed(Qt::KeyboardModifiers modifiers);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;
    void paintEvent(QPaintEvent *event) override;

private:
    QString m_note;
    bool m_isComposing = false;
};
