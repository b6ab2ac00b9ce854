#pragma once

#include "ui/commands/CommandTable.h"

#include <QShortcut>
#include <QWidget>

/// For a window without menus: the keys that close all others close it, too.
inline void addCloseKeys(QWidget &window)
{
    for (const QKeySequence &key : CommandTable::keys(Command::closeWindow))
        QObject::connect(new QShortcut(key, &window), &QShortcut::activated, &window, &QWidget::close);
}
