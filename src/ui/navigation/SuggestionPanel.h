#pragma once

#include "core/notes/SearchToken.h"

#include <QWidget>

/// The conditions that the search field offers, below it. The keyboard stays with the field.
class SuggestionPanel : public QWidget {
    Q_OBJECT
public:
    explicit SuggestionPanel(QWidget *parent);

    /// Nothing is highlighted at first. Without suggestions the panel hides.
    void offer(const QList<SearchToken> &suggestions);
    /// Highlights the next one; beyond the ends none.
    void step(int direction);
    std::optional<SearchToken> highlighted() const;

    QSize sizeHint() const override;

signals:
    void chosen(const SearchToken &token);

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    QRect row(int index) const;
    int indexAt(const QPoint &point) const;
    void highlight(int index);

    QList<SearchToken> m_suggestions;
    int m_highlighted = -1;
};
