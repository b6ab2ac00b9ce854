#pragma once

#include "base/FolderEvents.h"

#include <QSet>
#include <QStringList>

/// What a batch of changes in the workspace's folder asks to be read again.
struct FolderChanges {
    QSet<QString> notes;
    bool attachments = false;
    bool pins = false; ///< or the orders of lists
    bool settings = false;
    bool rescan = false; ///< folders came or went, or nobody knows what happened: everything

    static FolderChanges of(const QList<FolderEvents::Event> &events, const QString &root, const QStringList &attachmentFolders);
};
