#pragma once

#include <QApplication>
#include <QWidget>

/// For small forms over the text: Tab goes round in them, since the text would take it as a letter.
inline void tabRound(QWidgetList stops, bool next)
{
    stops.removeIf([](const QWidget *stop) { return !stop->isEnabled() || !stop->isVisible(); });
    const qsizetype now = stops.indexOf(QApplication::focusWidget());
    if (!stops.isEmpty())
        stops[(now + (next ? 1 : -1) + stops.size()) % stops.size()]->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}
