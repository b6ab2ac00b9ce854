#pragma once

#include <QTextEdit>

/// A text in a panel of facts that people can select and copy. Names without blanks go on in the next line, too, which labels
/// can't do.
class FactText : public QTextEdit {
    Q_OBJECT
public:
    FactText(const QFont &font, QPalette::ColorRole colour);

    /// Keeps what is selected while the text stays the same.
    void tell(const QString &text);

    QSize sizeHint() const override { return {0, heightForWidth(width())}; }
    QSize minimumSizeHint() const override { return {0, 0}; }
    int heightForWidth(int width) const override;

protected:
    void changeEvent(QEvent *event) override;

private:
    void takeColour();

    const QPalette::ColorRole m_colour;
};
