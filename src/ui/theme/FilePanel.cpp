#include "ui/theme/FilePanel.h"

#include <QCoreApplication>
#include <QFileSystemModel>

void FilePanelEnd::operator()(QFileDialog *panel) const
{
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
