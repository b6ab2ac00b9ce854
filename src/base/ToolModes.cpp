/*
 * Keeps one shared list of tool modes, against whose flags the program's arguments are compared.
 */
#include "base/ToolModes.h"

#include <algorithm>

QList<ToolMode> &toolModes()
{
    static QList<ToolMode> modes;
    return modes;
}

bool isRunningTool(const QStringList &arguments)
{
    return std::ranges::any_of(toolModes(), [&](const ToolMode &mode) { return arguments.contains(mode.flag); });
}
