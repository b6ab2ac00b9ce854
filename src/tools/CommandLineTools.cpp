#include "tools/CommandLineTools.h"

#include "tools/IndexBench.h"
#include "tools/NoteExport.h"
#include "tools/PaletteSheet.h"
#include "tools/PerfTest.h"
#include "tools/TitleSuggestion.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Flag {
    QString name;
    int leastOperands;
};

/// In the order in which they are looked for, whatever the order of the arguments.
const QList<Flag> &flags()
{
    static const QList<Flag> flags = {
        {u"--selftest"_s, 0},        {u"--selftest-next"_s, 0},  {u"--calloutcheck-next"_s, 0},
        {u"--opencheck-next"_s, 0},  {u"--foldcheck-next"_s, 0}, {u"--composecheck-next"_s, 0},
        {u"--caretshots-next"_s, 1}, {u"--snapshot-next"_s, 2},  {u"--suggest-title"_s, 1},
        {u"--palette-sheet"_s, 1},   {u"--indexbench"_s, 0},     {u"--perftest"_s, 1},
        {u"--export-html"_s, 2},     {u"--export-pdf"_s, 2},     {u"--snapshot"_s, 2},
    };
    return flags;
}

/// What stands after the flag's first occurrence, when it is there with enough operands and its mode exists.
std::optional<QStringList> operands(const Flag &flag, const QStringList &arguments)
{
    const qsizetype place = arguments.indexOf(flag.name);
    if (place < 0 || !CommandLineTools::modes().contains(flag.name) || arguments.size() - place - 1 < flag.leastOperands)
        return {};
    return arguments.sliced(place + 1);
}

} // namespace

QHash<QString, CommandLineTools::Mode> &CommandLineTools::modes()
{
    static QHash<QString, Mode> modes{
        {u"--palette-sheet"_s, PaletteSheet::run},
        {u"--indexbench"_s, IndexBench::run},
        {u"--perftest"_s, PerfTest::run},
        {u"--suggest-title"_s, TitleSuggestion::run},
        {u"--export-html"_s, NoteExport::html},
        {u"--export-pdf"_s, NoteExport::pdf},
    };
    return modes;
}

bool CommandLineTools::isRequested(const QStringList &arguments)
{
    return std::ranges::any_of(flags(), [&](const Flag &flag) { return operands(flag, arguments).has_value(); });
}

std::optional<int> CommandLineTools::runIfRequested(const QStringList &arguments)
{
    for (const Flag &flag : flags()) {
        const std::optional<QStringList> given = operands(flag, arguments);
        if (!given)
            continue;
        if (const std::optional<int> status = modes()[flag.name](*given))
            return status;
    }
    return {};
}
