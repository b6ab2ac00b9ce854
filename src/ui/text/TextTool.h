#pragma once

#include "base/TextRange.h"
#include "ui/commands/Commands.h"

#include <QPointF>
#include <QString>

#include <functional>
#include <optional>

class QKeyEvent;
class QMenu;
class QMimeData;
class QWidget;

/// Something over a text that has a say of its own there: completion, links, the buttons of a code block.
///
/// The `TextSurface` that it was added to offers it whatever people do before acting itself, and tells it what happened.
/// A tool keeps its own state, and its own widgets as children of the surface, which knows nothing of either.
/// Points are in the surface's coordinates. What it doesn't override, it leaves alone.
class TextTool : public CommandTarget {
public:
    struct Click {
        QPointF point;
        int count = 1; ///< Quick ones at the same place.
        Qt::KeyboardModifiers modifiers;
    };

    // Offered to one tool after another, until one takes it.
    /// A command, wherever it comes from, on its way to the surface.
    bool performCommand(Command) override { return false; }
    std::optional<CommandState> commandState(Command) const override { return {}; }
    /// Whether a key goes to this tool and not to a menu's item.
    virtual bool wantsKey(const QKeyEvent &) const { return false; }
    /// Not while text is being composed: then the keys are the input method's.
    virtual bool keyPressed(const QKeyEvent &) { return false; }
    /// Text that a key or an input method is about to put in place of the selection.
    virtual bool typed(const QString &) { return false; }
    /// What a click does there. It is done when the button is let go; who drags selects text instead.
    virtual std::function<void()> clickAction(const Click &) { return {}; }
    virtual std::optional<Qt::CursorShape> cursorAt(QPointF) { return {}; }
    /// A widget that it puts there for a press of the mouse: the press is its own, and so is all until the button is let go.
    virtual QWidget *widgetFor(const Click &) { return nullptr; }
    virtual bool canPaste(const QMimeData &) const { return false; }
    /// What a paste or a drop puts in place of the selection. An empty text: the tool has seen to it already.
    virtual std::optional<QString> pasted(const QMimeData &, bool /*asPlainText*/) { return {}; }

    /// What a menu for that place is about, where it is more than a place. It is selected first.
    virtual std::optional<TextRange> menuTarget(QPointF) { return {}; }

    // Asked of every tool.
    /// Whether a change may happen.
    virtual bool allowsChange(TextRange, const QString &) const { return true; }
    /// The menu has the standard items, and those of the tools before.
    virtual void addMenuItems(QMenu &, QPointF) {}

    // Told to every tool, when the editor knows it too.
    virtual void hovered(QPointF) {}
    virtual void hoverEnded() {}
    /// Also while text is being composed.
    virtual void textChanged() {}
    virtual void selectionChanged() {}
    /// The input came or went, or the window was activated or left.
    virtual void focusChanged() {}
    /// People scroll; not when the text follows the caret.
    virtual void scrolled() {}
    /// Lines stand elsewhere or have another height: widgets over them follow. Once for all that happens in a turn.
    virtual void laidOut() {}
    /// The text is no longer shown: another note is, or the window was closed.
    virtual void hidden() {}
};
