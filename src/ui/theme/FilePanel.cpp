#include "ui/theme/FilePanel.h"

#include "base/AppSettings.h"
#include "base/AskDrive.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileSystemModel>

using namespace std::chrono_literals;

void FilePanelEnd::operator()(QFileDialog *panel) const
{
    AppSettings::filePanelFolder.set(panel->directory().path());
    panel->setDirectory(QDir::homePath()); // the next one begins by waiting for the folder of this one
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

QString lastPanelFolder()
{
    const QString last = AppSettings::filePanelFolder.value();
    QString folder = QDir::homePath();
    QObject here; // nobody takes a later answer
    askDrive([last] { return QFileInfo(last).isDir(); }, &here, [&](bool isThere) { folder = isThere ? last : folder; }).isThere(100ms);
    return folder;
}
