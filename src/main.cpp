#include "base/AppFolders.h"
#include "base/AppIdentity.h"
#include "base/LargePages.h"
#include "base/SingleInstance.h"
#include "diagnostics/LiveCheck.h"
#include "diagnostics/Modes.h"
#include "diagnostics/PrivateHome.h"
#include "tools/CommandLineTools.h"
#include "ui/app/Application.h"
#include "ui/desktop/CandidatePlace.h"
#include "ui/desktop/DialogPlaces.h"
#include "ui/desktop/LaunchFeedback.h"
#include "ui/desktop/LostKeyboard.h"
#include "ui/desktop/MovedTips.h"
#include "ui/desktop/ScreenScales.h"
#include "ui/desktop/WindowSystem.h"
#include "ui/desktop/X11Server.h"
#include "ui/theme/AppStyle.h"

#include <QApplication>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <thread>

namespace {

/// Tools run without a display; a window needs one. False when there is none.
bool findDisplay(const QStringList &arguments)
{
    if (!qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") || arguments.contains(QStringLiteral("-platform")))
        return true;
    if (CommandLineTools::isRequested(arguments))
        return qputenv("QT_QPA_PLATFORM", "offscreen");
    return !qEnvironmentVariableIsEmpty("DISPLAY") || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

/// Handles messages while the window system is looked for. Of a display that doesn't answer Qt would tell in many lines,
/// advise to install the program anew, and abort.
void tellOfDisplay(QtMsgType type, const QMessageLogContext &context, const QString &message)
{
    if (type == QtFatalMsg) {
        std::fputs("Vantu can't reach the display that DISPLAY or WAYLAND_DISPLAY names (QT_DEBUG_PLUGINS=1 tells more).\n", stderr);
        std::_Exit(1);
    }
    // Where nobody has logged in there is no folder for the session, and tools need none.
    if (!QByteArrayView(context.category).startsWith("qt.qpa.") && !message.startsWith(QLatin1String("QStandardPaths: XDG_RUNTIME_DIR")))
        std::fprintf(stderr, "%s\n", qUtf8Printable(qFormatLogMessage(type, context, message)));
}

} // namespace

int main(int argc, char **argv)
{
    LargePages::prepare();
    const QStringList arguments(argv, argv + argc);
    Diagnostics::enterModes();
    if (CommandLineTools::isHelpWanted(arguments)) {
        std::fputs(CommandLineTools::help().toUtf8().constData(), stdout);
        return 0;
    }
    if (const QString complaint = CommandLineTools::complaint(arguments); !complaint.isEmpty()) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(complaint));
        return 2;
    }
    std::optional<PrivateHome> home;
    if (Diagnostics::isRequested(arguments))
        home.emplace();
    if (!findDisplay(arguments)) {
        std::fputs("Vantu needs a display for its window: neither DISPLAY nor WAYLAND_DISPLAY is set.\n", stderr);
        return 1;
    }
    const QByteArray launch = qgetenv("DESKTOP_STARTUP_ID"); // Qt takes it away
    if (!launch.isEmpty() && qEnvironmentVariableIsEmpty(SingleInstance::mayComeForward)) // GNOME only knows the older name
        qputenv(SingleInstance::mayComeForward, launch);
    const bool choosesX11 = WindowSystem::isX11Better(arguments);
    if (choosesX11)
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
    qInstallMessageHandler(tellOfDisplay);
    QApplication application(argc, argv);
    qInstallMessageHandler(nullptr);
    if (choosesX11) // others that are started choose for themselves
        qunsetenv("QT_QPA_PLATFORM");
    AppFolders::prepare();
    AppStyle::install(application);
    if (const std::optional<int> status = CommandLineTools::runIfRequested())
        return *status;
    if (home) { // no window opens with settings that vanish
        std::fputs("What shall be checked is missing or can't be read.\n", stderr);
        return 1;
    }
    AppIdentity::migrateUserDefaults(); // no tool's affair: it may run where nobody can write settings

    SingleInstance instance;
    const QStringList files = QApplication::arguments(); // without those that Qt took for itself
    if (!instance.claim(files)) { // the running program has taken over
        LaunchFeedback::endWithoutWindow(launch);
        return 0;
    }
    std::optional<ScreenScales> scales;
    if (choosesX11 && X11Server::connection())
        scales.emplace();
    const CandidatePlace candidates;
    DialogPlaces::follow(application);
    MovedTips::follow(application);
    LostKeyboard::follow(application);
    Application program(instance);
    LiveCheck::startIfRequested(program);
    const int status = program.run(files);
    // All that writes is done. What only reads or draws may stand still, before a silent drive for instance: nobody waits for it.
    std::thread([status] {
        std::this_thread::sleep_for(std::chrono::seconds(1));
        std::_Exit(status);
    }).detach();
    return status;
}
