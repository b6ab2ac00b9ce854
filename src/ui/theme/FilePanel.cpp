#include "ui/theme/FilePanel.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"
#include "base/Presence.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileSystemModel>
#include <QSettings>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

QUrl home() { return QUrl::fromLocalFile(QDir::homePath()); }

/// Whether it is there, and its drive answers.
bool canShow(const QString &folder)
{
    bool isThere = false;
    QObject here; // nobody takes a later answer
    const auto look = [folder] { return isDriveAnswering(folder) && QFileInfo(folder).isDir(); };
    askDrive(look, &here, [&isThere](bool answer) { isThere = answer; }).isThere(1s);
    return isThere;
}

} // namespace

void FilePanelEnd::operator()(QFileDialog *panel) const
{
    AppSettings::filePanelFolder.set(panel->directory().path());
    panel->setDirectoryUrl(home()); // the next one begins by waiting for the folder of this one
    auto *model = panel->findChild<QFileSystemModel *>();
    if (!model) {
        delete panel; // the desktop's own one
        return;
    }
    panel->setParent(nullptr);
    // It looks at one folder after another, so at this one last.
    const QString last = QCoreApplication::applicationDirPath();
    QObject::connect(model, &QFileSystemModel::directoryLoaded, panel, [panel, last](const QString &folder) {
        if (folder == last)
            panel->deleteLater();
    });
    model->fetchMore(model->index(last));
}

QString panelFolder(const QString &wanted)
{
    // Qt first shows the folder where one of any program was last, whatever it is told.
    QSettings qt(QSettings::UserScope, u"QtProject"_s);
    const QString last = u"FileDialog/lastVisited"_s;
    if (qt.contains(last) && !canShow(QUrl(qt.value(last).toString()).toLocalFile()))
        qt.setValue(last, home().toString());
    const QString folder = wanted.isEmpty() ? AppSettings::filePanelFolder.value() : wanted;
    return canShow(folder) ? folder : QDir::homePath();
}
