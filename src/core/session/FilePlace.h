#pragma once

#include "base/FileReference.h"
#include "base/FileVersion.h"

#include <QFileInfo>

/// What helps to find a note's file again when it is gone from its path, and to tell that its disk is.
struct FilePlace {
    std::optional<FileReference> reference = {};
    std::optional<quint64> disk = {}; ///< on which its folder lies

    static FilePlace of(const QString &file) { return {FileReference::to(file), FileVersion::diskOf(QFileInfo(file).path())}; }
};
