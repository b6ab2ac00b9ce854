#pragma once

#include "core/notes/SearchToken.h"
#include "ui/navigation/ListField.h"

class QAction;

/// A search field that holds conditions before its text, as small plates.
class SearchField : public ListField {
    Q_OBJECT
public:
    explicit SearchField(QWidget *parent = nullptr);

    void setPrompt(const QString &prompt);
    void setTokens(const QList<SearchToken> &tokens);

    /// The plates adapt to the width, not the other way round.
    QSize minimumSizeHint() const override { return {80, QLineEdit::minimumSizeHint().height()}; }

signals:
    /// Backspace at the beginning of the text, or a click on the plate.
    void removed(const SearchToken &token);
    /// Escape, or a click on the cross.
    void closed();

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;

private:
    struct Plate {
        QRect rect;
        QString text; ///< empty where there is only room for the symbol
    };
    void arrange();
    int plateAt(const QPoint &point) const;

    QString m_prompt;
    QList<SearchToken> m_tokens;
    QList<Plate> m_plates;
    QAction *m_clear;
};
