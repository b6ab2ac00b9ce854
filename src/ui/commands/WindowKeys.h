#pragma once

#include "ui/commands/Commands.h"

#include <QShortcut>
#include <QWidget>

/// For a window without menus: the keys that close all others close it, too, and those that make or open something do so from
/// here.
inline void addWindowKeys(QWidget &window)
{
    const auto add = [&window](Command command, const auto &run) {
        for (const QKeySequence &key : CommandTable::keys(command))
            QObject::connect(new QShortcut(key, &window), &QShortcut::activated, &window, run);
    };
    add(Command::closeWindow, [&window] { window.close(); });
    for (const Command command : {Command::newNote, Command::newFolder, Command::quickOpen, Command::openFolder, Command::searchNotes,
                                  Command::showSettings, Command::quit})
        add(command, [command] { Commands::send(command); });
}
