#pragma once

#include <QCoreApplication>
#include <QHash>
#include <QStringList>

#include <functional>
#include <optional>

/// The modes in which the program does one thing without windows, and ends.
namespace CommandLineTools {

/// Gets everything that stands after its flag, and answers the exit status when it is done.
/// Nothing means that the operands don't suit it: the launch goes on as if the flag weren't there.
using Mode = std::function<std::optional<int>(const QStringList &operands)>;

/// The modes that exist, by flag. Whoever builds one enters it here before the program asks.
QHash<QString, Mode> &modes();

/// Whether a mode that exists is asked for, with the operands that it needs. Needs no application object.
bool isRequested(const QStringList &arguments);
/// Runs the mode that the arguments ask for. Nothing when there is none: then the window opens.
std::optional<int> runIfRequested(const QStringList &arguments = QCoreApplication::arguments());

} // namespace CommandLineTools
