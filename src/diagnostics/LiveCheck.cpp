/*
 * Runs one of three timed scripts in the open program: typing, changing the editor, or narrowing
 * the window. A script is entered all at once as single-shot timers, so its times count from the
 * same start and not from one another. Actions and reports take turns, with pauses in between for
 * the window to settle before LiveReport prints its line, and quitting comes last.
 */
#include "diagnostics/LiveCheck.h"

#include "base/AppIdentity.h"
#include "base/AppSettings.h"
#include "core/session/DocumentSession.h"
#include "diagnostics/LiveReport.h"
#include "ui/app/Application.h"
#include "ui/writing/EditorView.h"
#include "ui/text/TextSurface.h"

#include <QTimer>

#include <functional>

using namespace Qt::StringLiterals;

namespace {

// The window is the timer's context, so a step is dropped if the window goes first. The steps hold
// the application by reference, and it has to outlive them.
void at(Application &application, int milliseconds, const std::function<void()> &step)
{
    QTimer::singleShot(milliseconds, &application.window(), step);
}

void tell(Application &application, int milliseconds, void (*report)(Application &, const QString &), const QString &moment)
{
    at(application, milliseconds, [&application, report, moment] { report(application, moment); });
}

void end(Application &application, int milliseconds)
{
    at(application, milliseconds, [&application] { application.quit(); });
}

void type(Application &application, int milliseconds, const QString &text)
{
    at(application, milliseconds, [&application, text] {
        DocumentSession *note = application.workspace().openNotes().active();
        const auto *editor = note ? dynamic_cast<EditorView *>(&note->editor()) : nullptr;
        if (!editor)
            return;
        TextSurface *surface = editor->textSurface();
        surface->takeInput();
        // An empty selection at the very end makes the typing add to the note; a selection left
        // there would be replaced by it.
        surface->setSelectedRange({surface->text().size(), 0});
        surface->type(text);
    });
}

/// To the other editor, without a trace in the settings.
void switchEditor(Application &application, int milliseconds)
{
    // The setting is read when the timer fires, not when it is entered, so a second call undoes
    // the first and a third changes over again.
    at(application, milliseconds, [] { AppSettings::usesNextEditor.setForLaunch(!AppSettings::usesNextEditor.value()); });
}

void watchTyping(Application &application)
{
    tell(application, 4000, LiveReport::lists, u"打つ前"_s);
    type(application, 4200, u"あいう"_s);
    tell(application, 4600, LiveReport::lists, u"打った直後"_s);
    tell(application, 7500, LiveReport::lists, u"保存のあと（3秒後）"_s);
    type(application, 7700, u"\nえお"_s);
    tell(application, 10'500, LiveReport::lists, u"もう一度打って保存のあと"_s);
    end(application, 10'800);
}

void watchSwitching(Application &application)
{
    tell(application, 4000, LiveReport::firstLine, u"起動したとき"_s);
    switchEditor(application, 4200);
    tell(application, 5500, LiveReport::firstLine, u"切り替えたあと"_s);
    switchEditor(application, 5700);
    tell(application, 7000, LiveReport::firstLine, u"戻したあと"_s);
    switchEditor(application, 7200);
    tell(application, 8500, LiveReport::firstLine, u"もう一度切り替えたあと"_s);
    end(application, 8800);
}

void watchButtons(Application &application)
{
    int time = 4000;
    for (const bool isFirst : {true, false}) {
        for (const int width : {1100, 980, 900, 840, 800, 700}) {
            at(application, time, [&window = application.window(), width] {
                // A window can't be resized below its minimum width, so that is lowered first. It
                // is never raised here: a minimum of 600 stays 600 at width 700.
                window.setMinimumWidth(std::min(width, window.minimumWidth())); // the last ones are narrower than people get it
                window.resize(width, window.height());
            });
            // Leaves 200 ms before the next width: resized at 4000, reported at 4900, resized
            // again at 5100.
            tell(application, time + 900, LiveReport::buttons, u"幅 %1"_s.arg(width));
            time += 1100;
        }
        // Six widths take the first round from 4000 to 10600. The editor changes then, and the
        // second round starts at 12100.
        if (isFirst) {
            switchEditor(application, time);
            time += 1500;
        }
    }
    end(application, time + 300);
}

} // namespace

void LiveCheck::startIfRequested(Application &application)
{
    const std::optional<QString> watched = AppIdentity::environment(u"NEXT_LIVE"_s);
    if (!AppIdentity::isTestBuild() || !watched)
        return;
    if (watched == u"type")
        watchTyping(application);
    else if (watched == u"toolbar")
        watchButtons(application);
    else
        watchSwitching(application);
}
