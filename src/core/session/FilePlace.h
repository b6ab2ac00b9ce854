#pragma once

#include "base/FileReference.h"
#include "base/FileVersion.h"
#include "base/FileWriter.h"

#include <QFileInfo>

#include <sys/types.h>

/// What helps to find a note's file again when it is gone from its path, to tell that its disk is, and to make it anew.
struct FilePlace {
    std::optional<FileReference> reference = {};
    std::optional<quint64> disk = {}; ///< on which its folder lies
    std::optional<mode_t> rights = {}; ///< who may read and write it

    static FilePlace of(const QString &file)
    {
        return {FileReference::to(file), FileVersion::diskOf(QFileInfo(file).path()), FileWriter::rights(file)};
    }
};
