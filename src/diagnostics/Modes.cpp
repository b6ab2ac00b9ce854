#include "diagnostics/Modes.h"

#include "base/Answer.h"
#include "base/AppSettings.h"
#include "diagnostics/CaretSheet.h"
#include "diagnostics/ClassicPicture.h"
#include "diagnostics/NotePicture.h"
#include "diagnostics/SelfTest.h"
#include "diagnostics/sections/Sections.h"
#include "diagnostics/sweeps/Sweeps.h"
#include "tools/CommandLineTools.h"
#include "tools/NoteOperand.h"
#include "tools/PrintLine.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {

using Mode = CommandLineTools::Mode;

/// The last line says how it went. The exit status, too.
int finish(int failures, const QString &passed, const QString &failed)
{
    printLine(failures == 0 ? passed : failed.arg(failures));
    return failures == 0 ? 0 : 1;
}

/// The rules, and the classic editor.
int checkRules(const QStringList &)
{
    return finish(SelfTest::run(Sections::ofRules) + SelfTest::run(Sections::ofEditor), u"ALL PASSED"_s, u"%1 FAILED"_s);
}

int checkEditor(const QStringList &)
{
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

/// Over one note, in both ways in which markup can be hidden.
Mode sweep(void (*run)(const Sweeps::Note &))
{
    return [run](const QStringList &operands) -> std::optional<int> {
        const auto text = NoteOperand::read(operands.value(0));
        if (!text)
            return {};
        const QString folder = QFileInfo(operands[0]).absolutePath();
        const int failures = SelfTest::run({
            [&] { run({*text, u"記号を表示しない"_s, SyntaxReveal::Mode::Hidden, folder, operands.value(1)}); },
            [&] { run({*text, u"カーソルのある所だけ"_s, SyntaxReveal::Mode::Editing, folder, operands.value(1)}); },
        });
        return failures == 0 ? 0 : 1;
    };
}

const QHash<QString, Mode> &modes()
{
    static const QHash<QString, Mode> modes = {
        {u"--selftest"_s, checkRules},
        {u"--selftest-next"_s, checkEditor},
        {u"--calloutcheck-next"_s, checkCallouts},
        {u"--opencheck-next"_s, openNotes},
        {u"--foldcheck-next"_s, sweep(Sweeps::fold)},
        {u"--composecheck-next"_s, sweep(Sweeps::compose)},
        {u"--editcheck-next"_s, sweep([](const Sweeps::Note &note) { Sweeps::edit(note, 400); })},
        {u"--snapshot"_s, [](const QStringList &operands) { return ClassicPicture::write(operands[0], operands[1]) ? 0 : 1; }},
        {u"--caretshots-next"_s, [](const QStringList &operands) { return CaretSheet::write(operands[0]) ? 0 : 1; }},
        {u"--snapshot-next"_s, [](const QStringList &operands) { return NotePicture::write(operands[0], operands[1]) ? 0 : 1; }},
    };
    return modes;
}

} // namespace

void Diagnostics::enterModes()
{
    for (auto mode = modes().begin(); mode != modes().end(); ++mode) {
        CommandLineTools::modes()[mode.key()] = [run = mode.value()](const QStringList &operands) {
            // What is expected holds for hidden markup.
            AppSettings::markdownSymbols.setForLaunch(MarkdownSymbols::Hidden);
            Answer::lengthenPatience();
            return run(operands);
        };
    }
}

bool Diagnostics::isRequested(const QStringList &arguments)
{
    return std::ranges::any_of(arguments, [](const QString &argument) { return modes().contains(argument); });
}
