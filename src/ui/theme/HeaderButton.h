#pragma once

#include "ui/commands/CommandTable.h"
#include "ui/theme/SymbolIcon.h"

#include <QKeyEvent>
#include <QToolButton>

/// A button above a text or a list. A click leaves them the keyboard and their selection; whoever comes with the keys presses it
/// with Return, too.
class HeaderButton : public QToolButton {
public:
    explicit HeaderButton(QWidget *parent = nullptr) : QToolButton(parent)
    {
        setIconSize({20, 20});
        setAutoRaise(true);
        setFocusPolicy(Qt::TabFocus);
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
            click();
        else
            QToolButton::keyPressEvent(event);
    }
};

inline QToolButton *headerButton(const QString &symbol, const QString &title, const QString &help)
{
    auto *button = new HeaderButton;
    button->setIcon(SymbolIcon::icon(symbol));
    button->setAccessibleName(title);
    button->setToolTip(help);
    return button;
}

/// For a command. A place may have a text of its own for it.
inline QToolButton *headerButton(Command command, const QString &text = {})
{
    return headerButton(CommandTable::symbol(command), text.isEmpty() ? CommandTable::title(command) : text, CommandTable::help(command, text));
}
