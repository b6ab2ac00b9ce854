/*
 * Holds the table of windowless modes and decides from the arguments whether one of them runs. A
 * mode counts as asked for when its flag stands before any "--" and enough arguments follow;
 * checking and running share that one test, so they agree. The complaint covers what is left:
 * unknown options, and script modes that lack operands.
 */
#include "tools/CommandLineTools.h"

#include "tools/IndexBench.h"
#include "tools/NoteExport.h"
#include "tools/PaletteSheet.h"
#include "tools/PerfTest.h"
#include "tools/TitleSuggestion.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Counts the words of the operand text that don't begin with a bracket: "PAGE.html [SEEDS]" needs
// 1, "[ARGUMENTS]" needs 0.
qsizetype neededOperands(const ToolMode &mode)
{
    return std::ranges::count_if(mode.operands.split(u' ', Qt::SkipEmptyParts), [](const QString &operand) { return !operand.startsWith(u'['); });
}

/// Behind "--" stand names only.
QStringList beforeFiles(const QStringList &arguments)
{
    const qsizetype end = arguments.indexOf(u"--");
    return end < 0 ? arguments : arguments.first(end);
}

/// What stands after the flag's first occurrence, when it is there with enough operands.
std::optional<QStringList> operands(const ToolMode &mode, const QStringList &arguments)
{
    // The part before "--" is a prefix of all arguments, so the index holds for both lists. For
    // "vantu --export-html a.md" the place is 1 and 3 - 1 - 1 = 1 argument follows; two are
    // needed, so the mode isn't asked for.
    const qsizetype place = beforeFiles(arguments).indexOf(mode.flag);
    if (place < 0 || arguments.size() - place - 1 < neededOperands(mode))
        return {};
    return arguments.sliced(place + 1);
}

} // namespace

QList<ToolMode> CommandLineTools::modes()
{
    return {
        {u"--suggest-title"_s, u"NOTE"_s, u"prints the title that a note without one would get"_s, TitleSuggestion::run},
        {u"--palette-sheet"_s, u"PAGE.html [SEEDS]"_s, u"writes a page with all colours of the program"_s, PaletteSheet::run},
        {u"--indexbench"_s, u"[ARGUMENTS]"_s, u"measures reading and searching the notes of a folder"_s, IndexBench::run},
        {u"--perftest"_s, u"FOLDER [NOTE]"_s, u"measures opening notes and typing in them"_s, PerfTest::run},
        {u"--export-html"_s, u"NOTE PAGE.html"_s, u"writes a note as a page"_s, NoteExport::html, true},
        {u"--export-pdf"_s, u"NOTE FILE.pdf"_s, u"writes a note as a PDF"_s, NoteExport::pdf, true},
    };
}

bool CommandLineTools::isRequested(const QStringList &arguments)
{
    return std::ranges::any_of(toolModes(), [&](const ToolMode &mode) { return operands(mode, arguments).has_value(); });
}

// With several flags given, the order of the mode list decides, not that of the arguments. A mode
// that returns no status lets the search go on.
std::optional<int> CommandLineTools::runIfRequested(const QStringList &arguments)
{
    for (const ToolMode &mode : toolModes()) {
        const std::optional<QStringList> given = operands(mode, arguments);
        if (!given)
            continue;
        if (const std::optional<int> status = mode.run(*given))
            return status;
    }
    return {};
}

QString CommandLineTools::help()
{
    QString text = u"vantu [FOLDER | FILE...]   opens the window with that folder or those files\n\nWithout a window:\n"_s;
    // Pads to 42 columns; a longer flag with its operands isn't cut but pushes its purpose to the
    // right.
    for (const ToolMode &mode : toolModes())
        text += u"  "_s + (mode.flag + u' ' + mode.operands).leftJustified(42) + mode.purpose + u'\n';
    return text;
}

bool CommandLineTools::isHelpWanted(const QStringList &arguments)
{
    // Behind "--" even "--help" is the name of a file.
    const QStringList options = beforeFiles(arguments);
    return options.contains(u"--help") || options.contains(u"-h");
}

QString CommandLineTools::complaint(const QStringList &arguments)
{
    // Qt takes these for itself, with one dash or two.
    static const QStringList ofQt = {u"display"_s, u"geometry"_s, u"icon"_s, u"name"_s, u"platform"_s, u"platformpluginpath"_s, u"platformtheme"_s, u"plugin"_s,
                                     u"qwindowgeometry"_s, u"qwindowicon"_s, u"qwindowtitle"_s, u"reverse"_s, u"session"_s, u"style"_s, u"stylesheet"_s, u"title"_s};
    const QStringList options = beforeFiles(arguments);
    for (const QString &argument : options) {
        if (isRunningTool({argument}))
            break; // the mode's own operands follow
        // Strips one dash or two; an argument without a dash becomes empty and passes as a file or
        // an option's value. "--style=fusion" gives "style=fusion", of which only "style" is
        // looked up.
        const QString name = argument.sliced(argument.startsWith(u"--") ? 2 : argument.startsWith(u'-') ? 1 : argument.size());
        if (!name.isEmpty() && !ofQt.contains(name.section(u'=', 0, 0)))
            return u"Vantu doesn't know %1; --help tells what it knows."_s.arg(argument);
    }
    // When a mode has all it needs, the list is empty and nothing is looked for. Otherwise
    // "--export-pdf a.md" ends here, while a mode that isn't for scripts gets no complaint about
    // its operands.
    for (const ToolMode &mode : isRequested(arguments) ? QList<ToolMode>() : toolModes()) {
        if (mode.isForScripts && options.contains(mode.flag))
            return u"Something is missing: %1 %2"_s.arg(mode.flag, mode.operands);
    }
    return {};
}
