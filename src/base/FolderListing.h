#pragma once

#include "base/FileError.h"

#include <QList>

/// The items of one folder, hidden ones included, in no order. Doesn't touch the items themselves, so it is fast.
struct FolderEntry {
    enum Kind { File, Folder, Link, Other };

    QString name;
    Kind kind = File;
    quint64 inode = 0;
};

FileResult<QList<FolderEntry>> listFolder(const QString &folder);
