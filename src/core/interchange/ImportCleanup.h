#pragma once

#include "core/interchange/ImportProgress.h"

/// Tidies copies of what other programs exported as Markdown.
namespace ImportCleanup {

struct Summary {
    int notes = 0;
    int changedNotes = 0;
    int renamedFiles = 0;
    QString place; ///< the item's path now; empty when there was none
    QStringList failed; ///< the names of notes that could not be written

    friend bool operator==(const Summary &, const Summary &) = default;
};

/// `item`: a note or a folder. Notes keep their dates. Nothing outside the item is touched, whatever its notes say.
Summary clean(const QString &item, ImportProgress &progress);

} // namespace ImportCleanup
