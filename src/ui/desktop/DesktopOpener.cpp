#include "ui/desktop/DesktopOpener.h"

#include "base/InterfaceText.h"
#include "base/SingleInstance.h"
#include "ui/desktop/LaunchFeedback.h"

#include <QDeadlineTimer>
#include <QProcess>
#include <QProcessEnvironment>
#include <QUrl>

#include <unistd.h>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

/// Where the desktop's command waits for the program that it has started, a later failure is that program's own affair.
constexpr auto patience = 10s;

std::function<void(const QString &, const QString &)> &teller()
{
    static std::function<void(const QString &, const QString &)> teller;
    return teller;
}

} // namespace

void DesktopOpener::setTeller(std::function<void(const QString &, const QString &)> teller) { ::teller() = std::move(teller); }

void DesktopOpener::tellFailure(const QUrl &target, const QString &reason)
{
    const QString name = target.isLocalFile() ? target.fileName() : target.toDisplayString();
    if (::teller())
        ::teller()(interfaceText(u"「%1」を開けませんでした").arg(name), reason);
}

void DesktopOpener::tellMissing(const QString &file)
{
    tellFailure(QUrl::fromLocalFile(file), interfaceText(u"ファイルまたはフォルダが見つかりません。"));
}

/// Qt starts the same command, and never hears what came of it.
void DesktopOpener::open(const QUrl &target)
{
    auto *command = new QProcess; // without a parent: what runs below it lives on after this program
    command->setStandardInputFile(QProcess::nullDevice());
    command->setStandardOutputFile(QProcess::nullDevice());
    command->setStandardErrorFile(QProcess::nullDevice());
    command->setChildProcessModifier([] { ::setsid(); });
    const QByteArray launch = LaunchFeedback::begin("open"); // so that its window comes to the front
    if (!launch.isEmpty()) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char *name : {SingleInstance::mayComeForward, "DESKTOP_STARTUP_ID"}) // the second for older programs
            environment.insert(QString::fromLatin1(name), QString::fromUtf8(launch));
        command->setProcessEnvironment(environment);
    }
    QObject::connect(command, &QProcess::finished, command, [command, target, launch, deadline = QDeadlineTimer(patience)](int status, QProcess::ExitStatus exit) {
        command->deleteLater();
        LaunchFeedback::endSoon(launch);
        if ((exit != QProcess::NormalExit || status != 0) && !deadline.hasExpired())
            tellFailure(target, interfaceText(u"これを開くアプリがないか、起動できませんでした。"));
    });
    QObject::connect(command, &QProcess::errorOccurred, command, [command, target, launch](QProcess::ProcessError error) {
        if (error != QProcess::FailedToStart)
            return;
        command->deleteLater();
        LaunchFeedback::endWithoutWindow(launch);
        tellFailure(target, interfaceText(u"xdg-open が見つかりません（パッケージ xdg-utils）。"));
    });
    command->start(u"xdg-open"_s, {target.toString(QUrl::FullyEncoded)});
}
