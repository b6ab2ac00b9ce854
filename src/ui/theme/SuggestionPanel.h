#pragma once

#include <QList>
#include <QWidget>

#include <optional>

/// What is offered to somebody who types, in rows beside the text. The keyboard stays with the text: whoever has it steps
/// through the rows and asks for the highlighted one.
class SuggestionPanel : public QWidget {
    Q_OBJECT
public:
    struct Suggestion {
        QString symbol;
        QString text;
        friend bool operator==(const Suggestion &, const Suggestion &) = default;
    };

    explicit SuggestionPanel(QWidget *parent);

    /// Nothing is highlighted at first. Without suggestions the panel hides.
    void offer(const QList<Suggestion> &suggestions);
    /// Highlights the next one; beyond the ends none.
    void step(int direction);
    /// The row's number.
    std::optional<int> highlighted() const;

    QSize sizeHint() const override;

signals:
    void chosen(int row);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QRect row(int index) const;
    int indexAt(const QPoint &point) const;
    void highlight(int index);

    QList<Suggestion> m_suggestions;
    int m_highlighted = -1;
};
