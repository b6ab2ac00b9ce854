#pragma once

#include "ui/editor/MissingFile.h"

#include <QHash>

/// Which of the files that a text names aren't there. The disk is asked once for each, until the note lies elsewhere.
class MissingFiles {
public:
    /// Relative targets begin there. Whether that is new.
    bool setFolder(const QString &folder);
    std::optional<MissingFile> at(const QString &target) const;

private:
    QString m_folder;
    mutable QHash<QString, std::optional<MissingFile>> m_known;
};
