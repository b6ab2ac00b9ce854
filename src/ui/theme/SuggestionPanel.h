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
        std::optional<int> level = {}; ///< How deep it stands below others, where they make a tree.
        friend bool operator==(const Suggestion &, const Suggestion &) = default;
    };

    /// As a part of its parent, or floating over the edges of the parent's window. Then it also watches whoever has the keyboard, as an event
    /// filter.
    enum class Place { Inside, Floating };
    explicit SuggestionPanel(QWidget *parent, Place place = Place::Inside);

    /// Without suggestions the panel hides. One of them is highlighted at once and always, or none at first.
    void offer(const QList<Suggestion> &suggestions, std::optional<int> highlighted = {});
    /// Highlights the next one. Beyond the ends comes none, or the other end where there is always one.
    void step(int direction);
    /// The row's number.
    std::optional<int> highlighted() const;
    /// Whether somebody went to that row, with keys or the mouse.
    bool isHighlightedByChoice() const { return isVisible() && m_isByChoice; }
    const QList<Suggestion> &suggestions() const { return m_suggestions; }

    /// So that it can stand in its place before it is seen. A floating panel keeps the size that it is given, and scrolls what doesn't
    /// fit: at least one row does.
    static QSize sizeFor(const QList<Suggestion> &suggestions, int mostHeight = QWIDGETSIZE_MAX);
    QSize sizeHint() const override { return sizeFor(m_suggestions); }

signals:
    void chosen(int row);

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;

private:
    int rowHeight() const { return rowHeight(m_suggestions); }
    int shownRows() const { return shownRows(m_suggestions, isWindow() ? height() : QWIDGETSIZE_MAX); }
    static int rowHeight(const QList<Suggestion> &suggestions);
    static int shownRows(const QList<Suggestion> &suggestions, int mostHeight);
    QRect row(int index) const;
    int indexAt(const QPoint &point) const;
    void highlight(int index);
    void scrollTo(int firstRow);
    void paintRow(QPainter &painter, int index) const;

    QList<Suggestion> m_suggestions;
    int m_highlighted = -1;
    bool m_alwaysHighlights = false;
    bool m_isByChoice = false;
    int m_firstRow = 0; ///< Those before it are scrolled away.
    int m_wheel = 0; ///< What the wheel has turned short of a row.
};
