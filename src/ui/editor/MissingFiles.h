#pragma once

#include "ui/editor/MissingFile.h"

#include <QHash>

/// Which of the files that a text names aren't there. The disk is asked once for each, until somebody looks again.
class MissingFiles {
public:
    /// Relative targets begin there. Whether that is new.
    bool setFolder(const QString &folder);
    std::optional<MissingFile> at(const QString &target) const;
    /// Files may have come or gone. Whether any did.
    bool lookAgain();

private:
    QString m_folder;
    mutable QHash<QString, std::optional<MissingFile>> m_known;
};
