#pragma once

#include <QLineEdit>

/// A line edit above a list: arrows, Return and Escape are the list's, except while an input method is composing.
class ListField : public QLineEdit {
    Q_OBJECT
public:
    explicit ListField(QWidget *parent, const QString &text = {});

    /// Whether an input method holds text that isn't in the field yet.
    bool isComposing() const { return m_isComposing; }

signals:
    /// Up (-1) and Down (1).
    void stepped(int direction);
    void confirmed();
    void cancelled();
    void composingChanged();
    void focusChanged(bool hasFocus);

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void focusInEvent(QFocusEvent *event) override;
    void focusOutEvent(QFocusEvent *event) override;

private:
    bool m_isComposing = false;
};
