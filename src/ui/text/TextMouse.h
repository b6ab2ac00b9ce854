#pragma once

#include "base/TextRange.h"
#include "ui/text/LineLayout.h"

#include <QMouseEvent>
#include <QPointer>
#include <QTimer>

#include <functional>
#include <memory>
#include <optional>

class QMimeData;
class TextSurface;

enum class SelectionGranularity { Character, Word, Paragraph };

/// What the mouse does in a text: clicks, selecting, and text that is dragged away or dropped.
class TextMouse {
public:
    explicit TextMouse(TextSurface &surface);

    void press(QMouseEvent &event);
    void move(QMouseEvent &event);
    void release(QMouseEvent &event);
    /// Whether a tool's widget has the mouse, now or from this press on.
    bool passOn(const QMouseEvent &event);

    void dragTo(QPointF point);
    void dragLeft() { setDropCaret({}); }
    void drop(const QMimeData &data, QPointF point, bool copies);
    /// Where text would be dropped.
    const std::optional<TextCaret> &dropCaret() const { return m_dropCaret; }
    /// The text changed: what is being dragged may stand elsewhere.
    void follow(const std::function<TextRange(TextRange)> &moved);

private:
    enum class State { Idle, OnTool, OnSelection, Selecting };
    /// A click on something of a tool, while the button is down.
    struct ToolClick {
        std::function<void()> action;
        std::unique_ptr<QMouseEvent> press;
        int count = 1;
    };

    void countClick(const QMouseEvent &event);
    bool pressTool(const QMouseEvent &event);
    /// A press that no tool takes: places the caret, selects, or begins a drag.
    void down(const QMouseEvent &event, int clicks);
    bool isOnSelection(QPointF point) const;
    void selectTo(QPointF point);
    void scrollWhileSelecting();
    void startDrag();
    void setDropCaret(std::optional<TextCaret> caret);

    TextSurface &m_surface;
    State m_state = State::Idle;
    QPointF m_pointer; ///< On the screen: the text moves below it while it is scrolled.
    SelectionGranularity m_granularity = SelectionGranularity::Character;
    TextRange m_origin; ///< What the press selected.
    int m_clicks = 0;
    QPointF m_click;
    qsizetype m_hit = 0; ///< The character below the first click: by the next ones, markup may have opened up there.
    quint64 m_clickTime = 0;
    ToolClick m_toolClick;
    QPointer<QWidget> m_taker; ///< Of a tool, until the button is let go.
    QTimer m_autoScroll;

    struct Dragged {
        TextRange range; ///< Follows edits until the drop is done.
        QString text;
    };
    std::optional<Dragged> m_dragged;
    std::optional<TextCaret> m_dropCaret;
};
