#pragma once

#include <QCoreApplication>
#include <QList>
#include <QStringList>

#include <functional>
#include <optional>

/// One thing that the program does without windows before it ends.
struct ToolMode {
    QString flag;
    QString operands; // as the help shows them; those in brackets may be missing
    QString purpose;
    /// Gets everything that stands after the flag, and answers the exit status when it is done.
    /// Nothing means that the operands don't suit it: the launch goes on as if the flag weren't there.
    std::function<std::optional<int>(const QStringList &operands)> run;
    bool isForScripts = false; // without its operands, the program says so and ends: nobody is there for a window
};

/// All of them, in the order in which they are looked for. They are entered before anything asks.
QList<ToolMode> &toolModes();

/// Whether the program was started as a tool: any argument is the flag of one, with its operands or without.
bool isRunningTool(const QStringList &arguments = QCoreApplication::arguments());
