#pragma once

#include "base/FileReference.h"

#include <QString>
#include <QStringList>

#include <optional>

/// A note whose file is gone from its place, because somebody has moved it or given it another title.
///
/// On another computer, that is: sync programs make a new file then and delete the old one, and what the file says isn't the same
/// any more where its links or title have followed.
struct LostNote {
    QString file;
    std::optional<FileReference> reference = {};
    QStringList texts = {};  ///< what the file may have held
    bool isEdited = false;   ///< there are unsaved words: they only belong to a note that is surely this one

    /// Where it lies now, below the folder of the notes. Waits for the disk.
    std::optional<QString> find(const QString &root) const;

private:
    bool isIn(const QString &note) const;
    bool isTelling() const;
    bool isMovedTo(const QString &note) const;
    std::optional<QString> retitled() const;
};
