#pragma once

#include "base/ToolModes.h"

/// Modes in which people and scripts use the program without its window, and how a launch asks for a mode.
namespace CommandLineTools {

QList<ToolMode> modes();

/// Whether a mode is asked for, with the operands that it needs. Needs no application object.
bool isRequested(const QStringList &arguments);
/// Runs the mode that the arguments ask for. Nothing when there is none: then the window opens.
std::optional<int> runIfRequested(const QStringList &arguments = QCoreApplication::arguments());

/// What `--help` prints: how the program is started, and a line for each mode.
QString help();
/// Whether somebody asks for that.
bool isHelpWanted(const QStringList &arguments);
/// What is wrong with the arguments, for who typed them: an option that nobody knows, or an export without a target. Empty when nothing
/// is.
QString complaint(const QStringList &arguments);

} // namespace CommandLineTools
