/*
 * Moves the keyboard between the parts of a window by shortcut. Each step asks the callback for
 * the parts anew, finds the one with the focus, and tries one part after another until one has a
 * widget that takes keys.
 */
#include "ui/app/WindowParts.h"

#include "ui/commands/CommandTable.h"

#include <QApplication>
#include <QShortcut>

#include <algorithm>

namespace {

/// The innermost part that a widget belongs to; -1 without one.
qsizetype partOf(const QWidget *widget, const QWidgetList &parts)
{
    // From the back, because an inner part is listed behind the one around it and must win.
    for (qsizetype part = parts.size(); --part >= 0;) {
        if (widget && (parts[part] == widget || parts[part]->isAncestorOf(widget)))
            return part;
    }
    return -1;
}

/// Where the keyboard goes in a part; nullptr where it can't.
QWidget *entry(qsizetype part, const QWidgetList &parts)
{
    const auto takesKeys = [&](const QWidget *widget) {
        return widget && widget->isVisible() && widget->isEnabled() && widget->focusPolicy() & Qt::TabFocus && partOf(widget, parts) == part;
    };
    // The proxy and the last focused child come first, so that a part gets back its former focus.
    // takesKeys turns down null entries and widgets of an inner part.
    QWidgetList candidates{parts[part]->focusProxy(), parts[part]->focusWidget(), parts[part]};
    candidates += parts[part]->findChildren<QWidget *>();
    const auto found = std::ranges::find_if(candidates, takesKeys);
    return found == candidates.end() ? nullptr : *found;
}

} // namespace

WindowParts::WindowParts(QWidget &window, std::function<QWidgetList()> parts) : QObject(&window), m_parts(std::move(parts))
{
    for (const auto &[command, direction] : {std::pair(Command::nextPart, 1), std::pair(Command::previousPart, -1)}) {
        for (const QKeySequence &key : CommandTable::keys(command))
            connect(new QShortcut(key, &window), &QShortcut::activated, this, [this, direction = direction] { step(direction); });
    }
}

void WindowParts::step(int direction) const
{
    const QWidgetList parts = m_parts();
    const qsizetype count = parts.size(), now = partOf(QApplication::focusWidget(), parts);
    // Adding 2 * count keeps the sum from going negative: back from part 0 of 3 gives (0 - 1 + 6)
    // % 3 = 2. Without parts the loop doesn't run, so nothing is divided by 0.
    for (qsizetype steps = 1; steps <= count; ++steps) {
        if (QWidget *next = entry(((now < 0 ? -1 : now) + direction * steps + 2 * count) % count, parts))
            return next->setFocus(Qt::ShortcutFocusReason);
    }
}
