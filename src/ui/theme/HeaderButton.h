#pragma once

#include "ui/commands/CommandTable.h"
#include "ui/theme/SymbolIcon.h"

#include <QToolButton>

/// A button above the text. The text keeps the keyboard and its selection.
inline QToolButton *headerButton(const QString &symbol, const QString &title, const QString &help)
{
    auto *button = new QToolButton;
    button->setIcon(SymbolIcon::icon(symbol));
    button->setIconSize({20, 20});
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setAccessibleName(title);
    button->setToolTip(help);
    return button;
}

/// For a command. A place may have a text of its own for it.
inline QToolButton *headerButton(Command command, const QString &text = {})
{
    return headerButton(CommandTable::symbol(command), text.isEmpty() ? CommandTable::title(command) : text, CommandTable::help(command, text));
}
