/*
 * Builds the table of command-line modes with which the program checks its rules and editors or
 * draws pictures of notes. A mode pairs a flag with a function that takes the operands and returns
 * an exit status, or nothing when it can't start with what it was given. The checks pass through
 * prepared, which sets the conditions they expect just before they run, and then go into the
 * shared list together with the other tools. The same table answers whether a check was asked for.
 */
#include "diagnostics/Modes.h"

#include "base/Answer.h"
#include "base/AppSettings.h"
#include "diagnostics/CaretSheet.h"
#include "diagnostics/ClassicPicture.h"
#include "diagnostics/NotePicture.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/TestedEditor.h"
#include "diagnostics/sections/Sections.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "tools/CommandLineTools.h"
#include "tools/NoteOperand.h"
#include "tools/PrintLine.h"
#include "ui/editor-classic/ClassicManner.h"

#include <QFileInfo>

#include <algorithm>
#include <iterator>

using namespace Qt::StringLiterals;

namespace {

using Run = decltype(ToolMode::run);

/// The last line says how it went. The exit status, too.
int finish(int failures, const QString &passed, const QString &failed)
{
    // The text for failures needs a %1 for their number: three give "3 FAILED" and status 1.
    printLine(failures == 0 ? passed : failed.arg(failures));
    return failures == 0 ? 0 : 1;
}

/// The rules, and the classic editor.
int checkRules(const QStringList &)
{
    // Must come before the sections run: Sections::ofEditor is shared with checkEditor, which
    // chooses no manner of its own.
    TestedEditor::choose(classicManner());
    return finish(SelfTest::run(Sections::ofRules) + SelfTest::run(Sections::ofEditor), u"ALL PASSED"_s, u"%1 FAILED"_s);
}

int checkEditor(const QStringList &)
{
    // C++ leaves open which of the three runs is made first, so no section may build on what
    // another leaves behind.
    return finish(SelfTest::run(Sections::ofEditor) + SelfTest::run(Sections::ofNewerMarkup) + SelfTest::run(Sections::ofBothEditors),
                  u"新しいエディタの確認: すべて通りました"_s, u"新しいエディタの確認: %1 件が通りませんでした"_s);
}

int checkCallouts(const QStringList &) { return SelfTest::run(Sections::ofCallouts) == 0 ? 0 : 1; }

std::optional<int> openNotes(const QStringList &operands)
{
    if (operands.isEmpty())
        return {};
    return Sweeps::open(operands[0]) == 0 ? 0 : 1;
}

std::optional<int> moveNotes(const QStringList &operands)
{
    if (operands.isEmpty())
        return {};
    // A seed that is left out or isn't a number becomes 0, so such runs all use the same one.
    return Sweeps::move(operands[0], operands.value(1).toUInt()) == 0 ? 0 : 1;
}

/// Over one note, in both ways in which markup can be hidden.
Run sweep(void (*run)(const Sweeps::Note &))
{
    // The result outlives this call, so the function pointer is captured by value. The two steps
    // below may capture by reference because SelfTest::run hands back their count of failures only
    // after they have run.
    return [run](const QStringList &operands) -> std::optional<int> {
        const auto text = NoteOperand::read(operands.value(0));
        if (!text)
            return {};
        const QString folder = QFileInfo(operands[0]).absolutePath();
        const int failures = SelfTest::run({
            [&] { run({*text, u"記号を表示しない"_s, SyntaxReveal::Mode::Hidden, folder, operands.value(1), true}); },
            [&] { run({*text, u"カーソルのある所だけ"_s, SyntaxReveal::Mode::Editing, folder, operands.value(1), true}); },
        });
        return failures == 0 ? 0 : 1;
    };
}

/// Over one note, or a few tries in each note of a folder; then over made ones.
std::optional<int> editNotes(const QStringList &operands)
{
    // A missing operand and one that yields no notes end alike, with nothing returned and no check
    // run.
    const QStringList notes = operands.isEmpty() ? QStringList() : NoteOperand::notes(operands[0]);
    if (notes.isEmpty())
        return {};
    // A given number counts for every note; otherwise a single note gets 400 tries and several get
    // 60 each. The made notes below get a twentieth, kept between 1 and 100: 400 gives 20, 60
    // gives 3, 10 gives 1 and 5000 gives 100.
    const int tries = operands.size() > 1 ? operands[1].toInt() : notes.size() == 1 ? 400 : 60;
    const std::pair<QString, SyntaxReveal::Mode> modes[] = {{u"記号を表示しない"_s, SyntaxReveal::Mode::Hidden}, {u"カーソルのある所だけ"_s, SyntaxReveal::Mode::Editing},
                                                            {u"いつも表示する"_s, SyntaxReveal::Mode::Always}};
    int failures = 0;
    for (const QString &path : notes) {
        const auto text = NoteOperand::read(path);
        for (const auto &[name, mode] : modes) {
            // A note that can't be read is passed over without counting as a failure, so the rest
            // of the folder is still checked. The same seed goes to every note and mode.
            if (text)
                failures += SelfTest::run({[&] { Sweeps::edit({*text, QFileInfo(path).fileName() + u"・"_s + name, mode, QFileInfo(path).absolutePath(), {}}, tries, operands.value(2).toUInt()); }});
        }
    }
    // Where markup shows, it can be written over.
    failures += SelfTest::run({[&] { Sweeps::blocks(SyntaxReveal::Mode::Hidden, std::clamp(tries / 20, 1, 100), operands.value(2).toUInt()); }});
    return failures == 0 ? 0 : 1;
}

/// What is expected holds for hidden markup.
ToolMode prepared(ToolMode mode)
{
    // The old function is copied into the capture before run is overwritten; the new one would
    // otherwise call itself. The setting changes when the mode is run, not when it is entered, so
    // building the table leaves it alone.
    mode.run = [run = mode.run](const QStringList &operands) {
        AppSettings::markdownSymbols.setForLaunch(MarkdownSymbols::Hidden);
        Answer::lengthenPatience();
        return run(operands);
    };
    return mode;
}

const QList<ToolMode> &checks()
{
    // Both enterModes and isRequested read this list, so a check added here is entered and
    // recognised at once. The modes whose operands stand without brackets index them directly, and
    // must be run with as many as are named.
    static const QList<ToolMode> checks = {
        {u"--selftest"_s, {}, u"checks the rules and the classic editor"_s, checkRules},
        {u"--selftest-next"_s, {}, u"checks the editor"_s, checkEditor},
        {u"--calloutcheck-next"_s, {}, u"checks callouts and footnotes"_s, checkCallouts},
        {u"--opencheck-next"_s, u"[FOLDER]"_s, u"opens every note of a folder and types in it"_s, openNotes},
        {u"--movecheck"_s, u"[FOLDER [SEED]]"_s, u"renames and moves what a copy of a folder holds, and follows its links"_s, moveNotes},
        {u"--foldcheck-next"_s, u"[NOTE]"_s, u"folds every heading of a note and clicks every line"_s, sweep(Sweeps::fold)},
        {u"--composecheck-next"_s, u"[NOTE]"_s, u"composes text in every line of a note"_s, sweep(Sweeps::compose)},
        {u"--editcheck-next"_s, u"[NOTES [TRIES [SEED]]]"_s, u"gives editing commands at random places"_s, editNotes},
        {u"--caretshots-next"_s, u"PICTURE.png"_s, u"shows the carets of both editors"_s,
         [](const QStringList &operands) { return CaretSheet::write(operands[0]) ? 0 : 1; }},
        {u"--snapshot-next"_s, u"NOTE PICTURE.png"_s, u"shows a note as the editor does"_s,
         [](const QStringList &operands) { return NotePicture::write(operands[0], operands[1]) ? 0 : 1; }},
    };
    return checks;
}

/// Looked for after all others.
const ToolMode &classicPicture()
{
    // Kept out of checks() so that enterModes can put it behind the command-line tools, which is
    // why isRequested has to ask for it separately.
    static const ToolMode mode{u"--snapshot"_s, u"NOTE PICTURE.png"_s, u"shows a note as the classic editor does"_s,
                               [](const QStringList &operands) { return ClassicPicture::write(operands[0], operands[1]) ? 0 : 1; }};
    return mode;
}

} // namespace

void Diagnostics::enterModes()
{
    // Emptied first, so that a second call doesn't enter everything twice. Only the checks and the
    // classic picture are prepared; the command-line tools go in unchanged and keep the symbols
    // setting as it is.
    toolModes().clear();
    std::ranges::transform(checks(), std::back_inserter(toolModes()), prepared);
    toolModes() += CommandLineTools::modes();
    toolModes() += prepared(classicPicture());
}

bool Diagnostics::isRequested(const QStringList &arguments)
{
    // Whole arguments are compared, at any position, so "--snapshot-next" doesn't match
    // "--snapshot". No mode is run and no setting read, so this can be asked before a PrivateHome
    // is made.
    return arguments.contains(classicPicture().flag)
        || std::ranges::any_of(checks(), [&](const ToolMode &mode) { return arguments.contains(mode.flag); });
}
