#pragma once

#include <QCoreApplication>
#include <QStringList>

/// The flags that make a launch a tool without windows.
const QStringList &toolFlags();

/// Whether the program was started as a tool: any argument is a tool flag, with its operands or without.
bool isRunningTool(const QStringList &arguments = QCoreApplication::arguments());
