/*
 * Tells by the command line whether this launch is a tool, from one fixed list that is built at
 * the first call and then shared by reference.
 */
#include "base/RunningTool.h"

#include <algorithm>

using namespace Qt::StringLiterals;

const QStringList &toolFlags()
{
    static const QStringList flags = {
        u"--selftest"_s,        u"--selftest-next"_s,     u"--calloutcheck-next"_s, u"--snapshot-next"_s,
        u"--foldcheck-next"_s,  u"--composecheck-next"_s, u"--opencheck-next"_s,    u"--caretshots-next"_s,
        u"--perftest"_s,        u"--indexbench"_s,        u"--snapshot"_s,          u"--export-html"_s,
        u"--export-pdf"_s,      u"--suggest-title"_s,     u"--palette-sheet"_s,
    };
    return flags;
}

bool isRunningTool(const QStringList &arguments)
{
    // Whole arguments are compared, wherever they stand: --snapshot=x wouldn't match.
    return std::ranges::any_of(arguments, [](const QString &argument) { return toolFlags().contains(argument); });
}
